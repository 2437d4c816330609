#include "reading/Reader.h"

#include <algorithm>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/sound/AudioOutput.h"
#include "reading/RunSynthesizer.h"
#include "reading/Splitter.h"

namespace {

constexpr double kKeptAudio = 600;     // seconds on either side of the playing sentence
constexpr double kEnoughAhead = 300;     // with less, rendering goes on
constexpr double kTicksPerSecond = 60;

bool speaksOnlySystemVoices(const std::vector<LanguagePref>& languages)
{
    return std::ranges::all_of(
        languages, [](Provider provider) { return provider == Provider::Apple; }, &LanguagePref::provider);
}

std::vector<LanguagePref> orOfVoice(const std::vector<LanguagePref>& languages, const QString& voice)
{
    if (!languages.empty())
        return languages;
    return { { ProviderRegistry::languageForKokoroVoice(voice), Provider::Kokoro, voice } };
}

// The word at the offset or, between words, the next one.
auto firstWordAfter(const std::vector<Word>& words, qsizetype offset)
{
    return std::ranges::find_if(words, [offset](const Word& word) { return offset < word.range.end(); });
}

void forgetAudio(Sentence& sentence)
{
    if (sentence.audioPath)
        RunSynthesizer::removeWAV(*sentence.audioPath);
    sentence.reset();
}

}

Reader::Reader(std::vector<Sentence> sentences, const QString& voice, double speed,
    const std::vector<LanguagePref>& languages, const std::optional<QString>& readAs, std::optional<bool> builtInVoice)
    : m_sentences(std::move(sentences))
    , m_voice(voice)
    , m_speed(speed)
    , m_languages(orOfVoice(languages, voice))
    , m_readAs(declared(m_languages, readAs) ? readAs : std::nullopt)
    , m_usingBuiltInVoice(builtInVoice ? *builtInVoice
              : builtInVoiceOverride   ? *builtInVoiceOverride
                                       : !speaksOnlySystemVoices(m_languages) && !TTSClient::isVoiceReady())
{
    dropRendering();
    decideHold();
}

Reader::Reader(const QString& text, const QString& voice, double speed, const std::vector<LanguagePref>& languages,
    const std::optional<QString>& readAs, std::optional<bool> builtInVoice)
    : Reader(Splitter::sentences(text), voice, speed, languages, readAs, builtInVoice)
{
}

Reader::~Reader()
{
    dropAudio(0);
}

bool Reader::isLive() const
{
    return !m_stopped && m_current < m_sentences.size();
}

bool Reader::isUnderway() const
{
    return isLive() && (m_isPlaying || m_startsWhenRendered);
}

void Reader::decideHold()
{
    const Hold hold = ReadingVoices::hold(texts(m_sentences), m_languages, m_readAs);
    m_mainLanguage = hold.language;
    m_sharedVoice = m_usingBuiltInVoice ? std::nullopt : hold.voice;
    if (const auto line = hold.logLine())
        Log::write("reader: " + *line + (m_usingBuiltInVoice && hold.voice ? " — the built-in voice for now" : ""));
}

// Rendering: one sentence at a time on the queue; every decision is taken here, on the main thread.

void Reader::generate(size_t from)
{
    if (testHoldGeneration) {
        testGeneratedFrom = from;
        return;
    }
    m_next = from;
    m_engineChecked = false;
    renderNext();
}

void Reader::renderNext()
{
    if (m_isRendering || !m_next)
        return;
    double ahead = 0;
    for (size_t index = m_current; index < *m_next; ++index)
        ahead += m_sentences[index].duration;
    while (*m_next < m_sentences.size() && m_sentences[*m_next].audioPath)
        ahead += m_sentences[(*m_next)++].duration;
    if (*m_next >= m_sentences.size() || ahead >= kKeptAudio) {
        m_next.reset();
        return;
    }

    m_isRendering = true;
    const bool needsEngine = !m_engineChecked && !m_usingBuiltInVoice && !speaksOnlySystemVoices(m_languages);
    m_engineChecked = true;
    m_queue->async([this, index = *m_next, task = taskFor(*m_next), needsEngine, wanted = std::weak_ptr(m_wanted)] {
        const bool canSpeak = !needsEngine || Supervisor::shared().prepareReading();
        if (wanted.expired())
            return;
        const RenderedSentence result = canSpeak ? render(task) : RenderedSentence();
        platform::AudioOutput::prepare();
        platform::onMain([=, this] {
            if (wanted.expired()) {
                if (result.audioPath)
                    RunSynthesizer::removeWAV(*result.audioPath);
            } else if (canSpeak) {
                rendered(index, result);
            } else {
                engineMissing();
            }
        });
    });
}

