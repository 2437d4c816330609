/*
 * Parses a table of quoted keys and values with a scanner that moves through the text once, from
 * front to back. Each entry must be complete up to its semicolon; the first that is not makes the
 * whole result empty, so no half-read table gets out.
 */
#include "foundation/text/StringTable.h"

#include <optional>

namespace {

class Scanner {
public:
    // Keeps its own copy of the text, so the caller may pass a temporary.
    explicit Scanner(const QString& text)
        : m_text(text)
    {
    }

    bool isAtEnd()
    {
        skipSpaceAndComments();
        return m_at >= m_text.size();
    }

    bool take(const QString& sign)
    {
        skipSpaceAndComments();
        return takeHere(sign);
    }

    // Space is skipped only before the opening quote; inside, spaces and comment signs belong to
    // the value. A text without its closing quote gives nothing.
    std::optional<QString> quoted()
    {
        if (!take("\""))
            return std::nullopt;
        QString value;
        while (m_at < m_text.size()) {
            const QChar character = m_text[m_at++];
            if (character == '"')
                return value;
            value += character == '\\' ? escaped() : character;
        }
        return std::nullopt;
    }

private:
    bool takeHere(const QString& sign)
    {
        if (!QStringView(m_text).mid(m_at).startsWith(sign))
            return false;
        m_at += sign.size();
        return true;
    }

    void skipSpaceAndComments()
    {
        while (m_at < m_text.size()) {
            if (m_text[m_at].isSpace())
                ++m_at;
            else if (takeHere("/*"))
                skipPast("*/");
            else if (takeHere("//"))
                skipPast("\n");
            else
                return;
        }
    }

    void skipPast(const QString& end)
    {
        const qsizetype found = m_text.indexOf(end, m_at);
        // A comment that is not closed runs to the end of the text.
        m_at = found < 0 ? m_text.size() : found + end.size();
    }

    QChar escaped()
    {
        if (m_at >= m_text.size())
            return '\\';
        switch (const QChar character = m_text[m_at++]; character.unicode()) {
        case 'n':
            return '\n';
        case 't':
            return '\t';
        case 'U': {
            // "\U00e9" becomes "é". One escape gives one UTF-16 unit, so a character beyond 16
            // bits takes two.
            const QChar code = QChar(m_text.mid(m_at, 4).toUShort(nullptr, 16));
            // May step past the end of a cut-off text, which is why the end is tested by comparing
            // sizes and not for equality.
            m_at += 4;
            return code;
        }
        default:
            return character;
        }
    }

    const QString m_text;
    qsizetype m_at = 0;
};

}

QHash<QString, QString> parseStringTable(const QByteArray& utf8)
{
    QHash<QString, QString> table;
    Scanner scanner(QString::fromUtf8(utf8));
    while (!scanner.isAtEnd()) {
        const auto key = scanner.quoted();
        const bool assigned = key && scanner.take("=");
        const auto value = assigned ? scanner.quoted() : std::nullopt;
        if (!value || !scanner.take(";"))
            return {};
        // A key that comes twice keeps its last value.
        table.insert(*key, *value);
    }
    return table;
}
