#pragma once

#include <functional>
#include <memory>
#include <set>

#include <QStringList>

#include "connect/server/ConnectPaths.h"
#include "connect/server/ConnectState.h"
#include "platform/tasks/MainLoop.h"

// Connect's settings and the consents that the user gave. Reads its file once and saves every change; of a token it
// keeps only the hash. Main thread only.
class ConnectStore {
public:
    // Posted with the store as sender, after the change is saved.
    inline static const QString kDidChange = QStringLiteral("QuorvaneConnectChanged");     // the settings or the grants
    inline static const QString kDidRevoke = QStringLiteral("QuorvaneConnectGrantRevoked");     // see `lastRevoked`
    inline static const QString kDidDisable = QStringLiteral("QuorvaneConnectDisabled");
    inline static const QString kDidChangeSettings = QStringLiteral("QuorvaneConnectSettingsChanged");

    static constexpr int kRevokedWindow = 600;     // seconds in which a revoked token is refused without a question
    static constexpr int kConsentPerMinute = 3;     // questions about one identity
    static constexpr const char* kTokenPrefix = "qv1_";

    static ConnectStore& shared();

    explicit ConnectStore(const QString& fileURL);

    const QString fileURL;
    std::function<QDateTime()> now = [] { return QDateTime::currentDateTimeUtc(); };

    const ConnectSettings& settings() const { return m_state.settings; }
    void setSettings(const ConnectSettings& settings);

    std::vector<GrantRecord> grants() const;     // the newest first
    std::optional<GrantRecord> grantForToken(const QString& token) const;

    // Gives the new token, which from then on only the client has.
    QString mintGrant(const QString& clientId, const QString& identity, const QString& name,
        const std::optional<QString>& instance = std::nullopt);
    void touch(const QString& grantId, const QString& name, const std::optional<QString>& instance = std::nullopt);

    void revoke(const QString& grantId);
    const GrantRecord& lastRevoked() const { return m_lastRevoked; }
    bool isRecentlyRevoked(const QString& token);
    std::set<QString> recentlyRevokedClientIds();
    void liftCoolDown(const std::set<QString>& clientIds);

    // The instance that any of these clients named last.
    std::optional<QString> lastInstance(const QStringList& clientIds) const;

    // Whether the user may be asked about this identity now; if so, the question is counted.
    bool allowConsentRequest(const QString& identity);

    // Tries a save that failed again. The store also does so by itself every few seconds.
    void saveIfBehind();

    static QString hash(const QString& token);
    static QString makeToken();

    // That many bytes that nobody can guess, in URL-safe base64.
    static QString randomText(int bytes);

private:
    struct Question {
        QString identity;
        QDateTime askedAt;
    };

    void load();
    void changed();
    void save();
    std::optional<ConnectPathError> write();
    void pruneRevocations();

    ConnectState m_state;
    GrantRecord m_lastRevoked;
    std::vector<Question> m_questions;     // of the last minute
    bool m_fileIsUnreadable = false;     // it is put aside before the first save
    std::unique_ptr<platform::RepeatingTimer> m_retry;     // while the file is behind
};
