#include "foundation/Selection.h"

#include <QClipboard>
#include <QGuiApplication>

std::optional<QString> Selection::capture()
{
    const QString selected = QGuiApplication::clipboard()->text(QClipboard::Selection);
    return selected.isEmpty() ? std::nullopt : std::optional(selected.trimmed());
}
