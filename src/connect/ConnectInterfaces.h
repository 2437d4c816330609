#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "connect/ConnectModel.h"
#include "connect/programs/Frontmost.h"
#include "connect/programs/HotkeyDeclaration.h"
#include "connect/protocol/ConnectMessage.h"
#include "foundation/settings/Prefs.h"

class ConnectConnection;

// How the parts of Connect and the program plug into each other. Main thread only. They hold each other by plain
// pointers that may be null. A part that ends before the one that holds it sets that pointer to null.

// Takes what admitted clients ask for: the router.
class ConnectMessageSink {
public:
    virtual ~ConnectMessageSink() = default;

    virtual void didReceive(ConnectConnection& connection, const QString& type, const ConnectMessage& message) = 0;
    virtual void connectionDidBecomeReady(ConnectConnection& connection) = 0;
    virtual void connectionWillClose(ConnectConnection& connection) = 0;     // once for each
    virtual void endSession(ConnectConnection& owner, const QString& reason, const std::optional<QString>& by) = 0;
};

// An open question to the user.
class ConsentHandle {
public:
    virtual ~ConsentHandle() = default;

    // Takes it off the screen; it is never answered.
    virtual void withdraw() = 0;
};

class ConnectConsentUI {
public:
    virtual ~ConnectConsentUI() = default;

    // The completion is called at most once: false for a refusal and when the time ran out.
    virtual std::shared_ptr<ConsentHandle> ask(const ConsentRequest& request, std::function<void(bool)> completion) = 0;
};

struct ReaderPrefs {
    QString voice;
    double speed = 1;
    std::vector<LanguagePref> languages;
};

// The program, as readings of clients need it.
class ConnectReadingHost {
public:
    virtual ~ConnectReadingHost() = default;

    virtual bool isLaunched() const = 0;
    virtual bool panelIsReading() const = 0;
    virtual void stopPanelReading() = 0;
    virtual void connectSpeaking(bool speaking) = 0;
    virtual ReaderPrefs readerPrefs() const = 0;
    virtual void fallbackRead() = 0;     // the ordinary Read Selection
    virtual void saveVoice(const QString& id) = 0;
    virtual void saveSpeed(double speed) = 0;
};

// Takes a press of the read shortcut to the client in front.
class HotkeyRouting {
public:
    virtual ~HotkeyRouting() = default;

    virtual void handlePress(const std::optional<Frontmost>& frontmost, std::function<void()> fallback) = 0;
    virtual void debugPress(pid_t pid) = 0;

    virtual void readAccepted(ConnectConnection& connection, const QString& requestId) = 0;
    virtual void readDeclined(ConnectConnection& connection, const QString& requestId, const QString& reason,
        const std::optional<QString>& detail) = 0;

    // Whether a read that names this request answers the pending press. If so, `readOutcome` follows.
    virtual bool claimsRead(ConnectConnection& connection, const QString& requestId) = 0;
    virtual void readOutcome(const QString& requestId, const std::optional<QString>& startedSessionId) = 0;

    virtual void helloWakeRequestId(ConnectConnection& connection, const QString& requestId) = 0;
    virtual void connectionConsentPending(ConnectConnection& connection) = 0;
    virtual void connectionConsentDenied(ConnectConnection& connection) = 0;
    virtual void connectionReady(ConnectConnection& connection) = 0;
    virtual void connectionClosed(ConnectConnection& connection) = 0;
};

// What a press may do to the live session.
class HotkeySessionControl {
public:
    virtual ~HotkeySessionControl() = default;

    virtual std::optional<int> activeOwnerConnectionId() const = 0;
    virtual std::optional<SessionPhase> activePhase() const = 0;
    virtual void toggleActive() = 0;
    virtual void preemptByQuorvane() = 0;
};

// What routing a press needs of the system. An application is named by the file of its desktop entry.
class HotkeyEnvironment {
public:
    using Timer = std::shared_ptr<void>;     // dropping it cancels the action

    virtual ~HotkeyEnvironment() = default;

    virtual Nanoseconds now() const = 0;
    virtual Timer after(int milliseconds, std::function<void()> action) = 0;

    virtual bool resolves(pid_t peerPid, const Frontmost& frontmost) = 0;
    virtual std::optional<HotkeyDeclaration> declaration(const QString& bundleURL) = 0;
    virtual std::optional<QString> handler(const QString& url) = 0;     // the id of the application that opens it
    virtual void open(
        const QString& url, const QString& bundleURL, bool activates, std::function<void(bool)> completion) = 0;
};
