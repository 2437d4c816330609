/*
 * Joins the floating panel to the rest of the program. What the user does in it goes to the
 * reading, the settings or the owner's callbacks, and changes of settings, state, engines and
 * history come back as a refreshed Home card. Home and the reading share one panel, so going Home
 * ends the reading first, and refreshHome() does nothing while a reading is shown. The panel's
 * frames are kept in the settings as text, with a field of its own for Home.
 */
#include "shell/panel/PanelWiring.h"

#include <algorithm>
#include <cmath>

#include <QGuiApplication>
#include <QScreen>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/History.h"
#include "foundation/Tell.h"
#include "panel/controls/BarButton.h"
#include "panel/home/HomeView.h"
#include "panel/voices/VoicePickerButton.h"
#include "platform/desktop/Clipboard.h"
#include "platform/sound/Microphone.h"
#include "platform/system/SavedFiles.h"
#include "reading/language/ReadingVoices.h"
#include "recognition/WhisperEngine.h"
#include "shell/panel/FrameText.h"
#include "shell/panel/HomeCard.h"

using Mode = OverlayPanel::Mode;

namespace {

// Gives the field and not its value, so that savedFrame() reads and rememberFrame() writes the
// same setting for a mode.
QString Prefs::*frameField(Mode mode)
{
    return mode == Mode::Home ? &Prefs::homeFrame : &Prefs::panelFrame;
}

// Panel frames have their origin at the bottom left of the main screen.
bool isOnSomeScreen(const QRectF& frame)
{
    // Qt counts y downward, so the frame is turned over. QRect::bottom() is one less than top plus
    // height, hence the + 1. On a main screen 1080 high that starts at 0, a frame with y 100 and
    // height 300 gets its top edge at 1080 - 100 - 300 = 680.
    const double top = QGuiApplication::primaryScreen() ? QGuiApplication::primaryScreen()->geometry().bottom() + 1 : 0;
    const QRectF flipped(frame.x(), top - frame.y() - frame.height(), frame.width(), frame.height());
    // Any overlap is enough, so a frame that lies partly outside the screens still counts.
    return std::ranges::any_of(QGuiApplication::screens(),
        [&](const QScreen* screen) { return QRectF(screen->availableGeometry()).intersects(flipped); });
}

}

PanelWiring::PanelWiring(LiveSettings& settings, LiveState& state)
    : m_settings(settings)
    , m_state(state)
    , m_reading(m_panel, settings, state)
{
    // Assigned before the first setMode(), so that the panel can already ask for the frame of
    // Home.
    m_panel.savedFrame = [this](Mode mode) { return savedFrame(mode); };
    m_panel.setMode(Mode::Home, false);     // before `connectPanel`: this frame is not to be saved
    connectPanel();
    connectHome();
    followSettings();
}

void PanelWiring::followSettings()
{
    // A hidden panel is left stale on purpose: showHome() and showWithoutKeyboard() refresh it
    // before they bring it up.
    const auto refresh = [this] {
        if (m_panel.isVisible())
            refreshHome();
    };
    // The callbacks use the panel and the reading. The member that holds them is declared last and
    // therefore destroyed first. The last entry catches up on a language change that came during a
    // reading. It waits for a later turn because end() reports the closed reader before
    // closeReading() or showHome() has set the mode to Home, and followLanguage() would still turn
    // back.
    m_observations = {
        m_settings.follow([this] { m_panel.setAppearance(m_settings->appearance); }, &Prefs::appearance),
        m_settings.follow([this] { m_panel.setInTaskBar(m_settings->showInDock); }, &Prefs::showInDock),
        m_settings.follow([this] { m_panel.setWindowOpacity(m_settings->panelOpacity); }, &Prefs::panelOpacity),
        m_settings.follow([this] { m_panel.setFollowing(m_settings->followAlong); }, &Prefs::followAlong),
        m_settings.follow(
            [this] { m_panel.setReadingHighlight(ReadingHighlight::resolve(m_settings->highlightColor)); },
            &Prefs::highlightColor),
        m_settings.observe(refresh),
        m_state.observe(refresh),
        platform::observe(kVoiceCatalogChanged, refresh),
        platform::observe(kEngineStateChanged, refresh),
        platform::observe(platform::savedFiles::kFailingChanged, refresh),
        platform::observe(HistoryStore::kDidChange, refresh),
        platform::observe(L10n::kLanguageChanged, [this] { followLanguage(); }),
        m_state.observe([this] { platform::onMain([this] { followLanguage(); }); }, &ProgramState::readerOpen),
    };
}

