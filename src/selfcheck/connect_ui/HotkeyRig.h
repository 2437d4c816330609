#pragma once

#include <functional>
#include <initializer_list>
#include <map>

#include <QStringList>

#include "connect_ui/shortcut/HotkeyRouter.h"

// A real hotkey router in a world of make-believe: its time passes only when it is told to, and nothing is opened.
namespace ConnectTestsC {

using Outcome = PendingRequest::Outcome;
using Phase = ConnectConnection::Phase;

inline const QString kNotes = QStringLiteral("com.example.notes");
inline const QString kNotesEntry = QStringLiteral("/usr/share/applications/com.example.notes.desktop");

struct Clock final : HotkeyEnvironment {
    struct Opened {
        QString url;
        QString app;
        bool activates;
    };

    std::function<bool(pid_t, const Frontmost&)> resolve = [](pid_t peer, const Frontmost& front) {
        return front.pid == peer;
    };
    std::optional<HotkeyDeclaration> decl;
    std::optional<QString> handlerId;
    bool openResult = true;
    std::function<void()> onOpen;     // before the completion, which is called before `open` returns
    std::vector<Opened> opened;
    int handlerLookups = 0;

    // Fires the timers that fall due, each at its own time.
    void advance(int milliseconds);

    QString lastURL() const { return opened.empty() ? QString() : opened.back().url; }
    QString wakeId() const;     // the request's id in it

    Nanoseconds now() const override { return m_now; }
    Timer after(int milliseconds, std::function<void()> action) override;
    bool resolves(pid_t peerPid, const Frontmost& frontmost) override { return resolve(peerPid, frontmost); }
    std::optional<HotkeyDeclaration> declaration(const QString&) override { return decl; }
    std::optional<QString> handler(const QString&) override;
    void open(
        const QString& url, const QString& bundleURL, bool activates, std::function<void(bool)> completion) override;

private:
    Nanoseconds m_now = 5'000'000'000;
    std::multimap<Nanoseconds, std::weak_ptr<std::function<void()>>> m_timers;
};

struct Sessions final : HotkeySessionControl {
    std::optional<int> owner;
    std::optional<SessionPhase> phase;
    int toggles = 0;
    int preempts = 0;

    std::optional<int> activeOwnerConnectionId() const override { return owner; }
    std::optional<SessionPhase> activePhase() const override { return phase; }
    void toggleActive() override;
    void preemptByQuorvane() override;
};

Frontmost front(
    pid_t pid = 500, const std::optional<QString>& bundleURL = std::nullopt, const QString& bundleId = kNotes);

struct Rig {
    struct Client {
        pid_t pid = 500;
        bool target = true;     // it takes the shortcut
        Nanoseconds inbound = 0;
        Phase phase = Phase::Ready;
    };

    Rig();

    Clock clock;
    Sessions sessions;
    HotkeyRouter router { clock };
    HotkeyRouter::Connections conns;
    ConnectSettings settings;
    int fallbacks = 0;
    QStringList logs;

    ConnectConnection& conn(int id, const Client& client);
    ConnectConnection& conn(int id) { return conn(id, {}); }
    void press(const std::optional<Frontmost>& frontmost = front());

    // The application declares a scheme, and is the one that opens it.
    void declare();

    // A new client that says hello with the id of the last wake.
    ConnectConnection& woken(int id, pid_t pid = 500, bool target = true);

    // The client reads for the last request that it was sent; false when that is refused.
    bool read(ConnectConnection& client, const std::optional<QString>& sessionId);
    void decline(ConnectConnection& client, const QString& reason, const std::optional<QString>& detail = std::nullopt);

    // The last press is over, and has ended so.
    bool ended(const Outcome& outcome) const;
    bool fellBackOnce(const QString& reason) const { return fallbacks == 1 && ended(Outcome::fellBack(reason)); }
};

std::vector<ConnectMessage> requests(const ConnectConnection& client);
QString lastRid(const ConnectConnection& client);

// One check on a rig of its own. One that fails shows the router's log.
struct Scenario {
    const char* name;
    std::function<bool(Rig&)> holds;
};
void checkEach(const QString& prefix, std::initializer_list<Scenario> scenarios);

}
