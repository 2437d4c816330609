/*
 * Passes text to and from Qt's clipboard and counts its change signals.
 */
#include "platform/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

std::optional<QString> platform::clipboard::text()
{
    const QMimeData* data = QGuiApplication::clipboard()->mimeData();
    return data && data->hasText() ? std::optional(data->text()) : std::nullopt;
}

void platform::clipboard::setText(const QString& text)
{
    QGuiApplication::clipboard()->setText(text);
}

int64_t platform::clipboard::changeCount()
{
    static int64_t count = 0;
    // Connected by the first call, which returns 0; earlier writes are not counted, so only a
    // comparison of two results tells something.
    static const auto watch = QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { ++count; });
    return count;
}
