#pragma once

#include <optional>
#include <vector>

#include <QStringList>

#include "connect/ConnectModel.h"

// An application that is known to connect, whether or not it is installed.
struct ConnectCatalogEntry {
    QString id;
    QString name;
    QString bundleId;
    QStringList clientIds;     // whose grants count as this application
    std::optional<QString> getURL {};     // the page that it, or its plug-in, comes from
    bool pluginBased = false;     // the client is a plug-in inside it
    QString category {};
    QString developer {};     // of the client
    std::optional<QString> wakeURLTemplate {};     // with "{id}"
    bool connectActivates = false;     // connecting it from the settings brings it to the front
    std::optional<QString> finishHint {};
    std::optional<QString> wakeInstanceParam {};     // the query item that names one of its instances
    std::optional<QString> pluginName {};
    std::optional<QString> pluginInstallURL {};
    std::optional<QString> signerTeamId {};     // without one it is never pre-approved

    // In the current language of the interface.
    static std::vector<ConnectCatalogEntry> all();
    static std::vector<ConnectCatalogEntry> withPluginsAt(const QString& host);     // without a host they have no page
    static std::optional<QString> wakeTemplate(const QString& bundleId);

    bool operator==(const ConnectCatalogEntry&) const = default;
};

// The grants of one client as one row, which shows the name and the time of the grant that was used last.
struct AllowedApp {
    QString clientId;
    QString name;
    QString identity;
    QDateTime lastUsed;
    QStringList grantIds;

    static std::optional<AllowedApp> fold(const std::vector<GrantRecord>& grants, const QString& clientId);

    // The clients that the catalogue does not know, the one used last first.
    static std::vector<AllowedApp> others(
        const std::vector<GrantRecord>& grants, const std::vector<ConnectCatalogEntry>& catalog);

    bool verified() const;
    std::optional<QString> teamId() const;
    QString lookupBundleId() const;     // finds its application and icon

    bool operator==(const AllowedApp&) const = default;
};

// How an entry of the catalogue stands.
struct ConnectionState {
    enum class Kind { Connected, NotInstalled, NotConnected, ComingSoon };

    Kind kind = Kind::ComingSoon;
    std::optional<AllowedApp> app {};     // Connected
    std::optional<QString> getURL {};     // NotInstalled

    static ConnectionState connected(const AllowedApp& app) { return { Kind::Connected, app }; }
    static ConnectionState notInstalled(const QString& getURL) { return { Kind::NotInstalled, std::nullopt, getURL }; }
    static ConnectionState notConnected() { return { Kind::NotConnected }; }
    static ConnectionState comingSoon() { return { Kind::ComingSoon }; }

    static ConnectionState resolve(
        const ConnectCatalogEntry& entry, bool installed, const std::vector<GrantRecord>& grants, bool declaresConnect);

    bool operator==(const ConnectionState&) const = default;
};
