/*
 * Drives one reading from sentence to sentence. Sentences are rendered in the background by
 * `m_rendering`; each result comes back through `rendered`, which starts the current sentence or
 * lengthens the player that already speaks it. When a player ends, the same sentence goes on if
 * more of it is due, otherwise the next one begins. Jumps, voice changes and pauses all work on
 * the same few members: `m_current`, `m_player`, `m_isPlaying`, `m_startsWhenRendered` and
 * `m_awaited`. Callbacks that may destroy the reading come last in their path or are followed only
 * by guarded work.
 */
#include "reading/Reader.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/TTSClient.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "reading/language/Splitter.h"

namespace {

constexpr double kTicksPerSecond = 60;
constexpr double kLongWait = 2;     // seconds
constexpr double kSample = 0.001;     // seconds, one sample or more: a seek may land on the last sample before its word

// The result is never empty: without declared languages it holds one entry made from the voice.
// `setVoice` relies on this to tell whether the list was declared or derived.
std::vector<LanguagePref> orOfVoice(const std::vector<LanguagePref>& languages, const QString& voice)
{
    if (!languages.empty())
        return languages;
    return { { ProviderRegistry::languageForKokoroVoice(voice), Provider::Kokoro, voice } };
}

// The word at the offset or, between words, the next one.
auto firstWordAfter(const std::vector<Word>& words, qsizetype offset)
{
    // The end of a range is exclusive: with words at 0 to 4 and 5 to 9, offset 4 gives the second
    // word.
    return std::ranges::find_if(words, [offset](const Word& word) { return offset < word.range.end(); });
}

// The second at which the word at the offset is said. None when the sentence's audio does not reach that far yet.
std::optional<double> timeOfWord(const Sentence& sentence, qsizetype offset)
{
    // Without timed words only the beginning can be aimed at. `rest` is the length of text at the
    // end that has no audio yet: for a sentence from 100 to 140 with a rest of 10, offset 125
    // gives second 0 and offset 130 gives none.
    if (sentence.words.empty())
        return offset < sentence.range().end() - sentence.rest ? std::optional(0.0) : std::nullopt;
    const auto word = firstWordAfter(sentence.words, offset);
    return word == sentence.words.end() ? std::nullopt : std::optional(word->start);
}

void log(const Reader::Hold& hold, bool isBuiltInVoice)
{
    if (const auto line = hold.logLine())
        Log::write("reader: " + *line + (isBuiltInVoice && hold.voice ? " — the built-in voice for now" : ""));
}

}

Reader::Reader(std::vector<Sentence> sentences, const QString& voice, double speed,
    const std::vector<LanguagePref>& languages, const std::optional<QString>& readAs, std::optional<bool> builtInVoice)
    : m_sentences(std::move(sentences))
    , m_voice(voice)
    , m_speed(speed)
    , m_voicing { orOfVoice(languages, voice) }
{
    // A language that is not among the declared ones is dropped here, so `readAs` is either empty
    // or declared. `setReadAs` and `setLanguages` keep it that way.
    m_voicing.readAs = declared(m_voicing.languages, readAs) ? readAs : std::nullopt;
    // The caller's choice goes before the static override, and only without both does the state of
    // the engine decide.
    const std::optional<bool> asked = builtInVoice ? builtInVoice : builtInVoiceOverride;
    m_voicing.builtInVoices = asked ? *asked : m_voicing.needsEngine() && !TTSClient::isVoiceReady();
    m_rendering.onRendered = [this](const Shortfalls& shortfalls) { rendered(shortfalls); };
    m_rendering.lasts = [this](double audio) { return lasts(audio); };
    // Has to come after `builtInVoices` is settled, because `decideHold` keeps no held voice while
    // that is set.
    log(decideHold(), usingBuiltInVoice());
}

