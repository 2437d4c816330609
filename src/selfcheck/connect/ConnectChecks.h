/*
 * Compares messages and strings for the Connect suites and reports the result. The expect
 * functions reduce their input to a bool and a function that builds the detail text, and end in
 * check, which prefixes the name and passes both on to UnitTests. LogCapture and FakeHotkey take
 * the place of parts of the program and keep what reaches them, so that a test can look at it
 * afterwards. LogCapture replaces one global tap, so captures that overlap must end in the reverse
 * order of their start.
 */
#pragma once

#include <functional>
#include <set>
#include <utility>
#include <vector>

#include <QJsonDocument>
#include <QStringList>

#include "connect/ConnectInterfaces.h"
#include "foundation/Log.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"

// What all suites of Connect share.
namespace ConnectChecks {

using Messages = std::vector<ConnectMessage>;

inline void check(const QString& name, bool held, const std::function<QString()>& detail = {})
{
    UnitTests::check("connect: " + name, held, detail);
}

// Whether the message has each of these members, with that value.
inline bool has(const ConnectMessage& message, const ConnectMessage& members)
{
    const QStringList keys = members.keys();
    // Further members of the message do not count. A nested object is compared whole, though:
    // expecting "limits" with two members fails if the message has a third one in there.
    return std::ranges::all_of(keys, [&](const QString& key) { return message[key] == members[key]; });
}

// "ok", "state:loading"
inline QStringList types(const Messages& messages)
{
    QStringList types;
    for (const ConnectMessage& message : messages) {
        const QString type = message.messageType().value_or("?");
        // A state without its name becomes "state:?" and a message without a type "?", so that
        // neither drops out of the list and shifts the rest.
        types += type == "state" ? "state:" + message.string(u"state").value_or("?") : type;
    }
    return types;
}

// The code of an error message; none for any other message.
inline std::optional<QString> code(const ConnectMessage& message)
{
    return message.messageType() == "error" ? message.string(u"code") : std::nullopt;
}

inline QString described(const Messages& messages)
{
    return QString::fromUtf8(QJsonDocument(jsonArray(messages)).toJson(QJsonDocument::Compact));
}

inline void expect(const QString& name, const ConnectMessage& message, const ConnectMessage& members)
{
    check(name, has(message, members), [&] { return described({ message }); });
}

inline void expectTexts(const QString& name, const QStringList& found, const QStringList& expected)
{
    check(name, found == expected, [&] { return UnitTests::described(found); });
}

inline void expectTypes(const QString& name, const Messages& messages, const QStringList& expected)
{
    expectTexts(name, types(messages), expected);
}

// Takes Connect's log lines for as long as it lives.
class LogCapture {
public:
    // The tap appends to lines, which is declared before m_previous and so is already constructed
    // when the tap goes in. An earlier capture gets nothing while this one lives, as the tap does
    // not pass lines on.
    LogCapture()
        : m_previous(std::exchange(Log::connectTap, [this](const QString& line) { lines += line; }))
    {
    }
    ~LogCapture() { Log::connectTap = m_previous; }
    // The tap points at this object, and a copy's destructor would put the previous tap back while
    // the first capture still needs its own.
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;

    QStringList lines;

private:
    const std::function<void(const QString&)> m_previous;
};

// Notes what it is told.
struct FakeHotkey final : HotkeyRouting {
    using Outcome = std::pair<QString, std::optional<QString>>;     // the request, and the session that it started

    QStringList calls;
    std::set<QString> live;     // the requests that a read may claim, once each
    std::vector<Outcome> outcomes;

    void handlePress(const std::optional<Frontmost>&, std::function<void()>) override { calls += "press"; }
    void debugPress(pid_t pid) override { calls += "debugPress:" + QString::number(pid); }
    void readAccepted(ConnectConnection&, const QString& id) override { calls += "accepted:" + id; }
    void readDeclined(
        ConnectConnection&, const QString& id, const QString& reason, const std::optional<QString>&) override
    {
        // The detail is left out: r2 with the reason notFocused becomes "declined:r2:notFocused".
        calls += "declined:" + id + ':' + reason;
    }
    // Erasing makes a claim good once: a second claim of the same id finds nothing and gives
    // false.
    bool claimsRead(ConnectConnection&, const QString& id) override { return live.erase(id) > 0; }
    void readOutcome(const QString& id, const std::optional<QString>& session) override
    {
        outcomes.emplace_back(id, session);
    }
    void helloWakeRequestId(ConnectConnection&, const QString& id) override { calls += "wake:" + id; }
    void connectionConsentPending(ConnectConnection&) override { calls += "pending"; }
    void connectionConsentDenied(ConnectConnection&) override { calls += "denied"; }
    void connectionReady(ConnectConnection&) override { calls += "ready"; }
    void connectionClosed(ConnectConnection&) override { calls += "closed"; }
};

}
