/*
 * Draws a wide button with a title and, below it, either a subtitle or a progress bar. The
 * constructor builds both lines and setProgress decides which one shows. paintEvent paints just
 * the ground and the edge; the labels and the bar are child widgets on top. describe hands the
 * visible line to screen readers, so whatever changes that line has to call it afterwards.
 */
#include "windows/welcome/ChoiceTile.h"

#include <QBoxLayout>
#include <QEvent>
#include <QGraphicsOpacityEffect>
#include <QPainter>
#include <QProgressBar>

#include "panel/controls/Label.h"
#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

constexpr double kRadius = 8;

// The usual bar is of the accent, which would not show on it.
class InkBar : public QProgressBar {
protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        // Half the height makes the ends full half circles: 2.5 for a bar of 5.
        const double radius = height() / 2.0;
        painter.setBrush(resolved(Paper::ink.withAlpha(0.18), this));
        painter.drawRoundedRect(rect(), radius, radius);
        painter.setBrush(resolved(Paper::ink, this));
        // Takes the value as a percentage, which fits the default range of 0 to 100: at 25, a bar
        // 120 wide is filled to 30.
        painter.drawRoundedRect(QRectF(0, 0, width() * value() / 100.0, height()), radius, radius);
    }
};

// On the accent, text and edge are ink of some opacity; elsewhere the plain colour is used.
Color ink(bool prominent, double alphaOnAccent, const Color& plain)
{
    return prominent ? Paper::ink.withAlpha(alphaOnAccent) : plain;
}

}

ChoiceTile::ChoiceTile(const QString& title, const QString& subtitle, bool prominent, QWidget* parent)
    : QAbstractButton(parent)
    , m_prominent(prominent)
    , m_title(new Label({}, { .weight = TextFont::Weight::Semibold }, ink(prominent, 1, SystemColor::kLabel)))
    , m_subtitle(new Label({}, { .size = 11 }, ink(prominent, 0.7, SystemColor::kSecondaryLabel)))
    , m_barRow(new QWidget)
    , m_bar(new InkBar)
    , m_barDetail(new Label(
          {}, { .size = 10.5, .weight = TextFont::Weight::Medium }, ink(prominent, 0.75, SystemColor::kSecondaryLabel)))
    , m_dimmed(new QGraphicsOpacityEffect(this))
{
    setFixedHeight(58);
    // The layout alone sets the width, so a long title does not make one tile wider than its
    // neighbours.
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    setCursor(Qt::PointingHandCursor);
    // Focus comes by Tab and not by a click, so a click does not bring up the focus edge.
    setFocusPolicy(Qt::TabFocus);
    m_dimmed->setOpacity(0.55);
    // Off while the tile is enabled; changeEvent turns it on when the tile is disabled.
    m_dimmed->setEnabled(false);
    setGraphicsEffect(m_dimmed);

    m_bar->setFixedHeight(5);
    m_bar->setMaximumWidth(120);
    m_bar->setMinimumWidth(60);
    QBoxLayout* row = WelcomeViews::row(8, m_barRow);
    row->addStretch();
    row->addWidget(m_bar, 1);
    row->addWidget(m_barDetail);
    row->addStretch();

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(10, 0, 10, 0);
    column->setSpacing(4);
    column->addStretch();
    for (Label* label : { m_title, m_subtitle }) {
        label->setAlignment(Qt::AlignCenter);
        label->setYields(true);
        column->addWidget(label);
    }
    column->addWidget(m_barRow);
    column->addStretch();

    // The setters come last because they write to the labels and read which line is hidden.
    // Without the last one, the empty bar would show beside the subtitle.
    setTitle(title);
    setSubtitle(subtitle);
    setProgress(std::nullopt);
}

void ChoiceTile::setTitle(const QString& title)
{
    // paintEvent does not draw the button's own text, but Qt gives it to screen readers as the
    // name.
    setText(title);
    m_title->setText(title);
}

void ChoiceTile::setSubtitle(const QString& subtitle)
{
    // During progress this changes the hidden label only; describe goes on reporting the
    // percentage.
    m_subtitle->setText(subtitle);
    describe();
}

QString ChoiceTile::subtitle() const
{
    return m_subtitle->text();
}

void ChoiceTile::setSelected(bool selected)
{
    m_selected = selected;
    update();
}

void ChoiceTile::setProgress(const std::optional<double>& fraction, const std::optional<QString>& eta)
{
    // Just one of the two lines shows. With a percent of 42 and an eta of "2 min", the detail
    // reads "42% · 2 min"; without a fraction the subtitle returns.
    m_subtitle->setVisible(!fraction);
    m_barRow->setVisible(fraction.has_value());
    if (fraction) {
        const int percent = WelcomeViews::percent(*fraction);
        m_bar->setValue(percent);
        m_barDetail->setText(QString::number(percent) + '%' + (eta ? " · " + *eta : QString()));
    }
    describe();
}

// A screen reader does not look inside a button.
void ChoiceTile::describe()
{
    // isHidden asks about the label itself. isVisible would also be false while the window is not
    // yet open, and the wrong line would be picked.
    const QString shown = (m_subtitle->isHidden() ? m_barDetail : m_subtitle)->text();
    if (shown != accessibleDescription())
        setAccessibleDescription(shown);
}

void ChoiceTile::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::EnabledChange)
        m_dimmed->setEnabled(!isEnabled());
    QAbstractButton::changeEvent(event);
}

void ChoiceTile::paintEvent(QPaintEvent*)
{
    // A prominent tile shows its selection by a thicker edge, since its fill is the same either
    // way; a plain one shows it by the fill.
    const double width = m_prominent && m_selected ? 2.5 : 1.5;
    const Color fill = m_prominent ? Paper::acid : m_selected ? kHighlightSentenceBG : SystemColor::kClear;
    const Color edge = hasFocus() ? SystemColor::kAccent : ink(m_prominent, 0.9, SystemColor::kSeparator);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(resolved(edge, this), width));
    painter.setBrush(resolved(fill, this));
    // A pen straddles its path, so half of it would be cut off at the border. With a width of 1.5
    // the path moves in by 0.75 and its radius is 7.25, which leaves the outer corner at 8.
    const double inset = width / 2;
    painter.drawRoundedRect(QRectF(rect()).adjusted(inset, inset, -inset, -inset), kRadius - inset, kRadius - inset);
}
