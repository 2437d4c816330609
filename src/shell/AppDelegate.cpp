/*
 * Connects the parts of the running program and takes it from its start to its end. The
 * constructor loads the settings and sets the callbacks; launch() then starts what need not wait
 * for the terms, and continueLaunching() starts the rest once they are passed. What the program
 * was started for waits in m_start until then. Later starts come in through begin() and, once the
 * program is launched, take the same way through obey() and greet(). The parts share m_settings
 * and m_state.
 */
#include "shell/AppDelegate.h"

#include "engine/Supervisor.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"
#include "panel/look/Appearances.h"
#include "platform/system/Bundle.h"
#include "platform/system/Processes.h"
#include "platform/text/Languages.h"
#include "recognition/WhisperModel.h"
#include "shell/services/EngineSetup.h"
#include "windows/welcome/AccessibilityHelper.h"

AppDelegate::AppDelegate()
    : m_settings(PrefsStore::load(), [](const Prefs& prefs) { PrefsStore::save(prefs); })
    , m_appearance(
          m_settings.follow([this] { Appearances::useForProgram(m_settings->appearance); }, &Prefs::appearance))
{
    // All members exist by now, so the callbacks may refer to any of them. They hold this object's
    // address, so it must stay where it is.
    connectParts();
}

void AppDelegate::connectParts()
{
    m_panel.onGrantAccessibility = [] { AccessibilityHelper::shared().show(); };
    m_panel.onSettings = [this] { m_settingsWindow.open(); };
    m_panel.onQuit = [this] { quit(); };

    m_panel.onInstallUpdate = m_status.onShowUpdate = [this] { m_updates.showPending(); };
    m_updates.onQuit = [this] { quit(); };

    // The reading is passed on as a task instead of being run here. Reads asked for through
    // dictation take the same way.
    m_shortcut.onPress = [this] { m_connect.hotkeyPressed([this] { m_panel.reading().readSelection(); }); };

    m_dictation.isFailureShown = [this] { return m_welcome.showsTakes(); };
    m_dictation.onRead = [this](const platform::Task& read) { m_connect.hotkeyPressed(read); };
    m_dictation.onLevel = [this](float level) { m_glow.showLevel(level); };

    m_status.redoLanguages = [this] { return m_dictation.controller().redoLanguages(); };
    m_status.onRedo = [this](const QString& language) { m_dictation.controller().redo(language); };
    m_status.onGrantAccessibility = [] { AccessibilityHelper::shared().show(); };
    m_status.onReadSelection = [this] { m_panel.reading().readSelection(); };
    m_status.onReadClipboard = [this] { m_panel.readClipboard(); };
    m_status.onOpen = [this] { m_panel.show(); };
    m_status.onSettings = [this] { m_settingsWindow.open(); };
    m_status.onQuit = [this] { quit(); };
    m_status.onMenu = [this] { m_engineSync.pull(); };
    m_status.textBeingRead = [this] { return m_panel.reading().spokenText(); };

    m_settingsWindow.onOpen = [this] { m_engineSync.pull(); };
    m_settingsWindow.onReplay = [this](const QString& text) { m_panel.reading().read(text); };

    m_terms.onDecline = [this] { quit(); };
    m_welcome.onRetryDownloads = [this] { fetchWhatIsMissing(); };
    m_welcome.onDone = [this] { m_panel.showHome(); };
}

void AppDelegate::launch(const StartArguments& arguments)
{
    // Kept because the terms may be passed much later, and begin() may replace it meanwhile.
    m_start = arguments;
    m_dictation.controller().setGestureLogging(arguments.gestureLog);
    m_dictation.controller().testDecodeStall = arguments.stallDecode;
    m_connect.start();
    startUIDriver();
    // The download runs while the terms are still on screen.
    WhisperModel::startDownload();
    Supervisor::shared().speedUpDictation();
    m_terms.pass([this] { continueLaunching(); });
}

