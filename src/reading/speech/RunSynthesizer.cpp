/*
 * Speaks one language run and gives back its sound with the place and time of its words. `render`
 * chooses by provider: `appleRun` respells the text for a system voice and maps its marks back,
 * while `engineRun` takes the engine's word times or, without these, has the sound listened to and
 * matches what was heard against the text. Word places are found inside the run and moved by
 * `offset` when a `Word` is made. Both ways may wait on another thread, and a stop request ends
 * that wait.
 */
#include "reading/speech/RunSynthesizer.h"

#include <algorithm>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QUuid>

#include "engine/Supervisor.h"
#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/Stopwatch.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/BareWord.h"
#include "foundation/voices/SystemVoices.h"
#include "platform/system/Folders.h"
#include "reading/language/Splitter.h"
#include "recognition/WhisperEngine.h"

namespace RunSynthesizer {

std::function<std::vector<VocabEntry>()> vocabulary = [] { return PrefsStore::load().pronunciations(); };

namespace {

const QString kFolderPrefix = "quorvane-stitch-";

QString hundredths(double number)
{
    return QString::number(number, 'f', 2);
}

// Times the words of a sound by listening to it. None when that is late or stopped: a model that is being loaded, or
// busy with a dictation, holds nobody up.
std::optional<std::vector<TimedText>> heardWords(
    const QString& path, const LanguagePref& language, bool isFirstTry, double patience, const std::stop_token& stop)
{
    // Patience is already less the time that rendering took. `synthesize` without `needsWords`
    // starts it at 0, so it arrives here below zero and no listening begins.
    if (patience <= 0)
        return std::nullopt;
    struct Answer {
        platform::Signal given;
        std::variant<std::vector<TimedText>, WhisperEngine::Failure> heard;
    };
    // Shared with the background task, because this function may return on a timeout or a stop
    // while the alignment is still to write its answer.
    const auto answer = std::make_shared<Answer>();
    std::stop_source listening;
    platform::inBackground(
        [answer, path, code = ProviderRegistry::languagePart(language.code), stop = listening.get_token()] {
            answer->heard = Supervisor::shared().whisper().align(path, code, stop);
            answer->given.raise();
        });
    // A stop raises the same signal as an answer, to end the wait at once. A wait that succeeds is
    // thus no proof of an answer, and the token has to be looked at before `heard` is read.
    const std::stop_callback cancel(stop, [&] { answer->given.raise(); });
    const bool isInTime = answer->given.wait(patience);
    listening.request_stop();
    if (!isInTime || stop.stop_requested())
        return std::nullopt;
    const bool isDropped = isFirstTry && kTestHome && qEnvironmentVariable("QUORVANE_TEST_EMPTY_FIRST_ALIGN") == "1";
    auto* words = std::get_if<std::vector<TimedText>>(&answer->heard);
    // A failed alignment gives an empty list, not none. The caller tells the two apart: none means
    // that time ran out, empty means that nothing was understood, which may be worth a second try.
    return words && !isDropped ? std::move(*words) : std::vector<TimedText>();
}

// A voice of the speech engine. Supertonic now and then speaks what nobody understands: it is asked once more then.
std::variant<AudioRun, Failure> engineRun(const QString& text, qsizetype offset, const LanguagePref& language,
    double patience, const std::stop_token& stop, bool isFirstTry = true)
{
    // Runs on through the listening as well, so that a second try gets just the patience that is
    // left of the first.
    const Stopwatch rendering;
    const auto answer = TTSClient::synthesize(text, language.voice, stop);
    const auto* speech = std::get_if<TTSClient::Speech>(&answer);
    if (!speech)
        return std::get<Failure>(answer);
    // The file has to last until the listening below has had its turn, so it goes when this
    // function returns, on whichever path. With a second try, that is after the second has ended.
    const auto removeFile = qScopeGuard([&] { QFile::remove(speech->audioPath); });
    std::optional<platform::Sound> sound = readWAV(speech->audioPath);
    if (!sound)
        return Failure { Failure::Kind::Refused, "the engine's sound cannot be read" };
    // Marks without a letter or digit have no words to find, so such a run returns here without
    // being listened to.
    std::vector<Word> sent = Splitter::locate(speech->words, { text, offset });
    if (!sent.empty() || !hasWords(text))
        return AudioRun { std::move(*sound), std::move(sent) };

    // Taken before the listening starts: it is what rendering alone cost, both for the log and for
    // the patience that remains.
    const double renderSeconds = rendering.seconds();
    // Asked before listening, since listening may itself load the model and the log would then
    // call a cold start warm.
    const bool wasWarm = Supervisor::shared().whisper().isWarm();
    const Stopwatch listening;
    const auto heard = heardWords(speech->audioPath, language, isFirstTry, patience - renderSeconds, stop);
    if (stop.stop_requested())
        return Failure { Failure::Kind::Cancelled, {} };
    if (!heard) {
        Log::write("run: no time to listen for its words — they stay unlit");
        return AudioRun { std::move(*sound), {} };
    }
    // The engine's words are known to be missing here, so an empty list goes in and the source
    // comes out as `Aligned` or `Block`.
    auto [words, source] = kokoroWords({}, text, offset, sound->seconds(), [&] { return *heard; });
    if (language.provider == Provider::Kokoro) {
        Log::write(QString("kokoro: no word times from the engine (%1) — %2 in %3s%4, %5 words, %6s of audio")
                       .arg(language.code, rawValue(source), hundredths(listening.seconds()),
                           wasWarm ? "" : " (whisper loaded cold)", QString::number(words.size()),
                           hundredths(sound->seconds())));
        return AudioRun { std::move(*sound), std::move(words) };
    }
    Log::write(QString("supertonic: synth %1s · align %2s · %3 words")
                   .arg(hundredths(renderSeconds), hundredths(listening.seconds()), QString::number(heard->size())));
    // Asked again when nothing at all was heard; words that were heard but match nothing in the
    // text end as a block. With a patience of 10 and 6 seconds used, the second try has 4. If it
    // renders for 5, it is not listened to and returns without words. Passing false ends it at two
    // tries.
    if (heard->empty() && isFirstTry) {
        Log::write("supertonic: alignment found no words — taking it again");
        return engineRun(text, offset, language, patience - rendering.seconds(), stop, false);
    }
    if (source == WordSource::Block)
        Log::write("supertonic: alignment produced nothing — highlighting this run as one block");
    return AudioRun { std::move(*sound), std::move(words) };
}

// Waits for the voice, which may answer when nobody waits any more.
AppleVoice::Result spoken(const QString& text, const QString& voice, const std::stop_token& stop)
{
    constexpr double kPatience = 30;
    struct Answer {
        platform::Signal given;
        AppleVoice::Result result;
    };
    // Shared with the callback, which may come after the wait was given up and must still find a
    // place for its result.
    const auto answer = std::make_shared<Answer>();
    AppleVoice::speak(text, voice, 1, std::nullopt, [answer](AppleVoice::Result result) {
        answer->result = std::move(result);
        answer->given.raise();
    });
    const std::stop_callback cancel(stop, [&] { answer->given.raise(); });
    // A timeout and a stop both come back as an error; `appleRun` tells them apart by the token.
    if (!answer->given.wait(kPatience) || stop.stop_requested())
        return AppleVoiceError {};
    return std::move(answer->result);
}

std::variant<AudioRun, Failure> appleRun(
    const QString& text, qsizetype offset, const LanguagePref& language, const std::stop_token& stop)
{
    const QString voice = appleVoiceID(language);
    // The voice gets the respelled text, so its marks count in that text and not in the written
    // one.
    const SpokenText respelled(text, SpokenText::respellings(language.code, vocabulary()));
    AppleVoice::Result result = spoken(respelled.spoken(), voice, stop);
    auto* audio = std::get_if<SpokenAudio>(&result);
    // Comes before the look at the audio: a stopped voice also returns an error, and would
    // otherwise be logged as one that gave no sound.
    if (stop.stop_requested())
        return Failure { Failure::Kind::Cancelled, {} };
    if (!audio) {
        Log::write("run: system voice " + voice + " produced nothing");
        return Failure { Failure::Kind::Refused, "the voice gave no sound" };
    }
    // Marks are mapped to the written text first, because `appleWords` checks them against its
    // length. The duration is read here, before the next line moves the sound away.
    std::vector<Word> words = appleWords(writtenMarks(audio->words, respelled), text, offset, audio->duration());
    return AudioRun { std::move(audio->sound), std::move(words) };
}

// Finds heard words in the text, each behind the one before.
std::vector<Word> locate(const std::vector<TimedText>& heard, const QString& text, qsizetype offset, double duration)
{
    std::vector<Word> words;
    // Where the search goes on. In "to be or to be", the heard words "to", "or", "to" are found at
    // 0, 6 and 9; searched from the start, the last would land on 0 again. A word that is not
    // found leaves this where it is, so the next one still has its chance.
    qsizetype next = 0;
    for (const TimedText& word : heard) {
        const QString wanted = bareWord(word.text);
        const qsizetype at = wanted.isEmpty() ? -1 : text.indexOf(wanted, next);
        if (at < 0)
            continue;
        next = at + wanted.size();
        // Times are cut to the sound's length, as listening may place a word beyond it.
        words.push_back(
            { { at + offset, wanted.size() }, std::min(word.start, duration), std::min(word.end, duration) });
    }
    return words;
}

// A last word that begins where the sound ends would never be seen: it takes some time from the one before.
void makeRoomForLast(std::vector<Word>& words, double duration)
{
    // The list must not be empty; `appleWords` sees to that.
    Word& last = words.back();
    if (last.start < duration - lastMarkAtEnd)
        return;
    Word* before = words.size() > 1 ? &last - 1 : nullptr;
    const double middle = before ? (duration + before->start) / 2 : 0;
    // With 2 seconds of sound and words starting at 1.5 and 2.0, the last moves to 1.85, which
    // leaves it `minLastWord`. If the one before starts at 1.9, that would be too early, so the
    // middle, 1.95, is taken and the two share what there is. A single word has no middle to
    // respect and stops at 0.
    last.start = std::max(0.0, std::min(last.start, std::max(middle, duration - minLastWord)));
    last.end = std::max(duration, last.start);
    if (before)
        before->end = std::max(before->start, last.start);
}

}

QString rawValue(WordSource source)
{
    switch (source) {
    case WordSource::Engine:
        return "engine";
    case WordSource::Aligned:
        return "aligned";
    case WordSource::Block:
        return "block";
    }
    return {};
}

std::variant<AudioRun, Failure> render(
    const QString& text, qsizetype offset, const LanguagePref& language, double patience, const std::stop_token& stop)
{
    if (language.provider == Provider::Apple)
        return appleRun(text, offset, language, stop);
    auto run = engineRun(text, offset, language, patience, stop);
    // A cancelled run is what the caller asked for, so it is not logged as a failure.
    if (const auto* failure = std::get_if<Failure>(&run); failure && failure->kind != Failure::Kind::Cancelled)
        Log::write("run: engine voice " + language.voice + " failed — " + failure->reason);
    return run;
}

std::optional<AudioRun> synthesize(
    const QString& text, qsizetype offset, const LanguagePref& language, bool needsWords, const std::stop_token& stop)
{
    constexpr double kAsLongAsItTakes = 1e6;     // seconds
    // Without `needsWords`, words that the engine sends itself are still returned; it is the
    // listening that is left out.
    auto run = render(text, offset, language, needsWords ? kAsLongAsItTakes : 0, stop);
    auto* audio = std::get_if<AudioRun>(&run);
    return audio ? std::optional(std::move(*audio)) : std::nullopt;
}

bool hasWords(const QString& text)
{
    // Whole code points are tested, because a letter outside the basic plane takes two `QChar`s,
    // neither of which is a letter alone.
    return std::ranges::any_of(text.toUcs4(), [](char32_t scalar) { return QChar::isLetterOrNumber(scalar); });
}

QString appleVoiceID(const LanguagePref& language)
{
    if (ProviderRegistry::installedAppleVoice(language.voice))
        return language.voice;
    return ProviderRegistry::bestAppleVoice(language.code).value_or(language.voice);
}

std::pair<std::vector<Word>, WordSource> kokoroWords(
    std::vector<Word> engineWords, const QString& text, qsizetype offset, double duration, const Align& align)
{
    if (!engineWords.empty())
        return { std::move(engineWords), WordSource::Engine };
    // `fillGaps` gives nothing for nothing, so a sound in which no word could be placed falls
    // through to the block instead of being filled with one guess.
    std::vector<Word> heard = fillGaps(locate(align(), text, offset, duration), text, offset, duration);
    if (!heard.empty())
        return { std::move(heard), WordSource::Aligned };
    return { { { { offset, text.size() }, 0, duration } }, WordSource::Block };
}

std::vector<Word> fillGaps(const std::vector<Word>& words, const QString& text, qsizetype offset, double duration)
{
    if (words.empty())
        return {};
    std::vector<Word> filled;
    qsizetype covered = 0;
    double lastEnd = 0;
    // Turns the stretch between `covered` and `to` into one word, however many words it holds,
    // timed from the last end. In "one two three" with only "two" timed, 0.4 to 0.8 of 1.5
    // seconds, "one " gets 0 to 0.4 and "three" 0.8 to 1.5. Leading spaces and punctuation are
    // skipped, and a gap of nothing else adds no word.
    const auto fillUpTo = [&](qsizetype to, double end) {
        qsizetype from = covered;
        while (from < to && !text[from].isLetterOrNumber())
            ++from;
        if (from < to)
            filled.push_back({ { from + offset, to - from }, lastEnd, std::max(lastEnd, end) });
    };
    for (const Word& word : words) {
        fillUpTo(word.range.at - offset, word.start);
        filled.push_back(word);
        // The greatest end so far is kept, so that a word that overlaps an earlier one does not
        // open a gap already covered.
        covered = std::max(covered, word.range.end() - offset);
        lastEnd = std::max(lastEnd, word.end);
    }
    fillUpTo(text.size(), duration);
    return filled;
}

std::vector<Word> appleWords(const std::vector<WordMark>& marks, const QString& text, qsizetype offset, double duration)
{
    std::vector<Word> words;
    for (size_t next = 1; next <= marks.size(); ++next) {
        const auto& [range, start] = marks[next - 1];
        // A mark has no end of its own: it lasts until the next begins, even if that next one is
        // left out for lying outside the text.
        const double end = next < marks.size() ? marks[next].start : duration;
        if (range.at >= 0 && range.end() <= text.size())
            words.push_back({ { range.at + offset, range.length }, start, std::max(end, start) });
    }
    // One word over the whole run keeps the result from being empty, which `makeRoomForLast`
    // relies on.
    if (words.empty())
        return { { { offset, text.size() }, 0, duration } };
    makeRoomForLast(words, duration);
    return words;
}

std::vector<WordMark> writtenMarks(const std::vector<WordMark>& marks, const SpokenText& text)
{
    std::vector<WordMark> written;
    const SpokenText::Swap* previous = nullptr;
    for (const auto& [range, start] : marks) {
        const auto found = std::find_if(text.swaps().begin(), text.swaps().end(),
            [spoken = range](const SpokenText::Swap& swap) { return !swap.spoken.intersection(spoken).isEmpty(); });
        // Compared by address below, so two neighbouring swaps of the same word stay two words. A
        // mark outside the swaps gives null, which also ends a merge.
        const SpokenText::Swap* swap = found == text.swaps().end() ? nullptr : &*found;
        const TextRange mapped = text.writtenRange(range);
        if (swap && swap == previous) {     // one written word said in several
            TextRange& last = written.back().range;
            // Taken before `at` changes, since the end of a range follows from its start. Ranges 4
            // to 6 and 5 to 8 become 4 to 8, and the start time of the first mark stays.
            const qsizetype end = std::max(last.end(), mapped.end());
            last.at = std::min(last.at, mapped.at);
            last.length = end - last.at;
        } else {
            written.push_back({ mapped, start });
        }
        previous = swap;
    }
    return written;
}

std::optional<QString> writeWAV(const platform::Sound& sound)
{
    // A new name for each call, so that writing a longer sound leaves the file of the shorter one
    // alone.
    const QString folder = platform::temporaryFolder() + '/' + kFolderPrefix
        + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    const QString path = folder + "/run.wav";
    if (QDir().mkpath(folder) && platform::writeSound(path, sound))
        return path;
    removeWAV(path);
    return std::nullopt;
}

void removeWAV(const QString& path)
{
    // The folder goes along only when its name has the prefix of `writeWAV`. For a path elsewhere,
    // just the file is discarded, not what lies beside it.
    const QFileInfo folder(QFileInfo(path).path());
    platform::discard(folder.fileName().startsWith(kFolderPrefix) ? folder.filePath() : path);
}

std::optional<platform::Sound> readWAV(const QString& path)
{
    return platform::readSound(path);
}

}