SentenceTask Reader::taskFor(size_t index) const
{
    SentenceTask task;
    task.offset = m_sentences[index].offset;
    task.held = m_sharedVoice;
    task.readAs = m_readAs;
    task.builtInVoices = m_usingBuiltInVoice;

    // A word that could be of several languages is taken for the reading's main one: the first declared.
    task.languages = m_languages;
    std::stable_partition(task.languages.begin(), task.languages.end(),
        [this](const LanguagePref& language) { return language.code == m_mainLanguage; });

    const auto hasLetters = [](const Sentence& sentence) { return LanguageRouter::hasLetters(sentence.text); };
    const auto sentence = m_sentences.begin() + qsizetype(index);
    task.texts = { sentence->text };
    if (!hasLetters(*sentence)) {
        const auto earlier = std::find_if(std::make_reverse_iterator(sentence), m_sentences.rend(), hasLetters);
        const auto later = std::find_if(sentence, m_sentences.end(), hasLetters);
        if (later != m_sentences.end())
            task.texts.push_back(later->text);
        if (earlier != m_sentences.rend()) {
            task.texts.insert(task.texts.begin(), earlier->text);
            task.index = 1;
        }
    }
    return task;
}

void Reader::rendered(size_t index, const RenderedSentence& result)
{
    m_isRendering = false;
    Sentence& sentence = m_sentences[index];
    sentence.audioPath = result.audioPath;
    sentence.words = result.words;
    sentence.duration = result.duration;
    sentence.failed = !result.audioPath;
    if (m_next == index)
        ++*m_next;
    renderNext();

    if (result.skippedText && !m_skippedTextReported) {
        m_skippedTextReported = true;
        later([this] { tell(onError, L("Some text is in a language you have not added — skipped.")); });
    }
    startIfDue();
}

void Reader::engineMissing()
{
    m_isRendering = false;
    m_next.reset();
    tell(onError, L("The reading engine isn't available."));
}

// Leaves what is being rendered behind: its result is no longer wanted, and nothing new waits for it.
void Reader::dropRendering()
{
    m_wanted = std::make_shared<char>();
    m_queue = std::make_unique<platform::SerialQueue>("quorvane.gen");
    m_isRendering = false;
    m_next.reset();
}

void Reader::regenerateFromCurrent()
{
    const bool goesOn = m_isPlaying || (m_startsWhenRendered && !m_stopped && !m_held);
    dropRendering();
    stopPlayback();
    dropAudio(m_current);
    m_startsWhenRendered = goesOn;
    generate(m_current);
}

// The next sentence that is missing is rendered first, wherever a jump has left the rendering.
void Reader::keepAhead()
{
    double ahead = 0;
    for (size_t index = m_current; index < m_sentences.size() && ahead < kEnoughAhead; ++index) {
        const Sentence& sentence = m_sentences[index];
        if (!sentence.audioPath && !sentence.failed) {
            if (m_next != index)
                generate(index);
            return;
        }
        ahead += sentence.duration;
    }
}

void Reader::trimAudio()
{
    const auto trim = [](auto nearest, auto farthest) {
        double kept = 0;
        for (auto sentence = nearest; sentence != farthest; ++sentence) {
            if (kept < kKeptAudio)
                kept += sentence->duration;
            else if (sentence->audioPath)
                forgetAudio(*sentence);
        }
    };
    const auto current = m_sentences.begin() + qsizetype(m_current);
    trim(std::make_reverse_iterator(current), m_sentences.rend());
    trim(current, m_sentences.end());
}

void Reader::deleteAudio()
{
    dropRendering();
    dropAudio(0);
}

void Reader::dropAudio(size_t from)
{
    for (size_t index = from; index < m_sentences.size(); ++index)
        forgetAudio(m_sentences[index]);
}

// Playback

void Reader::start()
{
    if (m_sentences.empty())
        return tell(onFinish);
    m_stopped = false;
    generate(0);
}

