#pragma once

#include <set>

#include <QString>

// The scripts that tell languages apart.
namespace LanguageRouter {

enum class CharScript {
    Latin,
    Hangul,
    Kana,
    Han,
    Cyrillic,
    Arabic,
    Devanagari,
    Thai,
    Greek,
    Hebrew,
    Armenian,
    Bengali,
    Gurmukhi,
    Gujarati,
    Oriya,
    Tamil,
    Telugu,
    Kannada,
    Malayalam,
    Sinhala,
    Lao,
    Tibetan,
    Myanmar,
    Georgian,
    Ethiopic,
    Cherokee,
    Khmer,
    Neutral
};

CharScript script(char32_t character);
std::set<CharScript> scripts(const QString& languageTag);

// How much speech one character stands for, compared with a Latin letter.
double weight(CharScript script);

}
