/*
 * Chooses the paragraph for the read page from a fixed table with one text per language. The
 * window passes the codes of its languages, and the first code that has a text wins; without a
 * match it is the English one.
 */
#include "windows/welcome/WelcomeWindow.h"

namespace {

// `language` is compared with the first two letters of a code, so a longer key here would never
// match.
struct Sample {
    const char* language;
    const char* text;
};

// They follow the language that is read, not that of the interface.
constexpr Sample kSamples[] = {
    { "en",
        "Welcome to Quorvane. Every word you hear lights up as it is spoken, so your eyes and your ears stay in the same place. And all of it happens on this computer — nothing you read or say leaves it." },
    { "ko",
        "반가워요. 읽어 주는 낱말마다 소리 나는 순간 환하게 표시돼서, 눈과 귀가 늘 같은 곳에 머물러요. 그리고 이 모든 일은 이 컴퓨터 안에서 일어나요. 읽거나 말한 내용은 컴퓨터 밖으로 나가지 않아요." },
    { "ja",
        "ようこそ。読み上げる言葉は、声になった瞬間にひとつずつ光るので、目と耳がいつも同じ場所にいられます。そしてすべてはこのパソコンの中で行われ、読んだものも話したことも外には出ません。" },
    { "zh",
        "欢迎使用。每个词在读出的那一刻都会亮起来，让你的眼睛和耳朵始终停在同一个地方。而且这一切都在这台电脑上完成，你读的、说的，都不会离开它。" },
    { "es",
        "Bienvenido a Quorvane. Cada palabra que oyes se ilumina en cuanto se pronuncia, así tus ojos y tus oídos siguen en el mismo sitio. Y todo ocurre en este ordenador: nada de lo que lees o dices sale de él." },
    { "fr",
        "Bienvenue dans Quorvane. Chaque mot que vous entendez s'illumine au moment où il est prononcé : vos yeux et vos oreilles restent au même endroit. Et tout se passe sur cet ordinateur, rien de ce que vous lisez ou dites n'en sort." },
    { "de",
        "Willkommen bei Quorvane. Jedes Wort, das du hörst, leuchtet auf, sobald es gesprochen wird, so bleiben Augen und Ohren an derselben Stelle. Und alles geschieht auf diesem Computer: Nichts, was du liest oder sagst, verlässt ihn." },
    { "it",
        "Benvenuto in Quorvane. Ogni parola che senti si illumina mentre viene pronunciata, così occhi e orecchie restano nello stesso punto. E tutto avviene su questo computer: niente di ciò che leggi o dici esce da qui." },
    { "pt",
        "Bem-vindo ao Quorvane. Cada palavra que você ouve se ilumina no momento em que é falada, para que seus olhos e ouvidos fiquem no mesmo lugar. E tudo acontece neste computador: nada do que você lê ou diz sai dele." },
};

}

// The outer loop runs over the codes, so their order decides and not that of the table. With "nl",
// "fr-CA" and "en", the first finds nothing, the second is cut to "fr" and gives the French text.
QString WelcomeWindow::sample(const std::vector<QString>& codes)
{
    for (const QString& code : codes)
        for (const auto& [language, text] : kSamples)
            if (code.left(2) == language)
                return text;
    // Also the answer to an empty list; English must stay the first row for this.
    return kSamples[0].text;
}
