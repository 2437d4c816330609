/*
 * Draws the two clickable pieces of the Home card: a tile for an action and a row for one text of
 * a history. Their owner fills them through setters, and a click goes back to it through a
 * callback. The tile shows either a shortcut or a note, and takes clicks only while the button
 * laid over it is shown. The row keeps its text, reports it on a click and, for a dictation, marks
 * itself as copied for a moment.
 */
#include "panel/home/HomeTiles.h"

#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QPainter>
#include <QPointer>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/home/HomeView.h"
#include "panel/look/Appearances.h"
#include "platform/tasks/MainLoop.h"

namespace {

constexpr double kCopiedSeconds = 1.2;
constexpr double kFocusRing = 2;

TextFont monospaced(double size, TextFont::Weight weight)
{
    return { TextFont::Face::Monospaced, size, weight, false };
}

// A tip is read at a glance: of a long text it shows the beginning.
QString tip(const QString& text)
{
    constexpr qsizetype kLongest = 600;
    // Plain text is converted to rich text, so that a tag within it is shown as it was written and
    // not obeyed.
    if (text.size() <= kLongest)
        return Qt::convertFromPlainText(text);
    // A cut must not split a surrogate pair. If the unit at 600 is the low half, its high half is
    // at 599, so the text ends after 599 units; otherwise it keeps 600.
    const qsizetype end = text[kLongest].isLowSurrogate() ? kLongest - 1 : kLongest;
    return Qt::convertFromPlainText(text.left(end) + "…");
}

// Covers the whole tile, so that all of it can be clicked, and draws only what tells of the pointer and the keyboard.
class TileButton : public QAbstractButton {
public:
    TileButton(const QString& name, QWidget* tile)
        : QAbstractButton(tile)
    {
        setAccessibleName(name);
        setCursor(Qt::PointingHandCursor);
        setFocusPolicy(Qt::TabFocus);
        // Has the button repainted when the pointer enters or leaves, which `paintEvent` relies
        // on.
        setAttribute(Qt::WA_Hover);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        if (!underMouse() && !hasFocus())
            return;
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(resolved(Paper::keyFill, this), kFocusRing));
        // The pen runs along the middle of the line: inset by 1, half of its width, the ring stays
        // inside the widget.
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 7, 7);
    }
};

}

ActionTile::ActionTile(const Symbol& symbol, const QString& title, QWidget* parent)
    : PaperView(parent)
    , m_button(new TileButton(title, this))
    , m_keyCap(new PaperView)
    , m_key(new YieldingLabel({}, monospaced(10.5, TextFont::Weight::Medium), Paper::keyInk))
    , m_note(new YieldingLabel({}, { .size = 10.5 }, Paper::body))
    , m_faded(new QGraphicsOpacityEffect(this))
{
    setFill(Paper::tile);
    setEdge(Paper::tileEdge);
    setRadius(8);
    m_faded->setOpacity(0.5);
    // The effect covers the tile with all its children; `setHint` switches it.
    setGraphicsEffect(m_faded);

    m_keyCap->setFill(Paper::keyFill);
    m_keyCap->setRadius(4);
    QFont narrowed = m_key->font();
    narrowed.setLetterSpacing(QFont::PercentageSpacing, 96);     // so that the usual hints keep to one line
    m_key->setFont(narrowed);
    auto* cap = new QHBoxLayout(m_keyCap);
    cap->setContentsMargins(6, 2, 6, 2);
    cap->addWidget(m_key);

    auto* icon = new SymbolView(symbol, Paper::head);
    icon->setFlushLeft(true);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(10, 10, 10, 10);
    layout->setSpacing(3);
    layout->addWidget(icon);
    layout->addWidget(new Label(title, { .size = 12.5, .weight = TextFont::Weight::Semibold }, Paper::head));
    layout->addSpacing(4);
    layout->addWidget(m_keyCap, 0, Qt::AlignLeft);
    layout->addWidget(m_note, 0, Qt::AlignLeft);
    layout->addStretch();

    // The layout has made the other widgets children after the button, which puts them above it;
    // raised, it gets the clicks.
    m_button->raise();
    m_button->hide();
    connect(m_button, &QAbstractButton::clicked, this, [this] { tell(onPress); });
}

