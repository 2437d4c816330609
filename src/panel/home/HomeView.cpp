/*
 * Builds the Home card once and then fills it from a `HomeState` as often as needed. The
 * constructor makes the widgets, `build` wires them and lays them out, and `apply` sets texts and
 * shows or hides rows. What the user does goes the other way and reaches the owner through the
 * view's callbacks. `fittingHeight` then tells how tall the card has to be for what it shows.
 */
#include "panel/home/HomeView.h"

#include <QBoxLayout>
#include <QShortcut>

#include "foundation/Tell.h"
#include "panel/controls/Form.h"
#include "panel/controls/SpeedPopUp.h"
#include "panel/controls/Spinner.h"
#include "panel/home/HomeHistory.h"
#include "panel/voices/VoicePickerButton.h"

namespace {

// Hands the layout back, so that it can be made and set up in one expression.
QBoxLayout* withMargins(QBoxLayout* layout, int left, int top, int right, int bottom, int spacing)
{
    layout->setContentsMargins(left, top, right, bottom);
    layout->setSpacing(spacing);
    return layout;
}

}

HomeView::HomeView(QWidget* parent)
    : PaperView(parent)
    , m_statusDot(new PaperView)
    , m_statusTitle(new Label({}, { .size = 13.5, .weight = TextFont::Weight::Semibold }, Paper::head))
    , m_statusDetail(new Label({}, { .size = 11 }, Paper::dim))
    , m_spinner(new Spinner)
    , m_settings(new QuietIconButton({ "gearshape", 13 }, L("Settings…")))
    , m_updateTitle(new YieldingLabel({}, { .size = 11.5 }, Paper::head))
    , m_update(updateRow())
    , m_installNote(new WrappingLabel({}, { .size = 11.5 }, Paper::body))
    , m_accessibility(grantRow("lock.shield", L("Accessibility"), Permission::Accessibility))
    , m_accessibilityReason(new WrappingLabel({}, { .size = 12.5 }, Paper::head))
    , m_microphone(grantRow("mic.slash", L("No microphone found"), Permission::Microphone))
    , m_dictate(new ActionTile({ "mic", 15 }, L("Dictate")))
    , m_readAloud(new ActionTile({ "speaker.wave.2", 15 }, L("Read aloud")))
    , m_dictations(new HomeHistory(HistoryKind::Dictations))
    , m_readings(new HomeHistory(HistoryKind::Readings))
    , m_voicePicker(new VoicePickerButton)
    , m_speedPopup(new SpeedPopUp([this](double speed) { tell(onSpeed, speed); }))
{
    setFill(Paper::background);
    setFocusPolicy(Qt::ClickFocus);     // takes the first focus, so that no control looks chosen
    build();
    // Only after `build` has given the widgets a parent: one without a parent would open as a
    // window of its own when shown. The default state hides the rows that do not apply.
    apply({});
}

void HomeView::build()
{
    m_statusDot->setRadius(4);
    m_statusDot->setFixedSize(8, 8);
    m_statusDetail->setYields(true);
    m_statusDetail->setMaxLines(3);     // a failure ends with what to do about it
    m_statusTitle->setYields(true);

    // The handlers look up the view's callbacks when they run, so the owner may set these after
    // construction.
    connect(m_settings, &QPushButton::clicked, this, [this] { tell(onSettings); });
    new QShortcut(QKeySequence(Qt::CTRL | Qt::Key_Q), this, [this] { tell(onQuit); });     // a desktop may have no tray
    m_readAloud->onPress = [this] { tell(onReadClipboard); };
    m_dictations->onChoose = [this](const QString& text) { tell(onCopy, text); };
    m_dictations->onClear = [this] { tell(onClearHistory, HistoryKind::Dictations); };
    m_readings->onChoose = [this](const QString& text) { tell(onReplay, text); };
    m_readings->onClear = [this] { tell(onClearHistory, HistoryKind::Readings); };
    m_voicePicker->onPick = [this](const QString& voice) { tell(onVoice, voice); };

    auto* header = withMargins(new QHBoxLayout, 0, 0, 0, 0, 7);
    header->addWidget(m_statusDot);
    header->addWidget(m_statusTitle);
    header->addWidget(m_spinner);
    header->addStretch();
    header->addWidget(m_settings);
    auto* headerBlock = withMargins(new QVBoxLayout, 14, 34, 14 - QuietIconButton::margin, 12, 2);
    headerBlock->addLayout(header);
    headerBlock->addWidget(m_statusDetail);

    auto* tiles = withMargins(new QHBoxLayout, 0, 0, 0, 0, 8);
    tiles->addWidget(m_dictate, 1);
    tiles->addWidget(m_readAloud, 1);
    auto* rows = withMargins(new QVBoxLayout, 14, 0, 14, 10, 8);
    // The type is spelled out because the list mixes `QWidget` and `Label` pointers. In this order
    // the rows stand above the tiles; a hidden one takes up no room.
    for (QWidget* row : std::initializer_list<QWidget*> {
             m_update, m_installNote, m_accessibility, m_accessibilityReason, m_microphone })
        rows->addWidget(row);
    rows->addLayout(tiles);

    auto* histories = withMargins(new QVBoxLayout, 8, 0, 8, 10, 8);
    histories->addWidget(m_dictations);
    histories->addWidget(m_readings);

    auto* separator = new PaperView;
    separator->setFill(Paper::line);
    separator->setFixedHeight(1);

    auto* footer = withMargins(new QHBoxLayout, 14, 9, 14, 11, 6);
    footer->addWidget(m_voicePicker);
    footer->addWidget(m_speedPopup);
    footer->addStretch();

    // In this order the Tab key goes through them.
    auto* all = withMargins(new QVBoxLayout(this), 0, 0, 0, 0, 0);
    all->addLayout(headerBlock);
    all->addLayout(rows);
    all->addLayout(histories);
    // Takes the spare height, so that the footer stays at the bottom.
    all->addStretch();
    all->addWidget(separator);
    all->addLayout(footer);
}