// A reading keeps its views until it is closed.
void PanelWiring::followLanguage()
{
    // While a reading is shown m_language keeps its old value, so the call made after the reader
    // closes still finds the difference.
    if (m_language == L10n::language() || m_panel.mode() != Mode::Home)
        return;
    m_language = L10n::language();
    // Relocalizing comes first: the highlight and the Home callbacks are then set on the views it
    // leaves, and the refresh fills them.
    m_panel.relocalize();
    m_panel.setReadingHighlight(ReadingHighlight::resolve(m_settings->highlightColor));
    connectHome();
    refreshHome();
}

// Speed, text size and following are only written to the settings here. The observers of the
// settings carry them on to the reading and the panel, so a change made elsewhere takes the same
// way.
void PanelWiring::connectPanel()
{
    m_panel.onPlayToggle = [this] { m_reading.togglePlaying(); };
    m_panel.onPrev = [this] { m_reading.skip(-1); };
    m_panel.onNext = [this] { m_reading.skip(1); };
    m_panel.onSeekChar = [this](qsizetype index) { m_reading.seek(index); };
    m_panel.onReadAs = [this](const std::optional<QString>& code) { m_reading.readAs(code); };
    m_panel.onSpeed = [this](double speed) { m_settings.chooseSpeed(speed); };
    m_panel.onVoice = [this](const QString& voice) { m_settings.chooseVoice(voice); };
    m_panel.onTextSize = [this](double step) { changeTextSize(step); };
    m_panel.onFollowToggle = [this](bool on) { m_settings.set(&Prefs::followAlong, on); };
    m_panel.onSettings = [this] { tell(onSettings); };
    m_panel.onHome = [this] { showHome(); };
    m_panel.onClose = [this] { closeReading(); };
    // This callback names the mode its frame belongs to; onFrameChange files the frame under the
    // mode the panel has at that moment.
    m_panel.onModeFrameChange = [this](Mode mode, const QRectF& frame) { rememberFrame(mode, frame); };
    m_panel.onFrameChange = [this](const QRectF& frame) { rememberFrame(m_panel.mode(), frame); };
}

// Runs at construction and again after each change of language, so it must stay repeatable: it
// only assigns callbacks.
void PanelWiring::connectHome()
{
    HomeView& home = m_panel.homeContent();
    home.onReadClipboard = [this] { readClipboard(); };
    // read() itself turns the panel from Home to the reading.
    home.onReplay = [this](const QString& text) { m_reading.read(text); };
    home.onCopy = [](const QString& text) { platform::Clipboard::general().setText(text); };
    home.onClearHistory = [](HistoryKind kind) { HistoryStore::of(kind).clear(); };
    home.onGrant = [this](HomeView::Permission permission) {
        if (permission == HomeView::Permission::Microphone)
            platform::microphone::openSettings();
        else
            tell(onGrantAccessibility);
    };
    home.onInstallUpdate = [this] { tell(onInstallUpdate); };
    home.onQuit = [this] { tell(onQuit); };
    home.onVoice = [this](const QString& voice) { m_settings.chooseVoice(voice); };
    home.onSpeed = [this](double speed) { m_settings.chooseSpeed(speed); };
    home.onSettings = [this] { tell(onSettings); };

    for (VoicePickerButton* picker : { &m_panel.bar().voicePicker(), &home.voicePicker() }) {
        // Collects one field of every language in the settings, so codes and voices come in the
        // same order. The settings are read when a picker asks, and later changes need no new
        // wiring.
        const auto declared = [this](QString LanguagePref::*field) {
            VoicePickerButton::Codes values;
            std::ranges::transform(m_settings->languages, std::back_inserter(values), field);
            return values;
        };
        // Copies `declared` into the callback, since the local one is gone after this pass of the
        // loop.
        picker->declared = [=] { return declared(&LanguagePref::code); };
        picker->currentVoices = [=] { return declared(&LanguagePref::voice); };
    }
}

