/*
 * Checks the voice picker from its row list to its table, on a fixed catalogue instead of a real
 * engine. The list turns declared languages, scope, search and gender into headings and voices,
 * and picking a row changes the declared languages and the marked voices. The table is then fed
 * those rows and sent mouse events, which must come back as row numbers. Sample sentences are
 * compared word for word, and the interface language is set to English first because headings are
 * compared as text.
 */
#include <QApplication>
#include <QMouseEvent>

#include "engine/VoiceCatalog.h"
#include "foundation/text/L10n.h"
#include "panel/voices/VoicePickerRows.h"
#include "panel/voices/VoiceSample.h"
#include "panel/voices/VoiceTable.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

using Codes = std::vector<QString>;

VoiceOption voice(const QString& id, const QString& name, const QString& gender)
{
    return { .id = id, .name = name, .gender = gender, .accent = {} };
}

// A catalogue that has found a few languages.
VoiceCatalog& catalog()
{
    // Static, because the row lists keep a pointer to it. The fetcher answers at once from fixed
    // data, so the languages are handed over during the refresh below.
    static VoiceCatalog catalog([](const auto& done) {
        const auto language = [](const QString& code, const QString& name, std::vector<VoiceOption> voices) {
            return ProviderRegistry::capability(code, name, voices, {}, {}, false);
        };
        // The one system voice. Its language is given no engine voices, which is what the check
        // for a declared region without them needs.
        const VoiceOption ofSystem { "espeak.es-419", "Latino", Provider::Apple, 1, "Male", {} };
        done({ .languages = {
                   language("en-US", "English (United States)",
                       { voice("af_heart", "Heart", "Female"), voice("am_michael", "Michael", "Male") }),
                   language("en-GB", "English (United Kingdom)", { voice("bf_emma", "Emma", "Female") }),
                   language("it-IT", "Italian", { voice("if_sara", "Sara", "Female") }),
                   language(
                       "es-ES", "Spanish", { voice("ef_dora", "Dora", "Female"), voice("em_alex", "Alex", "Male") }),
                   ProviderRegistry::capability("es-419", "Latin American Spanish", {}, { ofSystem }, {}, false),
               } });
    });
    catalog.refresh();
    return catalog;
}

VoicePickerRows list(const Codes& declared)
{
    return {
        .catalog = &catalog(), .declared = declared, .current = { "af_heart" }, .scope = {}, .search = {}, .gender = {}
    };
}

// Headings in brackets, voices by their names.
QString shown(const VoicePickerRows& list)
{
    QStringList rows;
    // A row without a voice is a heading. The brackets keep the two apart in the joined string, so
    // one comparison covers content, grouping and order.
    for (const PickerRow& row : list.rows())
        rows += row.voice ? row.voice->name : '[' + row.heading + ']';
    return rows.join(' ');
}

void filters()
{
    struct Case {
        const char* name;
        VoicePickerRows::Scope scope;
        const char* search;
        const char* gender;
        const char* expected;
    };
    const VoicePickerRows::Scope yours;
    const VoicePickerRows::Scope all = VoicePickerRows::AllLanguages();
    // An empty search or gender filters nothing. " Brit" has a leading space that must not prevent
    // the match, and "ar" is found inside "Heart" and "Sara". Under all languages Latin American
    // Spanish lists Latino alone, since it is not declared here and borrows no voices.
    const Case cases[] = {
        { "the voice list shows both accents of a declared English", yours, "", "",
            "[American English] Heart Michael [British English] Emma" },
        { "other languages follow by name", all, "", "Male",
            "[American English] Michael [Latin American Spanish] Latino [Spanish] Alex" },
        { "a word of a language's name finds all its voices", yours, " Brit", "", "[British English] Emma" },
        { "any part of a voice's name finds it", all, "ar", "", "[American English] Heart [Italian] Sara" },
        { "one language alone, declared or not", QString("it-IT"), "", "", "[Italian] Sara" },
        { "a language without a match has no heading", yours, "zz", "", "" },
    };
    for (const auto& [name, scope, search, gender, expected] : cases) {
        // de-DE has no voices in the catalogue and must leave no empty heading. en-GB and en
        // overlap, yet each accent may appear once.
        VoicePickerRows rows = list({ "en-GB", "de-DE", "en" });
        rows.scope = scope;
        rows.search = search;
        rows.gender = gender;
        check(name, shown(rows) == QLatin1String(expected), [&] { return shown(rows); });
    }
    // Dora and Alex belong to es-ES in the catalogue. They are borrowed because es-419 is declared
    // and has no engine voice, and they stand before the system voice.
    const QString shared = shown(list({ "es-419" }));
    check("a declared region without engine voices is offered those of its language",
        shared == "[Latin American Spanish] Dora Alex Latino", [&] { return shared; });
}

