/*
 * Drives an open settings window and its editors as a user would and compares what they report,
 * store or show with what is expected. Controls are clicked or set in code, and the edit arrives
 * as a whole Prefs value in `settings.saved`, which stays empty until the first change. One suite
 * covers links, controls and list editing, while the SettingsChecks functions look at the
 * histories and the Dictation pane. Many steps build on the state left by the step before, so
 * their order within a function matters.
 */
#include <QJsonDocument>
#include <QJsonObject>
#include <QSlider>

#include "platform/system/LoginItem.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/SampleHistory.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/settings/HighlightPicker.h"

using UnitTests::check;

namespace {

// Both functions of SettingsChecks loop over this table; the text serves only to name the checks.
constexpr std::pair<HistoryKind, const char*> kHistories[] = { { HistoryKind::Dictations, "dictations" },
    { HistoryKind::Readings, "readings" } };

void links()
{
    using Link = SettingsWindow::Link;
    // Scheme and host match in either case and a closing slash is dropped. Percent escapes are
    // decoded, so read%20aloud becomes "read aloud". The first path segment is the pane, the
    // second is lowercased and names the item within it, and a third is ignored:
    // connections/Obsidian/more gives "connections" and "obsidian". Without a path the pane is
    // General.
    const std::pair<const char*, std::optional<Link>> cases[] = {
        { "quorvane://settings", Link { "General" } },
        { "QUORVANE://Settings/languages/", Link { "languages" } },
        { "quorvane://settings/read%20aloud", Link { "read aloud" } },
        { "quorvane://settings/connections/Obsidian/more", Link { "connections", "obsidian" } },
        { "quorvane://connect", std::nullopt },
        { "https://settings/general", std::nullopt },
    };
    for (const auto& [url, expected] : cases)
        check(QString("the link %1").arg(url), SettingsWindow::deepLink(QUrl(url)) == expected);

    OpenSettings settings("Connected Apps");
    // One check covers both halves: the window was opened under another name for Connections, and
    // the failed select must leave that pane current.
    settings.window.select("nowhere");
    check(
        "another name of a pane leads to it, an unknown one nowhere", settings.window.currentTabID() == "Connections");
}

// Whatever a control changes must reach the live settings, and nothing else may.
void everyControlIsTakenOver()
{
    OpenSettings settings("General");
    check("showing the settings reports no change", !settings.saved);
    QStringList lost;
    int edits = 0;
    // Runs one change and compares the preferences around it. `after.fromSettings(before)` takes
    // over just the fields the settings own and keeps the rest from `before`, so a control whose
    // field is not among them makes the result differ from `after` and lands in `lost`. A change
    // that leaves the value as it was adds nothing to `edits`.
    const auto use = [&](const QWidget* control, const std::function<void()>& change) {
        const Prefs before = settings.saved.value_or(Prefs());
        change();
        const Prefs after = settings.saved.value_or(Prefs());
        edits += after != before;
        if (after.fromSettings(before) != after)
            lost += control->accessibleName();
    };
    for (const char* pane : { "General", "Dictation", "Read Aloud" }) {
        settings.window.select(pane);
        for (QWidget* view : settings.window.findChildren<QWidget*>()) {
            // findChildren walks the whole window, so the visibility test is what limits the run
            // to the pane just selected.
            if (!view->isVisible() || view->accessibleName() == L("Language"))
                continue;
            if (auto* toggle = dynamic_cast<SettingsSwitch*>(view))
                use(view, [&] { toggle->click(); });
            // A popup already at index 1 makes no edit and is not counted.
            if (auto* choice = dynamic_cast<PopUpButton*>(view))
                use(view, [&] { choice->choose(1); });
        }
    }
    auto* slider = settings.find<QSlider>();
    use(slider, [&] { slider->setValue(30); });
    check("the opacity slider at 30 stores 0.3", settings.saved->panelOpacity == 0.3);
    // An empty `lost` alone would also pass if no control had been found, hence the least number
    // of real edits.
    check("each control's change is taken over", lost.isEmpty() && edits >= 11,
        [&] { return QString("%1 edits, lost: %2").arg(edits).arg(lost.join(", ")); });
    check("without a separate shortcut its row is gone", !settings.find<ShortcutRecorder>());

    // Text scale and panel frame play the part of values changed outside the window while it was
    // open; merging the saved edit into them must not bring back older ones.
    Prefs live;
    live.textScale = 1.5;
    live.panelFrame = "{{1, 2}, {300, 400}}";
    const Prefs taken = settings.saved->fromSettings(live);
    check("an edit leaves alone what changed elsewhere", taken.textScale == 1.5 && taken.panelFrame == live.panelFrame);
}

void highlightPicker()
{
    HighlightPicker picker;
    int changes = 0;
    picker.onChange = [&] { changes++; };
    // The names of all checked swatches run together, so two checked at once give a string that
    // equals neither name.
    const auto selected = [&] {
        QString names;
        for (const QPushButton* button : picker.findChildren<QPushButton*>())
            names += button->isChecked() ? button->accessibleName() : QString();
        return names;
    };
    picker.set("#AABBCC");
    check("a colour of one's own selects no swatch", picker.stored() == "#aabbcc" && selected().isEmpty());
    // Five hex digits make no colour, so the picker falls back to green. Since set() is not a
    // user's edit, onChange stays silent.
    picker.set("#12345");
    check("a broken colour shows the default", picker.stored() == "green" && selected() == L("Green") && changes == 0);
    // Uses the preset's own light colour, which the custom path has to recognise. The first call
    // moves from green to violet and reports once; the second finds violet already chosen and
    // reports nothing.
    const QColor violet = ReadingHighlight::resolve("violet").color.resolved(Appearance::Light);
    picker.pickCustom(violet);
    picker.pickCustom(violet);
    check("mixing a preset's colour chooses the preset, once",
        picker.stored() == "violet" && selected() == L("Violet") && changes == 1);
}

void languageOrder()
{
    struct Case {
        const char* name;
        int row, gap;
        const char* expected;     // empty: nothing is reported
    };
    // A gap is counted before the row is taken out: with three rows, gap 0 is above the first and
    // gap 3 below the last. Row 1 therefore stays put for gap 1 and for gap 2. Row 3 lies past the
    // end and must be ignored.
    const Case cases[] = {
        { "the third language dragged to the top", 2, 0, "ko en de " },
        { "the primary language dragged to the end", 0, 3, "de ko en " },
        { "a language dropped just above itself", 1, 1, "" },
        { "a language dropped just below itself", 1, 2, "" },
        { "a row that is gone", 3, 0, "" },
    };
    LanguageListEditor editor(LanguageListEditor::Style::Settings);
    QString reported;
    // Appends rather than assigns, so a change reported twice shows up as a doubled list.
    editor.onChange = [&](const auto& languages) {
        for (const LanguagePref& language : languages)
            reported += language.code + ' ';
    };
    for (const auto& [name, row, gap, expected] : cases) {
        reported.clear();
        // Every case starts from en, de, ko again. The string was cleared before this call, so
        // set() must not report either.
        editor.set({ { "en", Provider::Apple, "a" }, { "de", Provider::Apple, "b" }, { "ko", Provider::Apple, "c" } });
        editor.move(row, gap);
        check(name, reported == expected, [&] { return reported; });
    }

    // The last case moved nothing, so the list is still en, de, ko and `reported` is empty;
    // removing row 0 leaves "de ko ".
    dynamic_cast<ListTable*>(editor.listView()->findChild<QTableWidget*>())->select(0);
    editor.removeSelected();
    check("the selected language is removed", reported == "de ko ", [&] { return reported; });
    // The refusal has to be visible: the list keeps its one entry and the note gives the reason.
    editor.set({ { "en", Provider::Apple, "a" } });
    dynamic_cast<ListTable*>(editor.listView()->findChild<QTableWidget*>())->select(0);
    editor.removeSelected();
    check("the last language stays",
        editor.declared().size() == 1 && editor.note()->text() == L("Keep at least one language."));
}

void workingIndicator()
{
    Prefs prefs;
    check("the working indicator defaults to the spinner", prefs.workingIndicator == HaloWorkingStyle::Spinner);
    prefs.workingIndicator = HaloWorkingStyle::Off;
    OpenSettings settings("Dictation", prefs);
    const PopUpButton* popUp = settings.find<PopUpButton>();
    check("the popup shows Off and is live while the halo is on",
        popUp->selectedIndex() == 2 && popUp->text() == L("Off") && popUp->isEnabled());
    prefs.halo = false;
    // Hands the changed preferences to the window already open, so the popup must react without
    // being built again.
    settings.window.follow(prefs);
    check("the popup is greyed when the halo is off", !popUp->isEnabled());

    // Goes through real JSON text, so the name toJson writes must be one that fromJson reads.
    const auto loaded = [](const QByteArray& json) {
        return Prefs::fromJson(QJsonDocument::fromJson(json).object()).workingIndicator;
    };
    // The halo is off by now, which must not cost the stored choice of style.
    check("the Off choice survives a save and load", loaded(prefs.toJson()) == HaloWorkingStyle::Off);
    prefs.workingIndicator = HaloWorkingStyle::Sweep;
    check("the Sweep choice survives a save and load", loaded(prefs.toJson()) == HaloWorkingStyle::Sweep);
    check("a config without the field gets the spinner", loaded(R"({"halo": true})") == HaloWorkingStyle::Spinner);
    check("an unknown value falls back to the spinner",
        loaded(R"({"workingIndicator": "confetti"})") == HaloWorkingStyle::Spinner);
}

}

