#include "panel/controls/ListTable.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>

#include "foundation/Tell.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"

namespace {

constexpr int kHeaderHeight = 26;
constexpr int kTitleInset = 8;
constexpr double kRowRadius = 6;
constexpr Color kStripe = Color::pair(Color::white(0, 0.035), Color::white(1, 0.04));
constexpr Color kSelected = Color::pair(Paper::acid.withAlpha(0.55), Paper::acid.withAlpha(0.18));

class Header : public QHeaderView {
public:
    explicit Header(QWidget* parent)
        : QHeaderView(Qt::Horizontal, parent)
    {
        setFont(Fonts::system(11, TextFont::Weight::Medium));
        viewport()->setAutoFillBackground(false);
    }

protected:
    QSize sectionSizeFromContents(int section) const override
    {
        return { fontMetrics().horizontalAdvance(title(section)) + 2 * kTitleInset, kHeaderHeight };
    }

    void paintSection(QPainter* painter, const QRect& place, int section) const override
    {
        painter->fillRect(
            QRect(place.left(), place.bottom(), place.width(), 1), resolved(SystemColor::kSeparator, this));
        painter->setFont(font());
        painter->setPen(resolved(SystemColor::kSecondaryLabel, this));
        painter->drawText(place.adjusted(kTitleInset, 0, 0, 0), Qt::AlignVCenter, title(section));
    }

private:
    QString title(int section) const { return model()->headerData(section, Qt::Horizontal).toString(); }
};

// The table paints whole rows, and the views in the cells paint the rest.
class BlankCells : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter*, const QStyleOptionViewItem&, const QModelIndex&) const override { }
};

}

ListTable::ListTable(const std::vector<Column>& columns, int rowHeight, QWidget* parent)
    : QTableWidget(parent)
{
    setHorizontalHeader(new Header(this));
    setItemDelegate(new BlankCells(this));
    setFrameShape(NoFrame);
    setShowGrid(false);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(rowHeight);
    verticalHeader()->setDefaultSectionSize(rowHeight);
    setColumns(columns);
    connect(this, &QTableWidget::itemSelectionChanged, this, [this] {
        viewport()->update();
        updateTabStops();
        tell(onSelect);
    });
}

ListTable::~ListTable()
{
    disconnect(this, &QTableWidget::itemSelectionChanged, this, nullptr);
    for (const auto& entry : m_controls)
        entry.second->removeEventFilter(this);
}

void ListTable::setColumns(const std::vector<Column>& columns)
{
    m_columns = columns;
    setColumnCount(int(columns.size()));
    QStringList titles;
    for (const Column& column : columns) {
        const int index = int(titles.size());
        horizontalHeader()->setSectionResizeMode(index, index == 0 ? QHeaderView::Stretch : QHeaderView::Fixed);
        setColumnWidth(index, column.width);
        titles += column.title;
    }
    setHorizontalHeaderLabels(titles);
    horizontalHeader()->setSectionsClickable(false);
    horizontalHeader()->setHidden(titles.join(QString()).isEmpty());
}

std::optional<int> ListTable::columnNamed(const QString& identifier) const
{
    const auto found = std::ranges::find(m_columns, identifier, &Column::identifier);
    return found == m_columns.end() ? std::nullopt : std::optional(int(found - m_columns.begin()));
}

void ListTable::reload(int rows)
{
    if (isAncestorOf(window()->focusWidget()))
        setFocus();     // the keyboard must not leave with the old cells
    const std::optional<int> selected = selectedRow();
    m_controls.clear();
    setRowCount(0);
    setRowCount(rows);
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < columnCount(); column++)
            setCellWidget(row, column, makeCell(row, column));
    collectControls();
    select(selected < rows ? selected : std::nullopt);
    updateTabStops();
}

void ListTable::collectControls()
{
    QWidget* previous = this;
    for (int row = 0; row < rowCount(); row++) {
        for (int column = 0; column < columnCount(); column++) {
            for (QWidget* control : cellWidget(row, column)->findChildren<QWidget*>()) {
                if (!(control->focusPolicy() & Qt::TabFocus))
                    continue;
                setTabOrder(std::exchange(previous, control), control);
                control->installEventFilter(this);
                m_controls.emplace_back(row, control);
            }
        }
    }
}

