#pragma once

#include <optional>

#include <QMap>
#include <QStringList>

// Prompts for people who mix English words into another language: a sample of such speech, and terms common in it.
namespace MixedSpeech {

const QStringList& commonTerms();
const QMap<QString, QString>& samples();     // by language code

// The sample for a take in that language, if the declared languages call for one.
std::optional<QString> style(const QStringList& languages, const QString& language);

// The terms to spell right: the common ones where the sample applies, then the user's own.
QStringList vocabulary(const QStringList& own, const QStringList& languages, const QString& language);

// The terms as a prompt; empty without any.
QString glossary(const QStringList& terms);

// Whether a text ends as the sample says it somewhere: the recogniser repeated its prompt.
bool echoes(const QString& text, const QString& style);

}
