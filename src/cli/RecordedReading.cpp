/*
 * Runs a muted reading and writes down what its callbacks report. They are connected in the
 * constructor, before play starts the reader, and fill the public lists while the main loop turns.
 * The sound files are copied into a folder of the object's own, which the destructor removes, so
 * the recorded paths hold only as long as the object.
 */
#include "cli/RecordedReading.h"

#include <algorithm>

#include <QFile>
#include <QUuid>

#include "platform/system/Folders.h"

RecordedReading::RecordedReading(const QString& text, const Prefs& prefs, const std::optional<QString>& readAs)
    : m_reader(text, prefs.voice, prefs.speed, prefs.languages, readAs)
    , m_folder(
          platform::temporaryFolder() + "/quorvane-read-test-" + QUuid::createUuid().toString(QUuid::WithoutBraces))
{
    m_folder.mkpath(".");
    // The callbacks capture `this`, so the object must stay where it was made.
    m_reader.onSentence = [this](std::optional<TextRange> range) {
        if (range)
            sentenceBegins(*range);
    };
    m_reader.onWord = [this](std::optional<TextRange> word) {
        // Only a repeat directly after the same word is dropped; a word lit again later is listed
        // again.
        if (word && (lit.empty() || lit.back() != *word))
            lit.push_back(*word);
    };
    m_reader.onFinish = [this] { finished = true; };
    m_reader.onError = [this](const QString& message) { error = message; };
}

RecordedReading::~RecordedReading()
{
    m_folder.removeRecursively();
}

void RecordedReading::play(double seconds)
{
    Reader::testMute = true;
    m_reader.start();
    platform::turnUntil([this] { return finished || error; }, seconds);
}

void RecordedReading::sentenceBegins(const TextRange& range)
{
    const auto sentence = std::ranges::find(sentences(), range.at, &Sentence::offset);
    if (sentence == sentences().end())
        return;
    const auto index = size_t(sentence - sentences().begin());
    // Noted before the sound is looked at, so sentences without a file count as played too.
    played.push_back(index);
    if (!sentence->audioPath)
        return;
    // QFile::copy does not overwrite, so the running count keeps names apart: sentence 3, begun
    // fifth, becomes "3-5.wav".
    const QString copy = m_folder.filePath(QString("%1-%2.wav").arg(index).arg(played.size()));
    if (QFile::copy(*sentence->audioPath, copy))
        recordings.push_back({ index, copy, sentence->words });
    else
        ++lostRecordings;
}
