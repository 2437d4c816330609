#include <utility>

#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/settings/PrefsStore.h"
#include "platform/system/Folders.h"
#include "platform/system/SavedFiles.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

Prefs decoded(const QByteArray& json)
{
    return Prefs::fromJson(QJsonDocument::fromJson(json).object());
}

std::optional<QByteArray> contents(const QString& path)
{
    platform::savedFiles::finish();
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? std::optional(file.readAll()) : std::nullopt;
}

const QString& folder()
{
    static const QString path = platform::temporaryFolder() + "/settings";
    return path;
}

const QString& settingsFile()
{
    static const QString path = folder() + "/config.json";
    return path;
}

void write(const QString& path, const QByteArray& text)
{
    QFile file(path);
    file.open(QIODevice::WriteOnly | QIODevice::Truncate);
    file.write(text);
}

const LanguagePref kEnglish { "en-GB", Provider::Kokoro, "bf_emma" };
const LanguagePref kJapanese { "ja-JP", Provider::Kokoro, "jf_alpha" };
const QByteArray kEnglishList = R"("languages":[{"code":"en-GB","provider":"kokoro","voice":"bf_emma"}])";
const QByteArray kJapaneseList = R"("languages":[{"code":"ja-JP","provider":"kokoro","voice":"jf_alpha"}])";

// What a file loads to, as a change to the settings of a new user, and whether loading writes it anew.
struct SettingsFile {
    const char* name;
    std::optional<QByteArray> text;
    std::function<void(Prefs&)> differs;
    bool isRewritten;
};

const std::vector<SettingsFile>& settingsFilesTable()
{
    static const auto asNew = [](Prefs&) {};
    static const std::vector<SettingsFile> files {
        { "no file starts with English", std::nullopt, asNew, true },
        { "an empty file starts anew", "", asNew, true },
        { "a damaged file starts anew", R"({"speed":2,"replacements":"a -> b")", asNew, true },
        { "a list is no settings file", "[1]", asNew, true },
        { "a file of another version keeps what it knows", R"({"future":{"a":1},"speed":2.25,)" + kEnglishList + "}",
            [](Prefs& prefs) { prefs.speed = 2.25; }, false },
        { "a wrong type costs only its own key",
            R"({"speed":"fast","halo":0,"textScale":null,"removeFillers":false,)" + kEnglishList + "}",
            [](Prefs& prefs) { prefs.removeFillers = false; }, false },
        { "values out of range are reset",
            R"({"voice":"","speed":1.05,"appearance":"sepia","workingIndicator":"disco","highlightColor":"plaid",)"
                + kEnglishList + "}",
            asNew, false },
        { "a key that cannot be held is no voice key",
            R"({"voiceKey":{"keyCode":0,"mods":0,"label":"A"},)" + kEnglishList + "}", asNew, false },
        { "the voice key keeps its modifiers",
            R"({"voiceKey":{"keyCode":105,"mods":64,"label":"F13"},)" + kEnglishList + "}",
            [](Prefs& prefs) {
                prefs.voiceKey = { 105, 64, "F13" };
            },
            false },
        { "a shortcut without its label is no shortcut",
            R"({"readShortcut":{"keyCode":1,"mods":6},)" + kEnglishList + "}", asNew, false },
        { "a voice key given by its name alone is understood",
            R"({"dictationHotkey":"rightCommand",)" + kEnglishList + "}",
            [](Prefs& prefs) {
                prefs.dictationHotkey = "rightCommand";
                prefs.voiceKey = { 54, 0, "Right ⌘" };
            },
            false },
        { "a vocabulary given as lines becomes entries", R"({"vocabulary":"Anna\n \n Kim\t",)" + kEnglishList + "}",
            [](Prefs& prefs) {
                prefs.vocabularyEntries = { { "Anna", "", "" }, { "Kim", "", "" } };
            },
            true },
        { "one bad language empties the list",
            R"({"languages":[{"code":"ja-JP","provider":"kokoro","voice":"jf_alpha"},{"code":"ko-KR","provider":"x","voice":"y"}]})",
            asNew, true },
        { "a list of blank voices gives English",
            R"({"voice":"af_heart","languages":[{"code":"ja-JP","provider":"apple","voice":""}]})",
            [](Prefs& prefs) { prefs.voice = "af_heart"; }, false },
        { "a declared dictation language changes nothing", R"({"dictationLanguage":" JA ",)" + kJapaneseList + "}",
            [](Prefs& prefs) {
                prefs.dictationLanguage = "ja";
                prefs.languages = { kJapanese };
            },
            false },
        { "a dictation language without a voice is passed over", R"({"dictationLanguage":"qq",)" + kEnglishList + "}",
            [](Prefs& prefs) { prefs.dictationLanguage = "qq"; }, true },
        { "typing while speaking ends once for two languages",
            R"({"liveTyping":true,"dictationLanguage":"auto","languages":[{"code":"en-GB","provider":"kokoro","voice":"bf_emma"},{"code":"ja-JP","provider":"kokoro","voice":"jf_alpha"}]})",
            [](Prefs& prefs) {
                prefs.dictationLanguage = "auto";
                prefs.languages = { kEnglish, kJapanese };
            },
            false },
        { "typing while speaking stays for one language", R"({"liveTyping":true,)" + kEnglishList + "}",
            [](Prefs& prefs) { prefs.liveTyping = true; }, false },
        { "typing while speaking stays once it was decided",
            R"({"liveTyping":true,"liveTypingMigrated":true,"dictationLanguage":"auto",)" + kEnglishList.chopped(1)
                + R"(,{"code":"ja-JP","provider":"kokoro","voice":"jf_alpha"}]})",
            [](Prefs& prefs) {
                prefs.liveTyping = true;
                prefs.dictationLanguage = "auto";
                prefs.languages = { kEnglish, kJapanese };
            },
            false },
    };
    return files;
}

