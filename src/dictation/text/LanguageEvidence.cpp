/*
 * Judges from decoded text whether a take in English and one other language came out with both of
 * them. A language with a script of its own is judged by its share of the letters, one in Latin
 * letters by its frequent words. Both are measured against the time that the parts give to the
 * language, so a language that was spoken for long has to show more. Smaller checks judge the text
 * of a single part or of a take by the same tables.
 */
#include "dictation/text/LanguageSwitch.h"

#include <algorithm>

#include "recognition/Scripts.h"
#include "recognition/WhisperEngine.h"

namespace LanguageSwitch {

namespace {

// A language may have several rows, and a script several languages: Han letters count as own for
// both "ja" and "zh".
constexpr std::pair<const char*, QChar::Script> kScripts[] = {
    { "ja", QChar::Script_Hiragana },
    { "ja", QChar::Script_Katakana },
    { "ja", QChar::Script_Han },
    { "zh", QChar::Script_Han },
    { "ko", QChar::Script_Hangul },
    { "hi", QChar::Script_Devanagari },
    { "ru", QChar::Script_Cyrillic },
};

// Frequent words that English text does not hold.
constexpr std::pair<const char*, const char*> kTellingWords[] = {
    { "de",
        "aber alle auch auf bei bitte dann das dass dein doch eigentlich ein eine einem einen einer etwas für "
        "ganz geht habe haben hast heute hier ich ihm ihnen ihr immer ist jetzt kann kannst kein keine können "
        "mehr mein meine mich morgen muss nach nein nicht noch nur oder schon sehr sich sie sind über und uns "
        "unser vielleicht vom vor warum weil wenn werden wie wieder wir wird würde zum zur" },
    { "fr",
        "alors après aujourd aussi avec avez avons beaucoup bien ça cela ces cette comme dans demain depuis donc "
        "elles était êtes être faire fait hier ici ils je jusqu leur leurs lui mais merci mes même moi nous où "
        "parce peu peut peux pourquoi puis qu quand que quel quelle qui quoi rien ses sommes sont suis toi "
        "toujours tous toute très trop une vais veux vos votre vous" },
    { "es",
        "ahora aquí así aunque ayer bien cada como cómo cuando cuándo desde después donde dónde ella ellos "
        "entonces entre esa ese eso está están estar este esto estoy gracias hace hacer hasta hola hoy más "
        "mientras muy nosotros nunca otra otro pero podemos por porque puede puedes puedo pues que qué quién "
        "quiero sí siempre sobre también tenemos tengo tiene todos una usted vamos" },
    { "pt",
        "agora ainda amanhã aqui assim até bem cada como depois dela dele desde ela elas ele eles então entre "
        "está estamos estão estou essa esse foi fazer hoje isso já lá mais mas mesmo meu minha muito não nas nós "
        "nossa nosso obrigado onde ontem pela pelo pode podemos por porque posso pra quando que quem quero são "
        "seu sua também tem temos tenho tudo uma vai vamos você vou" },
};

QStringList tellingWords(const QString& code)
{
    // An empty list for a language without a row is also how `applies` learns that its text can't
    // be told from English.
    const auto* found = std::ranges::find_if(kTellingWords, [&code](const auto& row) { return code == row.first; });
    return found == std::end(kTellingWords) ? QStringList() : QString(found->second).split(' ');
}

qsizetype countTellingWords(const QString& text, const QString& code)
{
    // The table is in small letters, hence the lowering. Repeated words count each time.
    const QStringList telling = tellingWords(code);
    return std::ranges::count_if(pieces(text.toLower(), [](QChar character) { return character.isLetter(); }),
        [&telling](const QString& word) { return telling.contains(word); });
}

template <typename Fits> qsizetype countLetters(const QString& text, Fits fits)
{
    // Goes by code points, so that a letter outside the basic plane counts once and with its right
    // script, not as two surrogates.
    return std::ranges::count_if(
        text.toUcs4(), [&fits](char32_t letter) { return QChar::isLetter(letter) && fits(QChar::script(letter)); });
}

qsizetype countOwnLetters(const QString& text, const QString& code)
{
    return countLetters(text, [&code](QChar::Script script) {
        return std::ranges::any_of(
            kScripts, [&](const auto& row) { return row.second == script && code == row.first; });
    });
}

double secondsOf(const QString& code, const Parts& parts)
{
    size_t samples = 0;
    for (const Part& part : parts)
        samples += part.language == code ? part.end - part.start : 0;
    return WhisperEngine::seconds(samples);
}

const char* relation(bool reaches)
{
    return reaches ? "≥" : "<";
}

Kept keptBothScripts(const QString& text, const Parts& parts, const QString& other)
{
    // One sign of the other script weighs as much as three Latin letters, as it tends to hold more
    // of a word.
    constexpr double kLettersPerSign = 3;
    constexpr double kLeast = 0.3;     // of the share that a language has of the time
    const double latin = double(countLetters(text, [](QChar::Script script) { return script == QChar::Script_Latin; }));
    const double own = kLettersPerSign * double(countOwnLetters(text, other));
    const auto judged = [&](const QString& name, double letters, const QString& code) {
        // The lower limit of 1 keeps a text without letters from dividing by zero; its shares are
        // then 0.
        const double share = letters / std::max(latin + own, 1.0);
        // The end of the last part is the length of the take, so there must be at least one part.
        // With 6 s of English and 4 s of Korean, Latin needs 0.3 × 0.6 = 0.18 and Hangul 0.12. For
        // 60 Latin letters and 10 Hangul signs the shares are 60/90 and 30/90, and both are kept;
        // with 2 signs it is 6/66 = 0.091, too little.
        const double needed = kLeast * secondsOf(code, parts) / WhisperEngine::seconds(parts.back().end);
        return Kept { share >= needed,
            name + QString::asprintf(" share %.3f %s %.3f", share, relation(share >= needed), needed) };
    };
    const Kept english = judged("latin", latin, "en");
    const Kept theirs = judged(other, own, other);
    // Both figures go into the reason, whichever of them failed.
    return { english.all && theirs.all, english.why + ", " + theirs.why };
}

Kept keptTellingWords(const QString& text, const Parts& parts, const QString& other)
{
    constexpr double kSecondsPerWord = 3;
    const qsizetype found = countTellingWords(text, other);
    // One word for every three full seconds, and at least one: 10 s need 3 words, 2 s need 1.
    // English is not tested here, for the table has no words for it.
    const qsizetype needed = std::max<qsizetype>(qsizetype(secondsOf(other, parts) / kSecondsPerWord), 1);
    return { found >= needed,
        QString("%1 words %2 %3 %4").arg(other).arg(found).arg(relation(found >= needed)).arg(needed) };
}

}

bool applies(const QStringList& declared)
{
    return declared.contains("en") && std::ranges::any_of(declared, [](const QString& code) {
        return hasOwnScript(code) || !tellingWords(code).isEmpty();
    });
}

bool hasOwnScript(const QString& code)
{
    return std::ranges::any_of(kScripts, [&code](const auto& row) { return code == row.first; });
}

bool writtenIn(const QString& text, const QString& code)
{
    int words = 0;
    int own = 0;
    for (const QString& word : text.simplified().split(' ')) {
        // Words without a letter, such as numbers, are left out of the count. One own letter makes
        // a word own: in "API를 쓰는 new tool" 2 of 4 words are Korean, which is just enough for
        // "ko".
        words += countLetters(word, [](QChar::Script) { return true; }) > 0;
        own += countOwnLetters(word, code) > 0;
    }
    // The first condition turns down a text without words, where 0 >= 0 would pass.
    return own > 0 && 2 * own >= words;
}

Kept keptAllCheck(const QString& text, const Parts& parts)
{
    const QString other = otherLanguage(parts);
    return hasOwnScript(other) ? keptBothScripts(text, parts, other) : keptTellingWords(text, parts, other);
}

bool keptAll(const QString& text, const Parts& parts)
{
    return keptAllCheck(text, parts).all;
}

bool partDisagrees(const QString& text, const QString& code)
{
    const auto isForeign = [](QChar::Script script) {
        // Letters of the common script, like the micro sign, belong to no single language and
        // prove nothing. Beyond these, one letter is enough to disagree.
        return script != QChar::Script_Latin && script != QChar::Script_Common;
    };
    return !hasOwnScript(code) && countLetters(text, isForeign) > 0;
}

bool reachesLatinCheck(const QString& code)
{
    // Narrower than the table of telling words, which also has "es" and "pt".
    return code == "de" || code == "fr";
}

bool englishPartIsOther(const QString& text, const QString& other, double englishLogprob, double otherLogprob)
{
    // Needs both kinds of evidence: a telling word in the other text, and a strictly better score.
    // On a tie the part stays English.
    return reachesLatinCheck(other) && countTellingWords(text, other) > 0 && otherLogprob > englishLogprob;
}

}
