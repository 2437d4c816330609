/*
 * Turns the samples of a finished take into text in two steps. First plan settles the language
 * from the evidence, asking the large model again where that was unsure, and notes where the
 * language seems to change. Then decodeTake decodes the whole take and, only if a language seems
 * lost in it, tries part by part, falling back to the whole text when that fails. While the take
 * is still spoken, sureLanguage and hearAhead can do some of the decoding early; the LongTake they
 * fill is what the plan's heard hands back to decodeTake.
 */
#include "dictation/take/TakeDecoding.h"

#include <algorithm>

#include "dictation/context/ContextDecoding.h"
#include "dictation/field/TakeSpacing.h"
#include "dictation/text/SpeechText.h"
#include "engine/Supervisor.h"
#include "foundation/Log.h"
#include "recognition/MixedSpeech.h"

using Decode = WhisperEngine::Decode;
using Failure = WhisperEngine::Failure;
using LanguageSwitch::Part;
using LanguageSwitch::Parts;

namespace TakeDecoding {

namespace {

WhisperEngine& whisper()
{
    return Supervisor::shared().whisper();
}

WhisperEngine::Prompt prompt(const QString& language, const Prefs& prefs)
{
    const QStringList declared = prefs.dictationLanguages();
    WhisperEngine::Prompt prompt;
    prompt.vocabulary = MixedSpeech::vocabulary(prefs.vocabularyTerms(language), declared, language);
    prompt.style = MixedSpeech::style(declared, language);
    return prompt;
}

std::variant<Decode, Failure> decode(
    LongTake& heard, Samples samples, const QString& language, const WhisperEngine::Prompt& prompt, bool isEnded = true)
{
    // The first string counts for each stretch, the second only until there is some text. So if
    // hearAhead worked without a context and the final decode brings one, the opening is heard
    // again, but later stretches with the same bounds are reused. Another language or vocabulary
    // makes all of them new.
    const LongTake::Conditions conditions { language + prompt.vocabulary.join('\n'),
        prompt.context ? "with context" : prompt.style.value_or(QString()) };
    // Runs while LongTake holds its mutex, so it must not call hear on the same object: that would
    // deadlock.
    return heard.hear(samples, isEnded, conditions, [&](Samples stretch, const QString& before) {
        WhisperEngine::Prompt sent = prompt;
        sent.isAhead = !isEnded;
        // Once there is text to go on from, it takes the place of the context the caller gave.
        if (!before.isEmpty())
            sent.context = std::bind_front(ContextPrompt::fit, before);
        std::variant<Decode, Failure> result = whisper().decode(stretch, language, sent);
        // Cleared text adds nothing to the whole, and the next stretch goes on from the last real
        // words.
        if (Decode* const decode = std::get_if<Decode>(&result); decode && !SpeechText::holdsWords(decode->text))
            decode->text.clear();
        return result;
    });
}

// A text that only repeats the sample of the prompt is decoded again without it.
std::variant<Decode, Failure> plainDecode(LongTake& heard, Samples samples, const QString& language, const Prefs& prefs,
    const WhisperEngine::Prompt::FitContext& context = {})
{
    WhisperEngine::Prompt sent = prompt(language, prefs);
    sent.context = context;
    const std::variant<Decode, Failure> result = decode(heard, samples, language, sent);
    const Decode* said = std::get_if<Decode>(&result);
    if (!said || said->context || !sent.style || !MixedSpeech::echoes(said->text, *sent.style))
        return result;
    // With no context in the prompt, dropping the style changes the conditions, so the opening is
    // decoded afresh and the echo is not handed back from the store.
    sent.style.reset();
    return decode(heard, samples, language, sent);
}

std::variant<TakeText, Failure> wholeText(Samples samples, const Plan& plan, const Prefs& prefs, bool quiet)
{
    ContextPrompt::Outcome outcome =
        ContextPrompt::plan(plan.context.value_or(ContextPrompt::Capture()), plan.language);
    // Stretches heard while the take was spoken are reused here; without them a store for this
    // call alone will do.
    const std::shared_ptr<LongTake> heard = plan.heard ? plan.heard : std::make_shared<LongTake>();
    const ContextPrompt::Recogniser recogniser {
        .decode = [&](const auto& context) { return plainDecode(*heard, samples, plan.language, prefs, context); },
        .clean = [&](const QString& text) { return SpeechText::clean(text, prefs, plan.language, quiet); },
        .hasStyle = MixedSpeech::style(prefs.dictationLanguages(), plan.language).has_value(),
    };
    // A take in a language that is not declared is decoded already.
    if (plan.outside && std::exchange(outcome.sent, std::nullopt))
        outcome.skip = ContextPrompt::Skip::LanguageMismatch;
    // The text that undeclaredPlan found is only cleaned, which spares a second decode.
    const auto text = plan.outside ? recogniser.clean(*plan.outside) : decodeGuarded(outcome, recogniser);
    if (const Failure* failure = std::get_if<Failure>(&text))
        return *failure;
    // The outcome goes along only when a context was captured, although the planning above also
    // runs on an empty one.
    return TakeText { std::get<QString>(text), {}, plan.context ? std::optional(outcome) : std::nullopt };
}

// The large model has the last word wherever the small one was not sure.
void checkAgainIfNeeded(TakeLanguage::Evidence& evidence, Samples samples, const QStringList& declared)
{
    const std::optional<QString> reason = TakeLanguage::redetectReason(evidence, samples.size());
    // Skipped only when both hold: no reason to ask again, and a sure last pass. If the large
    // model finds nothing, the small one's evidence stays.
    if (!reason && evidence.latest && evidence.latest->isConfident())
        return;
    Log::write("dictation: language checked again" + reason.value_or(" (no sure pass)"));
    if (const TakeLanguage::Pass pass = whisper().detectLanguage(samples, declared, false)) {
        evidence.latest = pass;
        evidence.seenSamples = samples.size();
    }
}

// A language that is not declared counts only when the text comes out in its own script.
std::optional<Plan> undeclaredPlan(Samples samples, const TakeLanguage::Pass& pass, const Prefs& prefs)
{
    if (!pass || !pass->undeclared || !LanguageSwitch::hasOwnScript(*pass->undeclared))
        return std::nullopt;
    const QString language = *pass->undeclared;
    WhisperEngine::Prompt sent = prompt(language, prefs);
    // Without a style there is no sample to echo, so the check in plainDecode is not needed here.
    sent.style.reset();
    LongTake heard;
    const std::variant<Decode, Failure> result = decode(heard, samples, language, sent);
    const Decode* said = std::get_if<Decode>(&result);
    // A failed decode counts like the wrong script: the plan goes on with a declared language.
    if (!said || !LanguageSwitch::writtenIn(said->text, language))
        return std::nullopt;
    return Plan { .language = language, .outside = said->text };
}

std::optional<Parts> spokenParts(Samples samples, const LanguageSwitch::Readings& readings)
{
    const LanguageSwitch::Decision decision = LanguageSwitch::explain(samples, readings);
    Log::write("dictation: " + decision.summary());
    if (!decision.parts)
        return std::nullopt;
    const bool hasQuietPart = std::ranges::any_of(
        *decision.parts, [samples](const Part& part) { return LanguageSwitch::isQuietPart(part, samples); });
    Log::write("dictation: cut " + LanguageSwitch::described(*decision.parts)
        + (hasQuietPart ? " dropped, a part is quiet" : ""));
    // One quiet part discards the whole cut, not just that part, and the take is then decoded in
    // one language.
    return hasQuietPart ? std::nullopt : decision.parts;
}

// A decode in a language of Latin letters may have translated the English part, which no check of its text shows.
bool holdsBothLanguages(const QString& text, const QString& language, const Parts& parts)
{
    const QString other = LanguageSwitch::otherLanguage(parts);
    // With English and German parts, a take decoded as German is refused at once and tried part by
    // part, while one decoded as English goes on to the check of its text.
    if (language == other && !LanguageSwitch::hasOwnScript(other))
        return false;
    const LanguageSwitch::Kept kept = LanguageSwitch::keptAllCheck(text, parts);
    Log::write(QString("dictation: the whole take %1 (%2)")
                   .arg(kept.all ? "kept both languages" : "lost a language", kept.why));
    return kept.all;
}

// The part's text; it may turn out to be of the other language. Empty when its decode cannot be trusted.
QString partText(Samples take, Part& part, const QString& other, const Prefs& prefs, bool quiet)
{
    // Stretches are stored by their offset from the samples given, and those of a part count from
    // its own beginning, so the store of the whole take would not fit.
    LongTake heard, heardAsOther;
    std::variant<Decode, Failure> result = plainDecode(heard, part.of(take), part.language, prefs);
    Decode* decode = std::get_if<Decode>(&result);
    if (!decode)
        return {};
    if (part.language == "en" && LanguageSwitch::reachesLatinCheck(other)) {
        const std::variant<Decode, Failure> second = plainDecode(heardAsOther, part.of(take), other, prefs);
        const Decode* theirs = std::get_if<Decode>(&second);
        // Both decodes cover the same sound, so their average log probabilities can be compared.
        // If the second one failed, the English text stays.
        if (theirs && LanguageSwitch::englishPartIsOther(theirs->text, other, decode->avgLogprob, theirs->avgLogprob)) {
            *decode = *theirs;
            // Changes the caller's part as well, which partByPart relies on when it merges
            // neighbours.
            part.language = other;
        }
    }
    const QString text = SpeechText::clean(decode->text, prefs, part.language, quiet);
    return LanguageSwitch::partDisagrees(text, part.language) ? QString() : text;
}

// None when the text of the whole take is the better one.
std::optional<TakeText> partByPart(Samples samples, const Parts& parts, const Prefs& prefs, bool quiet)
{
    QString joined;
    Parts merged;
    // A copy, because partText may change its language while the plan's parts stay as they are.
    for (Part part : parts) {
        const QString text = partText(samples, part, LanguageSwitch::otherLanguage(parts), prefs, quiet);
        if (text.isEmpty())
            return std::nullopt;
        joined += TakeSpacing::lead(joined, text) + text;
        if (!merged.empty() && merged.back().language == part.language)
            merged.back().end = part.end;
        else
            merged.push_back(part);
    }
    // If en 0 to 5 s turns out to be de and de 5 to 9 s follows, they merge into one part. With a
    // single language left there was no switch, and the decode of the whole take stands.
    return merged.size() > 1 ? std::optional(TakeText { joined, merged }) : std::nullopt;
}

}

Plan plan(Samples samples, TakeLanguage::Evidence evidence, std::optional<QString> sticky, const Prefs& prefs)
{
    const QStringList declared = prefs.dictationLanguages();
    // With one declared language, or none, which means English, no detection is run.
    if (declared.size() < 2)
        return { declared.value(0, "en") };
    if (sticky && !declared.contains(*sticky))
        sticky.reset();

    // Must come before the choice below, which reads the evidence that this may replace. The
    // evidence is this function's own copy, so the caller's stays as it was.
    checkAgainIfNeeded(evidence, samples, declared);
    QString language = TakeLanguage::chooseLanguage(evidence.latest, evidence.seenSamples, sticky, declared);
    if (const std::optional<QString> heard =
            TakeLanguage::watchOverrules(language, evidence.latest, evidence.readings)) {
        Log::write("dictation: the watch overrules " + language + " with " + *heard);
        language = *heard;
    }
    // Goes before the choice made above, even one the watch has overruled, and leaves out any
    // parts.
    if (const std::optional<Plan> undeclared = undeclaredPlan(samples, evidence.latest, prefs))
        return *undeclared;
    return { language, evidence.watched ? spokenParts(samples, evidence.readings) : std::nullopt };
}

std::optional<QString> sureLanguage(
    const TakeLanguage::Evidence& evidence, const std::optional<QString>& sticky, const Prefs& prefs)
{
    const QStringList declared = prefs.dictationLanguages();
    if (declared.size() < 2)
        return declared.value(0, "en");
    // Runs no model and gives nothing while in doubt, since stretches heard ahead in the wrong
    // language would be of no use at the end.
    if (!evidence.latest || !evidence.latest->isConfident() || evidence.latest->undeclared)
        return std::nullopt;
    return TakeLanguage::chooseLanguage(evidence.latest, evidence.seenSamples, sticky, declared);
}

void hearAhead(LongTake& heard, Samples soFar, const QString& language, const Prefs& prefs)
{
    // Each call hears at most one new stretch and none while the first unheard one may still go
    // on, so it is to be repeated as the sound grows. Only the store keeps the result; a failed
    // stretch is not stored and is tried again later.
    decode(heard, soFar, language, prompt(language, prefs), false);     // a failure shows at the end of the take
}

std::variant<TakeText, Failure> decodeTake(Samples samples, const Plan& plan, const Prefs& prefs, bool quiet)
{
    std::variant<TakeText, Failure> result = wholeText(samples, plan, prefs, quiet);
    const TakeText* whole = std::get_if<TakeText>(&result);
    // A failure of the whole take is returned as it is, without trying the parts.
    if (!whole || !plan.parts || holdsBothLanguages(whole->text, plan.language, *plan.parts))
        return result;
    std::optional<TakeText> split = partByPart(samples, *plan.parts, prefs, quiet);
    if (!split)
        return result;
    split->context = whole->context;
    // The parts were decoded without the context, so an outcome that says it was used no longer
    // fits the text.
    if (split->context && split->context->used())
        split->context->skip = ContextPrompt::Skip::Split;
    return *split;
}

}