void Suites::settingsEdits()
{
    links();
    everyControlIsTakenOver();
    highlightPicker();
    languageOrder();
    // The path holds a space, quotes, a dollar sign, a backslash and a percent sign. The whole is
    // put in quotes; inside, a quote becomes \\", the dollar sign \\$, the backslash four
    // backslashes and the percent sign %%.
    const QString command = platform::LoginItem::command(R"(/a b/"$x"\100%/quorvane)");
    check("no path changes what the login item runs", command == R"("/a b/\\"\\$x\\"\\\\100%%/quorvane")",
        [&] { return command; });
}

void SettingsChecks::historiesFollowTheirStores()
{
    const OpenSettings settings("General");
    // The random id keeps the text from matching an entry that was there already.
    const QString text = "History update " + QUuid::createUuid().toString();
    // Looks for a label whose whole text matches, shown or hidden, so a removed entry's label must
    // really be gone, not just out of sight.
    const auto isListed = [&] {
        return std::ranges::count(settings.window.findChildren<QLabel*>(), text, &QLabel::text) > 0;
    };
    for (const auto& [kind, name] : kHistories) {
        HistoryStore& store = HistoryStore::of(kind);
        store.add(text);
        check(QString("open Settings updates after a new %1 entry").arg(name), isListed());
        // Relies on a new entry standing first in the store, since the id is taken from there.
        store.remove(QUuid(store.items().front().id));
        check(QString("open Settings removes a deleted %1 entry").arg(name), !isListed());
    }
}

