/*
 * Reads a text from start to finish as a real reading would and checks the outcome: the order of
 * sentences, the highlights, each language run by itself, what the recogniser hears, and the
 * recorded sound. Modes::readTest turns the arguments into a Request, and ReadTest::failures()
 * runs the checks in a fixed order. The runs found by describe() and the reading made after it are
 * shared by the later checks, so those cannot come first. Problems are printed and counted as they
 * turn up, and one or more of them make the exit code 1.
 */
#include <algorithm>
#include <cmath>
#include <set>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/Quoted.h"
#include "engine/Supervisor.h"
#include "engine/VoiceDiscovery.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/voices/VoiceModel.h"
#include "platform/text/Unicode.h"
#include "reading/speech/RunSynthesizer.h"
#include "recognition/HeardCheck.h"
#include "recognition/MixedSpeech.h"
#include "recognition/WhisperEngine.h"
#include "selfcheck/support/Await.h"
#include "selfcheck/support/RecordedReading.h"

namespace {

struct Request {
    QString text;
    Prefs prefs;     // whose languages, voice and speed are read with
    std::optional<QString> readAs;
    bool everyWord = false;
};

bool isLetter(QChar unit)
{
    // Combining marks count as letters, so a letter written as base and accent leaves no gap. The
    // test sees single UTF-16 units, so the halves of a surrogate pair count as neither.
    return unit.isLetter() || unit.isMark();
}

bool isLetterOrNumber(QChar unit)
{
    return isLetter(unit) || unit.isNumber();
}

bool overlap(const TextRange& one, const TextRange& other)
{
    return !one.intersection(other).isEmpty();
}

// Shorter words may pass between two looks at the playhead.
bool isTimed(const Word& word)
{
    // A word from 1.00 to 1.04 s is too short to be demanded of the highlights; one from 1.00 to
    // 1.10 s is not.
    return word.end - word.start >= 0.05;
}

QString listed(const std::vector<size_t>& numbers)
{
    QStringList items;
    for (const size_t number : numbers)
        items += QString::number(number);
    return "[" + items.join(", ") + "]";
}

// Reads a text through everything that a real reading uses, then looks at it from all sides.
class ReadTest {
public:
    explicit ReadTest(Request request)
        : m_request(std::move(request))
    {
    }

    int failures();

private:
    // Counts a problem and lets the test go on, so that one run can report several.
    void fail(const QString& problem)
    {
        ++m_failed;
        print("FAIL: " + problem);
    }

    void describe();
    void checkOrder();
    void checkHighlights(size_t index);
    void checkEveryWord();
    void checkRun(const LanguageRun& run);
    void checkSpeech(size_t index);
    void checkCoverage();
    void checkRecordings();

    // Null when the run's language is not among the declared ones; callers have to test for it.
    const LanguagePref* declared(const LanguageRun& run) const
    {
        return Reader::declared(m_request.prefs.languages, run.code);
    }
    bool hasLetters(const LanguageRun& run) const { return std::ranges::any_of(run.text(m_text), isLetter); }
    std::vector<bool> covered(const std::vector<TextRange>& ranges) const;
    std::optional<QString> heard(const QString& recording, const QString& language) const;

