#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QTableWidget>

// A table in the program's look whose cells are views. One row can be selected; the first column takes the spare width.
// The arrow keys go from row to row, Tab through the controls of the selected one.
class ListTable : public QTableWidget {
public:
    struct Column {
        QString identifier;
        QString title;     // without any titles there is no header
        int width = 0;
    };

    ListTable(const std::vector<Column>& columns, int rowHeight, QWidget* parent = nullptr);
    ~ListTable() override;

    // Asked for each cell when its row is loaded.
    std::function<QWidget*(int row, int column)> makeCell;
    std::function<void()> onSelect;

    // When set, rows can be dragged, or moved with Alt and an arrow key. `gap` counts the rows above the new place, the
    // moved one included.
    std::function<void(int row, int gap)> onMove;

    void setColumns(const std::vector<Column>& columns);
    std::optional<int> columnNamed(const QString& identifier) const;

    // Makes all cells anew; the selection stays where its row still exists.
    void reload(int rows);

    // What screen readers say of a cell.
    void describe(int row, int column, const QString& text);

    std::optional<int> selectedRow() const;
    void select(std::optional<int> row);

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Drag {
        int row = 0;
        int startY = 0;
        std::optional<int> gap {};     // once the pointer has moved far enough
    };

    void collectControls();
    void updateTabStops();
    QRect rowRect(int row) const;

    std::vector<Column> m_columns;
    std::vector<std::pair<int, QWidget*>> m_controls;     // in the cells, each with its row
    std::optional<Drag> m_drag;
};
