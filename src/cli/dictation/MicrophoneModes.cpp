/*
 * Two command-line modes that record through AudioRecorder and report as plain text. One records
 * for a set time, decodes the samples once and prints the raw and the cleaned text; the other
 * exchanges the input twice during a recording and judges by sample counts whether sound still
 * arrives. Both wait by turning the main loop rather than sleeping, and both return the exit
 * status.
 */
#include "cli/Modes.h"
#include "cli/Print.h"
#include "dictation/DictationController.h"
#include "dictation/text/SpeechText.h"
#include "engine/Supervisor.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"
#include "recognition/MixedSpeech.h"

// Records for some seconds and prints what came of it at each step.
int Modes::dictate(const Arguments& arguments)
{
    const double seconds = arguments.number("--dictate").value_or(5);
    AudioRecorder recorder;
    if (const std::optional<QString> refusal = recorder.start())
        return complain("error: " + *refusal, 1);
    print("recording " + decimal(seconds) + "s — speak now");
    // A piped stdout is buffered in full, and the speaker has to see the prompt before the wait
    // begins.
    std::fflush(stdout);
    platform::turnFor(seconds);
    const std::vector<float> samples = recorder.stop();
    const double peak = recorder.peakLevel();
    print(QString::asprintf("captured %.1fs, peak level %.2f", WhisperEngine::seconds(samples.size()), peak));
    // The notice does not end the mode: a quiet take goes on to the decoder and is printed like
    // any other.
    if (peak < DictationController::kSilenceThreshold) {
        print(
            QString::asprintf("gate: peak %.2f is below the %.1f speech threshold — a real take would be dropped here. "
                              "Anything transcribed below is whisper inventing text for silence.",
                peak, double(DictationController::kSilenceThreshold)));
    }

    const Prefs prefs = PrefsStore::load();
    WhisperEngine::Prompt prompt;
    prompt.vocabulary =
        MixedSpeech::vocabulary(prefs.vocabularyTerms(), prefs.dictationLanguages(), prefs.dictationLanguage);
    prompt.style = MixedSpeech::style(prefs.dictationLanguages(), prefs.dictationLanguage);
    const auto result = Supervisor::shared().whisper().decode(samples, prefs.dictationLanguage, prompt);
    // The result is already held here, so the engines are shut down before it is looked at, and
    // the failure path below needs no shutdown of its own.
    Supervisor::shared().shutdown();
    if (const auto* failure = std::get_if<WhisperEngine::Failure>(&result))
        return complain("error: " + failure->localizedDescription(), 1);
    const QString& heard = std::get<WhisperEngine::Decode>(result).text;
    print("heard:   " + heard);
    print("cleaned: " + SpeechText::clean(heard, prefs));
    return 0;
}

// Whether a recording goes on when the microphone is exchanged twice.
int Modes::micRestartTest(const Arguments&)
{
    constexpr double kEach = 0.7;
    // A quarter of a second of samples. Each stage lasts 0.7 s, which leaves room for the time a
    // restart takes.
    constexpr size_t kLeast = WhisperEngine::kSampleRate / 4;
    AudioRecorder recorder;
    if (const std::optional<QString> refusal = recorder.start()) {
        print("FAIL: could not start — " + *refusal);
        return 1;
    }
    platform::turnFor(kEach);
    const size_t before = recorder.count();
    recorder.simulateInputChange();
    platform::turnFor(kEach);
    const size_t after = recorder.count();
    recorder.simulateInputChange();
    platform::turnFor(kEach);
    const size_t total = recorder.stop().size();

    print(QString::asprintf("before change: %.2fs, after first restart: %.2fs, total: %.2fs",
        WhisperEngine::seconds(before), WhisperEngine::seconds(after), WhisperEngine::seconds(total)));
    // The counts run on across restarts, so each later stage must add more than 0.25 s to the one
    // before, while the first needs only some sound. Counts worth 0.70, 1.30 and 1.90 s pass; 0.70
    // and then 0.90 s fail, as only 0.20 s were added.
    const bool flowed = before > 0 && after > before + kLeast && total > after + kLeast;
    print(flowed ? "PASS: audio kept flowing across both restarts" : "FAIL: audio stopped after a restart");
    return flowed ? 0 : 1;
}
