#pragma once

#include <optional>

#include <QStringList>

#include "dictation/text/LanguageSwitch.h"
#include "recognition/WhisperEngine.h"

// Which of the declared languages a take is in.
namespace TakeLanguage {

// One detection over the take from its start.
using Pass = std::optional<WhisperEngine::LanguageGuess>;

inline constexpr size_t kLongestPass = 30 * WhisperEngine::kSampleRate;     // the model hears no more at once

// What was found out while the take was recorded.
struct Evidence {
    Pass latest;
    size_t seenSamples = 0;     // by that pass
    LanguageSwitch::Readings readings {};
    bool watched = false;     // the watch ran, whether or not it read anything
};

// A pass that is unsure gives way to `sticky`, the language of the take before.
QString chooseLanguage(
    const Pass& pass, size_t heardSamples, const std::optional<QString>& sticky, const QStringList& declared);

// Why the finished take needs a pass of its own, if it does; the text begins with a blank.
std::optional<QString> redetectReason(const Evidence& evidence, size_t totalSamples);
bool needsRedetectAtCommit(const Evidence& evidence, size_t totalSamples);

// The language that the watch heard throughout, where an unsure pass led to another.
std::optional<QString> watchOverrules(
    const QString& settled, const Pass& latest, const LanguageSwitch::Readings& readings);

}
