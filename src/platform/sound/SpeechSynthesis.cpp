#include "platform/sound/SpeechSynthesis.h"

#include <algorithm>
#include <vector>

#include <espeak-ng/speak_lib.h>

#include "platform/sound/Espeak.h"

namespace platform {

namespace {

constexpr int kWordsPerMinute = 175;     // at the normal rate
constexpr int kBlockMilliseconds = 100;

int sampleRate = 0;

// Where each code point begins, and the text's length as the last entry.
std::vector<qsizetype> codePointStarts(const QString& text)
{
    std::vector<qsizetype> starts;
    for (qsizetype at = 0; at < text.size(); ++at) {
        starts.push_back(at);
        if (text[at].isHighSurrogate() && at + 1 < text.size() && text[at + 1].isLowSurrogate())
            ++at;
    }
    starts.push_back(text.size());
    return starts;
}

// Finds the written words for espeak-ng's own, which are parts of ours ("it" of "it's"), several for one (numbers) or
// one for a whole clause (Japanese).
class WordFinder {
public:
    explicit WordFinder(const QString& text)
        : m_text(text)
        , m_starts(codePointStarts(text))
        , m_words(unicode::words(text))
    {
    }

    // The word of an event, behind those since the last one that had none. Empty while the word before goes on.
    // `position` counts code points from 1.
    std::vector<unicode::Span> next(int position, int length)
    {
        const size_t first = size_t(std::max(position - 1, 0));
        if (length <= 0 || first + 1 >= m_starts.size())
            return {};
        qsizetype from = m_starts[first];
        if (from < m_end || m_text[from].isSpace())
            return {};
        qsizetype to = m_starts[std::min(first + size_t(length), m_starts.size() - 1)];
        std::vector<unicode::Span> words = wordsUpTo(from);
        if (m_next < m_words.size() && m_words[m_next].at <= to) {     // "$" goes with the number behind it
            from = std::clamp(m_words[m_next].at, m_end, from);
            to = std::max(to, end(m_words[m_next]));
        }
        m_end = to;
        words.push_back({ from, to - from });
        return words;
    }

    std::vector<unicode::Span> rest() { return wordsUpTo(m_text.size()); }

private:
    static qsizetype end(const unicode::Span& word) { return word.at + word.length; }

    std::vector<unicode::Span> wordsUpTo(qsizetype to)
    {
        std::vector<unicode::Span> words;
        for (; m_next < m_words.size() && end(m_words[m_next]) <= to; ++m_next)
            if (m_words[m_next].at >= m_end)
                words.push_back(m_words[m_next]);
        return words;
    }

    QString m_text;
    std::vector<qsizetype> m_starts;
    std::vector<unicode::Span> m_words;
    size_t m_next = 0;
    qsizetype m_end = 0;
};

struct Utterance {
    speech::Listener listener;
    WordFinder finder;
    int64_t received = 0;     // samples
    std::vector<int16_t> sound = {};     // since the latest word that had an event
    std::optional<unicode::Span> word = {};     // that word
    bool stopped = false;

    void receive(std::span<const int16_t> samples)
    {
        sound.insert(sound.end(), samples.begin(), samples.end());
        received += int64_t(samples.size());
    }

    // Voices run short words together ("of the") and tell of the first alone: they share the sound by their letters.
    void giveSound(std::vector<unicode::Span> words)
    {
        if (word)
            words.insert(words.begin(), *word);
        qsizetype letters = 0;
        for (const unicode::Span& each : words)
            letters += each.length;
        qsizetype said = 0;
        size_t given = 0;
        const auto giveUpTo = [&](size_t end) {
            if (end > given && !stopped)
                stopped = !listener.onSound(fromIntegers(std::span(sound).subspan(given, end - given), sampleRate));
            given = end;
        };
        for (const unicode::Span& each : words) {
            giveUpTo(sound.size() * size_t(said) / size_t(letters));
            listener.onWord(each);
            said += each.length;
        }
        giveUpTo(sound.size());
        sound.clear();
    }
};

// Cuts the sound at the beginning of each word.
int onSpeech(short* samples, int count, espeak_EVENT* event)
{
    auto& utterance = *static_cast<Utterance*>(event->user_data);
    std::span<const int16_t> left(samples, samples ? size_t(count) : 0);
    for (; event->type != espeakEVENT_LIST_TERMINATED && !utterance.stopped; ++event) {
        if (event->type != espeakEVENT_WORD)
            continue;
        std::vector<unicode::Span> words = utterance.finder.next(int(event->text_position), int(event->length));
        if (words.empty())
            continue;
        const auto before = size_t(std::clamp<int64_t>(event->sample - utterance.received, 0, int64_t(left.size())));
        utterance.receive(left.first(before));
        left = left.subspan(before);
        const unicode::Span word = words.back();
        words.pop_back();
        utterance.giveSound(std::move(words));
        utterance.word = word;
    }
    utterance.receive(left);
    return utterance.stopped;
}

// Control characters are commands to espeak-ng.
QString withoutCommands(QString text)
{
    for (QChar& character : text)
        if (character.category() == QChar::Other_Control)
            character = ' ';
    return text;
}

// A finished clause ends with a pause; a run that goes on in another voice does not.
bool endsClause(const QString& text)
{
    static const QString stops = QStringLiteral(".,;:!?…。、，；：！？।॥؟،؛");
    for (auto last = text.crbegin(); last != text.crend() && !last->isLetterOrNumber(); ++last)
        if (stops.contains(*last))
            return true;
    return false;
}

void synthesize(const QString& text, const QByteArray& voice, float rate, Utterance& utterance)
{
    const float speed = 1 + (rate - speech::kNormalRate) * speech::kSpeedPerRate;
    const QByteArray bytes = withoutCommands(text).toUtf8();
    const unsigned flags = espeakCHARS_UTF8 | (endsClause(text) ? espeakENDPAUSE : 0);
    if (espeak_SetVoiceByName(voice.constData()) != EE_OK)
        return;
    espeak_SetParameter(espeakRATE, qRound(kWordsPerMinute * speed), 0);
    espeak_Synth(bytes.constData(), size_t(bytes.size()) + 1, 0, POS_CHARACTER, 0, flags, nullptr, &utterance);
}

}

SerialQueue& espeak::queue()
{
    // Never destroyed: speech may still run when the process ends.
    static SerialQueue& queue = *[] {
        auto* made = new SerialQueue("speech");
        made->async([] {
            espeak_SetSynthCallback(onSpeech);
            sampleRate =
                espeak_Initialize(AUDIO_OUTPUT_SYNCHRONOUS, kBlockMilliseconds, nullptr, espeakINITIALIZE_DONT_EXIT);
        });
        return made;
    }();
    return queue;
}

void speech::speak(const QString& text, const QString& voice, float rate, Listener listener)
{
    const std::optional<QByteArray> native = espeak::nativeName(voice);
    espeak::queue().async([text, native, rate, listener = std::move(listener)] {
        Utterance utterance { listener, WordFinder(text) };
        if (native && sampleRate > 0) {
            synthesize(text, *native, std::clamp(rate, kMinimumRate, kMaximumRate), utterance);
            utterance.giveSound(utterance.finder.rest());
        }
        listener.onFinish();
    });
}

}
