/*
 * Goes through a fixed list of names and rewrites each one found in the text, in whatever case, to
 * its listed spelling, unless the language or the user's own terms speak against it.
 */
#include "dictation/text/KnownTerms.h"

#include <algorithm>

#include "dictation/text/Phrases.h"

namespace {

struct Term {
    const char* written;
    const char* ordinaryIn;     // the languages in which it is a word like any other
};

constexpr Term kTerms[] = {
    { "README", "" },
    { "VS Code", "" },
    { "GitHub", "" },
    { "Google Docs", "" },
    { "Figma", "" },
    { "Jira", "" },
    { "API", "it" },
    { "Slack", "en" },
    { "Notion", "en fr" },
    { "Zoom", "en fr de es pt it" },
};

bool isOfWord(QChar character)
{
    return character.isLetterOrNumber() || character == '_';
}

}

QString KnownTerms::apply(const QString& text, const QString& language, const QStringList& own)
{
    QString result = text;
    for (const Term& term : kTerms) {
        const QString written = term.written;
        // With "JIRA" among the user's terms, "Jira" is left out; the same spelling, or no such
        // term, changes nothing.
        const auto spellsItOtherwise = [&written](const QString& theirs) {
            return theirs != written && theirs.compare(written, Qt::CaseInsensitive) == 0;
        };
        // Codes are compared whole: "Slack" is skipped for "en" but applied for "de".
        if (!QString(term.ordinaryIn).split(' ').contains(language) && std::ranges::none_of(own, spellsItOtherwise))
            result = replacingPhrase(result, written, written, isOfWord);
    }
    return result;
}
