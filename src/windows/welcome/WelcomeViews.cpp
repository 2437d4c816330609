/*
 * Builds the small parts that the pages are put together from. Plain functions make layouts and
 * views for the caller to place, while `Keycap` and `ProblemNote` are widgets whose text can
 * change after they are built.
 */
#include "windows/welcome/WelcomeViews.h"

#include <cmath>

#include <QPainter>

#include "panel/controls/Label.h"
#include "panel/look/Appearances.h"
#include "panel/look/Symbols.h"

namespace WelcomeViews {

static QBoxLayout* box(QBoxLayout::Direction direction, int spacing, QWidget* owner)
{
    auto* layout = new QBoxLayout(direction, owner);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(spacing);
    return layout;
}

QBoxLayout* row(int spacing, QWidget* owner)
{
    return box(QBoxLayout::LeftToRight, spacing, owner);
}

QBoxLayout* column(int spacing, QWidget* owner)
{
    return box(QBoxLayout::TopToBottom, spacing, owner);
}

PaperView* card(const Color& fill, double radius, const std::optional<Color>& edge)
{
    auto* view = new PaperView;
    view->setFill(fill);
    view->setEdge(edge);
    view->setRadius(radius);
    return view;
}

// Cuts the text at the first "%@" only: "Hold %@ and speak" gives a label "Hold", the view and a
// label "and speak". Empty parts give no label, and without a "%@" the whole text comes before the
// view.
std::vector<QWidget*> stepViews(const QString& format, QWidget* around)
{
    std::vector<QWidget*> views;
    const auto addText = [&](const QString& text) {
        if (!text.isEmpty())
            views.push_back(new YieldingLabel(text));
    };
    addText(format.section("%@", 0, 0).trimmed());
    views.push_back(around);
    addText(format.section("%@", 1).trimmed());
    return views;
}

// Rounds to the nearest, so 0.126 gives 13 and 0.996 already gives 100.
int percent(double fraction)
{
    return int(std::lround(fraction * 100));
}

}

Keycap::Keycap(const QString& text, QWidget* parent)
    : QWidget(parent)
    , m_label(new Label(text, { TextFont::Face::Monospaced, 14, TextFont::Weight::Semibold }))
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    QBoxLayout* row = WelcomeViews::row(0, this);
    row->setContentsMargins(10, 4, 10, 6);
    row->addWidget(m_label);
}

void Keycap::setText(const QString& text)
{
    m_label->setText(text);
}

void Keycap::paintEvent(QPaintEvent*)
{
    constexpr double kRadius = 6, kDrop = 1.5;
    // Half a pixel in, the thin outline falls on whole pixels; the bottom gives up 1.5 more for
    // the shadow, which is drawn first and then covered by the cap.
    const QRectF cap = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5 - kDrop);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(SystemColor::kBlack.withAlpha(0.22), this));
    painter.drawRoundedRect(cap.translated(0, kDrop), kRadius, kRadius);
    painter.setPen(resolved(SystemColor::kSeparator, this));
    painter.setBrush(resolved(SystemColor::kTextBackground, this));
    painter.drawRoundedRect(cap, kRadius, kRadius);
}

ProblemNote::ProblemNote(QWidget* parent)
    : PaperView(parent)
    , m_label(new WrappingLabel({}, { .size = 12 }))
{
    setFill(SystemColor::kOrange.withAlpha(0.14));
    setRadius(8);
    QBoxLayout* row = WelcomeViews::row(8, this);
    row->setContentsMargins(10, 7, 14, 7);
    row->addWidget(new SymbolView({ "exclamationmark.triangle" }, SystemColor::kOrange));
    row->addWidget(m_label, 1);
    hide();
}

void ProblemNote::setText(const std::optional<QString>& text)
{
    m_label->setText(text.value_or(QString()));
    // An empty text that is present still shows the note; only `nullopt` hides it.
    setVisible(text.has_value());
}

QStringList ProblemNote::driverState() const
{
    // `simplified` turns line breaks into spaces, so the text stays on one line.
    return isHidden() ? QStringList() : QStringList { "problem=" + m_label->text().simplified() };
}
