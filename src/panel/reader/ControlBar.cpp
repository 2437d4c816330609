/*
 * Builds the row of reading controls and turns what the user does with them into callbacks. The
 * constructor makes the controls that are kept as members, then fill() makes the rest, puts all in
 * a row and connects them. Most presses go to the owner's ReaderActions, while the follow and size
 * buttons report to the bar's own onFollow and onSize. State comes back through the setters and
 * show methods, which the owner calls to bring the controls in line.
 */
#include "panel/reader/ControlBar.h"

#include <cmath>

#include <QHBoxLayout>
#include <QPainter>
#include <QPainterPath>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/SpeedPopUp.h"
#include "panel/look/Fonts.h"
#include "panel/voices/VoicePickerButton.h"

namespace {

constexpr int kSpacing = 8;
// The bar reports this as a step, negative for smaller, and keeps no text size of its own.
constexpr double kTextStep = 0.1;

BarButton* titled(const QString& title, const QString& name, double size = 13)
{
    auto* button = new BarButton(title);
    button->setFont(Fonts::system(size));
    button->setAccessibleName(name);
    return button;
}

// The picture is used if the symbol exists, else the label is the button's text. The label is also
// set as tooltip and accessible name, so a button with only a picture still has words.
void give(BarButton& button, const ControlBar::Face& face)
{
    const Symbol symbol { face.symbol };
    if (symbol.exists())
        button.setSymbol(symbol);
    else
        button.setText(face.label);
    button.setAccessibleName(face.label);
    button.setToolTip(face.label);
}

BarButton* pictured(const QString& symbol, const QString& label)
{
    auto* button = new BarButton;
    give(*button, { symbol, label });
    return button;
}

}

// The lambdas hold `actions` by reference, so that object must outlive the bar. Its callbacks are
// looked up at the time of a press, so they may be set or replaced after the bar is built.
ControlBar::ControlBar(const ReaderActions& actions, QWidget* parent)
    : QWidget(parent)
    , m_play(titled(L("Pause"), {}))
    , m_speed(new SpeedPopUp([&actions](double speed) { tell(actions.onSpeed, speed); }))
    , m_readAs(new PopUpButton)
    , m_voice(new VoicePickerButton)
    , m_follow(new BarButton)
    , m_size(new BarButton)
{
    // Wide enough for both titles: the controls beside it stay where they are.
    const int pauseWidth = m_play->sizeHint().width();
    // The button was made with the title "Pause" so that its width could be measured. This puts in
    // the other title, the next line takes the wider of the two, and the bar starts out showing
    // "Play".
    setPlaying(false);
    m_play->setMinimumWidth(std::max(pauseWidth, m_play->sizeHint().width()));

    m_readAs->setToolTip(L("Read as"));
    m_readAs->setAccessibleName(L("Read as"));
    m_follow->setCheckable(true);
    m_follow->setAccessibleName(L("Follow along"));
    fill(actions);
}

void ControlBar::fill(const ReaderActions& actions)
{
    BarButton* home = pictured("house", L("Home"));
    home->setToolTip(L("Back to Quorvane"));
    BarButton* previous = titled("◀", L("Previous sentence"));
    BarButton* next = titled("▶", L("Next sentence"));
    BarButton* smaller = titled("A−", L("Smaller text"), 11);
    BarButton* bigger = titled("A+", L("Larger text"), 15);
    m_settings = pictured("gearshape", L("Settings"));

    // The controls were made without a parent; adding them to the layout of this widget makes the
    // bar their parent, which then deletes them.
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(kSpacing);
    for (QWidget* view : std::initializer_list<QWidget*> { home, previous, m_play, next, m_speed, m_readAs, m_voice })
        row->addWidget(view);
    // Pushes the second group to the right edge. This layout item has no widget, which buttons()
    // has to allow for.
    row->addStretch();
    for (QWidget* view : { m_follow, smaller, bigger, m_size, m_settings })
        row->addWidget(view);

    const auto press = [this](BarButton* button, auto action) {
        connect(button, &QAbstractButton::clicked, this, action);
    };
    press(home, [&actions] { tell(actions.onHome); });
    press(previous, [&actions] { tell(actions.onPrev); });
    press(m_play, [&actions] { tell(actions.onPlayToggle); });
    press(next, [&actions] { tell(actions.onNext); });
    press(smaller, [&actions] { tell(actions.onTextSize, -kTextStep); });
    press(bigger, [&actions] { tell(actions.onTextSize, kTextStep); });
    press(m_settings, [&actions] { tell(actions.onSettings); });
    // A checkable button flips before it emits clicked, so isChecked() is already the state the
    // user wants. The owner confirms or corrects it through showFollowing().
    press(m_follow, [this] { tell(onFollow, m_follow->isChecked()); });
    press(m_size, [this] { tell(onSize); });
    m_voice->onPick = [&actions](const QString& voice) { tell(actions.onVoice, voice); };
    // The index is not used, because the separator counts as an entry too. The value tells the
    // choice: the "Auto" entry is given no code, so it is reported as nullopt.
    m_readAs->onSelect = [this, &actions](int) {
        const QVariant code = m_readAs->selectedValue();
        tell(actions.onReadAs, code.isValid() ? std::optional(code.toString()) : std::nullopt);
    };
}