void picks()
{
    // pick returns whether it had to declare a language. es-ES is new, so Dora is marked beside
    // Heart. en-GB is not added, as en-US already stands for English; Emma therefore takes the
    // mark from Heart, while Dora keeps hers.
    VoicePickerRows rows = list({ "en-US" });
    const bool added = rows.pick({ {}, voice("ef_dora", "Dora", "Female"), "es-ES" });
    check("a voice of a new language declares it", added && rows.declared == Codes { "en-US", "es-ES" });
    const bool again = rows.pick({ {}, voice("bf_emma", "Emma", "Female"), "en-GB" });
    check("a pick replaces the marked voice of its language",
        !again && rows.current == std::set<QString> { "bf_emma", "ef_dora" });
}

// A menu or a drag that ends over a voice must not change the user's.
void clicks()
{
    struct Case {
        const char* name;
        std::optional<QPoint> pressed;
        QPoint released;
        const char* expected;
    };
    // These points hold for the table's width of 300 and its row heights: row 0 is the heading,
    // row 1 Heart and row 2 Michael, 28 below. At x 275 the point lies on the sample button at the
    // right.
    constexpr QPoint kHeart(60, 35);
    constexpr QPoint kMichael(60, 63);
    constexpr QPoint kMichaelsSample(275, 63);
    const Case cases[] = {
        { "a click picks a voice", kMichael, kMichael, "picks 2" },
        { "a click on its button plays a sample", kMichaelsSample, kMichaelsSample, "plays 2" },
        { "a drag from one voice to another picks none", kHeart, kMichael, "" },
        { "a button let go over a voice picks none", std::nullopt, kMichael, "" },
    };
    const VoicePickerRows listed = list({ "en-US" });
    const std::vector<PickerRow> rows = listed.rows();
    for (const auto& [name, pressed, released, expected] : cases) {
        // Both callbacks write to one string, so a click on the button that also picked the voice
        // would give more than "plays 2".
        QString done;
        VoiceTable table;
        table.onRow = [&](int row) { done += "picks " + QString::number(row); };
        table.onPlay = [&](int row) { done += "plays " + QString::number(row); };
        table.resize(300, 300);
        table.setRows(rows, listed.current);
        const auto send = [&](QEvent::Type type, const QPoint& place) {
            QMouseEvent event(type, place, table.viewport()->mapToGlobal(place), Qt::LeftButton, {}, {});
            QApplication::sendEvent(table.viewport(), &event);
        };
        // Without a press the table sees a release alone, as when a menu closes over it.
        if (pressed)
            send(QEvent::MouseButtonPress, *pressed);
        send(QEvent::MouseButtonRelease, released);
        check(name, done == QLatin1String(expected), [&] { return done; });
    }
}

void samples()
{
    struct Case {
        const char* code;
        const char* name;
        const char* gender;
        const char* expected;
    };
    // The Korean ending follows the name's last sound: 아리아 ends in a vowel and takes 예요, 렌 ends in
    // a consonant and takes 이에요. The Hindi verb has its masculine form, सकता, for a male voice.
    // The last two cases expect the language's own name in place of a sentence.
    const Case cases[] = {
        { "en-GB", "Aria", "Female", "Hi, I am Aria. I can read anything you want, right here on your computer." },
        { "ko-KR", "Aria", "", "안녕하세요, 저는 아리아예요. 원하는 글은 뭐든지, 바로 이 컴퓨터에서 읽어 드릴게요." },
        { "ko-KR", "Wren", "", "안녕하세요, 저는 렌이에요. 원하는 글은 뭐든지, 바로 이 컴퓨터에서 읽어 드릴게요." },
        { "hi-IN", "Omega", "Male", "नमस्ते, मैं Omega हूँ। आप जो चाहें, मैं इसी कंप्यूटर पर पढ़कर सुना सकता हूँ।" },
        { "nl", "Anna", "", "Nederlands" },
        { "kok-IN", "Konkani", "", "कोंकणी (भारत)" },
    };
    for (const auto& [code, name, gender, expected] : cases) {
        const QString text = VoiceSample::text(code, name, gender);
        check(QString("%1 introduces itself in %2").arg(name, code), text == QString(expected), [&] { return text; });
    }
}

}

void Suites::voicePicker()
{
    L10n::use(AppLanguage::English);
    filters();
    picks();
    clicks();
    samples();
}