Reader::Reader(const QString& text, const QString& voice, double speed, const std::vector<LanguagePref>& languages,
    const std::optional<QString>& readAs, std::optional<bool> builtInVoice)
    : Reader(Splitter::sentences(text), voice, speed, languages, readAs, builtInVoice)
{
}

Reader::~Reader() = default;

bool Reader::isLive() const
{
    return !m_stopped && m_current < m_sentences.size();
}

bool Reader::isUnderway() const
{
    return isLive() && (m_isPlaying || m_startsWhenRendered);
}

Reader::Hold Reader::decideHold()
{
    const Hold hold = ReadingVoices::hold(texts(m_sentences), m_voicing.languages, m_voicing.readAs);
    m_voicing.mainLanguage = hold.language;
    // The returned hold still names the voice even when it is not kept, so that the log can tell
    // that a built-in one stands in.
    m_voicing.held = usingBuiltInVoice() ? std::nullopt : hold.voice;
    return hold;
}

// What is rendered, and what it brings

void Reader::generate(size_t from)
{
    if (testHoldGeneration) {
        testGeneratedFrom = from;
        return;
    }
    m_rendering.renderFrom(from);
    watchWaiting();
}

void Reader::rendered(const Shortfalls& shortfalls)
{
    // Nothing else is reported or started in this case, since rendering has ended.
    if (shortfalls.engineMissing)
        return engineMissing();
    // The exchange sets the flag as it reads it, so later sentences with the same shortfall stay
    // quiet.
    if (shortfalls.voiceMissing && !std::exchange(m_told.voiceMissing, true))
        tell(onNote, L("The chosen voice is not installed. A system voice reads instead."));
    if (shortfalls.refusal && !std::exchange(m_told.refusal, true))
        tell(onNote, L("Some text could not be spoken — skipped (%@).", *shortfalls.refusal));

    // `onError` may destroy the reading. The step after it is therefore bound to the lifetime
    // beforehand, and no member is touched once the callback has run.
    const auto goOn = m_lifetime.guard([this] { startIfDue(); });
    if (shortfalls.undeclared && !std::exchange(m_told.undeclared, true))
        tell(onError, L("Some text is in a language you have not added — skipped."));
    goOn();
}

// Text that has its sound is still heard. Then the reading stands still until it is resumed.
void Reader::engineMissing()
{
    if (!m_player) {
        // Cleared before `stopPlayback`, whose call of `watchWaiting` then finds nothing under way
        // and ends the wait for the voice.
        m_startsWhenRendered = false;
        stopPlayback();
    }
    tell(onError, L("The reading engine isn't available."));
}

void Reader::deleteAudio()
{
    // Cancelled first, or a result still on its way would be stored in a sentence that has just
    // been emptied.
    m_rendering.cancel();
    m_rendering.drop(0, m_sentences.size());
}

void Reader::watchWaiting()
{
    if (isUnderway() && !m_player) {
        // A running timer is left alone, so the two seconds count from the beginning of the wait
        // and not from the latest call.
        if (!m_lateness)
            m_lateness = platform::after(kLongWait, [this] { setSilence(Silence::VoiceIsLate); });
        return;
    }
    m_lateness.reset();
    // Only the late voice is taken back here. Missing output is for `tick` to judge, which asks
    // the player.
    if (m_silence == Silence::VoiceIsLate)
        setSilence(Silence::None);
}

void Reader::setSilence(Silence silence)
{
    if (std::exchange(m_silence, silence) == silence)
        return;
    if (silence != Silence::None)
        Log::write(silence == Silence::NoOutput ? "reader: no sound output" : "reader: waiting for the voice");
    tell(onSilence, silence);
}

// Playback

void Reader::start()
{
    // Nothing may follow `onFinish`, as it may destroy the reading.
    if (m_sentences.empty())
        return tell(onFinish);
    m_stopped = false;
    // Playback is not begun here: the first rendered sentence starts it through `startIfDue`.
    generate(0);
}

