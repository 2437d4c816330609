/*
 * Supplies the tiles, icon buttons and history rows that HomeView puts on the Home card. The
 * buttons paint themselves without calling QPushButton's own painting, so how they look under the
 * mouse or with focus is decided here. A history row keeps its hover state in one flag, set
 * through setHover, and both its inks and its ground follow from it. A click runs the stored
 * action first; for a dictation the glyph then turns into a checkmark for a moment.
 */
#include "panel/HomeTiles.h"

#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QPainter>
#include <QPointer>

#include "foundation/L10n.h"
#include "foundation/Tell.h"
#include "panel/Appearances.h"
#include "panel/HomeView.h"
#include "platform/MainLoop.h"

namespace {

constexpr double kCopiedSeconds = 1.2;

TextFont monospaced(double size, TextFont::Weight weight)
{
    return { TextFont::Face::Monospaced, size, weight, false };
}

QWidget* keyCap(const QString& key)
{
    auto* cap = new PaperView;
    cap->setFill(Paper::keyFill);
    cap->setRadius(4);
    auto* label = new YieldingLabel(key, monospaced(10.5, TextFont::Weight::Medium), Paper::keyInk);
    QFont narrowed = label->font();
    narrowed.setLetterSpacing(QFont::PercentageSpacing, 96);     // so that the usual hints keep to one line
    label->setFont(narrowed);
    auto* layout = new QHBoxLayout(cap);
    layout->setContentsMargins(6, 2, 6, 2);
    layout->addWidget(label);
    return cap;
}

}

ActionTile::ActionTile(
    const Symbol& symbol, const QString& title, const QString& key, const std::optional<QString>& note, QWidget* parent)
    : PaperView(parent)
{
    setFill(Paper::tile);
    setEdge(Paper::tileEdge);
    setRadius(8);
    if (note) {
        // The effect sits on the tile itself, so the icon and the texts inside it fade along with
        // the ground.
        auto* faded = new QGraphicsOpacityEffect(this);
        faded->setOpacity(0.5);
        setGraphicsEffect(faded);
    }

    auto* icon = new SymbolView(symbol, Paper::head);
    icon->setFlushLeft(true);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(10, 10, 10, 10);
    layout->setSpacing(3);
    layout->addWidget(icon);
    layout->addWidget(new Label(title, { .size = 12.5, .weight = TextFont::Weight::Semibold }, Paper::head));
    layout->addSpacing(4);
    // Left alignment keeps the cap as wide as its key text; otherwise the layout would stretch its
    // fill across the tile.
    layout->addWidget(note ? new YieldingLabel(*note, { .size = 10.5 }, Paper::body) : keyCap(key), 0, Qt::AlignLeft);
    layout->addStretch();
}

QuietIconButton::QuietIconButton(const Symbol& symbol, const QString& name, QWidget* parent)
    : QPushButton(parent)
    , m_symbol(symbol)
{
    setFlat(true);
    setAccessibleName(name);
    setToolTip(name);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    // paintEvent asks underMouse, so the button must be repainted as the mouse enters and leaves;
    // this attribute has Qt do that.
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

QSize QuietIconButton::sizeHint() const
{
    return { m_symbol.side() + 2 * margin, m_symbol.side() + 2 * margin };
}

void QuietIconButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const bool lit = underMouse() || hasFocus();
    m_symbol.paint(painter, QRectF(rect()).center(), resolved(lit ? Paper::head : Paper::dim, this));
}

RecentRow::RecentRow(const HistoryItem& item, HistoryKind kind, std::function<void()> action, QWidget* parent)
    : QPushButton(parent)
    , m_run(std::move(action))
    , m_kind(kind)
    , m_preview(new Label(item.preview(), { .size = 11.5 }))
    , m_ago(new Label(HomeView::relative(item.date), monospaced(10, TextFont::Weight::Regular)))
    , m_glyph(new SymbolView({ kind == HistoryKind::Dictations ? "doc.on.doc" : "play.fill", 10 }, Paper::body, 13))
{
    setFlat(true);
    setAccessibleName((kind == HistoryKind::Dictations ? L("Copy") : L("Read again")) + ": " + item.text);
    setToolTip(item.text);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);

    // The preview may shrink to nothing, so a long text is cut with an ellipsis while the age and
    // the glyph stay in view.
    m_preview->setYields(true);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(6, 0, 6, 0);
    layout->setSpacing(7);
    layout->addWidget(m_preview, 1);
    layout->addWidget(m_ago);
    layout->addWidget(m_glyph);
    for (QLabel* label : { m_preview, m_ago })
        label->setAttribute(Qt::WA_TransparentForMouseEvents);

    connect(this, &QPushButton::clicked, this, &RecentRow::activate);
    // Gives the two texts their first inks, as they are created without one.
    setHover(false);
}

QSize RecentRow::sizeHint() const
{
    // The vertical policy is Fixed, so a layout makes the row 24 high; the width may grow beyond
    // 200.
    return { 200, 24 };
}

void RecentRow::activate()
{
    // The action may lead to this row being destroyed, and then no member may be touched; the
    // pointer is null in that case.
    const QPointer<RecentRow> self = this;
    tell(m_run);
    if (!self || m_kind != HistoryKind::Dictations)
        return;
    m_glyph->setSymbol({ "checkmark", 10 });
    m_glyph->setAccessibleName(L("Copied"));
    // A new state can replace the row within these 1.2 seconds, so the timer holds the guarded
    // pointer instead of this.
    platform::onMainAfter(kCopiedSeconds, [self] {
        if (self)
            self->m_glyph->setSymbol({ "doc.on.doc", 10 });
    });
}

void RecentRow::setHover(bool on)
{
    m_hover = on;
    m_preview->setInk(on ? Paper::ink : Paper::head);
    m_ago->setInk(on ? Paper::ink : Paper::dim);
    m_glyph->setInk(on ? Paper::ink : Paper::body);
    update();
}

void RecentRow::enterEvent(QEnterEvent*)
{
    setHover(true);
}

void RecentRow::leaveEvent(QEvent*)
{
    setHover(false);
}

void RecentRow::paintEvent(QPaintEvent*)
{
    if (!m_hover && !hasFocus())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(m_hover ? QPen(Qt::NoPen) : QPen(resolved(Paper::tileEdge, this), 1));
    painter.setBrush(m_hover ? QBrush(resolved(Paper::acid, this)) : QBrush(Qt::NoBrush));
    // A pen of width 1 reaches 0.5 to both sides of its path, so the focus outline moves in by 0.5
    // to stay whole inside the row. The hover fill has no pen and takes the full rectangle.
    const double inset = m_hover ? 0 : 0.5;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 5, 5);
}