// Puts `m_updateTitle` into the row, so that label has to be initialised before `m_update`, as the
// order of the members ensures.
QWidget* HomeView::updateRow()
{
    auto* row = new PaperView;
    row->setFill(Paper::tile);
    row->setEdge(Paper::line);
    row->setRadius(8);
    BarButton* install = Form::smallButton(L("Install…"));
    connect(install, &QPushButton::clicked, this, [this] { tell(onInstallUpdate); });

    auto* layout = withMargins(new QHBoxLayout(row), 8, 5, 6, 5, 6);
    layout->addWidget(new SymbolView({ "arrow.down.circle", 13 }, Paper::head, 15));
    layout->addWidget(m_updateTitle, 1);
    layout->addWidget(install);
    return row;
}

// The row's button is found again in `apply` as its only `QPushButton`; a second one here would
// make that choice uncertain.
QWidget* HomeView::grantRow(const QString& symbol, const QString& title, Permission permission)
{
    auto* row = new QWidget;
    BarButton* grant = Form::smallButton(permission == Permission::Microphone ? L("Sound Settings…") : L("Grant…"));
    connect(grant, &QPushButton::clicked, this, [this, permission] { tell(onGrant, permission); });

    auto* layout = withMargins(new QHBoxLayout(row), 0, 1, 0, 1, 8);
    layout->addWidget(new SymbolView({ symbol }, SystemColor::kOrange, 17));
    layout->addWidget(new Label(title, { .size = 12.5 }, Paper::head));
    layout->addStretch();
    layout->addWidget(grant);
    return row;
}

// Changes what is there and makes nothing anew: a control keeps the press and the focus that it has.
void HomeView::apply(const HomeState& state)
{
    // An empty text hides the label just as a missing one does, so that it leaves no blank line.
    const auto showText = [](Label& label, const std::optional<QString>& text) {
        label.setText(text.value_or(QString()));
        label.setVisible(!label.text().isEmpty());
    };
    m_statusTitle->setText(state.statusTitle);
    setAccessibleName(state.statusTitle);
    showText(*m_statusDetail, state.statusDetail);

    const bool ready = state.status == HomeState::Status::Ready;
    m_statusDot->setFill(ready                           ? Paper::acid
            : state.status == HomeState::Status::Working ? SystemColor::kOrange
                                                         : Paper::red);
    // Only the ready dot has an edge; `nullopt` takes it away again when the status changes.
    m_statusDot->setEdge(ready ? std::optional(Paper::acidEdge) : std::nullopt);
    m_spinner->setTurning(state.installing);

    m_updateTitle->setText(state.updateTitle.value_or(QString()));
    m_updateTitle->setToolTip(m_updateTitle->text());
    m_update->setVisible(state.updateTitle.has_value());
    // A detail is shown even when `installing` is false; the usual sentence appears only with
    // `installing` true and no detail.
    m_installNote->setText(state.installDetail.value_or(
        L("Downloading the voice and speech models. This happens once and takes a few minutes.")));
    m_installNote->setVisible(state.installing || state.installDetail);
    // The reason replaces the whole row, its button included.
    m_accessibility->setVisible(state.needsAccessibility && !state.accessibilityReason);
    showText(*m_accessibilityReason, state.accessibilityReason);
    m_microphone->setVisible(state.needsMicrophone);
    // Only the button goes when there are no settings to open; the row still tells of the
    // microphone.
    m_microphone->findChild<QPushButton*>()->setVisible(state.canChooseMicrophone);
    m_dictate->setHint(state.dictateHint, state.dictateNote);
    m_readAloud->setHint(state.readHint, state.readNote);
    // After `setHint`, whose key text it takes as the button's description.
    m_readAloud->setPressable(state.readsClipboard);

    m_dictations->setItems(state.dictations);
    m_readings->setItems(state.recents);
}

QWidget& HomeView::settingsButton() const
{
    return *m_settings;
}

void HomeView::setVoices(const QString& selected)
{
    m_voicePicker->select(selected);
}

void HomeView::select(double speed)
{
    m_speedPopup->selectValue(speed);
}

int HomeView::fittingHeight(int width) const
{
    // While the card is hidden, its layouts do not hear of what has changed.
    for (QWidget* view : findChildren<QWidget*>())
        view->updateGeometry();
    // Lays out anew at once, without waiting for the event that would do it, so that the height
    // counts the latest texts and hidden rows.
    layout()->activate();
    return layout()->totalHeightForWidth(width);
}

QString HomeView::relative(const QDateTime& date)
{
    // Each division rounds down: 59 seconds are "now", 3599 give 59m, 7199 give 1h and 172800 give
    // 2d. A date in the future gives a negative number and so "now".
    const qint64 seconds = date.secsTo(QDateTime::currentDateTime());
    if (seconds < 60)
        return L("now");
    if (seconds < 3600)
        return L("%dm", seconds / 60);
    if (seconds < 86400)
        return L("%dh", seconds / 3600);
    return L("%dd", seconds / 86400);
}