void Reader::start(qsizetype offset)
{
    m_stopped = false;
    m_held = false;
    // Kept for text that is still to come: if all sentences so far end before the offset, `extend`
    // passes over the new ones up to it as well.
    m_startFloor = offset;
    m_current = firstEndingAfter(offset);
    if (m_current < m_sentences.size())
        generate(m_current);
    else
        reachedEnd();
}

void Reader::startIfDue()
{
    if (!isLive())
        return;
    const Sentence& sentence = m_sentences[m_current];
    if (m_player) {
        // The current sentence has gained audio while it plays. The player takes up the longer
        // file and is not interrupted.
        if (m_player->duration() < sentence.duration)
            m_player->extend(*sentence.audioPath);
        return;
    }
    // With `m_current` at 0 the first sentence starts even if nothing asked for it, unless `pause`
    // has set `m_held`.
    if (!m_held && (m_isPlaying || m_startsWhenRendered || m_current == 0))
        startCurrent();
    else if (awaited() && awaited()->offset && isCurrentReady())
        seek(*awaited()->offset);     // shows where a paused reading will go on
}

// Plays the first sentence from the current one on that can be heard, or waits for it to be rendered.
void Reader::startCurrent()
{
    for (; m_current < m_sentences.size(); ++m_current) {
        const Sentence& sentence = m_sentences[m_current];
        if (sentence.failed)
            continue;
        if (!isCurrentReady()) {
            m_startsWhenRendered = true;
            // Asking again for the sentence that is already being rendered would only repeat the
            // check of the engine.
            if (!m_rendering.isAt(m_current))
                generate(m_current);
            return watchWaiting();
        }
        // Both values are read from the awaited place, so they have to be taken before it is
        // cleared.
        const std::optional<double> time = startTime();
        const bool goesOn = awaited() && !awaited()->offset;
        m_awaited.reset();
        // No time here means that the audio is complete and ends before the awaited place, so the
        // next sentence is tried.
        if (!time || !load(sentence, *time))
            continue;
        if (play()) {
            // A sentence that goes on after a gap in its audio has been announced already.
            if (!goesOn)
                tell(onSentence, sentence.range());
            return tell(onState, true);
        }
        // The failed output has held the main thread up: other tasks get their turn before the next sentence is tried.
        m_player.reset();
        ++m_current;
        m_startsWhenRendered = true;
        // A pause or a jump may come before this runs, so both conditions are looked at again.
        return platform::onMain(m_lifetime.guard([this] {
            if (m_startsWhenRendered && !m_player)
                startCurrent();
        }));
    }
    reachedEnd();
}

const Reader::Place* Reader::awaited() const
{
    // A place that belongs to another sentence counts as none, which lets callers change
    // `m_current` without clearing it first.
    return m_awaited && m_awaited->sentence == m_current ? &*m_awaited : nullptr;
}

// The second at which the current sentence begins to play. None when its audio does not reach that far yet.
std::optional<double> Reader::startTime() const
{
    const Place* place = awaited();
    if (!place)
        return 0;
    const Sentence& sentence = m_sentences[m_current];
    if (place->offset)
        return timeOfWord(sentence, *place->offset);
    // With 4 seconds heard, playback goes on at 4 once the audio has grown to 6.5. While it is
    // still 4 long, there is no time yet.
    return place->time < sentence.duration ? std::optional(place->time) : std::nullopt;
}

bool Reader::isCurrentReady() const
{
    const Sentence& sentence = m_sentences[m_current];
    // Complete audio is ready wherever the reading is to go on; partial audio only if it reaches
    // that place. The optional is tested and not its number, so a start at second 0 counts as
    // ready.
    return sentence.audioPath && (sentence.rest == 0 || startTime());
}

// How long the listener hears that much audio, counted from where the current sentence begins.
double Reader::lasts(double audio) const
{
    const double heard = m_player ? m_player->currentTime() : awaited() ? awaited()->time : 0;
    // Of 10 seconds of audio with 4 already heard, a speed of 1.5 leaves (10 - 4) / 1.5 = 4
    // seconds.
    return std::max(0.0, audio - heard) / m_speed;
}