// Call it after `setHint`: the description is a copy of the key text at this moment.
void ActionTile::setPressable(bool pressable)
{
    m_button->setVisible(pressable);
    m_button->setAccessibleDescription(m_key->text());
}

void ActionTile::resizeEvent(QResizeEvent*)
{
    // The button is in no layout, so it is given the tile's size by hand.
    m_button->setGeometry(rect());
}

void ActionTile::setHint(const QString& key, const std::optional<QString>& note)
{
    m_key->setText(key);
    m_note->setText(note.value_or(QString()));
    m_keyCap->setVisible(!note);
    m_note->setVisible(note.has_value());
    // With the effect off the tile is at full strength; a note fades it to half.
    m_faded->setEnabled(note.has_value());
}

RecentRow::RecentRow(HistoryKind kind, QWidget* parent)
    : QPushButton(parent)
    , m_kind(kind)
    , m_preview(new Label({}, { .size = 11.5 }))
    , m_ago(new Label({}, monospaced(10, TextFont::Weight::Regular)))
    , m_glyph(new SymbolView({}, Paper::body, 13))
{
    setFlat(true);
    setCursor(Qt::PointingHandCursor);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);

    m_preview->setYields(true);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(6, 0, 6, 0);
    layout->setSpacing(7);
    layout->addWidget(m_preview, 1);
    layout->addWidget(m_ago);
    layout->addWidget(m_glyph);
    // The labels let the mouse through to the row, which is the button.
    for (QLabel* label : { m_preview, m_ago })
        label->setAttribute(Qt::WA_TransparentForMouseEvents);

    connect(this, &QPushButton::clicked, this, &RecentRow::activate);
    showCopied(false);
    setHover(false);
}

void RecentRow::setItem(const HistoryItem& item)
{
    // The age is renewed even for the same item, since time goes on. The rest is left alone then,
    // so a fresh copied mark survives.
    m_ago->setText(HomeView::relative(item.date));
    setAccessibleDescription(m_ago->text());
    if (item == m_item)
        return;
    m_item = item;
    m_preview->setText(item.preview());
    setAccessibleName((m_kind == HistoryKind::Dictations ? L("Copy") : L("Read again")) + ": " + item.text);
    setToolTip(tip(item.text));
    showCopied(false);
}

QSize RecentRow::sizeHint() const
{
    return { 200, 24 };
}

void RecentRow::activate()
{
    const QString text = m_item.text;     // the row may get another one meanwhile
    tell(onChoose, text);
    if (m_kind != HistoryKind::Dictations)
        return;
    showCopied(true);
    // The row may be deleted within these 1.2 seconds, hence the guarded pointer.
    platform::onMainAfter(kCopiedSeconds, [self = QPointer(this)] {
        if (self)
            self->showCopied(false);
    });
}

void RecentRow::showCopied(bool copied)
{
    const char* symbol = copied ? "checkmark" : m_kind == HistoryKind::Dictations ? "doc.on.doc" : "play.fill";
    m_glyph->setSymbol({ symbol, 10 });
    m_glyph->setAccessibleName(copied ? L("Copied") : QString());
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
    // The pointer wins over the focus: a filled row has no ring. The ring is inset by 1 so that
    // its 2 wide line is not cut off at the edge.
    painter.setPen(m_hover ? QPen(Qt::NoPen) : QPen(resolved(Paper::keyFill, this), kFocusRing));
    painter.setBrush(m_hover ? QBrush(resolved(Paper::acid, this)) : QBrush(Qt::NoBrush));
    const double inset = m_hover ? 0 : kFocusRing / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), 5, 5);
}
