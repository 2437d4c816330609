/*
 * Owns the Settings window and keeps it in step with the settings both ways. make() sets the
 * window's callbacks, which carry edits out, and the observations, which bring changes in. A new
 * interface language leads to remake(), which replaces a visible window and merely drops a hidden
 * one, so that the next open() makes it anew.
 */
#include "shell/windows/SettingsWiring.h"

#include "engine/Supervisor.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "panel/controls/Alert.h"
#include "panel/window/SpacePlacement.h"
#include "platform/sound/Microphone.h"
#include "recognition/WhisperModel.h"
#include "windows/settings/SettingsWindow.h"

SettingsWiring::SettingsWiring(LiveSettings& settings, const LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
}

// Defined here because the header only declares SettingsWindow, and unique_ptr needs the whole
// type to delete it.
SettingsWiring::~SettingsWiring() = default;

void SettingsWiring::open()
{
    if (!m_window)
        make();
    // Told before the refresh, so that settings changed by onOpen still reach the window.
    tell(onOpen);
    m_window->refresh(*m_settings);
    SpacePlacement::show(*m_window, true, {}, [this] { m_window->orderFront(true); });
}

bool SettingsWiring::open(const QUrl& link)
{
    const auto place = SettingsWindow::deepLink(link);
    if (!place)
        return false;
    // Comes first, as it makes the window that the next line uses.
    open();
    m_window->open(*place);
    return true;
}

void SettingsWiring::make()
{
    m_window = std::make_unique<SettingsWindow>();
    m_window->onChange = [this](const Prefs& edited) {
        // The live settings go into fromSettings() as well, so the window's copy does not simply
        // overwrite them.
        m_settings.change([&](Prefs& live) { live = edited.fromSettings(live); });
    };
    m_window->onLoginToggle = [this](bool on) { setLaunchAtLogin(on); };
    m_window->onReplayHistory = [this](const QString& text) {
        m_window->close();
        tell(onReplay, text);
    };

    const auto refreshStatus = [this] {
        if (m_window->isVisible())
            m_window->refreshStatus();
    };
    const auto showNote = [this] {
        const std::optional<QString>& problem = m_state->accessibilityProblem;
        m_window->setShortcutNote(problem ? L(*problem) : m_state->shortcutText());
    };
    // These callbacks use m_window without a test, so they may last only as long as it does. The
    // language change hands remake() to onMain, because remake() clears this list, with the very
    // observation that called it.
    m_observations = {
        // The window's copy is never older than the settings, so no edit of it can undo a change made elsewhere.
        m_settings.follow([this] { m_window->follow(*m_settings); }),
        m_settings.follow([this] { m_window->setInTaskBar(m_settings->showInDock); }, &Prefs::showInDock),
        m_state.follow(showNote, &ProgramState::shortcutNote, &ProgramState::accessibilityProblem),
        m_state.observe(refreshStatus, &ProgramState::accessibilityProblem),
        platform::observe(kEngineStateChanged, refreshStatus),
        platform::observe(platform::microphone::kChanged, refreshStatus),
        platform::observe(WhisperModel::kDownloadChanged, refreshStatus),
        platform::observe(L10n::kLanguageChanged, [this] { platform::onMain([this] { remake(); }); }),
    };
}

// The new window lies over the old one before that goes.
void SettingsWiring::remake()
{
    // Must come before the move: from then until make() m_window is null, and an observer would
    // reach through it.
    m_observations.clear();
    const std::unique_ptr<SettingsWindow> old = std::move(m_window);
    if (!old || !old->isVisible())
        return;
    // Whatever this commits is in the settings before the new window is filled from them.
    old->endEditing();
    make();
    m_window->setFrame(old->frame());
    m_window->select(old->currentTabID());
    m_window->refresh(*m_settings);
    m_window->orderFront(old->isActiveWindow());
}

void SettingsWiring::setLaunchAtLogin(bool on)
{
    const std::optional<QString> failure = loginItem().setEnabled(on);
    Log::write("settings: launch at login " + (failure ? "unchanged, " + *failure : on ? "on" : "off"));
    if (failure) {
        const QString advice = L("Moving Quorvane.app to /Applications usually fixes this.");
        Alert { L("Could not change Launch at Login"), *failure + "\n\n" + advice, {}, true }.show(m_window.get());
    }
    // Needed after a failure too, since the user has then moved the switch while the login item
    // stayed as it was.
    m_window->syncLoginState();
}
