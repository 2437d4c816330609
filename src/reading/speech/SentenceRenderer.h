#pragma once

#include <optional>
#include <stop_token>
#include <vector>

#include <QString>

#include "reading/language/ReadingVoices.h"
#include "reading/language/Sentence.h"

// Who speaks a reading.
struct Voicing {
    std::vector<LanguagePref> languages;
    std::optional<QString> readAs {};
    bool builtInVoices = false;     // system voices in place of the speech engine's
    std::optional<LanguagePref> held {};
    std::optional<QString> mainLanguage {};     // of the whole reading; reads what is too short to tell

    bool needsEngine() const;
};

// All that it takes to render one sentence, or its next part, away from its reading.
struct SentenceTask {
    SentenceTask(const std::vector<Sentence>& sentences, size_t number, Voicing voicing);

    Sentence sentence;     // as far as it is rendered
    std::vector<QString> texts;     // the sentence, with the neighbours that may decide its language
    size_t index = 0;     // of the sentence among them
    Voicing voicing;
    double letters = 0;     // that an engine voice may say in one part
    double patience = 0;     // seconds until the listener waits for it
};

// Where a sentence is not spoken as the user asked.
struct Shortfalls {
    bool undeclared = false;     // some of it is in no declared language
    bool voiceMissing = false;     // a system voice stood in
    std::optional<QString> refusal;     // why some of it has no sound
    bool engineMissing = false;     // nothing of it counts: it is to be rendered again
};

struct RenderedSentence {
    Sentence sentence;
    Shortfalls shortfalls {};
    std::optional<double> secondsPerLetter {};     // that an engine voice took
};

// Adds the next part to what is rendered of the sentence. Blocks for as long as the voices take, or until it is stopped:
// never on the main thread.
RenderedSentence render(const SentenceTask& task, const std::stop_token& stop);
