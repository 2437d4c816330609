#include "platform/text/Languages.h"

#include <algorithm>
#include <cstdio>     // missing in the library's own header

#include <cld2/public/compact_lang_det.h>
#include <cld2/public/encodings.h>

#include "platform/text/Unicode.h"

namespace platform {

namespace {

// The library's own code for a language.
QByteArray libraryCode(const QString& language)
{
    return language == "nb" ? "no" : language == "he" ? "iw" : language.toLatin1();
}

// How strongly the text speaks for one language, which the library is told to expect.
double score(const QByteArray& text, const QByteArray& language)
{
    const CLD2::CLDHints hints { language.constData(), nullptr, CLD2::UNKNOWN_ENCODING, CLD2::UNKNOWN_LANGUAGE };
    CLD2::Language found[3];
    int percent[3];
    double density[3];
    int bytes = 0;
    bool reliable = false;
    CLD2::ExtDetectLanguageSummary(text.constData(), int(text.size()), true, &hints, CLD2::kCLDFlagBestEffort, found,
        percent, density, nullptr, &bytes, &reliable);
    for (int place = 0; place < 3; ++place)
        if (QByteArray(CLD2::LanguageCode(found[place])).split('-').first() == language)
            return density[place] * percent[place];
    return 0;
}

// What is written in Chinese characters alone is Chinese; Japanese longer than a word has kana.
bool isWrittenInIdeographs(const QString& text)
{
    return std::any_of(text.begin(), text.end(), [](QChar unit) { return unit.script() == QChar::Script_Han; })
        && std::all_of(text.begin(), text.end(),
            [](QChar unit) { return unit.script() == QChar::Script_Han || !unit.isLetter(); });
}

}

// The library cannot be held to a set of languages; asked for each in turn, it answers within the set.
std::optional<QString> dominantLanguage(const QString& text, const std::vector<QString>& allowed)
{
    constexpr size_t fewestWords = 2;
    if (unicode::words(text).size() < fewestWords)
        return std::nullopt;
    if (isWrittenInIdeographs(text) && std::find(allowed.begin(), allowed.end(), "zh") != allowed.end())
        return "zh";
    const QByteArray encoded = text.toUtf8();
    std::optional<QString> best;
    double highest = 0;
    for (const QString& language : allowed) {
        const double found = score(encoded, libraryCode(language));
        if (found > highest) {
            highest = found;
            best = language;
        }
    }
    return best;
}

}
