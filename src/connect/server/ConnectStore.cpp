/*
 * Keeps the state in memory and writes it whole to one JSON file. Methods that change the settings
 * or the grants go through changed(), which saves and then posts; those that only remove
 * revocations save without a post. Tokens come in as plain text and are hashed before they are
 * compared with an id. A failed save leaves a timer in m_retry, which marks the file as behind
 * until a write succeeds. The counted consent questions live in memory alone, so a restart forgets
 * them.
 */
#include "connect/server/ConnectStore.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include <QCryptographicHash>
#include <QFileInfo>
#include <QRandomGenerator>

#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/tasks/Notifications.h"

namespace {

// A client chooses its own identity, so the limit for one identity alone would bound nothing.
constexpr size_t kQuestionsPerMinuteInAll = 60;

// The limit itself counts as older: with 60 seconds, a date of 12:00:00 is old from 12:01:00 on.
bool isOlder(const QDateTime& date, int seconds, const QDateTime& now)
{
    return date.addSecs(seconds) <= now;
}

}

ConnectStore& ConnectStore::shared()
{
    // Never deleted, so it stays usable while other static objects are destroyed at exit.
    static ConnectStore& one = *new ConnectStore(ConnectPaths::dir() + '/' + ConnectPaths::kStateFileName);
    return one;
}

ConnectStore::ConnectStore(const QString& fileURL)
    : fileURL(fileURL)
{
    load();
}

void ConnectStore::setSettings(const ConnectSettings& settings)
{
    if (settings == m_state.settings)
        return;
    // Compared before the old settings are overwritten; only the step from on to off posts
    // kDidDisable, and that comes last.
    const bool switchesOff = m_state.settings.enabled && !settings.enabled;
    m_state.settings = settings;
    changed();
    platform::post(kDidChangeSettings, this);
    if (switchesOff) {
        Log::connect("allow other apps switched off");
        platform::post(kDidDisable, this);
    }
}

std::vector<GrantRecord> ConnectStore::grants() const
{
    std::vector<GrantRecord> grants = m_state.grants;
    // Grants are appended as they are made; the stable sort keeps that order among those with the
    // same creation time.
    std::ranges::stable_sort(grants, std::greater(), &GrantRecord::createdAt);
    return grants;
}

std::optional<GrantRecord> ConnectStore::grantForToken(const QString& token) const
{
    // The id of a grant is the hash of its token, so no token has to be stored to find it.
    const auto grant = std::ranges::find(m_state.grants, hash(token), &GrantRecord::id);
    return grant == m_state.grants.end() ? std::nullopt : std::optional(*grant);
}

QString ConnectStore::mintGrant(
    const QString& clientId, const QString& identity, const QString& name, const std::optional<QString>& instance)
{
    const QString token = makeToken();
    const QDateTime date = now();
    m_state.grants.push_back({ hash(token), clientId, identity, name, date, date });
    if (instance)
        m_state.lastInstances[clientId] = { *instance, date };
    changed();
    return token;
}

void ConnectStore::touch(const QString& grantId, const QString& name, const std::optional<QString>& instance)
{
    const auto grant = std::ranges::find(m_state.grants, grantId, &GrantRecord::id);
    if (grant == m_state.grants.end())
        return;
    grant->lastUsedAt = now();
    grant->name = name;
    if (instance)
        m_state.lastInstances[grant->clientId] = { *instance, grant->lastUsedAt };
    changed();
}

void ConnectStore::revoke(const QString& grantId)
{
    const auto found = std::ranges::find(m_state.grants, grantId, &GrantRecord::id);
    if (found == m_state.grants.end())
        return;
    // A copy, since the erase below ends the life of what `found` points to.
    const GrantRecord grant = *found;
    m_state.grants.erase(found);
    m_state.revoked.push_back({ grant.id, grant.identity, now(), grant.clientId });
    Log::connect("grant revoked identity=" + grant.identity + " client=" + grant.clientId);
    changed();
    // Set before kDidRevoke, whose receivers read it. During the kDidChange just before,
    // lastRevoked() still gives the previous one.
    m_lastRevoked = grant;
    platform::post(kDidRevoke, this);
}

bool ConnectStore::isRecentlyRevoked(const QString& token)
{
    // Pruned first, so that a revocation that has reached the end of its window no longer counts.
    pruneRevocations();
    return std::ranges::count(m_state.revoked, hash(token), &ConnectState::Revocation::id) > 0;
}

std::set<QString> ConnectStore::recentlyRevokedClientIds()
{
    pruneRevocations();
    std::set<QString> clientIds;
    for (const ConnectState::Revocation& revocation : m_state.revoked)
        if (revocation.clientId)
            clientIds.insert(*revocation.clientId);
    return clientIds;
}

