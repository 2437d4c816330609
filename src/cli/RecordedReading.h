#pragma once

#include <optional>
#include <vector>

#include <QDir>

#include "reading/Reader.h"

// A text read without a sound, with all that the reading reported meanwhile and a copy of what it played.
class RecordedReading {
public:
    struct Recording {
        size_t sentence;
        QString path;
        std::vector<Word> words;
    };

    RecordedReading(const QString& text, const Prefs& prefs, const std::optional<QString>& readAs);
    ~RecordedReading();

    // Returns when the reading has finished or reported an error, or the seconds have passed.
    void play(double seconds);

    const std::vector<Sentence>& sentences() const { return m_reader.sentences(); }

    std::vector<size_t> played;     // sentences in the order in which they began
    std::vector<Recording> recordings;
    int lostRecordings = 0;
    std::vector<TextRange> lit;     // words in the order in which they lit up
    std::optional<QString> error;
    bool finished = false;

private:
    void sentenceBegins(const TextRange& range);

    Reader m_reader;
    QDir m_folder;
};
