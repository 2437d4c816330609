#pragma once

#include <map>
#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "foundation/text/TextRange.h"
#include "reading/language/CharScript.h"

// A stretch of a text and the tag of the declared language that reads it; none when no declared language can.
struct LanguageRun {
    TextRange range;
    std::optional<QString> code;

    QString text(const QString& whole) const { return whole.mid(range.at, range.length); }

    bool operator==(const LanguageRun&) const = default;
};

// Decides which declared language reads which stretch of a text. Pure functions for any thread.
namespace LanguageRouter {

inline constexpr int kMinimumRunLength = 12;

bool hasLetters(const QString& text);

// Every language can also read Latin letters, digits and punctuation; none reads a script that it does not write.
bool canRead(const std::optional<QString>& code, const QString& text);

// Runs in text order that cover the text without gaps. `neutral` reads a text without letters.
std::vector<LanguageRun> route(const QString& text, const std::vector<LanguagePref>& declared,
    const std::optional<QString>& neutral = std::nullopt);

// Gives every run that the language can read to that language.
std::vector<LanguageRun> fold(const std::vector<LanguageRun>& runs, const QString& into, const QString& text);

using Weights = std::map<QString, double>;

Weights weights(const std::vector<LanguageRun>& runs, const QString& text);

// What each declared language weighs in the texts together; links do not count.
Weights readWeights(const std::vector<QString>& texts, const std::vector<LanguagePref>& declared);

}
