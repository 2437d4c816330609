/*
 * Shows the entries as rows of a list, with one empty, disabled row put in as the gap. Callers
 * count entries while the list counts rows, so `select` and the lambda that reports a choice
 * convert between the two around `m_gapRow`. `m_isSelecting` marks a selection made through
 * `select`, which is not reported to `onChoose`.
 */
#include "windows/settings/Sidebar.h"

#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>

#include "foundation/Tell.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"
#include "panel/look/Symbols.h"

namespace {

constexpr int kSymbolRole = Qt::UserRole;

class Rows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        // The missing enabled flag is all that tells the gap from an entry, here and in `paint`.
        return { 0, index.flags() & Qt::ItemIsEnabled ? 28 : 12 };
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        if (!(index.flags() & Qt::ItemIsEnabled))
            return;
        const bool selected = option.state & QStyle::State_Selected;
        painter->setRenderHint(QPainter::Antialiasing);
        if (selected) {
            const bool focused = option.widget->hasFocus();
            painter->setPen(focused ? QPen(resolved(Paper::tileEdge, option.widget), 1) : QPen(Qt::NoPen));
            painter->setBrush(resolved(focused ? Paper::acid : SystemColor::kSeparator, option.widget));
            // The half units put the edge line on pixel centres and inside the row, so it is sharp
            // and not cut off.
            painter->drawRoundedRect(QRectF(option.rect).adjusted(0.5, 1.5, -0.5, -1.5), 6, 6);
        }
        const QColor ink =
            resolved(selected && option.widget->hasFocus() ? Paper::ink : SystemColor::kLabel, option.widget);
        Symbol { index.data(kSymbolRole).toString(), 12 }.paint(
            *painter, { 16, QRectF(option.rect).center().y() }, ink);
        const QRect place = option.rect.adjusted(31, 0, -4, 0);
        painter->setPen(ink);
        painter->setFont(Fonts::system(12.5));
        painter->drawText(place, Qt::AlignVCenter,
            painter->fontMetrics().elidedText(index.data().toString(), Qt::ElideRight, place.width()));
    }
};

}

Sidebar::Sidebar(const std::vector<Entry>& entries, int firstAfterGap, QWidget* parent)
    : QListWidget(parent)
    , m_gapRow(firstAfterGap)
{
    setItemDelegate(new Rows(this));
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    for (const Entry& entry : entries)
        (new QListWidgetItem(entry.title, this))->setData(kSymbolRole, entry.symbol);
    // Put in after the entries, this moves those from `m_gapRow` on down by one: with the gap at
    // 6, entry 6 lands in row 7.
    insertItem(m_gapRow, QString());
    item(m_gapRow)->setFlags(Qt::NoItemFlags);

    const auto choose = [this](int row) {
        // The way back: row 7 gives entry 6, row 5 stays 5. A row of -1 means that none is
        // current.
        if (!m_isSelecting && row >= 0 && row != m_gapRow)
            tell(onChoose, row < m_gapRow ? row : row - 1);
    };
    // `currentRowChanged` covers the arrow keys, `clicked` a click on the row that is current
    // already. A click on another row sets off both, so `onChoose` must bear being told the same
    // entry twice.
    connect(this, &QListWidget::currentRowChanged, this, choose);
    connect(this, &QListWidget::clicked, this, [choose](const QModelIndex& index) { choose(index.row()); });
}

void Sidebar::select(int entry)
{
    // `setCurrentRow` emits its signal before it returns. Without the flag, `onChoose` would lead
    // back into the code that called `select`.
    const QScopedValueRollback quietly(m_isSelecting, true);
    setCurrentRow(entry < m_gapRow ? entry : entry + 1);
}
