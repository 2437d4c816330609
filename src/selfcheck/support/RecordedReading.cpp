/*
 * Drives a `Reader` with the sound off and turns its callbacks into lists that a suite can
 * compare. The callbacks are set in the constructor, before `play` starts the reading, so the
 * first sentence is not missed. The audio of a sentence is copied when the next one begins or the
 * reading finishes, into a folder that goes away with this object.
 */
#include "selfcheck/support/RecordedReading.h"

#include <algorithm>
#include <utility>

#include <QFile>

#include "platform/system/Folders.h"

namespace {

Prefs withOneVoice(const LanguagePref& voice, double speed)
{
    Prefs prefs;
    prefs.languages = { voice };
    prefs.speed = speed;
    return prefs;
}

}

// `m_wasMute` is declared before `m_reader`, so the sound is off by the time the reader is
// constructed. The destructor puts the earlier value back.
RecordedReading::RecordedReading(const QString& text, const Prefs& prefs, const std::optional<QString>& readAs)
    : m_wasMute(std::exchange(Reader::testMute, true))
    , m_reader(text, prefs.voice, prefs.speed, prefs.languages, readAs)
    , m_folder(platform::temporaryFolder() + "/quorvane-read-test-XXXXXX")
{
    m_reader.onSentence = [this](std::optional<TextRange> range) {
        if (range)
            sentenceBegins(*range);
    };
    m_reader.onWord = [this](std::optional<TextRange> word) {
        // The same word reported twice in a row counts once, but it counts again if another was
        // lit in between.
        if (word && (lit.empty() || lit.back() != *word))
            lit.push_back(*word);
    };
    m_reader.onFinish = [this] {
        keepAudio();
        finished = true;
    };
    m_reader.onError = [this](const QString& message) { error = message; };
    m_reader.onNote = [this](const QString& message) { notes += message; };
}

RecordedReading::RecordedReading(const QString& text, const LanguagePref& voice, double speed)
    : RecordedReading(text, withOneVoice(voice, speed))
{
}

RecordedReading::~RecordedReading()
{
    Reader::testMute = m_wasMute;
}

void RecordedReading::play(double seconds)
{
    m_reader.start();
    platform::turnUntil([this] { return finished || error; }, seconds);
}

bool RecordedReading::finishes()
{
    constexpr double kPatience = 60;
    return platform::turnUntil([this] { return finished; }, kPatience);
}

void RecordedReading::sentenceBegins(const TextRange& range)
{
    const auto sentence = std::ranges::find(sentences(), range.at, &Sentence::offset);
    if (sentence == sentences().end())
        return;
    // Must come before the new index is added, because `keepAudio` takes the last of `played` for
    // the sentence that has just ended.
    keepAudio();
    played.push_back(size_t(sentence - sentences().begin()));
}

// Of the last sentence, once all of it was played: it may have grown meanwhile.
void RecordedReading::keepAudio()
{
    if (played.empty() || !sentences()[played.back()].audioPath)
        return;
    const size_t index = played.back();
    // The second number sets repeats apart, as `QFile::copy` does not overwrite: sentence 2, begun
    // as the fourth, is kept as 2-4.wav.
    const QString copy = m_folder.filePath(QString("%1-%2.wav").arg(index).arg(played.size()));
    if (QFile::copy(*sentences()[index].audioPath, copy))
        recordings.push_back({ index, copy, sentences()[index].words });
    else
        ++lostRecordings;
}