void AppDelegate::continueLaunching()
{
    // From here on begin() acts on a later start at once instead of storing it.
    m_state.set(&ProgramState::isLaunched, true);
    Log::write("app: started " + platform::bundle::version() + (kIsReleaseVariant ? ", release" : ", dev"));
    m_updates.start();
    // Comes before installIfNeeded(), which may put the engine to work.
    EngineSetup::endOutdatedEngine(m_settings);
    VoiceCatalog::shared().refresh();
    m_status.start();
    m_shortcut.start();
    seedLanguages();
    m_dictation.start();
    m_engineSync.start();
    // The exchange empties m_start, so a request is carried out once.
    if (!obey(std::exchange(m_start, {})))
        greet();
    EngineSetup::installIfNeeded(m_settings);
    m_status.checkMenuBarIcon();
}

void AppDelegate::startUIDriver()
{
    m_uiDriver = UIDriver::startIfAsked();
    // Without a driver there is nothing to connect, and m_uiDriver stays null.
    if (!m_uiDriver)
        return;
    m_uiDriver->readShortcut = [this] { return m_settings->readShortcut; };
    m_uiDriver->voiceKey = [this] { return m_settings->voiceKey; };
    m_uiDriver->useAudio = [this](const QString& file) { m_dictation.controller().simulatedAudio = file; };
    m_uiDriver->appState = [this] {
        const QString& terms = m_settings->acceptedTermsVersion;
        return QStringList {
            m_state->needsMicrophone ? "microphone=denied" : "microphone=authorized",
            "accessibility=" + truth(!m_state->accessibilityProblem),
            "onboardingDone=" + truth(m_settings->onboardingDone),
            "termsAccepted=" + (terms.isEmpty() ? "none" : terms),
        };
    };
}

void AppDelegate::seedLanguages()
{
    // Either flag means that the languages are settled, so a guess must not replace them.
    if (m_settings->languagesConfirmed || m_settings->onboardingDone)
        return;
    m_settings.change([](Prefs& prefs) {
        prefs.declare(
            PrefsStore::seededForMac(prefs.languages, platform::preferredLanguages().first(), PrefsStore::macVoice));
    });
    m_language.catchUp();
}

void AppDelegate::begin(const StartArguments& arguments)
{
    if (!m_state->isLaunched) {
        // A plain second start leaves a waiting request alone, while one with arguments takes its
        // place.
        if (arguments != StartArguments())
            m_start = arguments;
        return m_terms.bringForward();
    }
    fetchWhatIsMissing();     // a failed download tells the user to start Quorvane again
    if (obey(arguments))
        return;
    // A link gets here only if the settings window did not open it and nothing else was asked for.
    if (arguments.url)
        Log::write("app: ignored a link that leads nowhere");
    else
        greet();
}

bool AppDelegate::obey(const StartArguments& arguments)
{
    // Voice and speed do not count as a request. A start that gives only these returns false, and
    // the caller greets.
    m_settings.useForThisRun(arguments.voice, arguments.speed);
    if (arguments.url && m_settingsWindow.open(QUrl(*arguments.url)))
        return true;
    // The first match wins, so a start with both settings and text opens Settings and reads
    // nothing. A link that was not opened falls through to here.
    if (arguments.settings)
        m_settingsWindow.open();
    else if (arguments.home)
        m_panel.showHome();
    else if (arguments.text)
        m_panel.reading().read(*arguments.text);
    else
        return false;
    return true;
}

void AppDelegate::greet()
{
    if (m_settings->onboardingDone)
        m_panel.show();
    else
        m_welcome.show();
}

void AppDelegate::fetchWhatIsMissing()
{
    m_dictation.fetchModels();
    EngineSetup::installIfNeeded(m_settings);
}

void AppDelegate::quit()
{
    WhisperModel::stopDownload();
    m_panel.reading().end();
    m_connect.stop();
    // Has to come before endProcess(), which does not return.
    m_settings.saveWaitingFrame();
    platform::endProcess(0);     // at once: a worker may be busy for long, and what it holds ends with the process
}
