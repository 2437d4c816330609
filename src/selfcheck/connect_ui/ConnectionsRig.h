#pragma once

#include <QTemporaryDir>

#include "connect/server/ConnectStore.h"
#include "connect_ui/connections/ConnectionsPane.h"
#include "platform/system/Folders.h"
#include "selfcheck/connect_ui/HotkeyRig.h"

// What the checks of the Connections pane and its catalogue share.
namespace ConnectTestsConnections {

using ConnectTestsC::Rig;
using Kind = ConnectionState::Kind;

inline const QString kPage = QStringLiteral("https://example.com/get");
inline const QString kReader = QStringLiteral("com.example.reader");
inline const QString kObsidian = QStringLiteral("md.obsidian");
inline const QString kObsidianClient = QStringLiteral("md.obsidian.plugin.quorvane");
inline const QString kObsidianTeam = QStringLiteral("6JSW4SJWN9");
inline const QString kObsidianTemplate = QStringLiteral("obsidian://quorvane-connect?requestId={id}&v=1");
inline const QString kObsidianEntry = QStringLiteral("/usr/share/applications/obsidian.desktop");

void check(const QString& name, bool held, const QString& detail = {});

ConnectCatalogEntry reader();

// The built-in one, with its plug-in published; an empty one if there is none.
ConnectCatalogEntry builtIn(const QString& id);

// Obsidian opens its own scheme, and process 500 belongs to it.
void installObsidian(Rig& rig);
QString obsidianURL(const Rig& rig);     // the plain one, with the id of the last wake

// For a client that nobody has verified; gives its token.
QString allow(ConnectStore& store, const QString& clientId, const QString& name = "Reader",
    const std::optional<QString>& instance = std::nullopt);

QByteArray savedState(const ConnectStore& store);

struct Folder : QTemporaryDir {
    Folder()
        : QTemporaryDir(platform::temporaryFolder() + "/connections")
    {
    }
    QString stateFile() const { return filePath("state.json"); }
};

// A pane that opens and starts nothing. Every application is installed unless a check says otherwise.
struct Pane : ConnectionsPane {
    Pane(const std::vector<ConnectCatalogEntry>& entries, ConnectStore& itsStore, HotkeyRouter& itsRouter);

    QStringList pages;
    QStringList launched;

    bool is(const QString& entryID, Kind kind) const;
};

}
