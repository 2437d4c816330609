#include "platform/desktop/Clipboard.h"

#include <algorithm>

namespace platform {

std::optional<QString> Clipboard::text(double) const
{
    const auto plain = std::ranges::find(m_content.formats, "text/plain", &std::pair<QString, QByteArray>::first);
    return plain == m_content.formats.end() ? std::nullopt : std::optional(QString::fromUtf8(plain->second));
}

void Clipboard::setText(const QString& text)
{
    setContent({ .formats = { { "text/plain", text.toUtf8() } } });
}

void Clipboard::offer(const QString& text, const QString&, pid_t, std::function<void()> whenFetched)
{
    setText(text);
    whenFetched();
}

ClipboardContent Clipboard::content(double) const
{
    return m_content;
}

void Clipboard::setContent(const ClipboardContent& content)
{
    m_content = content;
    ++m_changeCount;
}

int64_t Clipboard::changeCount() const
{
    return m_changeCount;
}

}
