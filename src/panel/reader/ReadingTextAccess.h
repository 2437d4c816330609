#pragma once

#include <QAccessibleWidget>

class ReadingTextView;

// Gives screen readers and magnifiers the text that is read. The word that is spoken counts as the place of the cursor.
class ReadingTextAccess final : public QAccessibleWidget, public QAccessibleTextInterface {
public:
    // Has Qt use it for every reading view.
    static void install();

    explicit ReadingTextAccess(ReadingTextView& view);

    void* interface_cast(QAccessible::InterfaceType type) override;
    QAccessible::State state() const override;

    QString text(int start, int end) const override;
    int characterCount() const override;
    int cursorPosition() const override;
    QRect characterRect(int offset) const override;
    int offsetAtPoint(const QPoint& point) const override;
    void scrollToSubstring(int start, int end) override;
    QString attributes(int offset, int* start, int* end) const override;

    // The view has no selection of interest to others.
    void selection(int, int* start, int* end) const override { *start = *end = 0; }
    int selectionCount() const override { return 0; }
    void addSelection(int, int) override { }
    void removeSelection(int) override { }
    void setSelection(int, int, int) override { }
    void setCursorPosition(int) override { }

private:
    using QAccessibleWidget::text;

    ReadingTextView& m_view;
};
