#pragma once

#include <optional>
#include <vector>

#include <QStringList>
#include <QTemporaryDir>

#include "reading/Reader.h"

// A text read without a sound, with all that the reading reported meanwhile and a copy of what it played.
class RecordedReading {
public:
    struct Recording {
        size_t sentence;
        QString path;
        std::vector<Word> words;
    };

    RecordedReading(const QString& text, const Prefs& prefs, const std::optional<QString>& readAs = std::nullopt);
    RecordedReading(const QString& text, const LanguagePref& voice, double speed);
    ~RecordedReading();

    Reader* operator->() { return &m_reader; }
    const std::vector<Sentence>& sentences() const { return m_reader.sentences(); }

    // Starts it, and returns when it has finished or reported an error, or the seconds have passed.
    void play(double seconds);

    // Waits for its end, whatever it reports meanwhile.
    bool finishes();

    std::vector<size_t> played;     // sentences in the order in which they began
    std::vector<Recording> recordings;
    int lostRecordings = 0;
    std::vector<TextRange> lit;     // words in the order in which they lit up
    std::optional<QString> error;
    QStringList notes;
    bool finished = false;

private:
    void sentenceBegins(const TextRange& range);
    void keepAudio();

    const bool m_wasMute;
    Reader m_reader;
    const QTemporaryDir m_folder;
};