void ControlBar::setPlaying(bool playing)
{
    m_play->setText(playing ? L("Pause") : L("Play"));
}

void ControlBar::setReadAs(const std::vector<ProviderRegistry::ReadAsItem>& languages, const QString& detected,
    const std::optional<QString>& selected)
{
    // With fewer than two languages there is nothing to choose. The menu is disabled and shows one
    // title: the single language, or the detected one if the list is empty.
    m_readAs->setEnabled(languages.size() > 1);
    if (languages.size() < 2)
        return m_readAs->setItems({ { .title = languages.empty() ? detected : languages.front().name } });

    std::vector<PopUpButton::Item> items { { .title = L("Auto (%@)", detected) }, PopUpButton::Item::separator() };
    for (const ProviderRegistry::ReadAsItem& language : languages) {
        const QString missing = L("This language's voice isn't ready on this Mac yet.");
        // A language that has no voice ready stays in the list, with a text that says why.
        items.push_back({ language.name, language.code, language.speaks, language.speaks ? QString() : missing });
    }
    m_readAs->setItems(std::move(items));
    // Comes after setItems(), since the value is looked for among the new entries.
    if (selected)
        m_readAs->selectValue(*selected);
}

std::vector<BarButton*> ControlBar::buttons() const
{
    std::vector<BarButton*> buttons;
    // Walking the layout gives the order on screen. The cast yields null for the stretch and for
    // other kinds of controls, which are skipped.
    for (int place = 0; place < layout()->count(); ++place)
        if (auto* button = dynamic_cast<BarButton*>(layout()->itemAt(place)->widget()))
            buttons.push_back(button);
    return buttons;
}

QStringList ControlBar::readAsTitles() const
{
    QStringList titles;
    for (const PopUpButton::Item& item : m_readAs->items()) {
        // Each entry adds one title, so the number of titles so far is the index of this entry,
        // separators included. After "Auto" and the line, the first language is compared as index
        // 2.
        const bool isChosen = titles.size() == m_readAs->selectedIndex();
        titles += item.isSeparator ? "—" : (isChosen ? "✓ " : "  ") + item.title;
    }
    return titles;
}

void ControlBar::selectSpeed(double speed)
{
    m_speed->selectValue(speed);
}

void ControlBar::showFollowing(bool on, bool enabled)
{
    // setChecked() does not emit clicked, so showing a state does not call onFollow again.
    m_follow->setChecked(on);
    m_follow->setGlyph(followGlyph(on), { 18, 18 });
    // `on` is tested first, so `enabled` matters only when the view is not following: it tells a
    // pause from being switched off.
    m_follow->setToolTip(on ? L("Auto-scroll is on: the text follows the voice")
            : enabled       ? L("Auto-scroll is paused while you look elsewhere: click to return to the voice")
                            : L("Auto-scroll is off: the text stays where you leave it"));
}

void ControlBar::showSize(const Face& face)
{
    give(*m_size, face);
}

// A page with the letter A, and in front of it the arrow that shows a place: filled while the text follows.
QImage ControlBar::followGlyph(bool on, double side)
{
    constexpr double kGrid = 34;
    constexpr int kScale = 2;
    // A side of 18 gives 36 pixels; a fractional size is rounded up so that nothing is cut off.
    // The pixel ratio set below lets the painter go on counting in points.
    const int pixels = int(std::ceil(side * kScale));
    QImage glyph(pixels, pixels, QImage::Format_ARGB32_Premultiplied);
    glyph.setDevicePixelRatio(kScale);
    glyph.fill(Qt::transparent);

    QPainter painter(&glyph);
    painter.setRenderHint(QPainter::Antialiasing);
    // From here on coordinates lie on a grid of 34 by 34, whatever the side: at 18 points one unit
    // is about 0.53 points.
    painter.scale(side / kGrid, side / kGrid);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawRoundedRect(QRectF(1, 2, 20, 20), 4, 4);

    QPainterPath letter;
    letter.addText(QPointF(0, 0), Fonts::system(15, TextFont::Weight::Bold), "A");
    letter.translate(QPointF(11, 12) - letter.boundingRect().center());
    // This mode erases what is drawn, so the letter becomes a hole in the page through which the
    // button's ground shows.
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    painter.drawPath(letter);

    QPainterPath arrow;
    arrow.addPolygon(QPolygonF { { 32, 15 }, { 25, 32 }, { 22.5, 24.5 }, { 15, 22 }, { 32, 15 } });
    // Still erasing: the wide pen clears the arrow's place and a rim around it. The arrow is then
    // drawn with a pen of 2, which leaves a gap of (6.5 - 2) / 2 = 2.25 units between it and the
    // page.
    painter.setPen(QPen(Qt::black, 6.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPath(arrow);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    painter.setPen(QPen(Qt::black, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(on ? QBrush(Qt::black) : QBrush(Qt::NoBrush));
    painter.drawPath(arrow);
    return glyph;
}
