#pragma once

#include <optional>
#include <stop_token>
#include <vector>

#include <QString>

#include "reading/ReadingVoices.h"
#include "reading/Sentence.h"

// Who speaks a reading.
struct Voicing {
    std::vector<LanguagePref> languages;
    std::optional<QString> readAs {};
    bool builtInVoices = false;     // system voices in place of the speech engine's
    std::optional<LanguagePref> held {};
    std::optional<QString> mainLanguage {};     // of the whole reading; reads what is too short to tell

    bool needsEngine() const;
};

// All that it takes to render one sentence away from its reading.
struct SentenceTask {
    SentenceTask(const std::vector<Sentence>& sentences, size_t sentence, Voicing voicing);

    std::vector<QString> texts;     // the sentence, with the neighbours that may decide its language
    size_t index = 0;     // of the sentence among them
    qsizetype offset = 0;
    Voicing voicing;
};

// Where a sentence is not spoken as the user asked.
struct Shortfalls {
    bool undeclared = false;     // some of it is in no declared language
    bool voiceMissing = false;     // a system voice stood in
    std::optional<QString> refusal;     // why some of it has no sound
    bool engineMissing = false;     // nothing of it counts: it is to be rendered again
};

struct RenderedSentence {
    std::optional<QString> audioPath;     // none: nothing could be spoken
    std::vector<Word> words;
    double duration = 0;
    Shortfalls shortfalls;
};

// Blocks for as long as the voices take, or until it is stopped: never on the main thread.
RenderedSentence render(const SentenceTask& task, const std::stop_token& stop);
