/*
 * Answers Qt's accessibility queries about a ReadingTextView straight from the view, with no copy
 * of its own. Qt gives a start and an end, while the view's ranges take a start and a length, so
 * the methods convert between them.
 */
#include "panel/reader/ReadingTextAccess.h"

#include "foundation/text/L10n.h"
#include "panel/reader/ReadingTextView.h"

void ReadingTextAccess::install()
{
    // The initializer of a static runs once, so the factory is registered once however many views
    // call this. For other objects it returns null, and Qt goes on to its other factories.
    static const bool installed = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            auto* view = dynamic_cast<ReadingTextView*>(object);
            return view ? new ReadingTextAccess(*view) : nullptr;
        });
        return true;
    }();
    Q_UNUSED(installed);
}

ReadingTextAccess::ReadingTextAccess(ReadingTextView& view)
    : QAccessibleWidget(&view, QAccessible::EditableText, L("Reading"))
    , m_view(view)
{
}

void* ReadingTextAccess::interface_cast(QAccessible::InterfaceType type)
{
    // The cast matters: the text interface is a second base at its own address, and a void pointer
    // could not be adjusted later.
    if (type == QAccessible::TextInterface)
        return static_cast<QAccessibleTextInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
}

QAccessible::State ReadingTextAccess::state() const
{
    QAccessible::State state = QAccessibleWidget::state();
    state.readOnly = true;
    state.multiLine = true;
    return state;
}

QString ReadingTextAccess::text(int start, int end) const
{
    return m_view.text().text().mid(start, end - start);
}

int ReadingTextAccess::characterCount() const
{
    return int(m_view.text().length());
}

int ReadingTextAccess::cursorPosition() const
{
    return m_view.word() ? int(m_view.word()->at) : 0;
}

QRect ReadingTextAccess::characterRect(int offset) const
{
    const QRect place = m_view.place({ offset, 1 });
    // The view answers in viewport coordinates, but accessibility clients expect screen
    // coordinates.
    return { m_view.viewport()->mapToGlobal(place.topLeft()), place.size() };
}

int ReadingTextAccess::offsetAtPoint(const QPoint& point) const
{
    return int(m_view.indexAt(m_view.viewport()->mapFromGlobal(point)));
}

void ReadingTextAccess::scrollToSubstring(int start, int end)
{
    m_view.reveal({ start, end - start });
}

// Reports the whole text as one run without attributes.
QString ReadingTextAccess::attributes(int, int* start, int* end) const
{
    *start = 0;
    *end = characterCount();
    return {};
}