// Leaves the player standing at `time`, silent until `play`. On failure `m_player` is empty, and
// the previous player is gone in either case.
bool Reader::load(const Sentence& sentence, double time)
{
    m_player = SpeechPlayer::open(*sentence.audioPath);
    if (!m_player)
        return false;
    m_player->setRate(m_speed);
    if (testMute)
        m_player->setVolume(0);
    m_player->setCurrentTime(time);
    m_player->onFinish = [this] { playerFinished(); };
    return true;
}

bool Reader::play()
{
    if (!m_player->play())
        return false;
    m_isPlaying = true;
    m_startsWhenRendered = false;
    m_ticker = std::make_unique<platform::RepeatingTimer>(1 / kTicksPerSecond, [this] { tick(); });
    // Ends the wait for a late voice, now that there is a player.
    watchWaiting();
    m_rendering.dropFarAudio();
    // The next sentence that is missing is rendered first, wherever a jump has left the rendering.
    if (const auto missing = m_rendering.firstMissing(); missing && !m_rendering.isAt(*missing))
        generate(*missing);
    return true;
}

void Reader::tick()
{
    if (!m_player || m_current >= m_sentences.size())
        return;
    // No answer means that the player cannot tell yet, and the silence reported last stays.
    if (const std::optional<bool> isAudible = m_player->isAudible())
        setSilence(*isAudible ? Silence::None : Silence::NoOutput);
    const double time = m_player->currentTime() + kSample;
    const std::vector<Word>& words = m_sentences[m_current].words;
    // Finds the first word that ends at or after the time, which needs the words in order of time.
    // With words from 0 to 0.4 and 0.5 to 0.9, 0.45 finds the second, but that has not begun, so
    // no word is shown.
    const auto word = std::ranges::lower_bound(words, time, {}, &Word::end);
    if (word == words.end() || word->start > time)
        return tell(onWord, std::nullopt);
    // Copied, because `words` refers into the sentence and `onTimedWord` runs before the range is
    // used again.
    const TextRange range = word->range;
    tell(onTimedWord, range, m_current, size_t(word - words.begin()));
    tell(onWord, range);
}

void Reader::pause()
{
    m_held = true;
    // Only the start is called off. Rendering goes on, so that `resume` can find its audio ready.
    m_startsWhenRendered = false;
    const bool wasPlaying = std::exchange(m_isPlaying, false);
    m_ticker.reset();
    if (m_player)
        m_player->pause();
    watchWaiting();
    if (wasPlaying)
        tell(onState, false);
}

void Reader::resume()
{
    m_stopped = false;
    m_held = false;
    if (!m_player) {
        // If the reading stands behind its last sentence, this flag alone remains and lets
        // appended text start as soon as it is rendered.
        m_startsWhenRendered = true;
        if (m_current < m_sentences.size())
            startCurrent();
    } else if (!m_player->isPlaying()) {
        play() ? tell(onState, true) : playerFinished();
    }
}

void Reader::skip(int sentences)
{
    if (m_sentences.empty())
        return;
    const auto last = qsizetype(m_sentences.size()) - 1;
    // Counted with a sign, so that going back cannot wrap around: from sentence 1, a skip of -3
    // gives -2 and is held at 0.
    jump(size_t(std::clamp<qsizetype>(qsizetype(m_current) + sentences, 0, last)), 0, std::nullopt);
}

bool Reader::seek(qsizetype offset)
{
    size_t index = firstEndingAfter(offset);
    if (index == m_sentences.size())
        return false;
    std::optional<double> time = timeOfWord(m_sentences[index], offset);
    // Behind the last word of a sentence the next one begins.
    if (!time && m_sentences[index].rest == 0) {
        if (++index == m_sentences.size())
            return false;
        time = timeOfWord(m_sentences[index], offset);
    }
    jump(index, time, offset);
    return true;
}

