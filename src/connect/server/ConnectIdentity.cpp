/*
 * Turns what is known about a peer process into the string that grants are tied to, and decides
 * whether a pre-approval covers that peer. The default resolver goes from process id to executable
 * to desktop entry and fills in nothing else, so its results lead to the unverified kind of
 * identity. The verified kind needs a code info with both a team and a signing id.
 */
#include "connect/server/ConnectIdentity.h"

#include "connect/protocol/ClientText.h"
#include "platform/system/Processes.h"

bool ConnectCodeInfo::verified() const
{
    // Both parts are needed, since the identity joins them: with an empty one, different programs
    // could end up with the same string.
    return teamId && !teamId->isEmpty() && signingId && !signingId->isEmpty();
}

ConnectIdentity ConnectIdentity::make(const std::optional<ConnectCodeInfo>& code, const QString& clientId)
{
    // Team "T1" with signing id "org.a" gives "T1:org.a". Otherwise a client that calls itself
    // "org.a" becomes "unverified:org.a".
    if (code && code->verified())
        return { *code->teamId + ':' + *code->signingId, true, code->bundlePath, code->developerName };
    return { kUnverified + clientId, false, code ? code->bundlePath : std::nullopt };
}

std::optional<ConnectCodeInfo> ConnectIdentity::resolveCode(int, std::optional<pid_t> peerPid)
{
    const std::optional<QString> executable = peerPid ? platform::executablePath(*peerPid) : std::nullopt;
    if (!executable)
        return std::nullopt;
    return ConnectCodeInfo { .bundlePath = enclosingApp(*executable) };
}

std::optional<QString> ConnectIdentity::enclosingApp(
    const QString& executable, const std::vector<platform::Program>& installed)
{
    const std::vector<platform::Program> programs = platform::programs::around(executable, installed);
    if (programs.empty())
        return std::nullopt;
    // Of several in the outermost folder, the first is the one that this very executable belongs to.
    return std::ranges::find(programs, programs.back().folder, &platform::Program::folder)->file;
}

std::optional<QString> ConnectIdentity::developerNameFromCertificate(
    const QString& summary, const std::optional<QString>& teamId)
{
    // With team "T1", "Kind: A: B (T1)" loses its last five characters and then all up to the
    // first ": ", which leaves "A: B". A summary without ": " leaves nothing, and so gives no
    // name.
    const QString ending = " (" + teamId.value_or(QString()) + ')';
    if (!teamId || teamId->isEmpty() || !summary.endsWith(ending))
        return std::nullopt;
    const QString name = summary.chopped(ending.size()).section(": ", 1).trimmed();
    return name.isEmpty() ? std::nullopt : std::optional(firstCharacters(name, 64));
}

bool ConnectPreapproval::admits(
    const QString& clientId, const std::optional<ConnectCodeInfo>& code, const QDateTime& at) const
{
    // The moment of expiry itself is already too late. `verified()` has to come before the
    // comparisons, which dereference both ids. The added dot keeps the prefix to whole parts:
    // "org.a" admits "org.a" and "org.a.helper", but not "org.ab".
    return at < expires && clientIds.contains(clientId) && code && code->verified() && code->teamId == teamId
        && (code->signingId == signingIdPrefix || code->signingId->startsWith(signingIdPrefix + '.'));
}
