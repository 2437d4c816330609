#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "reading/ReadingVoices.h"
#include "reading/Sentence.h"

// All that it takes to render one sentence away from its reading.
struct SentenceTask {
    std::vector<QString> texts;     // the sentence, with the neighbours that may decide its language
    size_t index = 0;     // of the sentence among them
    qsizetype offset = 0;
    std::vector<LanguagePref> languages;
    std::optional<LanguagePref> held;
    std::optional<QString> readAs;
    bool builtInVoices = false;     // system voices in place of the speech engine's
};

struct RenderedSentence {
    std::optional<QString> audioPath;     // none: nothing could be spoken
    std::vector<Word> words;
    double duration = 0;
    bool skippedText = false;     // some of it is in no declared language
};

// Blocks for as long as the voices take: never on the main thread.
RenderedSentence render(const SentenceTask& task);
