#include "connect_ui/pill/ConnectPillView.h"

#include <cmath>
#include <utility>

#include <QHBoxLayout>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>

#include "connect_ui/ProgramIconView.h"
#include "connect_ui/ShownText.h"
#include "connect_ui/pill/ConnectPillLook.h"
#include "foundation/Tell.h"
#include "foundation/settings/Speeds.h"
#include "foundation/text/L10n.h"
#include "panel/controls/PopUpAccess.h"
#include "panel/controls/Spinner.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/voices/VoicePickerButton.h"
#include "platform/text/Unicode.h"

namespace {

namespace Look = ConnectPillLook;
using Weight = TextFont::Weight;

constexpr size_t kVoiceMaxCharacters = 9;
constexpr int kVoiceMaxWidth = 110;

void addChoice(QMenu& menu, const QString& title, const QVariant& value, bool isCurrent)
{
    QAction* item = menu.addAction(QString(title).replace('&', "&&"));
    item->setData(value);
    item->setCheckable(true);
    item->setChecked(isCurrent);
}

// Opens the menu with its checked item over the button. Without room for that it opens above the pill, so that a second
// click on the button chooses nothing.
void popUp(QMenu* menu, const QWidget& button)
{
    const QList<QAction*> items = menu->actions();
    const auto checked = std::ranges::find_if(items, &QAction::isChecked);
    QAction* current = checked == items.end() ? nullptr : *checked;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setPalette(button.palette());

    const int height = menu->sizeHint().height();
    QPoint corner = button.mapToGlobal(QPoint(4, 4 - menu->actionGeometry(current).y()));
    if (corner.y() + height > button.screen()->availableGeometry().bottom())
        corner.setY(button.window()->y() - 4 - height);
    menu->popup(corner);
    menu->setActiveAction(current);     // from where the arrow keys go on
}

}

ConnectPillView::ConnectPillView(QWidget* parent)
    : QWidget(parent)
    , iconView(new ProgramIconView(18, this))
    , previousButton(new ConnectPillButton(L("Previous sentence"), Look::glyph, this))
    , playButton(new ConnectPillButton(L("Pause"), Look::playGlyph, this))
    , nextButton(new ConnectPillButton(L("Next sentence"), Look::glyph, this))
    , speedButton(new ConnectPillButton(L("Speed"), Look::text, this))
    , voiceButton(new ConnectPillButton(L("Voice"), Look::text, this))
    , stopButton(new ConnectPillButton(L("Stop reading"), Look::stop, this))
    , m_spinner(new Spinner(playButton))
{
    setAccessibleName(L("Reading controls"));
    PopUpAccess::offer(*speedButton);
    PopUpAccess::offer(*voiceButton);
    dressButtons();
    layOut();
    connect(previousButton, &QPushButton::clicked, this, [this] { tell(onPrevious); });
    connect(playButton, &QPushButton::clicked, this, [this] { tell(onPlayPause); });
    connect(nextButton, &QPushButton::clicked, this, [this] { tell(onNext); });
    connect(speedButton, &QPushButton::clicked, this, &ConnectPillView::openSpeedMenu);
    connect(voiceButton, &QPushButton::clicked, this, &ConnectPillView::openVoiceMenu);
    connect(stopButton, &QPushButton::clicked, this, [this] { tell(onStop); });
}

void ConnectPillView::dressButtons()
{
    previousButton->setSymbol(Symbol { "backward.end.fill", 12.5, Weight::Semibold });
    nextButton->setSymbol(Symbol { "forward.end.fill", 12.5, Weight::Semibold });
    stopButton->setSymbol(Symbol { "xmark", 11, Weight::Semibold });

    playButton->prominent = true;
    m_spinner->setPalette(Appearances::palette(Appearance::Light));     // the accent is light in both appearances
    m_spinner->setAttribute(Qt::WA_TransparentForMouseEvents);

    speedButton->setFont(Fonts::system(11.5, Weight::Semibold));
    speedButton->capsuleWidth = 40;

    voiceButton->setFont(Fonts::system(11.5, Weight::Medium));
    voiceButton->setSymbol(Symbol { "chevron.up.chevron.down", 7.5, Weight::Bold });
    voiceButton->capsuleFills = true;
}

void ConnectPillView::layOut()
{
    setFixedHeight(kHeight);
    for (ConnectPillButton* button : { previousButton, playButton, nextButton, stopButton })
        button->setFixedWidth(29);
    speedButton->setFixedWidth(44);
    voiceButton->setMinimumWidth(38);
    voiceButton->setMaximumWidth(kVoiceMaxWidth);
    voiceButton->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    m_spinner->resize(m_spinner->sizeHint());
    m_spinner->move(playButton->rect().center() - m_spinner->rect().center());

    auto* divider = new PaperView;
    divider->setFill(Look::separator);
    divider->setFixedSize(1, 16);
    divider->setAttribute(Qt::WA_TransparentForMouseEvents);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(11, 3, 4, 3);
    row->setSpacing(0);
    row->addWidget(iconView);
    row->addSpacing(9);
    row->addWidget(divider);
    row->addSpacing(4);
    for (ConnectPillButton* button : { previousButton, playButton, nextButton, speedButton, voiceButton })
        row->addWidget(button);
    row->addSpacing(2);
    row->addWidget(stopButton);
}

