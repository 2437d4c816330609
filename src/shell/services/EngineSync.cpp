/*
 * Sends changed settings to the engine and takes over the engine's own, with `m_isAdopting`
 * keeping the second from setting off the first.
 */
#include "shell/services/EngineSync.h"

#include <QScopedValueRollback>

#include "engine/EngineSettings.h"

EngineSync::EngineSync(LiveSettings& settings)
    : m_settings(settings)
{
}

void EngineSync::start()
{
    const auto push = [this] {
        if (!m_isAdopting)
            Supervisor::EngineSettings::push(*m_settings);
    };
    m_changes = m_settings.observe(push, &Prefs::voice, &Prefs::speed, &Prefs::vocabularyEntries);
}

void EngineSync::pull()
{
    Supervisor::EngineSettings::pull([this] { return *m_settings; },
        [this](const Prefs& adopted) {
            // Observers run before `change` returns, so `push` still sees the flag.
            const QScopedValueRollback quietly(m_isAdopting, true);
            m_settings.change([&](Prefs& prefs) { prefs = adopted; });
        });
}