void SettingsChecks::dictationPane()
{
    {
        // The inner scope closes this window before workingIndicator opens another.
        OpenSettings settings("Dictation");
        SettingsWindow& window = settings.window;
        const std::vector<HistoryItem> sample = SampleHistory::items(AppLanguage::English);
        window.history(HistoryKind::Dictations).setSample(sample);
        check("a Settings window given a sample history lists only it",
            window.history(HistoryKind::Dictations).items() == sample);

        // Toggle comes first, so that the click on Push has to turn back a value known to be set.
        // The checks test `saved` before reading it, as it is empty until an edit arrives.
        settings.find<QPushButton>(L("Toggle"))->click();
        check("Toggle selection saves toggle dictation", settings.saved && settings.saved->toggleDictation);
        settings.find<QPushButton>(L("Push"))->click();
        check("Push selection saves push dictation", settings.saved && !settings.saved->toggleDictation);
        settings.find<SettingsSwitch>(L("Keep transcript on clipboard"))->click();
        check("the clipboard switch saves retention", settings.saved && settings.saved->keepTranscriptOnClipboard);

        for (const auto& [kind, name] : kHistories) {
            // Has to do two things at once: switch to the pane that holds this history and expand
            // it there.
            window.showHistory(kind);
            check(QString("home opens expanded %1 history").arg(name),
                window.history(kind).isExpanded() && settings.find<QPushButton>(L("Clear"))
                    && window.currentTabID() == (kind == HistoryKind::Dictations ? "Dictation" : "Read Aloud"));
        }
    }
    workingIndicator();
}