void loads(const SettingsFile& file)
{
    QFile::remove(settingsFile());
    if (file.text)
        write(settingsFile(), *file.text);
    Prefs expected;
    expected.languages = { kEnglish };
    file.differs(expected);

    const Prefs loaded = PrefsStore::load(settingsFile());
    check(file.name, loaded == expected, [&] { return QString::fromUtf8(loaded.toJson()); });
    check(QString(file.name) + (file.isRewritten ? ", and is saved" : ", and the file stays"),
        contents(settingsFile()) == (file.isRewritten ? expected.toJson() : file.text));
    check(QString(file.name) + ", and again", PrefsStore::load(settingsFile()) == expected);
}

Prefs everythingChanged()
{
    Prefs prefs;
    prefs.voice = "af_heart";
    prefs.speed = 2.25;
    prefs.languages = { { "en-US", Provider::Supertonic, "st_en_F1" }, { "ko-KR", Provider::Apple, "espeak.ko+f2" } };
    prefs.panelFrame = "{{10, 20}, {760, 300}}";
    prefs.workingIndicator = HaloWorkingStyle::Sweep;
    prefs.readShortcut = { 1, KeyCombo::Control | KeyCombo::Shift, "⌃⇧S" };
    prefs.vocabularyEntries = { { "Łukasz \"Luke\"", "woo-kash\n", "" }, { "", "", "ko" } };
    prefs.replacements = "한국 -> \\ 😀";
    prefs.panelOpacity = 0.3;
    return prefs;
}

// How many fields a plain struct has.
struct Anything {
    template <typename Value> operator Value() const;
};
template <typename Record, typename... Fields> consteval size_t fieldCount()
{
    if constexpr (requires { Record { Fields()..., Anything() }; })
        return fieldCount<Record, Fields..., Anything>();
    else
        return sizeof...(Fields);
}

void everyFieldIsSaved()
{
    const auto saved = size_t(QJsonDocument::fromJson(Prefs().toJson()).object().size());
    check("every field of the settings is saved", saved == fieldCount<Prefs>(),
        [&] { return QString("%1 of %2").arg(saved).arg(fieldCount<Prefs>()); });
}

