#include <QJsonArray>

#include "foundation/AppPaths.h"
#include "foundation/keys/KeyCombo.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/L10n.h"
#include "platform/tasks/Notifications.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

using Languages = std::vector<LanguagePref>;

const LanguagePref kEnglish { "en-GB", Provider::Kokoro, "bf_emma" };
const LanguagePref kJapanese { "ja-JP", Provider::Apple, "x" };
const Languages kUntouched { kEnglish };

std::optional<LanguagePref> yuna(const QString&)
{
    return LanguagePref { "ko-KR", Provider::Apple, "com.apple.voice.compact.ko-KR.Yuna" };
}

std::optional<LanguagePref> nothing(const QString&)
{
    return std::nullopt;
}

QStringList codes(const Languages& languages)
{
    QStringList codes;
    for (const LanguagePref& language : languages)
        codes += language.code;
    return codes;
}

void resolving()
{
    const std::pair<const char*, AppLanguage> cases[] = {
        { "ko-KR", AppLanguage::Korean },
        { "ja", AppLanguage::Japanese },
        { "zh-Hans-CN", AppLanguage::Chinese },
        { "zh-Hant-TW", AppLanguage::Chinese },
        { "es-419", AppLanguage::Spanish },
        { "es-ES", AppLanguage::Spanish },
        { "en-GB", AppLanguage::English },
        { "fr-FR", AppLanguage::English },
        { "hi-IN", AppLanguage::English },
        { "", AppLanguage::English },
    };
    for (const auto& [code, language] : cases)
        check(QString("display language for %1 is %2").arg(*code ? code : "nothing", AppLanguages::rawValue(language)),
            AppLanguages::resolve(code) == language);
}

void seeding()
{
    const Languages changed { kEnglish, kJapanese };
    const QStringList koreanFirst { "ko-KR", "en-GB" };
    check("a Korean computer's first run lists Korean first, English second",
        codes(PrefsStore::seededForMac(kUntouched, "ko-KR", yuna)) == koreanFirst);
    check("an English computer's first run is left alone",
        PrefsStore::seededForMac(kUntouched, "en-US", yuna) == kUntouched);
    check("a list someone already changed is left alone", PrefsStore::seededForMac(changed, "ko-KR", yuna) == changed);
    check("no seeding without a voice for the computer's language",
        PrefsStore::seededForMac(kUntouched, "ko-KR", nothing) == kUntouched);
}

AppLanguage implied(const Languages& languages, bool onboardingDone = false)
{
    Prefs prefs;
    prefs.languages = languages;
    prefs.onboardingDone = onboardingDone;
    return prefs.displayLanguage();
}

void followingTheList()
{
    check("an unsaved display language follows the first language",
        implied({ { "ko-KR", Provider::Apple, "x" }, kEnglish }) == AppLanguage::Korean);
    defaults().set("AppleLanguages", QJsonArray { "ko-KR" });     // in place of the computer's own
    check("the untouched English default follows the computer", implied(kUntouched) == AppLanguage::Korean);
    check("someone already set up with the English default stays English",
        implied(kUntouched, true) == AppLanguage::English);
    defaults().remove("AppleLanguages");

    const Languages koreanSecond { kEnglish, { "ko-KR", Provider::Apple, "y" } };
    const QStringList koreanFirst { "ko-KR", "en-GB" };
    check("choosing Korean moves the declared Korean to the top",
        codes(PrefsStore::promoting(koreanSecond, AppLanguage::Korean, nothing)) == koreanFirst);
    check("choosing Korean adds it on top when not declared",
        codes(PrefsStore::promoting(kUntouched, AppLanguage::Korean, yuna)) == koreanFirst);
    check("choosing the language already on top changes nothing",
        PrefsStore::promoting(koreanSecond, AppLanguage::English, yuna) == koreanSecond);
    check("Automatic follows a reordered primary language",
        implied({ kJapanese, kEnglish }, true) == AppLanguage::Japanese);
}

void tables()
{
    for (const AppLanguage language : AppLanguages::kAll) {
        if (language == AppLanguage::English)
            continue;
        const auto table = L10n::load(language);
        const QString name = AppLanguages::rawValue(language);
        check(name + " string table loads", table.size() > 100,
            [&] { return QString::number(table.size()) + " entries"; });
        check(name + " translates Next", table.value("Next", "Next") != "Next");
    }
}

void closing()
{
    bool isTold = false;
    platform::Observation second;
    const platform::Observation first = platform::observe("closing", [&] { second.reset(); });
    second = platform::observe("closing", [&] { isTold = true; });
    platform::post("closing");
    check("a window that another one closed hears of nothing", !isTold);
}

void switching()
{
    int switches = 0;
    const platform::Observation observation = platform::observe(L10n::kLanguageChanged, [&] { ++switches; });
    const KeyCombo rightOption { 61, 0, "Right ⌥" };
    L10n::use(AppLanguage::Korean);
    L10n::use(AppLanguage::Korean);
    const QString label = rightOption.displayLabel();
    const QString next = L("Next");
    const QString minutes = L("about %d minutes left", 1200);
    L10n::use(AppLanguage::English);

    check("a saved key label shows in the display language", label != "Right Alt" && label.endsWith("Alt"),
        [&] { return label; });
    check("lookups follow L10n.use", next != "Next" && L("Next") == "Next");
    check("a saved key label stays English in English", rightOption.displayLabel() == "Right Alt");
    check("windows hear of each change once", switches == 2);
    check("numbers are filled in as the language writes them",
        minutes.contains("1,200") && minutes != L("about %d minutes left", 1200));
    check("texts are filled in by their place", L("%2$@ %1$@, %3$d%%", "a", "b", 5) == "b a, 5%",
        [] { return L("%2$@ %1$@, %3$d%%", "a", "b", 5); });
}

}

void Suites::displayLanguage()
{
    L10n::use(AppLanguage::English);
    resolving();
    seeding();
    followingTheList();
    tables();
    closing();
    switching();
}
