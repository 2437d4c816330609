/*
 * Checks how a run of speech gets a time span for its words, using made-up times and no real
 * audio. One suite gives fillGaps incomplete alignments and looks for the spans it adds; the other
 * follows kokoroWords through its sources, from the engine's own times to an alignment, and to a
 * single block when neither is there. Ranges count from the start of the document while the text
 * holds only the run, so each case uses an offset that is not zero to expose a mix-up of the two.
 */
#include "foundation/text/Numbers.h"
#include "foundation/voices/VoiceModel.h"
#include "reading/speech/RunSynthesizer.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using RunSynthesizer::WordSource;
using UnitTests::check;

namespace {

// "[(0, 2, 0.0, 0.2)]", counted from where the run begins.
QString spans(const std::vector<Word>& words, qsizetype offset)
{
    QStringList spans;
    for (const Word& word : words)
        spans += QString("(%1, %2, %3, %4)")
                     .arg(word.range.at - offset)
                     .arg(word.range.length)
                     .arg(decimal(word.start), decimal(word.end));
    return "[" + spans.join(", ") + "]";
}

}

void Suites::highlightGaps()
{
    constexpr qsizetype offset = 100;
    constexpr double duration = 3.5;
    // Positions used below: "at" is at 15, "three" at 18, "세" at 29 and "시예요" at 31, each plus 100
    // in the document.
    const QString text = "The meeting is at three, 회의는 세 시예요.";
    const auto filled = [&](const std::vector<Word>& words) {
        return RunSynthesizer::fillGaps(words, text, offset, duration);
    };
    // Covers "The meeting is at" and then stops at 0.9 s of 3.5.
    const std::vector<Word> stopped { { { 100, 3 }, 0.1, 0.3 }, { { 104, 7 }, 0.3, 0.6 }, { { 112, 2 }, 0.6, 0.7 },
        { { 115, 2 }, 0.7, 0.9 } };

    const std::vector<Word> afterStop = filled(stopped);
    // One span is added, from "three" to the end of the text and of the audio. It starts at 118,
    // not at the space at 117, and the single spaces between aligned words get no span of their
    // own.
    check("text after a stopped alignment is highlighted",
        afterStop.size() == 5 && afterStop[4] == Word { { 118, text.size() - 18 }, 0.9, duration },
        [&] { return spans(afterStop, offset); });

    const std::vector<Word> late = filled({ { { 104, 7 }, 0.8, 1.1 }, { { 112, 2 }, 1.1, 1.2 },
        { { 115, 2 }, 1.2, 1.4 }, { { 118, 20 }, 1.4, duration } });
    // The first aligned word is "meeting" at 0.8 s, so the added span starts with the text and at
    // time 0 and ends where that word begins.
    check("text before a late alignment is highlighted",
        !late.empty() && late[0].range.at == offset && late[0].start == 0 && late[0].end == 0.8);

    std::vector<Word> skipping = stopped;
    skipping.push_back({ { 129, 1 }, 2.0, 2.2 });
    skipping.push_back({ { 131, 3 }, 2.2, 2.6 });
    const std::vector<Word> bridged = filled(skipping);
    // Six words and one bridge make seven. The bridge takes the time between its neighbours, 0.9
    // to 2.0 s, and the full stop after the last word adds nothing.
    check("text skipped between aligned words is highlighted",
        bridged.size() == 7 && bridged[4].range.at == 118 && bridged[4].start == 0.9 && bridged[4].end == 2.0,
        [&] { return spans(bridged, offset); });

    check("a complete alignment is left alone", filled({ { { offset, text.size() }, 0, duration } }).size() == 1);
}

void Suites::kokoroWords()
{
    constexpr qsizetype offset = 40;
    const QString spanish = "La biblioteca abre a las nueve.";
    // The last word is heard as "9." where the text says "nueve", so it cannot be placed by
    // spelling alone.
    const std::vector<TimedText> heard { { "La", 0.05, 0.2 }, { "biblioteca", 0.2, 0.9 }, { "abre", 0.9, 1.2 },
        { "a", 1.2, 1.3 }, { "las", 1.3, 1.5 }, { "9.", 1.5, 2.1 } };
    // Counts the calls to align, which shows whether an alignment was asked for at all.
    int asked = 0;
    const auto align = [&] {
        ++asked;
        return heard;
    };

    // Two of the six words are enough: times from the engine are taken as they are, with no
    // attempt to complete them by aligning.
    const std::vector<Word> sent { { { 40, 2 }, 0, 0.2 }, { { 43, 10 }, 0.2, 0.9 } };
    const auto own = RunSynthesizer::kokoroWords(sent, spanish, offset, 2.4, align);
    check("Kokoro's own word times are kept, and whisper is not asked",
        own.first.size() == 2 && own.first[1].range.at == 43 && asked == 0 && own.second == WordSource::Engine,
        [&] { return spans(own.first, offset) + " asked " + QString::number(asked); });

    const auto aligned = RunSynthesizer::kokoroWords({}, spanish, offset, 2.4, align);
    // "nueve" is at 25, so 65 in the document. It was heard until 2.1 s, but its span is stretched
    // to the end of the audio at 2.4.
    check("a Kokoro run without word times is aligned",
        aligned.second == WordSource::Aligned && aligned.first.size() == 6 && aligned.first[0].range.at == 40
            && aligned.first[0].start == 0.05 && aligned.first[5].range.at == 65 && aligned.first[5].start == 1.5
            && aligned.first[5].end == 2.4,
        [&] { return spans(aligned.first, offset); });

    const auto block = RunSynthesizer::kokoroWords({}, spanish, offset, 2.4, [] { return std::vector<TimedText>(); });
    // With neither engine times nor an alignment, the whole text is lit for the whole length, and
    // the source says so.
    check("a Kokoro run nothing aligns is one block",
        block.second == WordSource::Block
            && block.first == std::vector<Word> { { { offset, spanish.size() }, 0, 2.4 } },
        [&] { return spans(block.first, offset); });

    const QString japanese = "図書館は朝九時に開きます。";
    // The single piece heard has 9 for 九, yet it must still cover the full range of the sentence
    // as written.
    const auto whole = RunSynthesizer::kokoroWords({}, japanese, offset, 1.8, [] {
        return std::vector<TimedText> { { "図書館は朝9時に開きます。", 0.1, 1.8 } };
    });
    check("a Japanese sentence aligned as one word is one block over it",
        whole.first.size() == 1 && whole.first[0].range == TextRange { offset, japanese.size() }
            && whole.first[0].end == 1.8,
        [&] { return spans(whole.first, offset); });

    for (const char* tag : { "en-US", "en-GB", "es-ES", "fr-FR", "it-IT", "pt-BR", "hi-IN", "ja-JP", "zh-CN" })
        check(QString("Kokoro %1 has exact word times").arg(tag), Providers::wordTimings(Provider::Kokoro, tag));
    // The opposite case, without which a function that returned true for any language would pass
    // the loop above.
    check("a language Kokoro does not time is not claimed", !Providers::wordTimings(Provider::Kokoro, "ko-KR"));
    check("system voices have word times, Supertonic none",
        Providers::wordTimings(Provider::Apple, "es-ES") && !Providers::wordTimings(Provider::Supertonic, "en-US"));
}
