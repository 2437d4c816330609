/*
 * Turns a change of text into what a keyboard can do: Backspaces at the end, then new text. `plan`
 * finds the edits, `simulate` applies them to a string, and `chunks` and `keystrokes` tell how
 * inserts are split and what the edits cost in keys. Lengths count whole characters, except in
 * `chunks`, whose limit is in UTF-16 units.
 */
#include "dictation/live/LiveTyper.h"
#include "foundation/text/JsonText.h"
#include "platform/text/Unicode.h"

namespace unicode = platform::unicode;

QString LiveTyper::typeable(QString text)
{
    // The pair goes first, or a Windows line end would become two spaces.
    return text.replace("\r\n", " ").replace('\n', ' ').replace('\r', ' ');
}

LiveTyper::Ops LiveTyper::plan(const QString& from, const QString& to)
{
    const QString wanted = typeable(to);
    const int kept = commonPrefix(from, wanted);
    // From "hello wrld" to "hello world" 7 characters are kept, so 3 are deleted and "orld" is
    // inserted. The boundary turns the count into an offset in UTF-16 units.
    const QString added = wanted.mid(unicode::characterBoundaries(wanted)[size_t(kept)]);
    Ops ops;
    if (const int removed = int(unicode::characterCount(from)) - kept)
        ops.emplace_back(Delete { removed });
    if (!added.isEmpty())
        ops.emplace_back(Insert { added });
    return ops;
}

int LiveTyper::commonPrefix(const QString& one, const QString& other)
{
    const QStringList ones = unicode::characters(unicode::composed(one));
    const QStringList others = unicode::characters(unicode::composed(other));
    return int(std::ranges::mismatch(ones, others).in1 - ones.begin());
}

QString LiveTyper::simulate(const Ops& ops, QString text)
{
    for (const Op& op : ops) {
        if (const auto* removal = std::get_if<Delete>(&op))
            text.chop(unicode::lastCharacters(text, removal->count).size());
        else
            text += std::get<Insert>(op).text;
    }
    return text;
}

QStringList LiveTyper::chunks(const QString& text)
{
    constexpr int kLongest = 20;     // UTF-16 units
    QStringList chunks;
    for (const QString& character : unicode::characters(text)) {
        // A character is not split: one longer than the limit gets a chunk to itself. 45 plain
        // letters make chunks of 20, 20 and 5.
        if (chunks.isEmpty() || chunks.back().size() + character.size() > kLongest)
            chunks.emplace_back();
        chunks.back() += character;
    }
    return chunks;
}

int LiveTyper::keystrokes(const Ops& ops)
{
    int keys = 0;
    for (const Op& op : ops) {
        const auto* removal = std::get_if<Delete>(&op);
        keys += removal ? removal->count : int(chunks(std::get<Insert>(op).text).size());
    }
    return keys;
}

QString LiveTyper::describe(const Ops& ops, bool inWords)
{
    QStringList described;
    for (const Op& op : ops) {
        if (const auto* removal = std::get_if<Delete>(&op)) {
            described += "⌫" + QString::number(removal->count);
        } else {
            const QString& text = std::get<Insert>(op).text;
            described +=
                '+' + (inWords ? QString(JsonText::value(text)) : QString::number(unicode::characterCount(text)));
        }
    }
    return described.join(' ');
}
