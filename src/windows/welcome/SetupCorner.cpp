/*
 * Shows the progress of the download as a short label with a ring to its right, and the details as
 * a tooltip. apply() stores the fraction and sets the texts; paintEvent() draws the ring from the
 * stored fraction into a margin that the layout keeps free.
 */
#include "windows/welcome/SetupCorner.h"

#include <QPainter>

#include "panel/controls/Label.h"
#include "panel/look/Appearances.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

constexpr int kRingSide = 14;

// Expects that something is still being downloaded: a ready voice is taken to mean that only
// dictation's model is outstanding.
QString whatIsMissing(const WelcomeState& state)
{
    if (state.voiceReady)
        return L("The natural voice is ready. Dictation's model is still downloading.");
    if (state.dictationReady)
        return L("Dictation is ready. The natural voice is still downloading, and reading switches to it by itself.");
    return L("The natural voice is downloading. Reading switches to it by itself.");
}

}

SetupCorner::SetupCorner(QWidget* parent)
    : QWidget(parent)
    , m_label(new Label({}, { .size = 11 }, SystemColor::kSecondaryLabel))
{
    QBoxLayout* row = WelcomeViews::row(0, this);
    // Leaves 14 + 6 = 20 pixels on the right for the ring and its gap. The strut below keeps the
    // row at least as high as the ring.
    row->setContentsMargins(0, 0, kRingSide + 6, 0);
    row->addStrut(kRingSide);
    row->addWidget(m_label);
}

void SetupCorner::apply(const WelcomeState& state)
{
    const std::optional<QString> problem = state.downloadProblem();
    m_fraction = state.installFraction.value_or(0);
    m_label->setText(problem ? L("Setup paused") : L("Setting up %d%%", WelcomeViews::percent(m_fraction)));
    setToolTip(problem.value_or(whatIsMissing(state)));
    // The new text may need another width. The repaint is asked for separately, because the
    // fraction can change while the size stays the same.
    adjustSize();
    update();
}

void SetupCorner::paintEvent(QPaintEvent*)
{
    constexpr int kQuarter = 90 * 16;
    const QRectF ring =
        QRectF(width() - kRingSide, (height() - kRingSide) / 2.0, kRingSide, kRingSide).adjusted(1, 1, -1, -1);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(resolved(SystemColor::kSeparator, this), 2));
    painter.drawEllipse(ring);
    painter.setPen(QPen(resolved(Paper::keyFill, this), 2, Qt::SolidLine, Qt::FlatCap));
    // Qt counts angles in sixteenths of a degree, from three o'clock and counter-clockwise. So the
    // arc starts at the top, and the minus sign makes it run clockwise: a fraction of 0.25 gives
    // -1440, a quarter turn.
    painter.drawArc(ring, kQuarter, -int(4 * kQuarter * m_fraction));
}