void PanelWiring::show()
{
    if (m_reading.isReading())
        m_panel.showOnActiveSpace(true, true);
    else
        showHome();
}

void PanelWiring::showHome()
{
    m_reading.end();     // the Home card has no control that could stop the reading
    m_panel.setMode(Mode::Home, m_panel.isVisible());
    refreshHome();
    m_panel.showOnActiveSpace(true, true);
}

// Under Wayland this program gets the clipboard only while it has the keyboard.
void PanelWiring::readClipboard()
{
    // Without an accessibility problem, or with the keyboard already here, the clipboard can be
    // read at once. Otherwise the panel is hidden and shown anew to get the keyboard, and the
    // reading waits until it can have arrived.
    if (!m_state->accessibilityProblem || m_panel.isActiveWindow())
        return m_reading.readClipboard();
    constexpr double kUntilItIsThere = 0.5;
    m_panel.hide();     // only a window that appears is given the keyboard
    showHome();
    platform::onMainAfter(kUntilItIsThere, [this] { m_reading.readClipboard(); });
}

bool PanelWiring::showsHome() const
{
    return m_panel.mode() == Mode::Home && m_panel.isActiveWindow();
}

void PanelWiring::showWithoutKeyboard()
{
    refreshHome();
    m_panel.showOnActiveSpace(false, false);
}

void PanelWiring::stopPanelReading()
{
    // Hidden before the mode changes, or the user would see the reading turn into a Home card. A
    // panel that already shows Home stays up.
    if (m_panel.mode() == Mode::Reading)
        m_panel.hide();
    closeReading();
}

// Unlike showHome(), this does not bring the panel up: a visible one turns to Home where it is, a
// hidden one stays hidden.
void PanelWiring::closeReading()
{
    m_reading.end();
    m_panel.setMode(Mode::Home, false);
    refreshHome();
}

// May be called in any mode. Voice and speed are set before the size is fitted, so that the fit
// sees the finished content.
void PanelWiring::refreshHome()
{
    if (m_panel.mode() != Mode::Home)
        return;
    const Supervisor& supervisor = Supervisor::shared();
    HomeView& home = m_panel.homeContent();
    home.apply(
        HomeCard::state({ .reading = supervisor.reading(),
                            .dictation = supervisor.dictation(),
                            .installProgress = supervisor.installProgress(),
                            .statusLine = supervisor.statusLine(),
                            .voices = supervisor.voices(),
                            .dictationWarm = supervisor.whisper().isWarm(),
                            .canChooseMicrophone = m_state->needsMicrophone && platform::microphone::canOpenSettings(),
                            .cannotSave = platform::savedFiles::isFailing(),
                            .program = *m_state },
            *m_settings));
    // Home shows the voice of the first language, so the list of languages must not be empty. The
    // second argument is true as long as the natural voice is not ready.
    home.setVoices(ReadingVoices::heard(m_settings->languages.front(), !TTSClient::isVoiceReady()).voice);
    home.select(m_settings->speed);
    m_panel.sizeHomeToFit();
}

void PanelWiring::changeTextSize(double step)
{
    // Rounding to tenths keeps repeated steps from gathering floating-point error: 1.1 + 0.1 comes
    // out slightly above 1.2 and is stored as 1.2. The limits are applied last, so a step of 0.1
    // from 2.0 stays at 2.0.
    m_settings.set(&Prefs::textScale, std::clamp(std::round((m_settings->textScale + step) * 10) / 10, 0.7, 2.0));
}

// Gives nothing if no frame can be read from the setting, if it lies on no screen, or if it is too
// small. The limits themselves are too small as well: a width of exactly 200 is refused.
std::optional<QRectF> PanelWiring::savedFrame(Mode mode) const
{
    constexpr double kLeastWidth = 200, kLeastHeight = 120;
    const auto frame = FrameText::frame((*m_settings).*frameField(mode));
    const bool isUsable =
        frame && frame->width() > kLeastWidth && frame->height() > kLeastHeight && isOnSomeScreen(*frame);
    return isUsable ? frame : std::nullopt;
}

// Stores the frame unchecked. The check belongs to savedFrame(), as screens may have changed by
// the time the frame is used.
void PanelWiring::rememberFrame(Mode mode, const QRectF& frame)
{
    m_settings.rememberFrame(frameField(mode), FrameText::text(frame));
}
