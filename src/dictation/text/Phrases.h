#pragma once

#include <QString>

// Replaces the phrase wherever it stands, whatever its case, except where a word goes on across one of its ends.
inline QString replacingPhrase(QString text, const QString& phrase, const QString& replacement, bool (*isOfWord)(QChar))
{
    if (phrase.isEmpty())
        return text;
    const auto joins = [&](QChar end, qsizetype beside) {
        return beside >= 0 && beside < text.size() && isOfWord(end) && isOfWord(text[beside]);
    };
    for (qsizetype at = 0; (at = text.indexOf(phrase, at, Qt::CaseInsensitive)) >= 0;) {
        if (joins(phrase.front(), at - 1) || joins(phrase.back(), at + phrase.size())) {
            ++at;
            continue;
        }
        text.replace(at, phrase.size(), replacement);
        at += replacement.size();
    }
    return text;
}
