/*
 * Checks two judgements about speech and text. HeardCheck::compare is run over two tables of
 * pairs, what was meant to be said and what was heard: pairs in the first must give a problem,
 * pairs in the second must not. MixedSpeech is checked for when its sample and common terms are
 * offered for a set of languages, and for telling a real take from one that merely repeats the
 * sample. The tables mark the border between the two outcomes, so a looser comparison tends to
 * break the first and a stricter one the second.
 */
#include "recognition/HeardCheck.h"
#include "recognition/MixedSpeech.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// The tables below copy these texts when they are built. Within one source file such objects are
// set up from top to bottom, so the texts must stay above the tables.
const QString kMeeting = "The meeting is at three, 회의는 세 시예요.";
const QString kHotfix = "I already pushed the hotfix to production, 근데 아직 모니터링은 못 했어요.";
const QString kDesign = "I sent the design to the client yesterday, でもまだ返事が来ていません。";
const QString kBug = "このバグはまだ直っていないので、";
const QString kSupplier = "我觉得我们需要换一个供应商。";
const QString kSpanish = "La biblioteca abre a las nueve de la mañana.";
const QString kFrench = "La bibliothèque ouvre à neuf heures du matin.";
const QString kJapanese = "図書館は朝九時に開きます。";

// One comparison. The name may be empty in the table of accepted pairs, where the heard text takes
// its place.
struct Pair {
    QString name;
    QString said;
    QString heard;
    // Decides in which language digits are read as words. Left empty, they are read as English, so
    // "9" matches "nueve" only with "es".
    QString language = {};
};

// Many pairs differ by one small thing that turns the meaning: a number, a negation, a day or a
// lost clause. Several have a close partner in the accepted table. The Spanish sentence heard with
// "9" is a problem here without a language and accepted there with "es"; a misheard "회인은" for
// "회의는" is accepted, while dropping "세" is not.
const std::vector<Pair> kDifferent {
    { "different Korean", kMeeting, "The meeting is at three 감사합니다 감사합니다" },
    { "a dropped Korean word", kMeeting, "The meeting is at three, 회의는 시예요." },
    { "a cut-off clause", kMeeting, "The meeting is" },
    { "a missing number", kMeeting, "The meeting is at 회의는 세 시예요." },
    { "a missing negation", kHotfix, "I already pushed the hotfix to production, 근데 아직 모니터링은 했어요." },
    { "an added negation", kMeeting, "The meeting is not at three, 회의는 세 시예요." },
    { "scrambled words", kHotfix, "production to hotfix the pushed already I, 근데 아직 모니터링은 못 했어요." },
    { "swapped clauses", kHotfix, "근데 아직 모니터링은 못 했어요. I already pushed the hotfix to production." },
    { "a dropped content word", kHotfix, "I already pushed the hotfix to, 근데 아직 모니터링은 못 했어요." },
    { "repeated speech", kMeeting, (kMeeting + " ").repeated(3) },
    { "a wrong number", kMeeting, "The meeting is at thirteen, 회의는 세 시예요." },
    { "an added number", kMeeting, "The meeting is at three thirty, 회의는 세 시예요." },
    { "a wrong digit", "The meeting is at 3.", "The meeting is at 8." },
    { "a German negation", "weil ich vorher noch einen Arzttermin habe.",
        "weil ich vorher noch keinen Arzttermin habe." },
    { "a French negation", "donc on a un peu plus de temps", "donc on n'a pas un peu plus de temps" },
    { "a lost Japanese negation", kBug, "このバグはまだ直っているので、" },
    { "a different number above twelve", "The meeting is at 13.", "The meeting is at 80." },
    { "an extra digit", "The meeting is at 13.", "The meeting is at 113." },
    { "a wrong day", "The deadline moved to next Thursday,", "The deadline moved to next Tuesday," },
    { "a wrong Chinese quantity", kSupplier, "我觉得我们需要换十个供应商。" },
    { "an attached Korean negation", "발표 준비는 거의 다 끝났는데,", "발표 준비는 거의 다 안끝났는데," },
    { "an added Chinese negation", kSupplier, "我觉得我们不需要换一个供应商。" },
    { "a truncated Japanese clause", kDesign, "I sent the design to the client yesterday, でもまだ。" },
    { "a lost Japanese clause", kDesign, "I sent the design to the client yesterday, あ" },
    { "a wrong Spanish number in digits", kSpanish, "La biblioteca abre a las 10 de la mañana.", "es" },
    { "a wrong Spanish number in words", kSpanish, "La biblioteca abre a las diez de la mañana.", "es" },
    { "a wrong French number", "ouvre à neuf heures", "ouvre à 8h", "fr" },
    { "a wrong Japanese number", kJapanese, "図書館は朝8時に開きます。", "ja" },
    { "without a language, digits are English words", kSpanish, "La biblioteca abre a las 9 de la mañana." },
};