// Goes to that second of the sentence. Without one, to a part of the sentence that is still to be rendered.
void Reader::jump(size_t index, std::optional<double> time, std::optional<qsizetype> offset)
{
    m_stopped = false;
    // Read before `stopPlayback`, which clears `m_isPlaying`.
    const bool goesOn = m_isPlaying || m_startsWhenRendered;
    stopPlayback();
    m_current = index;
    m_startsWhenRendered = goesOn;
    m_awaited.reset();
    m_startFloor = 0;     // the jump replaces the place where the reading was to begin
    // Sentences before `m_firstInThisVoice` still have the former voice. If it is 10 and the jump
    // goes to 7, sentences 7 to 9 are dropped to be rendered again, and the mark moves to 7.
    if (index < m_firstInThisVoice)
        m_rendering.drop(index, std::exchange(m_firstInThisVoice, index));

    const Sentence& sentence = m_sentences[index];
    if (time && sentence.audioPath && load(sentence, *time)) {
        tell(onSentence, sentence.range());
        if (goesOn && play())
            return tell(onState, true);
        m_startsWhenRendered = false;     // also when the output did not answer: it stands paused
        // A paused reading shows the first word that will be heard on resuming.
        const auto word = std::ranges::find_if(
            sentence.words, [time](double start) { return start >= *time; }, &Word::start);
        return tell(onWord, word == sentence.words.end() ? std::nullopt : std::optional(word->range));
    }

    tell(onWord, std::nullopt);
    if (sentence.failed) {
        if (goesOn)
            startCurrent();
        return;
    }
    // Remembers the word, so that `startTime` can find its second once the audio reaches it.
    if (offset)
        m_awaited = { index, offset };
    else if (!goesOn)
        tell(onSentence, sentence.range());     // a paused reading shows where it will go on
    if (time)
        m_rendering.drop(index, index + 1);     // its file is gone
    generate(index);
}

void Reader::playerFinished()
{
    m_ticker.reset();
    // The length of what this player had, which can be less than the sentence has by now.
    const double heard = std::exchange(m_player, nullptr)->duration();
    const Sentence& sentence = m_sentences[m_current];
    // More of the sentence exists or is due, so it goes on at the second reached. With 4 seconds
    // heard of 6.5, the next player opens at 4.
    if (sentence.rest > 0 || heard < sentence.duration)
        m_awaited = { m_current, std::nullopt, heard };
    else
        ++m_current;
    m_startsWhenRendered = true;
    startCurrent();
}

void Reader::reachedEnd()
{
    m_rendering.cancel();
    m_isPlaying = false;
    // While more text is expected the reading is only waiting: it starts by itself when text
    // arrives, unless it was paused.
    m_startsWhenRendered = expectsMore && !m_held;
    watchWaiting();
    tell(onWord, std::nullopt);
    if (expectsMore)
        return tell(onWaitingForText);
    tell(onSentence, std::nullopt);
    tell(onState, false);
    // Last, because the reading may be gone afterwards.
    tell(onFinish);
}

void Reader::skipToEnd()
{
    stopPlayback();
    m_current = m_sentences.size();
    reachedEnd();
}

// Ends the reading without `onFinish`. The sentences keep their audio and `m_current` its place,
// so that `resume` can go on from there.
void Reader::stop()
{
    m_stopped = true;
    m_rendering.cancel();
    m_startsWhenRendered = false;
    stopPlayback();
    tell(onWord, std::nullopt);
    tell(onSentence, std::nullopt);
}

void Reader::stopPlayback()
{
    m_ticker.reset();
    m_player.reset();
    // A word that was asked for is still awaited. Only a place given in seconds is forgotten.
    if (m_awaited && !m_awaited->offset)
        m_awaited.reset();     // the sentence begins again
    m_isPlaying = false;
    watchWaiting();
    tell(onState, false);
}

