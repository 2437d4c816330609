#include "shell/services/ConnectHost.h"

#include "connect/server/ConnectServer.h"
#include "connect/sessions/ConnectRouter.h"
#include "connect_ui/shortcut/HotkeyRouter.h"
#include "foundation/Log.h"
#include "platform/system/Programs.h"
#include "platform/tasks/SerialQueue.h"
#include "shell/panel/PanelWiring.h"

namespace {

// Reading every desktop entry takes too long for a press of the shortcut or a client's arrival, and for the start itself.
void prepareProgramList()
{
    constexpr double kAfterStart = 1;
    platform::onMainAfter(kAfterStart, [] { platform::inBackground([] { platform::programs::all(); }); });
}

}

ConnectHost::ConnectHost(LiveSettings& settings, LiveState& state, PanelWiring& panel)
    : m_settings(settings)
    , m_state(state)
    , m_panel(panel)
    , m_ownReading(state.observe([this] { stepAside(); }, &ProgramState::isReading, &ProgramState::isPlaying))
{
}

void ConnectHost::start()
{
    ConnectRouter& router = ConnectRouter::shared();
    ConnectServer& server = ConnectServer::shared();
    HotkeyRouter& hotkey = HotkeyRouter::shared();
    router.host = this;
    router.hotkey = &hotkey;
    hotkey.sessions = &router;
    hotkey.debugFallback = [this] { fallbackRead(); };
    server.host = this;
    server.sink = &router;
    server.hotkey = &hotkey;
    server.consentUI = &m_consent;
    m_pill.attach(router);
    if (const auto error = server.start())
        Log::connect("server did not start: " + error->description());
    prepareProgramList();
}

void ConnectHost::stop()
{
    if (const auto session = ConnectRouter::shared().activeSession())
        session->end("stopped");
    ConnectServer::shared().stop();
}

void ConnectHost::hotkeyPressed(const platform::Task& read)
{
    const auto fallback = [read] { platform::onMain(read); };
    if (ConnectStore::shared().settings().routeHotkey)
        HotkeyRouter::shared().handlePress(Frontmost::current(), fallback);
    else
        fallback();
}

// A client's reading gives way whenever one of the panel begins or goes on.
void ConnectHost::stepAside()
{
    if (m_state->isReading || m_state->isPlaying)
        ConnectRouter::shared().preemptByQuorvane();
}

// Bringing up the glow takes a few frames, which the client's first word must not wait for.
void ConnectHost::connectSpeaking(bool speaking)
{
    constexpr double kAfterFirstWord = 0.04;
    const auto show = [this, speaking] { m_state.set(&ProgramState::clientIsSpeaking, speaking); };
    m_comingGlow.renew();
    if (speaking)
        platform::onMainAfter(kAfterFirstWord, m_comingGlow.guard(show));
    else
        show();
}

bool ConnectHost::panelIsReading() const
{
    return m_panel.reading().isReading();
}

void ConnectHost::stopPanelReading()
{
    m_panel.stopPanelReading();
}

// On a turn of its own: finding the selection turns the main loop, and the caller may be inside a connection.
void ConnectHost::fallbackRead()
{
    platform::onMain([this] { m_panel.reading().readSelection(); });
}
