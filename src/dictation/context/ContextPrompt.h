#pragma once

#include "dictation/context/ContextCapture.h"
#include "dictation/context/WordDiff.h"
#include "reading/language/LanguageRouter.h"

// Whether a context is offered to the recogniser, and how a text shows that the context has spoiled it. Pure functions.
namespace ContextPrompt {

// What came of one take's context.
struct Outcome {
    Capture capture;
    QString language;
    std::optional<QString> sent = {};
    int tokens = 0;
    std::optional<Skip> skip = {};
    bool replacedStyle = false;     // it took the place of the language's style sample
    std::optional<QString> plain = {};     // the take's text without the context, if the guard needed it
    std::optional<double> guardSeconds = {};
    Changes reverted = {};     // what the guard took back

    bool used() const { return sent && !skip; }
};

Outcome plan(const Capture& capture, const QString& language);

// The longest end of the text that has room in so many tokens, beginning with a sentence or word where it can.
std::optional<QString> fit(const QString& text, int budget, const std::function<int(const QString&)>& count);

// Japanese counts as kana, however many ideographs it has.
std::optional<LanguageRouter::CharScript> dominantScript(const QString& text);
bool languageMatches(const QString& text, const QString& language);

// Latin letters are foreign to no language.
bool inForeignScript(const QString& text, const QString& language);

// Whether the text is its context over again, or was heard in silence.
bool isEcho(const QString& text, const QString& context, float noSpeechProb, float avgLogprob = 0);

bool mayCopy(const QString& text, const QString& context);

// Those whose new words come from the context and not from what was said. A word spelled as the context does is none.
Changes echoedChanges(const Changes& changes, const QString& context);

}