size_t Reader::firstEndingAfter(qsizetype offset) const
{
    // A binary search, which needs the sentences in text order. With ranges 0 to 10 and 11 to 20,
    // offset 10 gives index 1; behind the last sentence the result is the size of the list.
    const auto sentence = std::ranges::partition_point(
        m_sentences, [offset](const Sentence& candidate) { return candidate.range().end() <= offset; });
    return size_t(sentence - m_sentences.begin());
}

// Changes while it reads

void Reader::setSpeed(double speed)
{
    m_speed = speed;
    // The rate belongs to the player, so nothing has to be rendered again.
    if (m_player)
        m_player->setRate(speed);
}

void Reader::setVoice(const QString& voice)
{
    // True only if the list was derived from the former voice. Declared languages stay as they
    // are, and the new voice is merely remembered.
    if (m_voicing.languages == orOfVoice({}, std::exchange(m_voice, voice)))
        setLanguages({});
}

void Reader::setReadAs(const std::optional<QString>& code)
{
    const std::optional<QString> chosen = declared(m_voicing.languages, code) ? code : std::nullopt;
    if (std::exchange(m_voicing.readAs, chosen) != chosen)
        voicesChanged();
}

void Reader::setLanguages(const std::vector<LanguagePref>& languages)
{
    const std::vector<LanguagePref> chosen = orOfVoice(languages, m_voice);
    // Choosing the same list again must not throw away rendered audio.
    if (std::exchange(m_voicing.languages, chosen) == chosen)
        return;
    if (!declared(m_voicing.languages, m_voicing.readAs))
        m_voicing.readAs.reset();
    voicesChanged();
}

void Reader::voicesChanged()
{
    log(decideHold(), usingBuiltInVoice());
    // Has to be read before playback is stopped. A reading that was paused or stopped is rendered
    // anew but stays silent.
    const bool goesOn = m_isPlaying || (m_startsWhenRendered && !m_stopped && !m_held);
    m_rendering.cancel();
    stopPlayback();
    m_rendering.drop(m_current, m_sentences.size());
    // Audio before the current sentence is kept in its former voice until a jump goes back there.
    m_firstInThisVoice = m_current;
    m_startsWhenRendered = goesOn;
    generate(m_current);
}

void Reader::extend(const std::vector<Sentence>& sentences)
{
    if (sentences.empty())
        return;
    // Weighing the languages takes long: once there is enough to go by, it is done again only when the text has doubled.
    constexpr size_t kEnoughToWeigh = 64;
    const size_t before = m_sentences.size();
    // May move the sentences in memory. The rendering is not disturbed, as it refers to the list
    // and finds its sentence by index.
    m_sentences.insert(m_sentences.end(), sentences.begin(), sentences.end());
    // Twice the text always changes the bit width: going from 100 to 130 sentences changes it from
    // 7 to 8, while 100 to 120 leaves it at 7.
    const bool isWorthWeighing =
        before < kEnoughToWeigh || std::bit_width(before) != std::bit_width(m_sentences.size());
    const bool mayHold = std::ranges::count(m_voicing.languages, Provider::Supertonic, &LanguagePref::provider) > 0;
    // Weighing is also spared when it could bring nothing new: the main language is known and no
    // voice can still come to be held.
    if (isWorthWeighing && (!m_voicing.mainLanguage || (mayHold && !m_voicing.held && !usingBuiltInVoice())))
        decideHold();
    if (!m_player)
        while (m_current < m_sentences.size() && m_sentences[m_current].range().end() <= m_startFloor)
            ++m_current;
    // Also while paused, so that the audio is there on resuming.
    if (!m_stopped)
        generate(m_current);
}

void Reader::finishAppending()
{
    expectsMore = false;
    // The reading had run out of text and was waiting. Now that no more is expected, `reachedEnd`
    // reports the finish.
    if (!m_stopped && !m_player && m_current >= m_sentences.size())
        reachedEnd();
}
