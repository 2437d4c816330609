#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "connect/ConnectInterfaces.h"
#include "connect/sessions/ConnectSessionController.h"
#include "platform/tasks/Lifetime.h"

struct ReadRequest;

// Turns the commands of admitted clients into readings. At most one session is live, whatever the connection: a new read
// takes over or is refused, and the program's own reading always takes over. Main thread only.
class ConnectRouter final : public ConnectMessageSink, public HotkeySessionControl {
public:
    using Session = std::shared_ptr<ConnectSessionController>;

    static constexpr int kControlsPerSecond = 50;     // of one connection

    static ConnectRouter& shared();

    ConnectRouter();

    ConnectReadingHost* host = nullptr;
    HotkeyRouting* hotkey = nullptr;

    std::function<std::optional<LanguagePref>(const QString& voice)> resolveVoice;
    std::function<std::shared_ptr<ConnectPlayback>(std::vector<Sentence> sentences, const QString& voice, double speed,
        const std::vector<LanguagePref>& languages)>
        makePlayback;
    std::function<void(ConnectSessionController&)> configureSession;     // before it is live
    std::function<void(ConnectSessionController&)> onSessionStart;     // once it is, before its first event
    std::function<Nanoseconds()> now = uptime;

    // Never one that has ended.
    Session activeSession() const;

    void didReceive(ConnectConnection& connection, const QString& type, const ConnectMessage& message) override;
    void connectionDidBecomeReady(ConnectConnection&) override { }
    void connectionWillClose(ConnectConnection& connection) override;
    void endSession(ConnectConnection& owner, const QString& reason, const std::optional<QString>& by) override;

    std::optional<int> activeOwnerConnectionId() const override;
    std::optional<SessionPhase> activePhase() const override;
    void toggleActive() override;
    void preemptByQuorvane() override;

    // For the voice key; true when a session was ended.
    bool endActiveSession();
    bool endSession(const QDateTime& startedSince);
    Session pauseForDictation();     // gives the one that it paused

    // For the pill. A rate and a voice also become the user's settings.
    void skipActiveSentence(int by);
    void setActiveRate(double rate);
    void setActiveVoice(const QString& id);
    void stopActive();

    static double clamp(double rate);

private:
    struct Budget {
        Nanoseconds windowStart = 0;
        int count = 0;
    };

    bool isWithinBudget(const ConnectConnection& connection);
    void read(ConnectConnection& connection, const ConnectMessage& message);
    bool startRead(ConnectConnection& connection, const ConnectMessage& message, bool forcePreempt);
    void clearTheWay(const ConnectConnection& connection);
    Session makeSession(ConnectConnection& connection, const ReadRequest& request);
    std::optional<ConnectError> command(
        const ConnectConnection& connection, const QString& type, const ConnectMessage& message);
    Session ownedBy(const ConnectConnection& connection) const;

    Session m_active;
    std::map<int, Budget> m_budgets;     // by connection
    platform::Lifetime m_lifetime;
};
