/*
 * Gathers typed characters in m_typed and makes the first enabled item that begins with them the
 * active one. Each character sets the deadline m_forgotten two seconds ahead; the first key after
 * it starts a new search.
 */
#include "panel/controls/TypeAheadMenu.h"

#include <algorithm>

#include <QKeyEvent>

// The toolkit's own search compares too loosely: it finds "Polish" for "spanish".
void TypeAheadMenu::keyPressEvent(QKeyEvent* event)
{
    constexpr std::chrono::seconds kPause(2);
    if (m_forgotten.hasExpired())
        m_typed.clear();
    const QString text = event->text();
    // Arrows, Return and the like keep their usual work in the menu, and so does a space until
    // something is typed; after that it is part of the title.
    if (text.isEmpty() || !text[0].isPrint() || (text[0].isSpace() && m_typed.isEmpty()))
        return QMenu::keyPressEvent(event);
    m_typed += text;
    m_forgotten.setRemainingTime(kPause);
    const QList<QAction*> items = actions();
    const auto found = std::ranges::find_if(items, [this](const QAction* item) {
        return item->isEnabled() && item->text().startsWith(m_typed, Qt::CaseInsensitive);
    });
    if (found != items.end())
        setActiveAction(*found);
}
