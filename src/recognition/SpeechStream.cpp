/*
 * Gathers samples into frames of 20 ms, marks each as loud or not, and cuts them into stretches
 * that become timed words. `hear` feeds `judge`, which drops silence or calls `settle` at a pause
 * or at the length limit; `guess` is called from outside in between and reports provisional words
 * through `tellAgreed`. Decoding happens inside these calls, on the caller's thread. `m_samples`
 * and `m_frames` begin at the same moment and are shortened together by `drop`, while `m_dropped`
 * keeps the times counted from the beginning of the take.
 */
#include "recognition/SpeechStream.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/text/Unicode.h"

namespace {

constexpr size_t kFrame = 320;     // samples
constexpr double kFrameSeconds = 0.02;

// A frame is loud above this level, and so many times above the room's.
constexpr float kAudible = 0.001F;
constexpr float kAboveRoom = 2.5F;

// In frames.
constexpr size_t kRoom = 150;     // the room's level is the lowest of so many
constexpr size_t kMargin = 10;     // before and after what is loud
constexpr size_t kPause = 20;     // ends a stretch
constexpr std::ptrdiff_t kLeastLoud = 8;     // fewer are a click
constexpr size_t kLongest = 250;
constexpr size_t kCutSearch = 50;
constexpr size_t kCutWidth = 5;
constexpr size_t kFirstGuess = 30;
constexpr size_t kNextGuess = 15;

QString withoutClosingMark(QString text)
{
    while (!text.isEmpty() && text.back().isPunct())
        text.chop(1);
    return text;
}

// The model names a sound that is no speech: "[typing]", "(music)". Kept from that, it invents words instead.
QString withoutSoundNames(const QString& text)
{
    // The closing signs are optional, so a name that was left open takes the rest with it: "yes
    // (music" becomes "yes".
    static const platform::unicode::Regex name(R"(\[[^\]]*\]?|\([^)]*\)?|\*[^*]*\*?|（[^）]*）?|【[^】]*】?|♪.*)");
    return name.replaced(text, QString()).simplified();
}

// Stretches are appended to each other without a separator, so the space comes with the text,
// except in the two languages written without any.
QString withLeadingSpace(const QString& text, const QString& language)
{
    return text.isEmpty() || language == "ja" || language == "zh" ? text : ' ' + text;
}

QString comparable(const LiveWord& word)
{
    // Two guesses agree on a word when only its marks, spaces or case differ, as in " Hello," and
    // "hello".
    static const platform::unicode::Regex dressing("[\\p{P}\\s]");
    return dressing.replaced(word.text, QString()).toCaseFolded();
}

}

SpeechStream::SpeechStream(const QStringList& languages, Decode decode, Report report)
    : m_decode(std::move(decode))
    , m_report(std::move(report))
{
    // The order matters: `settle` and `guess` pair these entries with the decoded texts by index.
    for (const QString& code : languages)
        m_languages.push_back({ code });
}

void SpeechStream::hear(std::span<const float> samples)
{
    while (!samples.empty()) {
        // Takes no more than the open frame lacks, 220 samples when 100 are left over, so a frame
        // is judged before samples of the next one arrive.
        const auto part = samples.first(std::min(samples.size(), kFrame - m_samples.size() % kFrame));
        m_samples.insert(m_samples.end(), part.begin(), part.end());
        samples = samples.subspan(part.size());
        if (m_samples.size() % kFrame == 0)
            judge(std::span(m_samples).last(kFrame));
    }
}

void SpeechStream::judge(std::span<const float> frame)
{
    // Read before anything is dropped, because `frame` looks into `m_samples`, whose contents
    // `drop` shifts.
    const float level = std::sqrt(std::inner_product(frame.begin(), frame.end(), frame.begin(), 0.0F) / kFrame);
    m_levels.push_back(level);
    if (m_levels.size() > kRoom)
        m_levels.pop_front();
    // The frame's own level is already in `m_levels`, so there is a minimum even at the start, and
    // the very first frame cannot be loud.
    m_frames.push_back({ level, level > kAudible && level > kAboveRoom * std::ranges::min(m_levels) });

    const size_t quiet = quietFrames();
    // Nothing loud so far. The last frames stay as a lead-in, for a word that begins softly.
    if (quiet == m_frames.size())
        drop(quiet - std::min(quiet, kMargin));
    else if (quiet >= kPause)
        settle(m_frames.size() - quiet + kMargin, false);
    else if (m_frames.size() >= kLongest)
        settle(quietestCut(), true);
}

size_t SpeechStream::quietestCut() const
{
    size_t best = 0;
    float lowest = INFINITY;
    // Needs at least `kCutSearch` frames, or the subtraction wraps around. At 250 frames the
    // windows start at 200 to 245, and the cut falls into the middle of the quietest, the earliest
    // of equals.
    for (size_t at = m_frames.size() - kCutSearch; at + kCutWidth <= m_frames.size(); ++at) {
        float energy = 0;
        for (const Frame& frame : std::span(m_frames).subspan(at, kCutWidth))
            energy += frame.level * frame.level;
        if (energy < lowest)
            std::tie(best, lowest) = std::pair(at, energy);
    }
    return best + kCutWidth / 2;
}