void ConnectStore::pruneRevocations()
{
    const QDateTime date = now();
    // Writes the file only if something was removed.
    if (std::erase_if(m_state.revoked, [&](const auto& old) { return isOlder(old.revokedAt, kRevokedWindow, date); }))
        save();
}

void ConnectStore::liftCoolDown(const std::set<QString>& clientIds)
{
    // A revocation without a client id can only be matched by its identity, which for an
    // unverified client is the prefix and the id.
    const auto isMeant = [&](const ConnectState::Revocation& revocation) {
        return std::ranges::any_of(clientIds, [&](const QString& id) {
            return revocation.clientId ? revocation.clientId == id
                                       : revocation.identity == ConnectIdentity::kUnverified + id;
        });
    };
    if (std::erase_if(m_state.revoked, isMeant) == 0)
        return;
    Log::connect("revocation cool-down lifted for " + QStringList(clientIds.begin(), clientIds.end()).join(','));
    save();
}

std::optional<QString> ConnectStore::lastInstance(const QStringList& clientIds) const
{
    // Points into the map, which nothing changes meanwhile. Of two equally recent records the one
    // whose client comes first in the list wins.
    const ConnectState::InstanceRecord* latest = nullptr;
    for (const QString& clientId : clientIds) {
        const auto found = m_state.lastInstances.find(clientId);
        if (found != m_state.lastInstances.end() && (!latest || latest->seenAt < found->second.seenAt))
            latest = &found->second;
    }
    return latest ? std::optional(latest->instance) : std::nullopt;
}

bool ConnectStore::allowConsentRequest(const QString& identity)
{
    const QDateTime date = now();
    std::erase_if(m_questions, [&](const Question& question) { return isOlder(question.askedAt, 60, date); });
    // A refused question is not counted and so does not lengthen the wait. Asked at 0, 10 and 20
    // seconds, an identity is refused at 30 and allowed again at 60.
    if (std::ranges::count(m_questions, identity, &Question::identity) >= kConsentPerMinute
        || m_questions.size() >= kQuestionsPerMinuteInAll)
        return false;
    m_questions.push_back({ identity, date });
    return true;
}

QString ConnectStore::hash(const QString& token)
{
    return QString::fromLatin1(QCryptographicHash::hash(token.toUtf8(), QCryptographicHash::Sha256).toHex());
}

QString ConnectStore::makeToken()
{
    // 32 bytes give 43 characters without padding, so a token has 47 with its prefix.
    return kTokenPrefix + randomText(32);
}

QString ConnectStore::randomText(int bytes)
{
    QByteArray random(bytes, 0);
    // Each call draws 32 bits from the system's secure generator, of which one byte is kept.
    std::ranges::generate(random, [] { return char(QRandomGenerator::system()->generate()); });
    return QString::fromLatin1(random.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals));
}

void ConnectStore::load()
{
    QFile file(fileURL);
    // No file is the normal first start: the defaults stay and nothing has to be put aside.
    if (!file.exists())
        return;
    const auto state = file.open(QIODevice::ReadOnly) ? ConnectState::fromJson(file.readAll()) : std::nullopt;
    m_state = state.value_or(ConnectState());
    m_fileIsUnreadable = !state;
    if (m_fileIsUnreadable)
        Log::connect("state.json is unreadable; starting without grants");
}

void ConnectStore::changed()
{
    // The post follows even if the save failed; the change then holds in memory and the timer
    // brings the file up to date.
    save();
    platform::post(kDidChange, this);
}

void ConnectStore::save()
{
    constexpr double kRetrySeconds = 5;
    const std::optional<ConnectPathError> error = write();
    if (!error)
        return m_retry.reset();
    Log::connect("state.json not saved: " + error->description());
    // Else a revoked grant would be back after the next start.
    m_retry = std::make_unique<platform::RepeatingTimer>(kRetrySeconds, [this] { saveIfBehind(); });
}

void ConnectStore::saveIfBehind()
{
    // Without a failed save there is nothing to do. If this write fails too, the timer stays for
    // the next try.
    if (m_retry && !write())
        m_retry.reset();
}

std::optional<ConnectPathError> ConnectStore::write()
{
    if (const auto error = ConnectPaths::ensureDirectory(QFileInfo(fileURL).path()))
        return error;
    const QByteArray name = QFile::encodeName(fileURL);
    // If the damaged file can't be moved, nothing is written over it and the flag stays set, so
    // the next try begins with the rename again. A file that is already gone is no obstacle.
    if (m_fileIsUnreadable && std::rename(name.constData(), (name + ".unreadable").constData()) != 0 && errno != ENOENT)
        return ConnectPathError { "rename state.json", errno };
    m_fileIsUnreadable = false;
    return ConnectPaths::writeAtomically(m_state.toJson(), fileURL);
}