void Reader::start(qsizetype offset)
{
    m_stopped = false;
    m_held = false;
    m_startFloor = offset;
    m_current = firstEndingAfter(offset);
    if (m_current < m_sentences.size())
        generate(m_current);
    else
        reachedEnd();
}

void Reader::startIfDue()
{
    if (m_stopped || m_held || m_player || m_current >= m_sentences.size())
        return;
    if (m_isPlaying || m_startsWhenRendered || m_current == 0)
        startCurrent();
}

// Plays the first sentence from the current one on that can be heard, or waits for it to be rendered.
void Reader::startCurrent()
{
    for (; m_current < m_sentences.size(); ++m_current) {
        const Sentence& sentence = m_sentences[m_current];
        if (sentence.failed)
            continue;
        if (!sentence.audioPath) {
            m_startsWhenRendered = true;
            if (m_next != m_current)
                generate(m_current);
            return;
        }
        const auto time = takeStartTime(sentence);
        if (!time || !load(sentence, *time))
            continue;
        if (play()) {
            tell(onSentence, sentence.range());
            return tell(onState, true);
        }
        // The output took its time to fail: what waits on the main thread has its turn before the next sentence.
        m_player.reset();
        ++m_current;
        m_startsWhenRendered = true;
        return later([this] {
            if (!m_stopped && !m_held && !m_player)
                startCurrent();
        });
    }
    reachedEnd();
}

// Where a sentence begins to play: at the word of a seek that waited for it, which may lie behind its last one.
std::optional<double> Reader::takeStartTime(const Sentence& sentence)
{
    if (!m_pendingSeek || m_pendingSeek->sentence != m_current)
        return 0;
    const auto word = firstWordAfter(sentence.words, m_pendingSeek->offset);
    m_pendingSeek.reset();
    return word == sentence.words.end() ? std::nullopt : std::optional(word->start);
}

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
    trimAudio();
    keepAhead();
    return true;
}

void Reader::tick()
{
    if (!m_player || m_current >= m_sentences.size())
        return;
    const double time = m_player->currentTime();
    const std::vector<Word>& words = m_sentences[m_current].words;
    const auto word = std::ranges::lower_bound(words, time, {}, &Word::end);
    if (word == words.end() || word->start > time)
        return tell(onWord, std::nullopt);
    const TextRange range = word->range;
    tell(onTimedWord, range, m_current, size_t(word - words.begin()));
    tell(onWord, range);
}

void Reader::togglePause()
{
    m_stopped = false;
    if (!m_player) {
        m_startsWhenRendered = true;
        if (m_current < m_sentences.size())
            startCurrent();
    } else if (m_player->isPlaying()) {
        m_ticker.reset();
        m_player->pause();
        m_isPlaying = false;
        tell(onState, false);
    } else if (play()) {
        tell(onState, true);
    } else {
        playerFinished();
    }
}

void Reader::pause()
{
    m_held = true;
    m_startsWhenRendered = false;
    const bool wasPlaying = std::exchange(m_isPlaying, false);
    m_ticker.reset();
    if (m_player)
        m_player->pause();
    if (wasPlaying)
        tell(onState, false);
}

void Reader::resume()
{
    m_stopped = false;
    m_held = false;
    if (!m_player) {
        m_startsWhenRendered = true;
        if (m_current < m_sentences.size())
            startCurrent();
    } else if (!m_player->isPlaying() && play()) {
        tell(onState, true);
    }
}

void Reader::skip(int sentences)
{
    if (m_sentences.empty())
        return;
    const auto last = qsizetype(m_sentences.size()) - 1;
    jump(size_t(std::clamp<qsizetype>(qsizetype(m_current) + sentences, 0, last)), 0, std::nullopt);
}

bool Reader::seek(qsizetype offset)
{
    size_t index = firstEndingAfter(offset);
    if (index == m_sentences.size())
        return false;
    const auto& words = m_sentences[index].words;
    const auto word = firstWordAfter(words, offset);
    double time = word == words.end() ? 0 : word->start;
    // Behind the last word of a sentence the next one begins.
    if (word == words.end() && !words.empty()) {
        if (++index == m_sentences.size())
            return false;
        time = m_sentences[index].words.empty() ? 0 : m_sentences[index].words.front().start;
    }
    jump(index, time, offset);
    return true;
}

