// Where sentences and words lie in a client's text, and which events tell it.
#include "reading/language/Splitter.h"
#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/RouterRig.h"

namespace ConnectTestsB {

namespace {

using Ranges = std::vector<TextRange>;

// Ranges must match in order and in number. The lambda writes each as (start, length), not (start,
// end): (22, 25) reaches up to offset 47.
void expectRanges(const QString& name, const Ranges& found, const Ranges& expected)
{
    check(name, found == expected, [&] {
        QStringList texts;
        for (const TextRange& range : found)
            texts += QString("(%1, %2)").arg(range.at).arg(range.length);
        return texts.join(' ');
    });
}

// A sentence's range may include the line breaks after it, so each is trimmed against the whole
// text: in kFixture (0, 22) becomes (0, 20). A sentence with nothing left after trimming is left
// out without notice.
Ranges trimmedRanges(const QString& text)
{
    Ranges ranges;
    for (const Sentence& sentence : Splitter::sentences(text))
        if (const auto trimmed = SessionEventMapper::trimmed(sentence.range(), text))
            ranges.push_back(*trimmed);
    return ranges;
}

// Gives the words made-up times through tokens() and returns where locate() puts them in the
// chosen sentence. An index past the last sentence gives an empty list, so a wrong split fails the
// comparison instead of reading out of bounds.
Ranges placed(const QStringList& words, const std::vector<Sentence>& sentences, size_t index = 0)
{
    Ranges ranges;
    if (index < sentences.size())
        for (const Word& word : Splitter::locate(tokens(words), sentences[index]))
            ranges.push_back(word.range);
    return ranges;
}

// The size is tested first, so events[0] is not touched when nothing came. A surplus event fails
// too, such as a progress that came along.
void expectOne(const QString& name, const Messages& events, const ConnectMessage& members)
{
    check(name, events.size() == 1 && has(events[0], members), [&] { return described(events); });
}

// Each step starts from the state that the one before left in the mapper, so the order of the
// checks matters. The mapper must come in without a sentence, and it leaves here playing, which
// phases() relies on.
void wordsAndSentences(SessionEventMapper& mapper)
{
    const auto word = [&](TextRange range, size_t index, Nanoseconds now) {
        return mapper.word(range, 0, index, kFixture, now);
    };
    expectTypes("mapper: word before any sentence is dropped", word({ 0, 7 }, 0, 0), {});
    expectTypes("mapper: first audio → playing", mapper.playing(), { "state:playing" });
    expectTypes("mapper: playing twice is one event", mapper.playing(), {});
    expectOne("mapper: sentence trimmed of trailing newlines", mapper.sentence({ 0, 22 }, kFixture),
        { { "start", 0 }, { "end", 20 } });
    expectTypes("mapper: word then progress", word({ 0, 7 }, 0, 1000), { "word", "progress" });
    // Only the time differs from the word before, which is not enough for a second event. In the
    // loop below the range stays (16, 3) as well, but the index moves from 2 to 3, and each is
    // sent.
    expectTypes("mapper: the 60 Hz repeat of a word is sent once", word({ 0, 7 }, 0, 2000), {});
    for (const size_t index : { 2, 3 })
        expectOne("mapper: an expanded token's next word repeats the range", word({ 16, 3 }, index, 3000),
            { { "type", "word" }, { "start", 16 }, { "end", 19 } });
    // The last progress came with the word at 1000 ns, so this is exactly one second later and
    // already due. The words at 3000 ns fell inside that second and brought none.
    expectTypes("mapper: progress at most once a second", word({ 8, 7 }, 1, 1'000'001'000), { "word", "progress" });
    expectTypes("mapper: word outside the current sentence is dropped", word({ 22, 4 }, 9, 0), {});
}

void phases(SessionEventMapper& mapper)
{
    expectTypes("mapper: pause → paused", mapper.pause(), { "state:paused" });
    expectTypes("mapper: pause while paused is a no-op", mapper.pause(), {});
    expectTypes("mapper: resume with audio → playing", mapper.resume(true, std::nullopt), { "state:playing" });
    expectTypes("mapper: resume while playing is a no-op", mapper.resume(true, std::nullopt), {});
    // Not checked, as it only brings the mapper back to paused. Without it the next resume would
    // be a no-op like the one above.
    mapper.pause();
    expectTypes("mapper: resume without audio → loading", mapper.resume(false, "Warming up"), { "state:loading" });
    expectTypes("mapper: loading, then audio → playing", mapper.playing(), { "state:playing" });
    expectOne("mapper: end of received text → loading Waiting for text…", mapper.waitingForText(),
        { { "state", "loading" }, { "detail", "Waiting for text…" } });
    expectTypes("mapper: engine detail does not replace the wait", mapper.engineDetail("Warming up"), {});
    expectTypes("mapper: text arrives → playing", mapper.playing(), { "state:playing" });
    expectOne("mapper: rate event", mapper.rate(4), { { "type", "rate" }, { "rate", 4 } });
    expectOne("mapper: ended carries reason and by", mapper.end("preempted", "Quorvane"),
        { { "type", "ended" }, { "reason", "preempted" }, { "by", "Quorvane" } });

    // Gathers what every call after end() gives, so one comparison covers them all. The word comes
    // at 9 s, long after the last progress, so the limit of one a second cannot be what holds
    // progress back.
    QStringList late;
    for (const Messages& events : { mapper.sentence({ 22, 25 }, kFixture),
             mapper.word({ 22, 4 }, 1, 0, kFixture, 9'000'000'000), mapper.playing(), mapper.pause(), mapper.rate(1),
             mapper.end("stopped"), mapper.error("engineError", "x"), mapper.waitingForText() })
        late += types(events);
    expectTexts("mapper: nothing after ended", late, {});
}

}

void offsets()
{
    const QString crlf = "A line.\r\nB line.";
    expectRanges("offsets: fixture sentence ranges trimmed", trimmedRanges(kFixture), { { 0, 20 }, { 22, 25 } });
    expectRanges("offsets: CRLF sentence excludes \\r\\n", trimmedRanges(crlf), { { 0, 7 }, { 9, 7 } });
    expectRanges("offsets: \\n\\n without punctuation is a boundary", trimmedRanges("Heading\n\nBody text."),
        { { 0, 7 }, { 9, 10 } });
    // trimmedRanges() drops sentences that trim to nothing, so the comparisons above would not
    // notice an extra blank one. These raw counts do.
    check("offsets: fixture splits in two", Splitter::sentences(kFixture).size() == 2);
    check("offsets: CRLF splits in two", Splitter::sentences(crlf).size() == 2);

    struct Case {
        const char* name;
        QString text;
        size_t sentence;
        QStringList words;
        Ranges expected;
    };
    // Both code points of the emoji take two UTF-16 units, so the sequence covers 10 to 14 and
    // "looks" starts at 15.
    const QString emoji = "Next year 👍🏽 looks brighter.";
    // Several spoken words may share one written token. In "Rent is $1,444/mo now." the token
    // starts at 8 and is 9 long, so "1,444", "dollars", "per" and "month" all get (8, 9), and
    // "now" follows at 18.
    const Case cases[] = {
        { "expanded token keeps its source range", kFixture, 0, { "Revenue", "reached", "$5B", "$5B", "$5B" },
            { { 0, 7 }, { 8, 7 }, { 16, 3 }, { 16, 3 }, { 16, 3 } } },
        { "a respelled number's words map to the written token", kFixture, 0,
            { "Revenue", "reached", "5", "billion", "dollars", "." },
            { { 0, 7 }, { 8, 7 }, { 16, 3 }, { 16, 3 }, { 16, 3 }, { 19, 1 } } },
        { "a rate's words map to the written token", "Rent is $1,444/mo now.", 0,
            { "Rent", "is", "1,444", "dollars", "per", "month", "now" },
            { { 0, 4 }, { 5, 2 }, { 8, 9 }, { 8, 9 }, { 8, 9 }, { 8, 9 }, { 18, 3 } } },
        { "second sentence words are global", kFixture, 1, { "Next", "year", "looks", "brighter" },
            { { 22, 4 }, { 27, 4 }, { 32, 5 }, { 38, 8 } } },
        { "a repeated word keeps its own range", "The the end.", 0, { "The", "the", "end" },
            { { 0, 3 }, { 4, 3 }, { 8, 3 } } },
        { "emoji text words found, and their ranges never split a pair", emoji, 0,
            { "Next", "year", "looks", "brighter" }, { { 0, 4 }, { 5, 4 }, { 15, 5 }, { 21, 8 } } },
        { "token emoji+modifier covers the whole sequence", emoji, 0, { "👍🏽" }, { { 10, 4 } } },
        { "token base emoji covers the whole sequence", emoji, 0, { "👍" }, { { 10, 4 } } },
        { "CRLF words at global offsets", crlf, 1, { "B", "line." }, { { 9, 1 }, { 11, 5 } } },
        { "a number in unspaced Chinese keeps its own range", "我有3个苹果。", 0,
            { "我", "有", "3", "个", "苹果", "。" }, { { 0, 1 }, { 1, 1 }, { 2, 1 }, { 3, 1 }, { 4, 2 }, { 6, 1 } } },
        { "a number in unspaced Japanese keeps its own range", "価格は5000円です。", 0,
            { "価格", "は", "5000", "円", "です", "。" },
            { { 0, 2 }, { 2, 1 }, { 3, 4 }, { 7, 1 }, { 8, 2 }, { 10, 1 } } },
    };
    for (const auto& [name, text, sentence, words, expected] : cases)
        expectRanges(QString("offsets: ") + name, placed(words, Splitter::sentences(text), sentence), expected);

    // "Version" ends at 7, where the hyphen stands, and the "2" is at 8. The number may start at
    // either, with or without the hyphen, but not below 7, where it would overlap the word before.
    const Ranges version = placed({ "Version", "2", "ships" }, Splitter::sentences("Version-2 ships."));
    check("offsets: a widened number never reaches back past the previous word",
        version.size() == 3 && version[0] == TextRange { 0, 7 } && version[1].at >= 7
            && version[2] == TextRange { 10, 5 });
}

void chunking()
{
    const auto rangesOf = [](const std::vector<Sentence>& sentences) {
        Ranges ranges;
        std::ranges::transform(sentences, std::back_inserter(ranges), &Sentence::range);
        return ranges;
    };
    ChunkAssembler cut;
    expectRanges("chunking: trailing partial sentence held back",
        rangesOf(cut.append("First chunk sentence. Second chunk sta", true)), { { 0, 22 } });
    // The first chunk ended at offset 38, inside a word. "Second chunk starts here. " takes 26
    // units from 22 to 48, across that boundary, and "Final words." the last 12, released because
    // no more text follows.
    const std::vector<Sentence> rest = cut.append("rts here. Final words.", false);
    expectRanges("chunking: the rest arrives with global offsets", rangesOf(rest), { { 22, 26 }, { 48, 12 } });
    expectRanges("chunking: the word across the boundary is whole",
        placed({ "Second", "chunk", "starts", "here" }, rest), { { 22, 6 }, { 29, 5 }, { 35, 6 }, { 42, 4 } });
    check("chunking: length and bytes", cut.utf16Length() == 60 && cut.utf8Bytes() == 60 && !cut.moreExpected());

    ChunkAssembler endless;
    check("chunking: a chunk with no sentence end yields nothing", endless.append("word word ", true).empty());
    check("chunking: nor does the next", endless.append("word word", true).empty());
    expectRanges(
        "chunking: the final chunk releases everything", rangesOf(endless.append(" end", false)), { { 0, 23 } });

    ChunkAssembler accent;
    accent.append("é", true);
    check("chunking: utf8 bytes counted, not characters", accent.utf8Bytes() == 2 && accent.utf16Length() == 1);
    // One sentence is released although more text is expected. Held back, the run of newlines
    // would have to be split anew with each append.
    check("chunking: a flood of empty lines is not held back, to be split again and again",
        accent.append(QString(5000, '\n'), true).size() == 1);

    // If each "A!" became a sentence there would be 300,000. The bound shows that many were
    // joined, and the texts put together again show that none was lost.
    const QString tiny = QString("A!").repeated(300'000);
    const std::vector<Sentence> joined = ChunkAssembler().append(tiny, false);
    QString all;
    for (const Sentence& sentence : joined)
        all += sentence.text;
    check("chunking: a flood of tiny sentences is bounded, and loses no text", joined.size() < 210'000 && all == tiny);
}

void mapper()
{
    SessionEventMapper first("s1", kAllCaps);
    Messages accepted = first.accepted(7, "Starting speech engine…", 1.5);
    expectTypes("mapper: ok then state{loading} then rate", accepted, { "ok", "state:loading", "rate" });
    // Makes indexes 0 and 1 valid even when fewer events came. The check above has then already
    // failed, and the next two fail as well instead of reading out of bounds.
    accepted.resize(2);
    expect("mapper: ok echoes id and sessionId", accepted[0], { { "id", 7 }, { "sessionId", "s1" } });
    expect("mapper: loading carries detail", accepted[1], { { "detail", "Starting speech engine…" } });
    wordsAndSentences(first);
    phases(first);

    SessionEventMapper failing("s2", kAllCaps);
    expectTypes("mapper: no ok without an id", failing.accepted({}, {}, {}), { "state:loading" });
    // The same detail is given twice: the first call makes an event, the second none. The && keeps
    // the two calls in that order.
    check("mapper: engine detail while loading",
        types(failing.engineDetail("Installing")) == QStringList { "state:loading" }
            && failing.engineDetail("Installing").empty());
    const Messages failure = failing.error("engineError", "Speech synthesis failed.");
    check("mapper: error then ended{error}",
        types(failure) == QStringList { "error", "ended" }
            && has(failure[0], { { "fatal", false }, { "sessionId", "s2" } }) && failure[1]["reason"] == "error");

    SessionEventMapper incurious("s3", {});
    incurious.playing();
    expectTypes("mapper: sentence suppressed without sentence-events", incurious.sentence({ 0, 20 }, kFixture), {});
    expectTypes("mapper: word suppressed without word-events", incurious.word({ 0, 7 }, 0, 0, kFixture, 0), {});

    const QString emoji = "Go 👍🏽 now.";
    // This client gets word events but neither sentences nor progress. sentence() must still set
    // the current sentence, or the words below would be dropped for want of one.
    SessionEventMapper words("s4", { "word-events" });
    words.sentence({ 0, 12 }, emoji);
    // The emoji sequence covers 3 to 7, and (4, 1) is the second half of its first surrogate pair.
    expectOne("mapper: half a surrogate pair widens to the whole sequence", words.word({ 4, 1 }, 0, 1, emoji, 0),
        { { "start", 3 }, { "end", 7 } });
    expectTypes("mapper: whitespace-only word is dropped", words.word({ 2, 1 }, 0, 2, emoji, 0), {});
}

}
