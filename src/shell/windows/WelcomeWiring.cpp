/*
 * Shows the Welcome window and feeds it from the live state, the settings and the engines. Each
 * change builds a whole new WelcomeState and applies it; the window's callbacks write to the
 * settings, whose change brings the next one. Whether the user finishes or just closes the window,
 * it ends in forget(), which drops the observations, the pointer and the welcomeOpen flag.
 */
#include "shell/windows/WelcomeWiring.h"

#include <QCoreApplication>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/desktop/Tray.h"
#include "platform/sound/Microphone.h"
#include "windows/welcome/WelcomeWindow.h"

namespace {

// Voices and speech model come side by side: the setup is as far as the slower one.
void addDownloads(WelcomeState& state, const ProgramState& program)
{
    const DownloadState voices = Supervisor::shared().voices();
    // Where the program cannot dictate, a default DownloadState takes the model's place in all
    // that follows.
    const DownloadState model = program.canDictate() ? program.dictationModel : DownloadState();
    state.installed = voices.isThere() && model.isThere();
    state.voiceReady = TTSClient::isVoiceReady();
    state.voicesProblem = voices.problem;
    state.dictationReady = model.isThere();
    if (model.isComing() && model.fraction > 0)
        state.dictationFraction = model.fraction;
    state.modelProblem = model.problem;

    // With the voices at 0.8 and the model at 0.3, the setup stands at 0.3.
    state.installFraction = std::min(voices.fraction, model.fraction);
    const std::optional<InstallProgress> progress = Supervisor::shared().installProgress();
    // The remaining time is used only while the voices are no further than the model. At 0.8
    // against 0.3 it is left out, as the model is what the user waits for.
    if (progress && progress->etaSeconds && voices.fraction <= model.fraction)
        state.installETASeconds = *progress->etaSeconds;
}

void addPermissions(WelcomeState& state, const ProgramState& program)
{
    // With this argument both permissions appear granted, whatever the state says.
    const bool pretends = QCoreApplication::arguments().contains("--welcome-sim-granted");
    state.axGranted = pretends || !program.accessibilityProblem;
    state.micGranted = pretends || !program.needsMicrophone;
    // axGranted is false only if there is a problem, so the optional holds a value here.
    if (!state.axGranted)
        state.axProblem = L(*program.accessibilityProblem);
    if (!state.micGranted) {
        state.micProblem = L("No microphone found");
        state.hasSoundSettings = platform::microphone::canOpenSettings();
    }
}

}

WelcomeWiring::WelcomeWiring(LiveSettings& settings, LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
}

void WelcomeWiring::show()
{
    // A second call while the window is open only brings it forward, without connecting or
    // observing twice.
    if (!m_window) {
        Log::write("welcome: shown");
        m_window = new WelcomeWindow;
        m_window->setAttribute(Qt::WA_DeleteOnClose);
        connect(*m_window);
        const auto refresh = [this] { m_window->apply(welcomeState()); };
        // `refresh` uses m_window without a test, so forget() has to end these before the pointer
        // goes.
        m_observations = {
            m_settings.follow(refresh),
            m_state.observe(refresh),
            platform::observe(kEngineStateChanged, refresh),
            platform::observe(L10n::kLanguageChanged, refresh),
        };
    }
    m_window->orderFront(true);
    m_settings.set(&Prefs::hasSeenWelcome, true);
    // MenuBarCheck follows this flag and does not look while it is set.
    m_state.set(&ProgramState::welcomeOpen, true);
}

bool WelcomeWiring::showsTakes() const
{
    return m_window && m_window->isActiveWindow() && m_window->page() == WelcomeWindow::Page::Dictate;
}

void WelcomeWiring::connect(WelcomeWindow& window)
{
    // Only the microphone's row has a button.
    window.onGrant = [](HomeView::Permission) { platform::microphone::openSettings(); };
    window.onStartEarly = [this] { m_settings.set(&Prefs::startedEarly, true); };
    window.onRetryDownloads = [this] { tell(onRetryDownloads); };
    window.onRebindVoiceKey = [this](const KeyCombo& key) { m_settings.set(&Prefs::voiceKey, key); };
    window.onRebindRead = [this](const KeyCombo& shortcut) { m_settings.set(&Prefs::readShortcut, shortcut); };
    window.onLanguagesChange = [this](const std::vector<LanguagePref>& languages) {
        m_settings.change([&](Prefs& prefs) { prefs.declare(languages); });
    };
    window.onLanguagesConfirmed = [this] { m_settings.set(&Prefs::languagesConfirmed, true); };
    window.onDone = [this] { finish(); };
    window.onClose = [this] { forget(); };
}

void WelcomeWiring::finish()
{
    // Comes before the close, because forget() reads it to choose its log line.
    m_settings.set(&Prefs::onboardingDone, true);
    // Closing leads to forget(), which clears m_window, so the window is not used after this.
    m_window->performClose();
    tell(onDone);
}

void WelcomeWiring::forget()
{
    Log::write(m_settings->onboardingDone ? "welcome: done" : "welcome: closed before its end");
    // The observations go first: setting welcomeOpen below changes the state they watch, and
    // `refresh` would then reach through a null m_window.
    m_observations.clear();
    // Only the pointer is cleared; the window deletes itself on closing.
    m_window = nullptr;
    m_state.set(&ProgramState::welcomeOpen, false);
}

WelcomeState WelcomeWiring::welcomeState() const
{
    // Starts from the defaults each time, so a problem or a remaining time that no longer applies
    // vanishes by not being set.
    WelcomeState state;
    addDownloads(state, *m_state);
    addPermissions(state, *m_state);
    state.hasTray = platform::hasTray();
    state.startedEarly = m_settings->startedEarly;
    state.triedRead = m_settings->triedRead;
    state.triedDictation = m_settings->triedDictation;
    state.dictationEnabled = m_settings->dictationEnabled;
    state.readShortcut = m_settings->readShortcut;
    state.voiceKey = m_settings->voiceKey;
    state.languages = m_settings->languages;
    state.languagesConfirmed = m_settings->languagesConfirmed;
    state.readerOpen = m_state->readerOpen;
    state.dictating = m_state->phase == MenuBarState::Listening;
    state.takeFailure = m_state->dictationFailure;
    state.shortcutNote = m_state->shortcutText();
    return state;
}