// Decodes these frames for good. An empty text is reported too, because it takes back what was guessed before.
void SpeechStream::settle(size_t frames, bool isMidSentence)
{
    if (const std::optional<QStringList> texts = decode(frames)) {
        for (size_t index = 0; index < m_languages.size(); ++index) {
            Language& language = m_languages[index];
            const QString text = withLeadingSpace(texts->at(qsizetype(index)), language.code);
            // `timed` reads the frames, so this comes before `drop`. A mark at a forced cut goes,
            // as the sentence runs on.
            std::ranges::copy(
                timed(isMidSentence ? withoutClosingMark(text) : text, frames), back_inserter(language.settled));
            language.lastGuess.clear();
            language.told.clear();
            m_report(language.code, language.settled);
        }
    }
    // Also when nothing was decoded, or the same frames would be settled again with the next one.
    drop(frames);
    m_guessed = 0;
}

void SpeechStream::guess()
{
    const size_t frames = m_frames.size();
    // After a guess at 40 frames the next needs 55, and something loud after the 40th.
    if (frames < std::max(kFirstGuess, m_guessed + kNextGuess) || frames - quietFrames() <= m_guessed)
        return;
    const std::optional<QStringList> texts = decode(frames);
    if (!texts)
        return;
    // Set only when texts came back, so a guess that was given up can be tried again at the next
    // call.
    m_guessed = frames;
    for (size_t index = 0; index < m_languages.size(); ++index)
        tellAgreed(m_languages[index], withLeadingSpace(texts->at(qsizetype(index)), m_languages[index].code));
}

void SpeechStream::tellAgreed(Language& language, const QString& guess)
{
    const std::vector<LiveWord> words = LiveWord::words(guess, 0, 0);
    QStringList compared;
    std::ranges::transform(words, std::back_inserter(compared), comparable);
    const QStringList before = std::exchange(language.lastGuess, compared);
    // Keeps the words that both guesses begin with. The first guess of a stretch has nothing to
    // agree with and tells nothing.
    compared.resize(std::ranges::mismatch(compared, before).in1 - compared.begin());
    // An agreement that merely repeats or shortens what was told is not reported, so words do not
    // vanish and return.
    if (language.told.mid(0, compared.size()) == compared)
        return;
    language.told = compared;

    QString agreed;
    for (const LiveWord& word : std::span(words).first(size_t(compared.size())))
        agreed += word.text;
    std::vector<LiveWord> all = language.settled;
    // At least one word is agreed here, so the guess is not empty. If 12 of its 20 characters are
    // agreed, they get the first 60 % of the time.
    const double share = double(agreed.size()) / double(guess.size());
    std::ranges::copy(timed(withoutClosingMark(agreed), m_frames.size(), share), back_inserter(all));
    m_report(language.code, all);
}

std::optional<QStringList> SpeechStream::decode(size_t frames) const
{
    if (std::ranges::count_if(std::span(m_frames).first(frames), &Frame::isLoud) < kLeastLoud)
        return std::nullopt;
    std::optional<QStringList> texts = m_decode(std::span(m_samples).first(frames * kFrame));
    if (texts)
        std::ranges::transform(*texts, texts->begin(), withoutSoundNames);
    return texts;
}

// The words of the text, spread over the first `share` of the time from the first loud frame to the last.
std::vector<LiveWord> SpeechStream::timed(const QString& text, size_t frames, double share) const
{
    const auto stretch = std::span(m_frames).first(frames);
    const auto first = std::ranges::find_if(stretch, &Frame::isLoud);
    // Relies on a loud frame in the stretch, which `decode` has made sure of. With 100 frames
    // dropped and frames 10 to 59 loud, the words start at 2.2 s and last 1 s.
    const auto end = std::ranges::find_if(stretch.rbegin(), stretch.rend(), &Frame::isLoud).base();
    const double start = double(m_dropped) + double(first - stretch.begin());
    return LiveWord::words(text, start * kFrameSeconds, double(end - first) * kFrameSeconds * share);
}

// The number of frames since the last loud one.
size_t SpeechStream::quietFrames() const
{
    return size_t(std::ranges::find_if(m_frames.rbegin(), m_frames.rend(), &Frame::isLoud) - m_frames.rbegin());
}

void SpeechStream::drop(size_t frames)
{
    m_frames.erase(m_frames.begin(), m_frames.begin() + std::ptrdiff_t(frames));
    m_samples.erase(m_samples.begin(), m_samples.begin() + std::ptrdiff_t(frames * kFrame));
    m_dropped += frames;
}