// Named by what was heard where there is no name.
const std::vector<Pair> kSame {
    { "안녕하세요 is not a negation", "안녕하세요, 반갑습니다.", "안녕하세요. 반갑습니다." },
    { "digits for a number said in digits", "The meeting is at 3.", "The meeting is at three." },
    { {}, kMeeting, "The meeting is at 3 회인은 세 시예요." },
    { {}, kMeeting, "The meeting is at 3, 회인은 세 시에요." },
    { {}, kMeeting, "The meeting is at 3 회인인 세 시에요." },
    { {}, kMeeting, "The meeting is at 3. 회인은 세시예요." },
    { {}, kMeeting, "The meeting is at 3, 회의는 3시예요." },
    { "spacing and digits", kHotfix, "I already pushed the hotfix to production. 근데 아직 모니터링은 못했어요." },
    { {}, kSpanish, "La biblioteca abre a las 9 de la mañana.", "es" },
    { {}, kFrench, "La bibliothèque ouvre à 9h du matin.", "fr" },
    { {}, kFrench, "La bibliothèque ouvre à 9 heures du matin.", "fr" },
    { {}, "La biblioteca apre alle nove del mattino.", "La biblioteca apre alle 9 del mattino.", "it" },
    { {}, "A biblioteca abre às nove da manhã.", "A biblioteca abre às 9 da manhã.", "pt" },
    { {}, "Die Bibliothek öffnet um neun Uhr.", "Die Bibliothek öffnet um 9 Uhr.", "de" },
    { {}, kJapanese, "図書館は朝9時に開きます。", "ja" },
    { {}, "二階には自習室があり、電源も使えます。閉館は夜八時です。",
        "2階には自習室があり電源も使えます。閉館は夜8時です。", "ja" },
    { {}, "图书馆早上九点开门。", "图书馆早上9点开门。", "zh" },
    { "Japanese", kDesign, "I sent the design to the client yesterday でも、まだ返事が来ていません。" },
};

}

namespace Suites {

void mixedSpeech()
{
    using namespace MixedSpeech;
    // Says only whether there is a sample for this take, for the cases where its wording does not
    // matter.
    const auto hasStyle = [](const QStringList& languages, const QString& take) {
        return style(languages, take).has_value();
    };
    // A missing sample becomes an empty text, which contains nothing, so the check fails without
    // touching an empty optional.
    check("ko sample goes to ko takes", style({ "en", "ko" }, "ko").value_or("").contains("미팅"));
    check("ko sample goes to en takes of an en+ko user", hasStyle({ "en", "ko" }, "en"));
    // Declaring English and Korean is not enough; the take itself must be in one of the two. The
    // case after next shows the other half: a Korean take gets no sample when English is not
    // declared.
    check("ko sample never goes to a French take", !hasStyle({ "en", "ko", "fr" }, "fr"));
    check("ko sample never goes to a Japanese take", !hasStyle({ "en", "ko", "ja" }, "ja"));
    check("no sample without English declared", !hasStyle({ "ko", "ja" }, "ko"));
    // The common terms follow the same rule as the sample, so with no words of the user's own the
    // list is empty for a French take.
    check("common terms only where the sample applies", vocabulary({}, { "en", "ko", "fr" }, "fr").isEmpty());
    check("common terms for a ko take", vocabulary({}, { "en", "ko" }, "ko").contains("GitHub"));
    // "GitHub" is also one of the common terms, which makes it the test for duplicates.
    const QStringList own { "Maria", "GitHub", "Jonas" };
    const QStringList glossary = vocabulary(own, { "en", "ko", "ja" }, "en");
    // The common terms come first, starting with "Slack", and the user's three words close the
    // list in their own order. "GitHub" may appear once, and since the tail must be intact, it is
    // the common copy that has to go.
    check("own vocabulary comes last in the glossary",
        glossary.mid(glossary.size() - own.size()) == own && glossary.count("GitHub") == 1 && glossary[0] == "Slack",
        [&] { return glossary.join(", "); });

    struct Take {
        const char* name;
        QString text;
        bool isEcho;
    };
    // Takes on both sides of the border. Repeating the last sentence counts as an echo even when
    // cut short or placed after real speech, while sharing a few words does not: "Can we sync
    // tomorrow afternoon?" has "sync tomorrow" in common with the sample and must be kept.
    const Take takes[] = {
        { "the sample's last sentence is an echo", "Let's sync tomorrow morning.", true },
        { "part of it is an echo", "Let's sync tomorrow.", true },
        { "a take ending on it is an echo", "내 노트에 정리해줘. Let's sync tomorrow morning", true },
        { "a take is not an echo", "내 노트에 정리하게 아리마 료칸 리스트 텍스트로 정리해줘.", false },
        { "ending on two of the sample's words is not an echo", "회의록은 Notion에 정리할게요.", false },
        { "an English take that ends like a phrase in it is not an echo", "Can we sync tomorrow afternoon?", false },
    };
    for (const auto& [name, text, isEcho] : takes)
        check(name, echoes(text, samples()["ko"]) == isEcho);
}

void readContent()
{
    // compare returns a description of the problem, or nothing when the two texts agree, so any
    // value at all is a pass here.
    for (const auto& [name, said, heard, language] : kDifferent)
        check(name, HeardCheck::compare(said, heard, language).has_value());
    for (const auto& [name, said, heard, language] : kSame) {
        const std::optional<QString> problem = HeardCheck::compare(said, heard, language);
        // Language and text go into the name, so that unnamed pairs can be told apart in a report.
        // The problem is read inside the lambda because it has no value when the pair is accepted.
        check("accepted" + (language.isEmpty() ? "" : " in " + language) + ": " + (name.isEmpty() ? heard : name),
            !problem, [&] { return *problem; });
    }
}

}