    const Request m_request;
    // Refers into m_request, so it must be declared after it, and the object must stay where it
    // was built.
    const QString& m_text = m_request.text;
    std::vector<LanguageRun> m_runs;
    // Null until failures() creates it, after describe() and the discovery of providers.
    std::unique_ptr<RecordedReading> m_reading;
    int m_failed = 0;
};

int ReadTest::failures()
{
    describe();
    await([] { return ProviderRegistry::discover(5); });
    m_reading = std::make_unique<RecordedReading>(m_text, m_request.prefs, m_request.readAs);
    print(QString("\n%1 sentence(s)").arg(m_reading->sentences().size()));
    m_reading->play(180);

    if (m_reading->error)
        fail("the read reported " + quoted(*m_reading->error));
    for (const QString& note : m_reading->notes)
        fail("the read reported " + quoted(note));
    if (!m_reading->finished)
        fail("the read did not finish");
    // The checks below have nothing to look at without a recording, and the closing line takes the
    // last one with back(), so the test ends here.
    if (m_reading->recordings.empty()) {
        print("\nFAIL: produced no audio");
        return 1;
    }
    checkOrder();
    if (m_reading->lostRecordings > 0)
        fail(QString("%1 sentence recording(s) could not be kept").arg(m_reading->lostRecordings));
    const size_t sentences = m_reading->sentences().size();
    for (size_t index = 0; index < sentences; ++index)
        checkHighlights(index);
    print(QString("lit while playing: %1 highlight changes").arg(m_reading->lit.size()));
    if (m_request.everyWord)
        checkEveryWord();
    for (const LanguageRun& run : m_runs)
        checkRun(run);
    for (size_t index = 0; index < sentences; ++index)
        checkSpeech(index);
    checkCoverage();
    checkRecordings();
    // Unloaded only now, because checkSpeech() uses the recogniser for one sentence after another.
    Supervisor::shared().whisper().unload();
    print(m_failed > 0 ? QString("\n%1 checks FAILED").arg(m_failed)
                       : "\nread ok — " + m_reading->recordings.back().path);
    return m_failed;
}

void ReadTest::describe()
{
    QStringList languages;
    for (const LanguagePref& language : m_request.prefs.languages)
        languages += language.code + "/" + Providers::rawValue(language.provider);
    print("declared: " + languages.join(", "));
    if (m_request.readAs)
        print("read as: " + *m_request.readAs);
    // These runs honour the forced language. checkSpeech() routes the text again without it, to
    // learn which languages are really there.
    m_runs = Reader::runs(m_text, m_request.prefs.languages, m_request.readAs);
    print(QString("%1 run(s):").arg(m_runs.size()));
    for (const LanguageRun& run : m_runs) {
        const LanguagePref* language = declared(run);
        const QString label = language ? language->code + " via " + Providers::rawValue(language->provider)
                                       : "UNDECLARED — will be skipped";
        print("  [" + label + "] " + quoted(run.text(m_text)));
    }
}

// The expected order is simply 0, 1, 2 and so on, since the size of the list before each push is
// the sentence's index. If the second of three sentences failed, silent holds 1 and the check
// fails even when the played order matches.
void ReadTest::checkOrder()
{
    std::vector<size_t> expected;
    std::vector<size_t> silent;
    for (const Sentence& sentence : m_reading->sentences()) {
        if (sentence.failed)
            silent.push_back(expected.size());
        expected.push_back(expected.size());
    }
    if (!silent.empty() || m_reading->played != expected)
        fail("sentences played in order " + listed(m_reading->played) + ", expected " + listed(expected)
            + (silent.empty() ? "" : " (failed: " + listed(silent) + ")"));
}

// Checks one sentence in two ways: its words must light up in text order, and in each run that it
// touches enough of the timed words must have been lit. Words are matched by where they start in
// the text.
void ReadTest::checkHighlights(size_t index)
{
    const Sentence& sentence = m_reading->sentences()[index];
    std::vector<qsizetype> lit;
    for (const TextRange& word : m_reading->lit)
        if (overlap(word, sentence.range()))
            lit.push_back(word.at);
    // Equal neighbours count as sorted, so a word that lights up twice in a row is accepted.
    if (!std::ranges::is_sorted(lit))
        fail(QString("sentence %1 lit its words out of order").arg(index));

    for (const LanguageRun& run : m_runs) {
        // Runs without a language, outside this sentence or without letters, such as bare
        // punctuation, have no words to demand.
        if (!run.code || !overlap(run.range, sentence.range()) || !hasLetters(run))
            continue;
        std::set<qsizetype> expected;
        for (const Word& word : sentence.words)
            if (isTimed(word) && overlap(word.range, run.range))
                expected.insert(word.range.at);
        const auto seen = size_t(
            std::ranges::count_if(expected, [&](qsizetype at) { return std::ranges::find(lit, at) != lit.end(); }));
        // The half is rounded down, so of 5 timed words 2 must have been seen. A run with no timed
        // word at all fails, because a run with letters should have some.
        if (expected.empty() || seen < expected.size() / 2)
            fail(QString("sentence %1 lit %2 of %3 words of ").arg(index).arg(seen).arg(expected.size())
                + quoted(run.text(m_text)));
    }
}

// Marks the text unit by unit, true where one of the ranges lies. The ranges must stay inside the
// text, because fill_n does not check the end.
std::vector<bool> ReadTest::covered(const std::vector<TextRange>& ranges) const
{
    std::vector<bool> covered(size_t(m_text.size()));
    for (const TextRange& range : ranges)
        std::fill_n(covered.begin() + range.at, range.length, true);
    return covered;
}

// Stricter than checkHighlights(): each letter and number must have been lit, short words
// included. Punctuation is left out of account. It runs only on request.
void ReadTest::checkEveryWord()
{
    using LanguageRouter::CharScript;
    // Text in these scripts may run on without spaces, so one stretch between spaces can hold many
    // words. For them only the dark parts are reported, while elsewhere the whole word is: if just
    // "nt" of "Rent" stayed dark, the message says "Rent".
    static const std::set<CharScript> unspaced { CharScript::Han, CharScript::Kana, CharScript::Hangul };
    const std::vector<bool> lit = covered(m_reading->lit);
    QStringList missing;
    for (const auto& match : platform::unicode::Regex("\\S+").all(m_text)) {
        const QString word = m_text.mid(match[0].at, match[0].length);
        const auto isDark = [&](qsizetype at) { return isLetterOrNumber(word[at]) && !lit[size_t(match[0].at + at)]; };
        QStringList dark;     // its stretches that never lit up
        for (qsizetype at = 0; at < word.size(); ++at) {
            if (!isDark(at))
                continue;
            // A dark unit after a lit one, or at the start, opens a new stretch. This also makes
            // sure that back() below has something to append to.
            if (at == 0 || !isDark(at - 1))
                dark += QString();
            dark.back() += word[at];
        }
        const bool isUnspaced = std::ranges::any_of(
            word.toUcs4(), [](uint character) { return unspaced.contains(LanguageRouter::script(character)); });
        if (!dark.isEmpty())
            missing += isUnspaced ? dark : QStringList(word);
    }
    if (missing.isEmpty())
        print("every word lit");
    else
        fail("never lit: " + missing.join(" "));
}

// Synthesizes the run on its own, apart from the reading, so that a voice without sound can be
// traced to its run. An undeclared run is a failure here, though describe() merely printed it.
void ReadTest::checkRun(const LanguageRun& run)
{
    const QString text = run.text(m_text);
    const LanguagePref* language = declared(run);
    if (!language)
        return fail("undeclared run " + quoted(text));
    const auto spoken = await([&] { return RunSynthesizer::synthesize(text, 0, *language, true); });
    if (!spoken || spoken->sound.samples.empty())
        fail("no audio for run " + quoted(text));
}

// What a recording says, as the recogniser hears it.
std::optional<QString> ReadTest::heard(const QString& recording, const QString& language) const
{
    const auto samples = WhisperEngine::pcm16k(recording);
    // No value means that the recording could not be read. A failed decoding gives an empty text
    // instead, which goes on to the comparison like any other.
    if (!samples)
        return std::nullopt;
    const QStringList languages = m_request.prefs.dictationLanguages();
    WhisperEngine::Prompt prompt;
    prompt.vocabulary = MixedSpeech::vocabulary({}, languages, language);
    prompt.style = MixedSpeech::style(languages, language);
    const auto decoded = Supervisor::shared().whisper().decode(*samples, language, prompt);
    const auto* text = std::get_if<WhisperEngine::Decode>(&decoded);
    return text ? text->text : QString();
}

// Compares a sentence with what the recogniser makes of its recording. A sentence without a
// recording is passed over here, since failures() reports lost recordings and checkOrder() failed
// sentences.
void ReadTest::checkSpeech(size_t index)
{
    const auto recording = std::ranges::find(m_reading->recordings, index, &RecordedReading::Recording::sentence);
    if (recording == m_reading->recordings.end())
        return;
    const Sentence& sentence = m_reading->sentences()[index];
    // Only the language part is kept, so two regional codes of one language count once.
    std::set<QString> codes;
    for (const LanguageRun& run : LanguageRouter::route(m_text, m_request.prefs.languages))
        if (run.code && overlap(run.range, sentence.range()))
            codes.insert(ProviderRegistry::languagePart(*run.code));

    // Korean wins in a mixed sentence, otherwise the first code in sorted order is taken: "en" and
    // "ko" give "ko", "en" and "ja" give "en". A sentence without a known language is heard as
    // English.
    const QString language = codes.contains("ko") ? "ko" : codes.empty() ? "en" : *codes.begin();
    const auto text = heard(recording->path, language);
    if (!text)
        return fail(QString("sentence %1's audio could not be read for its content check").arg(index));
    print(QString("  heard %1: ").arg(index) + *text);
    // The comparison is told a language only if the sentence has exactly one.
    const auto problem = HeardCheck::compare(sentence.text, *text, codes.size() == 1 ? language : QString());
    if (!problem)
        return;
    // A sentence read in a language it does not contain can hardly be heard correctly. With a
    // Korean reading of a purely English sentence the difference is therefore a note and not a
    // failure.
    if (m_request.readAs && !codes.contains(ProviderRegistry::languagePart(*m_request.readAs)))
        print("NOTE: read as " + *m_request.readAs + QString(", sentence %1 heard as ").arg(index) + quoted(*text)
            + ": " + *problem);
    else
        fail(QString("sentence %1 ").arg(index) + quoted(sentence.text) + ": " + *problem);
}

// Looks at the word times in the recordings, not at what lit up during playback, so it finds gaps
// in the timing itself. Words too short for isTimed() do not count as covered.
void ReadTest::checkCoverage()
{
    std::vector<TextRange> timed;
    for (const auto& recording : m_reading->recordings)
        for (const Word& word : recording.words)
            if (isTimed(word))
                timed.push_back(word.range);
    const std::vector<bool> lit = covered(timed);
    for (const LanguageRun& run : m_runs) {
        int letters = 0;
        int reached = 0;
        // Without a language the loop does not start, so letters stays 0 and the run is not
        // judged.
        for (qsizetype at = run.range.at; run.code && at < run.range.end(); ++at) {
            if (!isLetter(m_text[at]))
                continue;
            ++letters;
            reached += lit[size_t(at)] ? 1 : 0;
        }
        // Of 10 letters at least 8 must be covered. Testing letters first also keeps the
        // percentage from dividing by zero.
        if (letters > 0 && reached < 0.8 * letters)
            fail(QString::asprintf("the highlights cover %.0f%% of ", 100.0 * reached / letters)
                + quoted(run.text(m_text)));
    }
}

// Joins the recordings into one timeline and checks that it has sound and usable word times. An
// unreadable recording is a failure and adds neither time nor words.
void ReadTest::checkRecordings()
{
    constexpr size_t kShown = 12;
    double total = 0;
    float peak = 0;
    std::vector<Word> words;
    for (const auto& [sentence, path, itsWords] : m_reading->recordings) {
        const auto sound = RunSynthesizer::readWAV(path);
        if (!sound) {
            fail("unreadable " + path);
            continue;
        }
        print(QString::asprintf(
                  "  sentence: %.2fs @ %d Hz  %zu words  ", sound->seconds(), sound->sampleRate, itsWords.size())
            + path);
        for (const float sample : sound->samples)
            peak = std::max(peak, std::abs(sample));
        // Word times start afresh in each recording, so the length of those before is added: a
        // word at 0.3 s behind a first recording of 2.0 s lands at 2.3 s. The total may grow only
        // after this loop.
        for (const Word& word : itsWords)
            words.push_back({ word.range, word.start + total, word.end + total });
        total += sound->seconds();
    }
    print(QString::asprintf("\ntotal: %.2fs  peak %.2f  %zu words", total, double(peak), words.size()));
    for (size_t word = 0; word < std::min(words.size(), kShown); ++word)
        print(QString::asprintf("  %5.2f–%5.2f  ", words[word].start, words[word].end)
            + m_text.mid(words[word].range.at, words[word].range.length));
    if (words.size() > kShown)
        print(QString("  … %1 more").arg(words.size() - kShown));

    if (peak < 0.05F)
        fail("silence, not speech");
    // Returns because back() below needs at least one word.
    if (words.empty())
        return fail("no words to highlight");
    if (!std::ranges::is_sorted(words, {}, &Word::start))
        fail("word times are not monotonic");
    // Allows 0.05 s for rounding at the end of the sound.
    if (words.back().start > total + 0.05)
        fail("a word starts after the audio ends");
}

// "ko-KR/supertonic/st_ko_F3"
std::optional<LanguagePref> language(const QString& text)
{
    const QStringList parts = text.split('/', Qt::SkipEmptyParts);
    // Three non-empty parts and a known provider are required; "ko-KR/supertonic" gives nothing.
    // The voice is taken as written.
    const auto provider = parts.size() == 3 ? Providers::fromRawValue(parts[1]) : std::nullopt;
    return provider ? std::optional(LanguagePref { parts[0], *provider, parts[2] }) : std::nullopt;
}

// The first argument behind the mode's flag that is neither a flag nor the value of one.
std::optional<QString> givenText(const QStringList& arguments)
{
    // indexOf() gives -1 for an absent flag, which puts the harmless position 0 into the set: the
    // search below starts behind the mode's flag. "--also" may be repeated, so its values are
    // gathered one by one.
    std::set<qsizetype> values { arguments.indexOf("--fixed-language") + 1, arguments.indexOf("--read-language") + 1 };
    for (qsizetype at = 1; at < arguments.size(); ++at)
        if (arguments[at - 1] == "--also")
            values.insert(at);
    for (qsizetype at = arguments.indexOf("--read-test") + 1; at < arguments.size(); ++at)
        if (!arguments[at].startsWith("--") && !values.contains(at))
            return arguments[at];
    return std::nullopt;
}

int usage(const char* options)
{
    print(QString("usage: --read-test %1").arg(options));
    // Differs from the 1 of a failed check, so a caller can tell a wrong call from a bad reading.
    return 2;
}

}

