#include "platform/sound/SpeechSynthesis.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/sound/Espeak.h"
#include "platform/sound/SystemVoices.h"

namespace platform {

namespace {

constexpr int kWordsPerMinute = 175;     // at the normal rate
constexpr int kLongestSafeWord = 24;

// A text as espeak-ng gets it.
struct Spelling {
    QString text;
    std::vector<qsizetype> starts;     // of each of its code points in the written text, and that text's length

    void add(QStringView codePoint, qsizetype start)
    {
        text += codePoint;
        starts.push_back(start);
    }
};

// What overruns the library's buffers are long words and rows of single letters with stops ("U.S.A.U.S.A.").
enum class Care { AsWritten, BrokenUp };

Spelling spelling(const QString& text, Care care)
{
    Spelling spelled;
    int wordLength = 0;
    for (qsizetype at = 0, size = 1; at < text.size(); at += size) {
        const QChar next = at + 1 < text.size() ? text[at + 1] : QChar();
        size = text[at].isHighSurrogate() && next.isLowSurrogate() ? 2 : 1;
        const bool isCommand = text[at].category() == QChar::Other_Control;
        const bool isRiskyStop = care == Care::BrokenUp && text[at] == u'.' && !next.isNull() && !next.isDigit();
        if (isCommand || isRiskyStop || text[at] == u' ') {
            spelled.add(u" ", at);
            wordLength = 0;
            continue;
        }
        if (care == Care::BrokenUp && ++wordLength > kLongestSafeWord) {
            spelled.add(u" ", at);
            wordLength = 1;
        }
        spelled.add(QStringView(text).sliced(at, size), at);
    }
    spelled.starts.push_back(text.size());
    return spelled;
}

// Finds the written words for espeak-ng's own, which are parts of ours ("it" of "it's"), several for one (numbers) or
// one for a whole clause (Japanese).
class WordFinder {
public:
    WordFinder(const QString& text, std::vector<qsizetype> starts)
        : m_text(text)
        , m_starts(std::move(starts))
        , m_words(unicode::words(text))
    {
    }

    // The written word that an event tells of, behind the words before it that had no event. Empty while the word of
    // the last event goes on. `position` counts code points from 1.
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

// Gives a sound with its words to the listener. Voices run short words together ("of the") and tell of the first alone:
// they share the sound by their letters.
bool give(std::span<const int16_t> sound, int sampleRate, const std::vector<unicode::Span>& words,
    const speech::Listener& listener)
{
    qsizetype letters = 0;
    for (const unicode::Span& word : words)
        letters += word.length;
    size_t given = 0;
    const auto giveUpTo = [&](size_t end) {
        const size_t from = std::exchange(given, end);
        return end == from || listener.onSound(fromIntegers(sound.subspan(from, end - from), sampleRate));
    };
    qsizetype said = 0;
    for (const unicode::Span& word : words) {
        if (!giveUpTo(sound.size() * size_t(said) / size_t(std::max<qsizetype>(letters, 1))))
            return false;
        listener.onWord(word);
        said += word.length;
    }
    return giveUpTo(sound.size());
}

// Cuts the sound at the beginning of each word.
void giveByWords(const espeak::Speech& speech, WordFinder finder, const speech::Listener& listener)
{
    const std::span sound(speech.samples);
    size_t from = 0;
    std::vector<unicode::Span> words;     // that are heard from there on
    for (const auto& [position, length, sample] : speech.words) {
        const std::vector<unicode::Span> found = finder.next(position, length);
        if (found.empty())
            continue;
        words.insert(words.end(), found.begin(), found.end() - 1);
        const size_t to = std::clamp(size_t(sample), from, sound.size());
        if (!give(sound.subspan(from, to - from), speech.sampleRate, words, listener))
            return;
        words = { found.back() };
        from = to;
    }
    std::ranges::copy(finder.rest(), std::back_inserter(words));
    give(sound.subspan(from), speech.sampleRate, words, listener);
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

void synthesize(const QString& text, const QByteArray& voice, float rate, const speech::Listener& listener)
{
    const int wordsPerMinute = qRound(kWordsPerMinute * (1 + (rate - speech::kNormalRate) * speech::kSpeedPerRate));
    for (const Care care : { Care::AsWritten, Care::BrokenUp }) {
        Spelling spelled = spelling(text, care);
        const auto said = espeak::say(spelled.text, voice, wordsPerMinute, endsClause(text));
        if (const auto* speech = std::get_if<espeak::Speech>(&said))
            return giveByWords(*speech, WordFinder(text, std::move(spelled.starts)), listener);
        if (onVoiceTrouble)
            onVoiceTrouble(std::get<espeak::Failure>(said).reason);
    }
}

}

void speech::speak(const QString& text, const QString& voice, float rate, Listener listener)
{
    espeak::queue().async([text, native = espeak::nativeName(voice), rate, listener = std::move(listener)] {
        if (native)
            synthesize(text, *native, std::clamp(rate, kMinimumRate, kMaximumRate), listener);
        listener.onFinish();
    });
}

}
