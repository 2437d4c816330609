#include "reading/SentenceRenderer.h"

#include "foundation/Log.h"
#include "foundation/SystemVoices.h"
#include "reading/RunSynthesizer.h"
#include "reading/Stitcher.h"

namespace {

// The voice that speaks a run of this language.
std::optional<LanguagePref> voiceFor(const std::optional<QString>& code, const SentenceTask& task)
{
    const LanguagePref* declared = ReadingVoices::declared(task.languages, code);
    if (!declared)
        return std::nullopt;
    if (!task.builtInVoices || declared->provider == Provider::Apple)
        return *declared;
    return LanguagePref { declared->code, Provider::Apple,
        ProviderRegistry::bestAppleVoice(declared->code).value_or(QString()) };
}

bool store(const AudioRun& run, RenderedSentence& rendered)
{
    rendered.audioPath = RunSynthesizer::writeWAV(run.sound);
    if (!rendered.audioPath)
        return false;
    rendered.words = run.words;
    rendered.duration = run.sound.seconds();
    return true;
}

}

RenderedSentence render(const SentenceTask& task)
{
    RenderedSentence rendered;
    const QString& text = task.texts[task.index];
    const std::vector<LanguageRun> runs =
        ReadingVoices::runs(task.index, task.texts, task.languages, task.held, task.readAs);
    if (const auto whole = ReadingVoices::wholeSentenceVoice(text, runs, task.held)) {
        const auto spoken = RunSynthesizer::synthesize(text, task.offset, *whole, true);
        if (spoken && store(*spoken, rendered))
            return rendered;
    }

    std::vector<AudioRun> parts;
    for (const LanguageRun& run : runs) {
        const QString piece = run.text(text);
        if (piece.trimmed().isEmpty())
            continue;
        const auto voice = voiceFor(run.code, task);
        if (!voice) {
            rendered.skippedText = true;
            Log::write("reader: skipped a run in an undeclared language");
        } else if (auto spoken = RunSynthesizer::synthesize(piece, task.offset + run.range.at, *voice, true)) {
            parts.push_back(std::move(*spoken));
        }
    }
    if (const auto rate = Stitcher::commonFormat(parts))
        if (const auto sentence = Stitcher::stitch(std::move(parts), *rate))
            store(*sentence, rendered);
    return rendered;
}
