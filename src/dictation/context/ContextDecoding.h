#pragma once

#include <variant>

#include "dictation/context/ContextPrompt.h"
#include "recognition/WhisperEngine.h"

namespace ContextPrompt {

// How one take is heard.
struct Recogniser {
    std::function<std::variant<WhisperEngine::Decode, WhisperEngine::Failure>(const WhisperEngine::Prompt::FitContext&)>
        decode;
    std::function<QString(const QString&)> clean;
    bool hasStyle = false;
};

// The clean text of a take, heard with the context that the outcome plans to send, and again without it where that may
// have spoiled it. The outcome then tells what happened. Blocks.
std::variant<QString, WhisperEngine::Failure> decodeGuarded(Outcome& outcome, const Recogniser& recogniser);

// For the log; it holds none of the text.
QString contextLine(const Outcome& outcome);

// Writes a take's line of the context log. To tell what a context changed, the take may have to be heard again without
// it: `decodePlain` then runs later, in the background.
void record(const Outcome& outcome, const QString& text, std::function<QString()> decodePlain);

}
