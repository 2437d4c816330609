/*
 * Measures laid-out settings widgets in every app language to see that nothing is cut off,
 * misaligned or left without a name, and checks how languages and voices are grouped in menus. The
 * suite switches the global language and then runs four groups of measurements, which build their
 * own tables or windows so that the texts are made in that language. The earlier language is put
 * back before the menu checks. Geometry is read after a layout has been forced, since fresh
 * widgets have no final sizes.
 */
#include <cmath>
#include <memory>

#include <QAccessible>
#include <QLayout>

#include "engine/VoiceMenus.h"
#include "platform/sound/SystemVoices.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/languages/LanguageCells.h"

using UnitTests::check;

namespace {

using Style = LanguageListEditor::Style;

// A table of languages at its least width, with the same name and buttons in every row.
std::unique_ptr<ListTable> table(
    const QString& name, int rows, const QString& symbol = "play.fill", bool improve = true)
{
    std::unique_ptr<ListTable> table(LanguageListEditor::makeTable());
    // The lambda stays in the table after this function returns, so it captures by copy. Column 0
    // gets the name, with the primary star in row 0 alone; the other columns get the buttons.
    table->makeCell = [=](int row, int column) {
        return column == 0 ? LanguageCells::settingsName(name, row == 0) : new PreviewCell(symbol, improve);
    };
    table->resize(table->minimumSize());
    table->reload(rows);
    // Lets show() run, and with it the layout, without a window appearing on the screen.
    table->setAttribute(Qt::WA_DontShowOnScreen);
    table->show();
    WindowPicture::layOut(*table);
    return table;
}

// Returns the first descendant of the wanted type, not the cell itself, or null if there is none.
// The dynamic_cast over all child widgets also works for classes that do not declare Qt's
// meta-object. Null is a useful answer here: it tells that a row has no star.
template <typename View> View* find(const QWidget* cell)
{
    for (QWidget* child : cell->findChildren<QWidget*>())
        if (auto* view = dynamic_cast<View*>(child))
            return view;
    return nullptr;
}

void buttonCells(const QString& language)
{
    const std::pair<QString, bool> fixtures[] = { { "play.fill", true }, { "stop.fill", true }, { "ellipsis", true },
        { "play.fill", false } };
    for (const auto& [symbol, improve] : fixtures) {
        const auto list = table("Korean (South Korea)", 1, symbol, improve);
        const QWidget* cell = list->cellWidget(0, 2);
        const auto buttons = cell->findChildren<QPushButton*>();
        // The button count is tested first, so `last()` is read only on a list of the expected
        // length.
        check(QString("button cell holds ▶ %1 (%2, %3)").arg(improve ? "and Improve…" : "only", symbol, language),
            buttons.size() == (improve ? 2 : 1) && find<BarButton>(cell)->symbol()->exists()
                && (!improve || buttons.last()->text() == L("Improve…")));
        // The hint is the width the cell asks for, while the column has what the table's least
        // width leaves it. A larger hint would mean squeezed or clipped buttons.
        const int needed = cell->sizeHint().width();
        check(QString("button cell fits its column (settings, %1%2, %3)")
                  .arg(symbol, improve ? " + Improve…" : "", language),
            needed <= list->columnWidth(2),
            [&] { return QString("needs %1 pt, cell is %2").arg(needed).arg(list->columnWidth(2)); });
    }
}

// The fixed list gives a machine with few voices a broad set of names to measure; the installed
// voices add whatever else this system offers. Duplicates are dropped, so a code is measured once.
QStringList allCodes()
{
    QStringList codes = QString("ar-001 bg-BG bn-IN ca-ES cs-CZ da-DK de-DE el-GR en-AU en-GB en-IE en-IN en-US en-ZA "
                                "es-ES es-MX es-419 fi-FI fr-CA fr-FR he-IL hi-IN hr-HR hu-HU id-ID it-IT ja-JP kk-KZ "
                                "kn-IN ko-KR lt-LT ms-MY nb-NO nl-BE nl-NL pl-PL pt-BR pt-PT ro-RO ru-RU sk-SK sl-SI "
                                "sv-SE ta-IN te-IN th-TH tr-TR uk-UA vi-VN zh-CN zh-HK zh-TW")
                            .split(' ');
    for (const platform::SystemVoice& voice : platform::systemVoices())
        codes += voice.language;
    codes.removeDuplicates();
    return codes;
}

void primaryMarkFits(const QString& language)
{
    const QStringList codes = allCodes();
    // One table serves all codes. setCellWidget replaces the name cell and the table deletes the
    // former one, so pointers into a cell are good for one round of the loop.
    const auto list = table({}, 1);
    QStringList problems;
    // Starts at the largest int, so the last check passes if no name had to be shortened.
    int narrowest = std::numeric_limits<int>::max();
    for (const QString& code : codes) {
        list->setCellWidget(0, 0, LanguageCells::settingsName(ProviderRegistry::displayName(code), true));
        const QWidget* cell = list->cellWidget(0, 0);
        // The new cell has not been laid out yet; without this the positions read below would not
        // be the final ones.
        cell->layout()->activate();
        // QRectF puts the right edge at x plus width, where QRect gives one less. A star at 4 that
        // is 12 wide ends at 16, so a name starting at 16 passes and one at 15 counts as
        // overlapping.
        const QRectF star = find<PrimaryMark>(cell)->geometry();
        const Label* label = find<Label>(cell);
        const QRectF name = label->geometry();
        const QRectF bounds = cell->rect();
        // A code is listed with the first fault found. Centres may differ by up to 1, which allows
        // for halves: a name 17 high at y 5 in a row 28 high has its centre at 13.5 against 14 and
        // passes.
        if (star.width() < PrimaryMark::kWidth || !bounds.contains(star))
            problems += code + ": star outside its cell";
        else if (name.left() < star.right() || !bounds.contains(name))
            problems += code + ": name over the star or outside its cell";
        else if (std::abs(name.center().y() - bounds.center().y()) > 1
            || std::abs(star.center().y() - name.center().y()) > 1)
            problems += code + ": name or star off the middle of the row";
        // A name that fits says nothing about the least room there is; a shortened one has used
        // all it was given.
        if (label->naturalWidth() > label->width())
            narrowest = std::min(narrowest, label->width());
    }
    check("primary star is never cut off (" + language + ")", problems.isEmpty(), [&] {
        return QString("%1 of %2 names: %3").arg(problems.size()).arg(codes.size()).arg(problems.mid(0, 3).join("; "));
    });
    check("a primary language's name keeps room beside the star (" + language + ")", narrowest >= 110,
        [&] { return QString("narrowest name %1 pt").arg(narrowest); });
}

void primaryMarkAligns(const QString& language)
{
    const QString name = ProviderRegistry::displayName("en-US");
    const auto list = table(name, 2);
    const QWidget* first = list->cellWidget(0, 0);
    const QWidget* second = list->cellWidget(1, 0);
    // May be null, so both checks test it before reading it and fail if the star is missing.
    PrimaryMark* star = find<PrimaryMark>(first);
    check("only the primary row has a star (" + language + ")", star && !find<PrimaryMark>(second));
    check("primary star labelled for screen readers and hover (" + language + ")",
        star && star->toolTip() == L("Primary language")
            && QAccessible::queryAccessibleInterface(star)->text(QAccessible::Name) == L("Primary language"));
    const Label* label = find<Label>(first);
    // The second row has no star, so equal positions mean that its name is indented by the room a
    // star would take.
    check("names line up under the primary star (" + language + ")", label->x() == find<Label>(second)->x(),
        [&] { return QString("primary name at %1, next at %2").arg(label->x()).arg(find<Label>(second)->x()); });
    check(QString("the en-US primary \"%1\" is not truncated (%2)").arg(name, language),
        label->naturalWidth() <= label->width(),
        [&] { return QString("name needs %1 pt, has %2").arg(label->naturalWidth()).arg(label->width()); });
}

void panesFitWindow(const QString& language)
{
    OpenSettings settings("Languages");
    SettingsWindow& window = settings.window;
    const ListTable* list = settings.find<ListTable>();
    // The table's right edge in window coordinates, which takes in whatever lies to the left of
    // it.
    const int end = list->mapTo(&window, QPoint(list->width(), 0)).x();
    // A table ending at 562 needs a window at least 600 wide. The second bound keeps the table
    // from passing merely because it was squeezed.
    check("languages table fits the Settings window with its margin (" + language + ")",
        end + 38 <= window.width() && list->width() >= 528, [&] {
            return QString("table %1 pt wide ends at %2, window opens %3 wide")
                .arg(list->width())
                .arg(end)
                .arg(window.width());
        });

    QStringList tooWide, nameless;
    for (const QString& pane : window.tabIDs()) {
        window.select(pane);
        // Repeated for each pane, because the fitting width and the visible controls depend on the
        // one now shown.
        WindowPicture::layOut(window);
        if (window.fittingWidth() > window.width())
            tooWide += QString("%1 %2").arg(pane).arg(window.fittingWidth());
        for (QWidget* view : window.findChildren<QWidget*>()) {
            // Asks for a name on what the Tab key reaches. A widget with a focus proxy hands the
            // focus on, so it is left out. The class name is noted because a nameless control has
            // little else to be found by.
            if (view->isVisible() && view->focusPolicy() & Qt::TabFocus && !view->focusProxy()
                && QAccessible::queryAccessibleInterface(view)->text(QAccessible::Name).isEmpty())
                nameless += pane + ": " + view->metaObject()->className();
        }
    }
    check("every Settings pane fits the width the window opens at (" + language + ")", tooWide.isEmpty(),
        [&] { return QString("opens %1; %2").arg(window.width()).arg(tooWide.join(", ")); });
    check("every control of Settings has a name (" + language + ")", nameless.isEmpty(),
        [&] { return nameless.join(", "); });
}

void addMenu()
{
    // Korean has a voice from each provider and Supertonic as its own; German has Apple alone.
    // This difference is what must put them into separate groups.
    const VoiceOption mira { "st_ko_F3", "Mira", Provider::Supertonic, 0, {}, {} };
    const VoiceOption yuna { "com.apple.voice.compact.ko-KR.Yuna", "Yuna", Provider::Apple, 1, {}, {} };
    const LanguageCapability korean { "ko-KR", "Korean", { mira, yuna }, Provider::Supertonic, {}, false };
    const LanguageCapability german { "de-DE", "German", { yuna }, Provider::Apple, {}, true };
    const auto groups = LanguageListEditor::addMenuGroups({ korean, german });
    // The group must hold exactly this one language, so the check for German also fails if Korean
    // turns up a second time under the Apple voices.
    const auto holds = [&](const QString& title, const LanguageCapability& language) {
        const auto group = std::ranges::find(groups, title, &LanguageListEditor::MenuGroup::title);
        return group != groups.end() && group->languages == std::vector { language };
    };
    check("a Supertonic language can be added, under advanced voices", holds(L("Advanced voices"), korean));
    check("a language of the system alone is under its voices", holds(L("Apple voices"), german));
    check("no empty add-menu sections", LanguageListEditor::addMenuGroups({ german }).size() == 1);

    // Both voices are British but come from different providers. The Apple heading, made of
    // provider and accent, has to occur exactly once.
    const auto sections = ProviderRegistry::sections(
        { { "a", "Daniel", Provider::Apple, 1, {}, "British" }, { "b", "Lily", Provider::Kokoro, 0, {}, "British" } });
    check("the picker names the system's voices",
        Providers::pickerHeading(Provider::Apple) == L("Apple voices")
            && std::ranges::count(sections, L("Apple · %@", L("British")), &ProviderRegistry::VoiceSection::heading)
                == 1,
        [] { return Providers::pickerHeading(Provider::Apple); });
}

}

void Suites::settingsLayout()
{
    const auto onboarding = LanguageListEditor::columns(Style::Onboarding);
    check(
        "onboarding's language list has no voice column", onboarding.size() == 1 && onboarding[0].identifier == "lang");
    for (const char* symbol : PrimaryMark::kSymbols)
        check(QString("primary star symbol %1 exists").arg(symbol), Symbol { symbol }.exists());

    const AppLanguage before = L10n::language();
    for (const AppLanguage language : AppLanguages::kAll) {
        L10n::use(language);
        // The four functions share one signature and can stand in one list. The language's code
        // goes into the names of their checks, to tell the runs apart.
        for (const auto group : { buttonCells, primaryMarkFits, primaryMarkAligns, panesFitWindow })
            group(AppLanguages::rawValue(language));
    }
    L10n::use(before);
    addMenu();
}