void nothingIsLost()
{
    const std::pair<const char*, QByteArray> damaged[] = {
        { "a damaged file", R"({"replacements":"a -> b",})" },
        { "a bad language", R"({"languages":[{"code":"ja-JP","voice":"jf_alpha"}]})" },
        { "a bad word", R"({"vocabularyEntries":[{"term":"Anna"}],)" + kEnglishList + "}" },
    };
    for (const auto& [name, text] : damaged) {
        write(settingsFile(), text);
        PrefsStore::load(settingsFile());
        check(QString("the text with %1 is kept").arg(name), contents(settingsFile() + ".damaged") == text);
    }

    const Prefs prefs = everythingChanged();
    PrefsStore::save(prefs, settingsFile());
    check("saved settings load as they were", PrefsStore::load(settingsFile()) == prefs,
        [] { return QString::fromUtf8(PrefsStore::load(settingsFile()).toJson()); });
    check("loading whole settings writes nothing", contents(settingsFile()) == prefs.toJson());

    // Stands for every folder that cannot be written to, also for a user who may write everywhere.
    const QString aside = folder() + ".aside";
    QDir().rename(folder(), aside);
    write(folder(), "");
    check("settings load without their folder", PrefsStore::load(settingsFile()).languages == std::vector { kEnglish });
    platform::savedFiles::finish();     // no write may run while its listener changes
    QString unsaved;
    const auto tell = std::exchange(platform::savedFiles::onTrouble, [&](const QString& said) { unsaved = said; });
    PrefsStore::save(Prefs(), settingsFile());
    platform::savedFiles::finish();
    platform::savedFiles::onTrouble = tell;
    check("a failed save is told", unsaved.endsWith(settingsFile()) && platform::savedFiles::isFailing());
    QFile::remove(folder());
    QDir().rename(aside, folder());
    check("a failed save leaves the old settings", PrefsStore::load(settingsFile()) == prefs);
    PrefsStore::save(prefs, settingsFile());
    platform::savedFiles::finish();
    check("and is over with the next that succeeds", !platform::savedFiles::isFailing());
}

void derivedLists()
{
    Prefs prefs;
    prefs.replacements = "new line -> \n  -> nothing\nno arrow\na -> b -> c\n\tum->uh ";
    const std::vector<std::pair<QString, QString>> pairs { { "new line", "" }, { "um", "uh" } };
    check("replacements need one arrow and something to replace", prefs.replacementPairs() == pairs);

    prefs.vocabularyEntries = { { "Anna", "", "" }, { "", "x", "" }, { "Kim", "gim", "ko" }, { "Kim", "kim", "en" } };
    check("terms belong to all languages or to one", prefs.vocabularyTerms("ko") == QStringList { "Anna", "Kim" });
    check("only entries with a sound are pronunciations", prefs.pronunciations().size() == 2);

    prefs.declare({ { "ja-JP", Provider::Apple, "espeak.ja" } });
    check("a system voice in front leaves the engine's voice", prefs.voice == "bf_emma");
    prefs.declare({ kJapanese, kEnglish });
    check("an engine voice in front becomes the voice", prefs.voice == "jf_alpha");
}

}

void Suites::prefsDecoding()
{
    check("an empty config decodes", decoded("{}") == Prefs());
    check("unknown keys are ignored", decoded(R"({"someFutureKey": 3, "speed": 1.2})").speed == 1.2);
    check("one wrong-typed field does not reset the rest",
        !decoded(R"({"speed": "fast", "removeFillers": false})").removeFillers);

    Prefs prefs;
    prefs.languages = { { "en-US", Provider::Kokoro, "af_bella" }, kEnglish,
        { "ko-KR", Provider::Supertonic, "st_ko_F3" } };
    const auto spoken = [&] { return prefs.dictationLanguages().join(", "); };
    check("dictation languages collapse regions", prefs.dictationLanguages() == QStringList { "en", "ko" }, spoken);
    prefs.languages.clear();
    check("no languages declared dictates English", prefs.dictationLanguages() == QStringList { "en" }, spoken);

    derivedLists();
}

void Suites::settingsFiles()
{
    QDir().mkpath(folder());
    for (const SettingsFile& file : settingsFilesTable())
        loads(file);
    everyFieldIsSaved();
    nothingIsLost();

    write(settingsFile(), "{" + kJapaneseList + "}");
    const std::vector<LanguagePref> languages = PrefsStore::load(settingsFile()).languages;
    check("an undeclared dictation language is declared with a voice",
        languages.size() == 2 && languages[0] == kJapanese && languages[1].code.startsWith("en-"));
    QDir(folder()).removeRecursively();
}
