#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <utility>
#include <variant>
#include <vector>

#include <QString>

#include "engine/TTSClient.h"
#include "foundation/settings/Prefs.h"
#include "foundation/text/TimedText.h"
#include "reading/speech/AppleVoice.h"
#include "reading/speech/SpokenText.h"
#include "reading/speech/Stitcher.h"

// Turns a language run of a sentence into sound with timed words. `offset` is always the run's place in the whole text.
namespace RunSynthesizer {

// Where the word times of a run come from: the speech engine, listening to the sound, or nowhere (one word spans it).
enum class WordSource { Engine, Aligned, Block };

QString rawValue(WordSource source);

inline constexpr double minLastWord = 0.15;
inline constexpr double lastMarkAtEnd = 0.02;

// The user's pronunciations for system voices; the stored settings' unless a check puts its own here.
extern std::function<std::vector<VocabEntry>()> vocabulary;

using Failure = TTSClient::Failure;

// Blocks for as long as the voice takes, or until it is stopped: never on the main thread. A failure is logged. After
// `patience` (seconds) nobody listens any longer for words that came without times: the run has none then.
[[nodiscard]] std::variant<AudioRun, Failure> render(
    const QString& text, qsizetype offset, const LanguagePref& language, double patience, const std::stop_token& stop);

// Like `render`, for callers that need no reason of a failure.
std::optional<AudioRun> synthesize(const QString& text, qsizetype offset, const LanguagePref& language, bool needsWords,
    const std::stop_token& stop = {});

// Whether the text has a letter or a digit.
bool hasWords(const QString& text);

// The language's own voice when it is installed, else the best of its language, else its own.
QString appleVoiceID(const LanguagePref& language);

using Align = std::function<std::vector<TimedText>()>;

// Asks `align` only when the engine's words are missing.
std::pair<std::vector<Word>, WordSource> kokoroWords(
    std::vector<Word> engineWords, const QString& text, qsizetype offset, double duration, const Align& align);

// Adds words for letters and digits that lie in no timed word.
std::vector<Word> fillGaps(const std::vector<Word>& words, const QString& text, qsizetype offset, double duration);

std::vector<Word> appleWords(
    const std::vector<WordMark>& marks, const QString& text, qsizetype offset, double duration);

// Marks of the spoken text as marks of the written one.
std::vector<WordMark> writtenMarks(const std::vector<WordMark>& marks, const SpokenText& text);

// The file lies in a folder of its own, which whoever asked for it removes.
std::optional<QString> writeWAV(const platform::Sound& sound);
void removeWAV(const QString& path);

std::optional<platform::Sound> readWAV(const QString& path);

}