void ConnectPillView::apply(const ConnectPillModel& model)
{
    const std::optional<ConnectPillModel> before = std::exchange(m_model, model);
    const auto changed = [&](auto field) { return !before || (*before).*field != model.*field; };

    if (changed(&ConnectPillModel::appPath))
        iconView->showProgram(model.appPath);
    if (changed(&ConnectPillModel::phase))
        showPhase(model);
    if (changed(&ConnectPillModel::voiceID))
        showVoice(model.voiceID);
    if (changed(&ConnectPillModel::rate)) {
        speedButton->setText(model.rateTitle());
        speedButton->setLabel(L("Speed: %@", model.rateTitle()));
    }
    if (changed(&ConnectPillModel::appName)) {
        iconView->setToolTip(ShownText::toolTip(model.appName));
        iconView->setAccessibleName(model.appName);
    }
    previousButton->setEnabled(model.canPrevious());
    playButton->setEnabled(model.playEnabled());
    nextButton->setEnabled(model.canNext());
    speedButton->setEnabled(model.live());
    voiceButton->setEnabled(model.canChangeVoice());
    stopButton->setEnabled(model.canStop());
    update();
}

void ConnectPillView::showPhase(const ConnectPillModel& model)
{
    playButton->setLabel(model.playLabel());
    playButton->setSymbol(
        model.showsSpinner() ? std::nullopt : std::optional(Symbol { model.playSymbol(), 12, Weight::Semibold }));
    m_spinner->setTurning(model.showsSpinner());
}

void ConnectPillView::showVoice(const std::optional<QString>& voice)
{
    const QString name = voice ? VoicePickerButton::displayName(*voice) : QString();
    voiceButton->setText(name.isEmpty() ? L("Voice") : shortVoiceName(name));
    voiceButton->setToolTip(L("Choose a voice"));
    voiceButton->setAccessibleName(name.isEmpty() ? L("Voice") : L("Voice: %@", name));
}

QString ConnectPillView::shortVoiceName(const QString& name)
{
    const std::vector<qsizetype> starts = platform::unicode::characterBoundaries(name);
    const size_t characters = starts.size() - 1;
    return characters <= kVoiceMaxCharacters + 1 ? name : name.left(starts[kVoiceMaxCharacters]) + "…";
}

QMenu* ConnectPillView::speedMenu(double rate, QWidget* parent)
{
    const std::vector<double>& steps = ConnectPillModel::rateSteps();
    const double nearest = std::ranges::min(steps, {}, [rate](double step) { return std::abs(step - rate); });
    auto* menu = new QMenu(parent);
    for (const double step : steps)
        addChoice(*menu, speedTitle(step), step, step == nearest);
    return menu;
}

QMenu* ConnectPillView::voiceMenu(const ConnectVoiceChoices& choices, QWidget* parent)
{
    auto* menu = new QMenu(parent);
    if (choices.language)
        menu->addAction(L("Voice for %@", *choices.language))->setEnabled(false);
    for (const auto& [heading, voices] : choices.sections) {
        if (heading) {
            if (!menu->isEmpty())
                menu->addSeparator();
            menu->addAction(*heading)->setEnabled(false);
        }
        for (const VoiceOption& voice : voices)
            addChoice(*menu, voice.label(), voice.id, voice.id == choices.current);
    }
    return menu;
}

void ConnectPillView::openSpeedMenu()
{
    QMenu* menu = speedMenu(m_model ? m_model->rate : 1.0, speedButton);
    connect(menu, &QMenu::triggered, this, [this](const QAction* item) { tell(onRate, item->data().toDouble()); });
    popUp(menu, *speedButton);
}

void ConnectPillView::openVoiceMenu()
{
    const std::optional<ConnectVoiceChoices> choices = voiceChoices ? voiceChoices() : std::nullopt;
    if (!choices)
        return;
    QMenu* menu = voiceMenu(*choices, voiceButton);
    connect(menu, &QMenu::triggered, this, [this](const QAction* item) { tell(onVoice, item->data().toString()); });
    popUp(menu, *voiceButton);
}

void ConnectPillView::paintEvent(QPaintEvent*)
{
    constexpr double kInset = Look::edgeWidth / 2;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(Look::fill, this));
    painter.drawRoundedRect(rect(), Look::cornerRadius, Look::cornerRadius);

    if (m_model && m_model->live() && m_model->progress > 0) {
        const double length = std::max(2.0, (width() - height()) * std::min(m_model->progress, 1.0));
        const double top = height() - Look::edgeWidth - Look::progressHeight;
        painter.setBrush(resolved(Look::progress, this));
        painter.drawRoundedRect(QRectF(height() / 2.0, top, length, Look::progressHeight), 1, 1);
    }
    painter.setPen(QPen(resolved(Look::edge, this), Look::edgeWidth));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(rect()).adjusted(kInset, kInset, -kInset, -kInset), Look::cornerRadius - kInset,
        Look::cornerRadius - kInset);
}

void ConnectPillView::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton)
        m_grip = event->globalPosition().toPoint() - window()->pos();
}

void ConnectPillView::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_grip)
        return;
    m_dragged = true;
    tell(onDragged, event->globalPosition().toPoint() - *m_grip);
}

void ConnectPillView::mouseReleaseEvent(QMouseEvent*)
{
    m_grip.reset();
    if (std::exchange(m_dragged, false))
        tell(onMoved);
}
