/*
 * Replaces the functions through which a Connections pane reaches its store, its hotkeys, the
 * installed applications and whatever it would open. The new ones work on this object's own
 * members or do nothing. Two of them capture this object, so it must live as long as the pane may
 * call them.
 */
#include "cli/pictures/ConnectionsSample.h"

#include "connect_ui/connections/ConnectionsPane.h"
#include "platform/system/Folders.h"

ConnectionsSample::ConnectionsSample(ConnectionsPane& pane, bool filled)
    : m_store(platform::temporaryFolder() + "/connections/state.json")
{
    if (filled)
        fill();
    else
        m_store.setSettings({ .enabled = false });
    m_clock.handlerId = "md.obsidian";

    pane.store = [this]() -> ConnectStore& { return m_store; };
    pane.router = [this]() -> HotkeyRouter& { return m_router; };
    // The pane's earlier lookup lives on as "real": a catalogue application that it finds keeps
    // its true file, and the others get their id with ".desktop" added.
    pane.appURL = [filled, real = pane.appURL](const QString& id) {
        const bool installed =
            filled && std::ranges::count(ConnectCatalogEntry::all(), id, &ConnectCatalogEntry::bundleId) > 0;
        return installed ? std::optional(real(id).value_or(id + ".desktop")) : std::nullopt;
    };
    pane.declaresConnect = [](const QString&) { return true; };
    pane.preapprove = [](const ConnectCatalogEntry&) {};
    pane.openURL = pane.launch = [](const QString&) {};
}

void ConnectionsSample::fill()
{
    struct Grant {
        QString team, clientId, name;
        int age;     // seconds
    };
    const Grant grants[] = {
        { "ABCDE12345", "com.brindlecotelabs.folioview", "Folioview", 240 },
        { "unverified", "com.example.scratchpad", "Scratchpad", 259'200 },
        { "unverified", "com.example.scratchpad", "Scratchpad", 18'000 },
        { "ZYXWV98765", "com.example.draftboard", "Draftboard", 93'600 },
    };
    const auto now = m_store.now;
    // Each grant is minted by the store as usual, but with its clock set back: an age of 18,000 s
    // dates it five hours ago.
    for (const Grant& grant : grants) {
        m_store.now = [&] { return now().addSecs(-grant.age); };
        m_store.mintGrant(grant.clientId, grant.team + ':' + grant.clientId, grant.name);
    }
    // The clock set in the loop refers to locals of this function, so it must be replaced before
    // they go.
    m_store.now = now;
}
