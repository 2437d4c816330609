#pragma once

#include <variant>

#include "dictation/context/ContextPrompt.h"
#include "dictation/take/LongTake.h"
#include "dictation/text/TakeLanguage.h"
#include "foundation/settings/Prefs.h"

// From the sound of a finished take to its clean text, with the large model. All of it blocks: not for the main thread.
namespace TakeDecoding {

using Samples = std::span<const float>;

// How a take is to be decoded.
struct Plan {
    QString language;
    std::optional<LanguageSwitch::Parts> parts = {};
    std::optional<QString> outside = {};     // the text that showed it to be in a language that is not declared
    std::optional<ContextPrompt::Capture> context = {};
    std::shared_ptr<LongTake> heard = {};     // what of it was written down before its end
};

// `sticky` is the language of the take before.
Plan plan(Samples samples, TakeLanguage::Evidence evidence, std::optional<QString> sticky, const Prefs& prefs);

// The language that a take is so surely in that it can be written down while it is spoken.
std::optional<QString> sureLanguage(
    const TakeLanguage::Evidence& evidence, const std::optional<QString>& sticky, const Prefs& prefs);

// Hears the next stretch of a take that goes on.
void hearAhead(LongTake& heard, Samples soFar, const QString& language, const Prefs& prefs);

struct TakeText {
    QString text;     // empty when nothing was recognised
    std::optional<LanguageSwitch::Parts> parts = {};     // only when they were decoded one by one
    std::optional<ContextPrompt::Outcome> context = {};     // when the plan had one
};

std::variant<TakeText, WhisperEngine::Failure> decodeTake(
    Samples samples, const Plan& plan, const Prefs& prefs, bool quiet = false);

}
