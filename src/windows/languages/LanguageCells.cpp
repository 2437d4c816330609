/*
 * Builds the widgets that fill the rows of a language list: a name with a mark for the primary
 * language, and the buttons for hearing and improving a voice. The cells only show; whoever makes
 * them connects the buttons and swaps the play symbol when playback changes.
 */
#include "windows/languages/LanguageCells.h"

#include <QHBoxLayout>
#include <QPainter>

#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"
#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"

namespace {

constexpr int kButtonHeight = 20;

}

PrimaryMark::PrimaryMark(int lineHeight, QWidget* parent)
    : QWidget(parent)
{
    setFixedSize(kWidth, lineHeight);
    setToolTip(L("Primary language"));
    setAccessibleName(L("Primary language"));
}

void PrimaryMark::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const auto draw = [&](const char* symbol, const Color& color) {
        Symbol { symbol, 12, TextFont::Weight::Semibold }.paint(
            painter, QRectF(rect()).center(), resolved(color, this));
    };
    // The filled star goes first and the outline over it, in the light appearance alone. Colors
    // are resolved against this widget at each paint, so they follow its appearance.
    draw(kSymbols[0], Paper::acid);
    if (Appearances::of(this) == Appearance::Light)
        draw(kSymbols[1], Paper::ink);
}

PreviewCell::PreviewCell(const QString& symbol, bool offersImprovement, QWidget* parent)
    : QWidget(parent)
    , play(Form::smallButton({}, L("Hear this voice")))
    , improve(offersImprovement ? Form::smallButton(L("Improve…")) : nullptr)
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(4);
    // The second pointer is null when no improvement is offered, so the loop has to skip it.
    for (BarButton* button : { play, improve }) {
        if (!button)
            continue;
        button->setFixedHeight(kButtonHeight);
        layout->addWidget(button);
    }
    layout->addStretch();
    setSymbol(symbol);
}

void PreviewCell::setSymbol(const QString& symbol)
{
    play->setSymbol({ symbol, 10, TextFont::Weight::Semibold });
}

QWidget* LanguageCells::settingsName(const QString& name, bool primary)
{
    auto* label = new Label(name, { .size = 12 });
    label->setYields(true);
    label->setToolTip(name);
    // Rows without the star get an empty widget in its place; otherwise their names would start
    // further left.
    QWidget* mark = primary ? new PrimaryMark(label->sizeHint().height()) : new QWidget;
    mark->setFixedWidth(PrimaryMark::kWidth);     // so that all names line up
    QWidget* cell = Form::line({ mark, label }, 4);
    cell->layout()->setContentsMargins(6, 0, 2, 0);
    return cell;
}

QWidget* LanguageCells::onboardingName(const QString& name, bool primary)
{
    auto* label = new Label(name, { .weight = primary ? TextFont::Weight::Semibold : TextFont::Weight::Regular });
    label->setYields(true);
    Form::Views lines { nullptr, label, nullptr };
    // Goes in before the closing null, which gives null, name, "Primary", null and keeps both
    // labels together between the two ends.
    if (primary)
        lines.insert(lines.end() - 1, new Label(L("Primary"), { .size = 10.5 }, SystemColor::kSecondaryLabel));
    QWidget* cell = Form::column(lines, 0);
    cell->layout()->setContentsMargins(8, 0, 8, 0);
    return cell;
}
