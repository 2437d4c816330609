/*
 * Surrounds a real router with fakes, so that a check can run a whole session without waiting. Rig
 * connects the router to the fake host and hotkey and gives it a FakePlayback for each reading,
 * which it also keeps for the check. A check sends a message through Rig::send(), fires the
 * playback's callbacks by hand where an engine would, and then looks at what the connection was
 * sent and what the fakes noted.
 */
#include "selfcheck/connect/RouterRig.h"

#include <algorithm>

#include "foundation/Tell.h"
#include "foundation/text/Numbers.h"

namespace ConnectTestsB {

// The flag is set before the callbacks, so a listener that asks isPlaying() already gets true. The
// sentence is told before the state, and checks expect the events in that order.
void FakePlayback::play(TextRange sentence)
{
    playing = true;
    tell(onSentence, sentence);
    tell(onState, true);
}

void FakePlayback::start(qsizetype offset)
{
    calls += "start";
    startedAt = offset;
}

void FakePlayback::pause()
{
    calls += "pause";
    playing = false;
}

bool FakePlayback::seek(qsizetype offset)
{
    calls += "seek " + QString::number(offset);
    // Finds the first sentence that ends after the offset. With sentences (0, 22) and (22, 25),
    // offset 22 gives the second, since 22 is not below the first one's end. An offset past them
    // all leaves `current` as it was.
    const auto target = std::ranges::find_if(held, [&](const Sentence& one) { return offset < one.range().end(); });
    if (seekResult && target != held.end())
        current = size_t(target - held.begin());
    if (playing) {     // as a real player does
        tell(onState, false);
        tell(onState, true);
    }
    return seekResult;
}

void FakePlayback::setSpeed(double speed)
{
    calls += "speed " + decimal(speed);
}

void FakePlayback::setLanguages(const std::vector<LanguagePref>& languages)
{
    QStringList items;
    for (const LanguagePref& language : languages)
        items += language.code + '=' + language.voice;
    calls += "languages " + items.join(',');
    declared = languages;
}

void FakePlayback::extend(const std::vector<Sentence>& sentences)
{
    calls += "extend " + QString::number(sentences.size());
    held.insert(held.end(), sentences.begin(), sentences.end());
}

void FakePlayback::stop()
{
    calls += "stop";
    playing = false;
}

void FakeHost::stopPanelReading()
{
    ++stopped;
    panelReads = false;
}

void FakeHost::saveVoice(const QString& id)
{
    savedVoices += id;
    // `resolve` may be unset, and calling an empty std::function would throw. A voice for a
    // language that the reader does not have changes nothing.
    if (const auto voice = resolve ? resolve(id) : std::nullopt)
        if (const auto entry = std::ranges::find(languages, voice->code, &LanguagePref::code); entry != languages.end())
            *entry = *voice;
}

Rig::Rig()
{
    router.host = &host;
    router.hotkey = &hotkey;
    router.resolveVoice = [](const QString&) { return std::nullopt; };
    // The rig shares ownership of each playback, so a check can still read its calls after the
    // session has ended.
    router.makePlayback = [this](std::vector<Sentence> sentences, const QString&, double, const auto& languages) {
        const auto playback = playbacks.emplace_back(std::make_shared<FakePlayback>());
        playback->held = std::move(sentences);
        playback->declared = languages;
        return playback;
    };
    router.configureSession = [](ConnectSessionController& session) {
        session.engineDetail = [] { return std::nullopt; };
        session.engineDown = [] { return false; };
        // Session time stands still, so only the first word of a session brings a progress event.
        session.now = [] { return Nanoseconds(0); };
    };
}

Messages Rig::send(const Conn& connection, const ConnectMessage& message)
{
    const size_t before = connection->sentForTests.size();
    router.didReceive(*connection, message.messageType().value_or(QString()), message);
    return sent(connection, before);
}

QString Rig::liveId() const
{
    return router.activeSession() ? router.activeSession()->sessionId : QString();
}

Conn conn(int id, const QString& name, const std::set<QString>& capabilities)
{
    const auto connection = std::make_shared<ConnectConnection>(id, std::nullopt);
    connection->phase = ConnectConnection::Phase::Ready;
    connection->capabilities = capabilities;
    connection->clientId = "test.client" + QString::number(id);
    connection->clientName = name;
    return connection;
}

Messages sent(const Conn& connection, size_t from)
{
    const Messages& all = connection->sentForTests;
    // A start past the end is cut to the end and gives an empty list, which expectEnding() in the
    // session checks relies on.
    return { all.begin() + qsizetype(std::min(from, all.size())), all.end() };
}

ConnectMessage last(const Conn& connection)
{
    return connection->sentForTests.empty() ? ConnectMessage() : connection->sentForTests.back();
}

std::vector<TimedText> tokens(const QStringList& words)
{
    std::vector<TimedText> timed;
    for (const QString& word : words) {
        const double start = double(timed.size()) * 0.3;
        timed.push_back({ word, start, start + 0.25 });
    }
    return timed;
}

}
