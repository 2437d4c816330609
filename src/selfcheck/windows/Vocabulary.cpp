/*
 * Drives the Vocabulary pane of the Settings window with made-up clicks and keys, then checks
 * which entries it saves and whether an empty row fits in each interface language. A check opens a
 * pane on a few entries, edits a cell and compares the saved preferences with what was typed. Keys
 * go to the widget that has the focus, so a click on + or type() has to put it in a cell first.
 * The interface language is shared by the whole program, and the loop over the languages ends by
 * setting English.
 */
#include <QHeaderView>
#include <QJsonDocument>
#include <QJsonObject>
#include <QKeyEvent>
#include <QLineEdit>

#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

Prefs with(const std::vector<VocabEntry>& entries)
{
    Prefs prefs;
    prefs.vocabularyEntries = entries;
    return prefs;
}

// The member pointer picks the part of each entry to collect, so the same helper compares terms,
// respellings and languages.
QStringList all(const Prefs& prefs, QString VocabEntry::*part = &VocabEntry::term)
{
    QStringList texts;
    for (const VocabEntry& entry : prefs.vocabularyEntries)
        texts += entry.*part;
    return texts;
}

void press(Qt::Key key, const QString& text = {})
{
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, text);
    // With nothing focused the key is dropped silently, and the check that follows has to notice.
    if (QWidget* focused = QApplication::focusWidget())
        QApplication::sendEvent(focused, &event);
}

struct Vocabulary : OpenSettings {
    explicit Vocabulary(const Prefs& prefs)
        : OpenSettings("Vocabulary", prefs)
        , table(*find<ListTable>())
    {
    }

    QLineEdit* field(int row, int column) const
    {
        // A cell without a widget, or a row that does not exist, gives null, which callers use to
        // tell that a row is missing.
        const QWidget* cell = table.cellWidget(row, column);
        return cell ? cell->findChild<QLineEdit*>() : nullptr;
    }

    void type(int row, int column, const QString& text) const
    {
        // Focus comes first because press() sends to the focused widget. Selecting everything
        // makes the typed text replace the old one instead of joining it.
        field(row, column)->setFocus();
        field(row, column)->selectAll();
        press(Qt::Key_unknown, text);
    }

    bool isReachable(const QWidget* view) const
    {
        // Takes the topmost widget at the view's centre and asks whether it is the view or lies
        // inside it. Something covering the view, or nothing there, gives false.
        return view->isAncestorOf(window.childAt(view->mapTo(&window, view->rect().center())));
    }

    void expect(const QString& name, const QStringList& expected, QString VocabEntry::*part = &VocabEntry::term) const
    {
        // If the pane has saved nothing at all the check fails too, even when the expected list is
        // empty.
        check(name, saved && all(*saved, part) == expected,
            [&] { return "saved " + (saved ? UnitTests::described(all(*saved, part)) : "nothing"); });
    }

    ListTable& table;
};

void emptyRowIsWhole(const QString& language)
{
    const Vocabulary pane(with({ {} }));
    for (const QString identifier : { "term", "say" }) {
        const int column = *pane.table.columnNamed(identifier);
        const auto name = [&](const char* what) { return QString("the %1 %2 (%3)").arg(identifier, what, language); };
        const QLineEdit* field = pane.field(0, column);
        const int needed = field->fontMetrics().horizontalAdvance(field->placeholderText()) + 16;     // with its insets
        // An empty placeholder would fit any width, so it counts as a failure. A text 84 wide
        // needs 100 and fails in a field of 99.
        check(name("placeholder is whole"), !field->placeholderText().isEmpty() && needed <= field->width(), [&] {
            return QString("\"%1\" needs %2 pt, has %3").arg(field->placeholderText()).arg(needed).arg(field->width());
        });
        // Both rectangles are in the coordinates of the field's parent, so their centres can be
        // compared. In a cell 30 high, a field 21 high at y 4 has its centre at 14.5 against 15
        // and passes. One 28 high fails, as a field stretched over its cell would be centred
        // anyway.
        const QRectF cell = field->parentWidget()->rect();
        const QRectF place = field->geometry();
        check(name("field is centred in its row"),
            place.height() < cell.height() - 2 && std::abs(place.center().y() - cell.center().y()) <= 0.5,
            [&] { return "field " + UnitTests::described(place) + " in " + UnitTests::described(cell); });
        check(name("header is whole"),
            pane.table.horizontalHeader()->sectionSizeHint(column) <= pane.table.columnWidth(column));
    }
}