void Reader::jump(size_t index, double time, std::optional<qsizetype> offset)
{
    m_stopped = false;
    const bool goesOn = m_isPlaying || m_startsWhenRendered;
    stopPlayback();
    m_current = index;
    m_startsWhenRendered = goesOn;
    m_pendingSeek.reset();

    Sentence& sentence = m_sentences[index];
    if (sentence.audioPath && load(sentence, time)) {
        tell(onSentence, sentence.range());
        if (goesOn && play())
            return tell(onState, true);
        const auto word = std::ranges::find_if(
            sentence.words, [time](double start) { return start >= time; }, &Word::start);
        return tell(onWord, word == sentence.words.end() ? std::nullopt : std::optional(word->range));
    }

    tell(onWord, std::nullopt);
    if (sentence.failed) {
        if (goesOn)
            startCurrent();
        return;
    }
    if (offset)
        m_pendingSeek = { index, *offset };
    forgetAudio(sentence);     // its file is gone
    generate(index);
}

void Reader::playerFinished()
{
    m_ticker.reset();
    m_player.reset();
    ++m_current;
    m_startsWhenRendered = true;
    startCurrent();
}

void Reader::reachedEnd()
{
    m_next.reset();
    m_isPlaying = false;
    m_startsWhenRendered = expectsMore;
    tell(onWord, std::nullopt);
    if (expectsMore)
        return tell(onWaitingForText);
    tell(onSentence, std::nullopt);
    tell(onState, false);
    tell(onFinish);
}

void Reader::skipToEnd()
{
    stopPlayback();
    m_current = m_sentences.size();
    reachedEnd();
}

void Reader::stop()
{
    m_stopped = true;
    m_next.reset();
    m_startsWhenRendered = false;
    stopPlayback();
    tell(onWord, std::nullopt);
    tell(onSentence, std::nullopt);
}

void Reader::stopPlayback()
{
    m_ticker.reset();
    m_player.reset();
    m_isPlaying = false;
    tell(onState, false);
}

// On the next turn of the main loop, unless the reading is gone by then or was begun anew.
void Reader::later(std::function<void()> task)
{
    platform::onMain([task = std::move(task), wanted = std::weak_ptr(m_wanted)] {
        if (!wanted.expired())
            task();
    });
}

size_t Reader::firstEndingAfter(qsizetype offset) const
{
    const auto sentence = std::ranges::partition_point(
        m_sentences, [offset](const Sentence& candidate) { return candidate.range().end() <= offset; });
    return size_t(sentence - m_sentences.begin());
}

// Changes while it reads

void Reader::setSpeed(double speed)
{
    m_speed = speed;
    if (m_player)
        m_player->setRate(speed);
}

void Reader::setVoice(const QString& voice)
{
    if (m_languages == orOfVoice({}, std::exchange(m_voice, voice)))
        setLanguages({});
}

void Reader::setReadAs(const std::optional<QString>& code)
{
    const std::optional<QString> chosen = declared(m_languages, code) ? code : std::nullopt;
    if (std::exchange(m_readAs, chosen) == chosen)
        return;
    decideHold();
    regenerateFromCurrent();
}

void Reader::setLanguages(const std::vector<LanguagePref>& languages)
{
    const std::vector<LanguagePref> chosen = orOfVoice(languages, m_voice);
    if (std::exchange(m_languages, chosen) == chosen)
        return;
    if (!declared(m_languages, m_readAs))
        m_readAs.reset();
    decideHold();
    regenerateFromCurrent();
}

void Reader::extend(const std::vector<Sentence>& sentences)
{
    if (sentences.empty())
        return;
    m_sentences.insert(m_sentences.end(), sentences.begin(), sentences.end());
    const bool mayHold = std::ranges::count(m_languages, Provider::Supertonic, &LanguagePref::provider) > 0;
    if (!m_mainLanguage || (mayHold && !m_sharedVoice && !m_usingBuiltInVoice)) {
        const Hold hold = ReadingVoices::hold(texts(m_sentences), m_languages, m_readAs);
        m_mainLanguage = hold.language;
        m_sharedVoice = m_usingBuiltInVoice ? std::nullopt : hold.voice;
    }
    if (!m_player)
        while (m_current < m_sentences.size() && m_sentences[m_current].range().end() <= m_startFloor)
            ++m_current;
    if (!m_stopped)
        generate(m_current);
}

void Reader::finishAppending()
{
    expectsMore = false;
    if (!m_stopped && !m_player && m_current >= m_sentences.size())
        reachedEnd();
}
