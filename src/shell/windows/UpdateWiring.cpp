/*
 * Carries the program's activity to the shared updater and the updater's indicator into the live
 * state. start() sets up the observations and onInstalled before it starts the updater, so that
 * nothing reported early is missed.
 */
#include "shell/windows/UpdateWiring.h"

#include "foundation/Tell.h"
#include "platform/system/Processes.h"
#include "windows/updates/Updater.h"

UpdateWiring::UpdateWiring(LiveState& state)
    : m_state(state)
{
}

void UpdateWiring::start()
{
    m_observations = {
        m_state.follow([this] { tellActivity(); }, &ProgramState::phase, &ProgramState::isReading,
            &ProgramState::clientIsSpeaking),
        platform::observe(
            kUpdateIndicatorChanged, [this] { m_state.set(&ProgramState::update, Updater::shared().indicator()); }),
    };
    Updater::shared().onInstalled = [this](const QString& program) {
        // The successor is named before onQuit, which may end the program.
        platform::becomeAtEnd(program);
        tell(onQuit);
    };
    Updater::shared().start();
}

void UpdateWiring::showPending()
{
    Updater::shared().showPendingUpdate();
}

void UpdateWiring::tellActivity()
{
    // Dictating and settling exclude each other, as both come from the one phase; reading can be
    // true beside either.
    Updater::shared().setActivity({ .dictating = m_state->phase == MenuBarState::Listening,
        .settling = m_state->phase == MenuBarState::Processing,
        .reading = m_state->isReading || m_state->clientIsSpeaking });
}
