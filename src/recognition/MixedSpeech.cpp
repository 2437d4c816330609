/*
 * Builds prompts for speech mixed with English, and tells when a text ends with words of the
 * sample. `vocabulary` asks `style` before it adds the common terms, so sample and terms apply
 * under the same condition.
 */
#include "recognition/MixedSpeech.h"

#include <algorithm>

#include "foundation/text/BareWord.h"

namespace MixedSpeech {

namespace {

constexpr qsizetype kEcho = 3;     // that many of the sample's words in a row

QStringList words(const QString& text)
{
    QStringList found;
    for (const QString& part : text.simplified().split(' ')) {
        const QString word = bareWord(part).toLower();
        if (!word.isEmpty())
            found += word;
    }
    return found;
}

}

const QStringList& commonTerms()
{
    static const QStringList terms { "GitHub", "Slack", "Figma", "Notion", "Jira", "Zoom", "Google Docs", "API", "PR",
        "CI", "QA", "iOS", "URL" };
    return terms;
}

const QMap<QString, QString>& samples()
{
    static const QMap<QString, QString> samples { { "ko",
        "오늘 미팅에서 정한 대로 GitHub에 PR 올리고 요약은 Notion에 정리할게요. Let's sync tomorrow morning." } };
    return samples;
}

std::optional<QString> style(const QStringList& languages, const QString& language)
{
    if (!languages.contains("en"))
        return std::nullopt;
    QStringList found;
    // An English take gets the samples of all declared languages, another take only its own: with
    // "en" and "ko" declared, both get the Korean one.
    for (const QString& code : language == "en" ? languages : QStringList(language)) {
        if (samples().contains(code))
            found += samples()[code];
    }
    return found.isEmpty() ? std::nullopt : std::optional(found.join(' '));
}

QStringList vocabulary(const QStringList& own, const QStringList& languages, const QString& language)
{
    QStringList terms;
    if (style(languages, language)) {
        // A common term that the user has too comes only once, among the user's own; case counts
        // here.
        std::copy_if(commonTerms().begin(), commonTerms().end(), std::back_inserter(terms),
            [&](const QString& term) { return !own.contains(term); });
    }
    return terms + own;
}

QString glossary(const QStringList& terms)
{
    return terms.isEmpty() ? QString() : "Glossary: " + terms.join(", ") + ".";
}

bool echoes(const QString& text, const QString& style)
{
    const QStringList said = words(text);
    const QStringList sample = words(style);
    // With fewer words, `said.end() - kEcho` would lie before the beginning of the list.
    if (said.size() < kEcho)
        return false;
    // "So let's sync tomorrow morning" echoes the Korean sample by its last three words. An empty
    // sample matches nothing.
    return std::search(sample.begin(), sample.end(), said.end() - kEcho, said.end()) != sample.end();
}

}