// Returns what the pane saved last, or the initial preferences if it saved nothing, so the caller
// can go on either way.
Prefs addsAWord()
{
    const Prefs initial = with({ { "Lackawanna", "lack uh wah nuh", "en" } });
    Vocabulary pane(initial);
    QPushButton* add = pane.find<QPushButton>("+");
    check("a click on the Vocabulary + reaches it", pane.isReachable(add));
    check("a click on the Vocabulary table reaches it", pane.isReachable(&pane.table));
    add->click();
    const auto rows = [&] { return QString::number(pane.table.rowCount()) + " rows"; };
    check("+ adds a row", pane.table.rowCount() == 2, rows);
    check("the added row is selected", pane.table.selectedRow() == 1);
    QLineEdit* word = pane.field(1, 0);
    check("the added row has an empty word field", word && word->text().isEmpty() && word->hasFocus());
    // The steps below type into this field, and type() does not check for null.
    if (!word)
        return initial;

    press(Qt::Key_Return);
    check("an empty added row stays while it is edited", pane.table.rowCount() == 2, rows);
    check("an empty row is not saved", all(pane.saved.value_or(initial)) == QStringList { "Lackawanna" });

    pane.type(1, 0, " Scranton ");
    // These preferences still hold one entry, so a pane that rebuilt its table from them would
    // lose the added row and its half-typed word.
    Prefs faster = initial;
    faster.speed = 2;
    pane.window.follow(faster);     // a change elsewhere, in the middle of the word
    press(Qt::Key_Return);
    pane.expect("a word typed in the added row is saved", { "Lackawanna", "Scranton" });
    pane.expect("an entry keeps its language", { "en", "" }, &VocabEntry::lang);
    return pane.saved.value_or(initial);
}

}

void Suites::vocabularyAdd()
{
    // Goes through JSON text and back, so a part that is not written or not read shows up here.
    const Prefs saved = Prefs::fromJson(QJsonDocument::fromJson(addsAWord().toJson()).object());
    check("the added word survives a save and load", all(saved) == QStringList { "Lackawanna", "Scranton" });
    {
        const Vocabulary reopened(saved);
        const QLineEdit* word = reopened.field(1, 0);
        check("Settings reopened lists the added word", word && word->text() == "Scranton",
            [&] { return word ? word->text() : "no second row"; });
    }
    for (const AppLanguage language : AppLanguages::kAll) {
        // Set before the pane is made, which takes its texts in the language then in force.
        L10n::use(language);
        emptyRowIsWhole(AppLanguages::rawValue(language));
    }
    L10n::use(AppLanguage::English);
}

void Suites::vocabularyCommitsOnEndEditing()
{
    // Each way to end an edit is tried on an added row and on the respelling of an existing one.
    const std::pair<QString, void (*)(Vocabulary&)> ways[] = {
        { "Tab", [](Vocabulary&) { press(Qt::Key_Tab); } },
        { "a click elsewhere", [](Vocabulary& pane) { pane.window.focusWidget()->clearFocus(); } },
        { "closing the window", [](Vocabulary& pane) { pane.window.close(); } },
    };
    const Prefs one = with({ { "Mina", {}, {} } });
    for (const auto& [way, end] : ways) {
        {
            // The inner braces close this pane before the next one opens, so the keys of the
            // second part cannot land in the first window.
            Vocabulary pane(one);
            pane.find<QPushButton>("+")->click();
            press(Qt::Key_unknown, "Joon");
            end(pane);
            pane.expect("a word typed in Vocabulary is saved when " + way + " ends the edit", { "Mina", "Joon" });
        }
        Vocabulary pane(one);
        pane.type(0, 1, "Choi");
        end(pane);
        pane.expect(
            "a respelling typed in Vocabulary is saved when " + way + " ends the edit", { "Choi" }, &VocabEntry::say);
    }

    Vocabulary pane(with({ { "Mina", {}, {} }, { "CPZM", {}, {} } }));
    pane.type(0, 0, "Joo");
    QLineEdit* field = pane.field(0, 0);
    // Adds a letter when the editing ends, as an input method does with its last syllable.
    QObject::connect(field, &QLineEdit::editingFinished, field, [field] { field->insert("n"); });
    // The field ends up as "Joon" while its row goes away. A commit that came after the removal
    // and went by row number would write it over "CPZM", which has moved up to row 0.
    pane.find<QPushButton>("–")->click();
    pane.expect("– while editing a row removes that row and leaves the next alone", { "CPZM" });
}