int Modes::readTest(const Arguments& arguments)
{
    std::vector<LanguagePref> more;
    for (qsizetype at = 0; at < arguments.all().size(); ++at) {
        if (arguments.all()[at] != "--also")
            continue;
        // value() gives an empty text past the end, so a trailing "--also" ends in the usage
        // message too.
        const auto also = language(arguments.all().value(at + 1));
        if (!also)
            return usage("--also <code>/<kokoro|apple|supertonic>/<voice>");
        more.push_back(*also);
    }
    const auto only = language(arguments.value("--fixed-language").value_or(QString()));
    if (!only && arguments.has("--fixed-language"))
        return usage("--fixed-language <code>/<kokoro|apple|supertonic>/<voice> \"<text>\"");

    Request request { givenText(arguments.all()).value_or("Rent is due, 임대료는 금요일까지 내야 합니다."),
        PrefsStore::load(), arguments.value("--read-language"), arguments.has("--every-word") };
    Prefs& prefs = request.prefs;
    // The fixed settings replace the user's languages, voice and speed, so the result does not
    // hang on what is stored. A single fixed language takes this path first and keeps the speed.
    if (only || arguments.has("--fixed")) {
        prefs.languages = { { "en-US", Provider::Kokoro, "af_bella" }, { "ko-KR", Provider::Supertonic, "st_ko_F3" } };
        prefs.voice = "af_bella";
        prefs.speed = 4;
    }
    // A language that is already declared keeps its own voice. If a single fixed language was
    // given, the list is replaced below and these additions go with it.
    for (const LanguagePref& language : more)
        if (!Reader::declared(prefs.languages, language.code))
            prefs.languages.push_back(language);
    if (only) {
        prefs.languages = { *only };
        prefs.voice = only->voice;
    }
    print("text: " + request.text);
    return ReadTest(std::move(request)).failures() > 0 ? 1 : 0;
}