void ListTable::updateTabStops()
{
    const std::optional<int> selected = selectedRow();
    for (const auto& [row, control] : m_controls) {
        const int others = control->focusPolicy() & Qt::ClickFocus;
        control->setFocusPolicy(Qt::FocusPolicy(row == selected ? others | Qt::TabFocus : others));
    }
}

// A control that is clicked into selects its row.
bool ListTable::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::FocusIn) {
        const auto found = std::ranges::find(m_controls, watched, &std::pair<int, QWidget*>::second);
        if (found != m_controls.end())
            select(found->first);
    }
    return QTableWidget::eventFilter(watched, event);
}

void ListTable::describe(int row, int column, const QString& text)
{
    model()->setData(model()->index(row, column), text, Qt::AccessibleTextRole);
}

std::optional<int> ListTable::selectedRow() const
{
    const QModelIndexList rows = selectionModel()->selectedRows();
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first().row());
}

void ListTable::select(std::optional<int> row)
{
    if (row)
        setCurrentCell(*row, 0, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    else
        selectionModel()->clear();
}

QRect ListTable::rowRect(int row) const
{
    const int height = verticalHeader()->defaultSectionSize();
    return { 0, row * height - verticalOffset(), viewport()->width(), height };
}

void ListTable::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::Antialiasing);
    const auto fill = [&](int row, const Color& color, const QPen& edge = Qt::NoPen) {
        painter.setPen(edge);
        painter.setBrush(resolved(color, this));
        painter.drawRoundedRect(QRectF(rowRect(row)).adjusted(0.5, 0.5, -0.5, -0.5), kRowRadius, kRowRadius);
    };
    const QPen ring(resolved(Paper::keyFill, this), 1);
    for (int row = 1; !horizontalHeader()->isHidden() && rowRect(row).top() < viewport()->height(); row += 2)
        fill(row, kStripe);
    if (const auto row = selectedRow())
        fill(*row, kSelected, hasFocus() ? ring : QPen(Qt::NoPen));
    else if (hasFocus())
        fill(std::max(0, currentRow()), SystemColor::kClear, ring);
    if (m_drag && m_drag->gap) {
        const int y = std::clamp(rowRect(*m_drag->gap).top() - 1, 0, viewport()->height() - 2);
        painter.fillRect(QRect(0, y, viewport()->width(), 2), ring.color());
    }
}

void ListTable::focusInEvent(QFocusEvent* event)
{
    QTableWidget::focusInEvent(event);
    const bool byTab = event->reason() == Qt::TabFocusReason || event->reason() == Qt::BacktabFocusReason;
    if (byTab && rowCount() > 0 && !selectedRow())
        select(0);
}

void ListTable::keyPressEvent(QKeyEvent* event)
{
    const bool up = event->key() == Qt::Key_Up;
    if (!up && event->key() != Qt::Key_Down)
        return QTableWidget::keyPressEvent(event);
    setFocus();     // from a control of the row that is left
    const std::optional<int> row = selectedRow();
    if (onMove && row && event->modifiers() & Qt::AltModifier)
        tell(onMove, *row, std::clamp(up ? *row - 1 : *row + 2, 0, rowCount()));
    else
        QTableWidget::keyPressEvent(event);
}

// The toolkit's own dragging is made for other programs to drop on, and turns the event loop while it lasts.
void ListTable::mousePressEvent(QMouseEvent* event)
{
    QTableWidget::mousePressEvent(event);
    const int y = event->pos().y();
    if (onMove && event->button() == Qt::LeftButton && rowAt(y) >= 0)
        m_drag = Drag { rowAt(y), y };
}

void ListTable::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_drag)
        return QTableWidget::mouseMoveEvent(event);
    const int y = event->pos().y();
    if (!m_drag->gap && std::abs(y - m_drag->startY) < QApplication::startDragDistance())
        return;
    const double place = double(y + verticalOffset()) / verticalHeader()->defaultSectionSize();
    const int row = std::clamp(int(std::floor(place)), 0, rowCount() - 1);
    m_drag->gap = row > m_drag->row ? row + 1 : row;     // it takes the place of the row under the pointer
    scrollTo(model()->index(row, 0));
    viewport()->update();
}

void ListTable::mouseReleaseEvent(QMouseEvent* event)
{
    const std::optional<Drag> drag = std::exchange(m_drag, std::nullopt);
    viewport()->update();
    if (drag && drag->gap)
        tell(onMove, drag->row, *drag->gap);
    else
        QTableWidget::mouseReleaseEvent(event);
}
