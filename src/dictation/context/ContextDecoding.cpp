/*
 * Hears one take with its planned context and, where the result looks spoiled, once more without
 * it; then reports and logs what came of that. decodeGuarded fills in the Outcome as it goes, and
 * contextLine and record only read it, so they belong after the decode. A context counts as used
 * while it is set in `sent` and no `skip` has been noted.
 */
#include "dictation/context/ContextDecoding.h"

#include "dictation/context/ContextLog.h"
#include "foundation/Stopwatch.h"
#include "platform/tasks/SerialQueue.h"

using Decode = WhisperEngine::Decode;
using Failure = WhisperEngine::Failure;

namespace ContextPrompt {

namespace {

using Text = std::variant<QString, Failure>;

Text decodePlain(const Recogniser& recogniser)
{
    const std::variant<Decode, Failure> result = recogniser.decode({});
    const Decode* decode = std::get_if<Decode>(&result);
    return decode ? Text(recogniser.clean(decode->text)) : std::get<Failure>(result);
}

// Hears the take a second time to learn which words the context brought in. One echoed change is
// enough to give up the whole text for the plain one; if the second decode fails, the text at hand
// is kept.
Text withoutEchoes(const QString& text, Outcome& outcome, const Recogniser& recogniser)
{
    const Stopwatch watch;
    const Text plain = decodePlain(recogniser);
    outcome.guardSeconds = watch.seconds();
    if (!std::holds_alternative<QString>(plain))
        return text;
    outcome.plain = std::get<QString>(plain);
    const Changes changed = changes(*outcome.plain, text);
    if (echoedChanges(changed, *outcome.sent).empty())
        return text;
    outcome.skip = Skip::EchoGuard;
    outcome.reverted = changed;
    return plain;
}

}

Text decodeGuarded(Outcome& outcome, const Recogniser& recogniser)
{
    if (!outcome.sent)
        return decodePlain(recogniser);
    // Only budget and counter are left open in fit, so the context is trimmed when the engine
    // supplies them. What was really sent comes back in the decode.
    const std::variant<Decode, Failure> result = recogniser.decode(std::bind_front(fit, *outcome.sent));
    if (const Failure* failure = std::get_if<Failure>(&result))
        return *failure;
    const Decode& decode = std::get<Decode>(result);
    outcome.sent = decode.context;
    outcome.tokens = decode.contextTokens;
    // Nothing of the context was sent, so this text is already plain and no second decode is
    // needed.
    if (!outcome.sent) {
        outcome.skip = Skip::Empty;
        return recogniser.clean(decode.text);
    }

    outcome.replacedStyle = recogniser.hasStyle;
    if (isEcho(decode.text, *outcome.sent, decode.noSpeechProb, decode.avgLogprob))
        outcome.skip = Skip::EchoGuard;
    else if (inForeignScript(decode.text, outcome.language))
        outcome.skip = Skip::ForeignScript;
    // The first text is discarded here, so, unlike in withoutEchoes, a failure of the plain decode
    // becomes the result.
    if (outcome.skip)
        return decodePlain(recogniser);
    const QString text = recogniser.clean(decode.text);
    return mayCopy(text, *outcome.sent) ? withoutEchoes(text, outcome, recogniser) : text;
}

QString contextLine(const Outcome& outcome)
{
    if (!outcome.used())
        return "context: not used — " + rawValue(outcome.skip.value_or(Skip::NoField));
    return QString("context: used, %1 chars, %2 tokens").arg(ContextLog::entry(outcome).chars).arg(outcome.tokens);
}

void record(const Outcome& outcome, const QString& text, std::function<QString()> decodePlain)
{
    static platform::SerialQueue queue("com.quorvane.context-shadow");
    // Captured by value, since the job may run after the caller's variables are gone.
    queue.async([outcome, text, decodePlain = std::move(decodePlain)] {
        // A shadow decode is needed only for a used context that the guard did not already
        // compare. For a skipped take, entry ignores these changes and logs `reverted` instead.
        const bool needsShadow = outcome.used() && !outcome.plain;
        const Stopwatch watch;
        const Changes changed = changes(needsShadow ? decodePlain() : outcome.plain.value_or(text), text);
        ContextLog::append(
            ContextLog::entry(outcome, changed, needsShadow ? std::optional(watch.seconds()) : std::nullopt));
    });
}

}
