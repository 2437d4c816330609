/*
 * Edits a list of words in a table whose cells are line edits. Typing changes `m_rows` only; when
 * the editing of a field ends, `commit` puts the rows that have a word into `m_stored` and hands
 * them to the form. Settings that come from the form go through `show`, which rebuilds the table
 * only if they differ from `m_stored`. The fields know their row by its number, so adding or
 * removing a row first calls `leaveField` and then makes the cells anew.
 */
#include "windows/settings/VocabularyPane.h"

#include <QLayout>
#include <QLineEdit>
#include <QShortcut>

#include "panel/controls/Form.h"
#include "panel/look/Fonts.h"

namespace {

bool hasNoWord(const VocabEntry& entry)
{
    return entry.term.trimmed().isEmpty();
}

}

VocabularyPane::VocabularyPane(PrefsForm& form)
    : m_form(form)
    , m_table(new ListTable({ { "term", L("Word"), 190 }, { "say", L("Reading says"), 230 } }, 24))
    , m_remove(Form::smallButton("–", L("Remove")))
{
    m_table->setAccessibleName(L("Vocabulary"));
    m_table->setFixedHeight(220);
    m_table->makeCell = [this](int row, int column) { return cell(row, column); };
    m_table->onSelect = [this] { m_remove->setEnabled(m_table->selectedRow().has_value()); };
    QWidget* list = Form::column({ m_table }, 0);
    list->layout()->setContentsMargins(6, 2, 6, 6);

    BarButton* add = Form::smallButton("+", L("Add a word"));
    QObject::connect(add, &QPushButton::clicked, add, [this] { this->add(); });
    QObject::connect(m_remove, &QPushButton::clicked, m_remove, [this] { removeSelected(); });
    m_remove->setEnabled(false);

    Label* note = Form::note(
        L("Help dictation recognize names and jargon. Set pronunciation under “Reading says” for supported voices."));
    note->setToolTip(Qt::convertFromPlainText(
        L("Names and jargon for dictation to recognise. Add how a word sounds (like “lack uh wah nuh”) to fix how it is "
          "read aloud; that works for English and some other voices, not the Mac's own."),
        Qt::WhiteSpaceNormal));
    m_view =
        Form::page(L("Vocabulary"), { Form::group({}, { list }), Form::line({ add, m_remove, nullptr }, 6), note });
    form.follow([this](const Prefs& prefs) { show(prefs.vocabularyEntries); });
}

QWidget* VocabularyPane::cell(int row, int column)
{
    QString VocabEntry::*const part = column == 0 ? &VocabEntry::term : &VocabEntry::say;
    const QString text = m_rows[size_t(row)].*part;
    auto* field = new QLineEdit(text);
    field->setFrame(false);
    field->setFont(Fonts::system(12));
    field->setFixedHeight(20);
    field->setCursorPosition(0);
    field->setPlaceholderText(column == 0 ? L("word or name") : L("spell how it sounds"));
    field->setAccessibleName(column == 0 ? L("Word") : L("Reading says"));
    m_table->describe(row, column, text);
    QObject::connect(field, &QLineEdit::textChanged, field, [=, this](const QString& typed) {
        // The number of the row was captured when the cell was made, so it holds only until rows
        // move; `reload` must follow then.
        m_rows[size_t(row)].*part = typed.trimmed();
        m_table->describe(row, column, typed);
    });
    // Shared by the two lambdas below, which outlive this call. It moves on each time an editing
    // is finished, so Esc takes back only what was typed since.
    const auto before = std::make_shared<QString>(text);
    QObject::connect(field, &QLineEdit::editingFinished, field, [=, this] {
        *before = field->text();
        commit();
    });
    // Takes back what was typed, and leaves the window to the next Esc.
    const auto giveUp = [=, this] {
        // `setText` also emits `textChanged`, which puts the old text back into `m_rows`. It must
        // come before the focus moves, because that ends the editing and would store what was
        // typed.
        field->setText(*before);
        m_table->setFocus();
    };
    new QShortcut(QKeySequence::Cancel, field, giveUp, Qt::WidgetShortcut);

    QWidget* cell = Form::line({ field }, 0);
    cell->layout()->setContentsMargins(2, 0, 2, 0);
    return cell;
}

// Other settings change while the user types; that must leave the rows alone.
void VocabularyPane::show(const std::vector<VocabEntry>& entries)
{
    // The comparison is with `m_stored` because `m_rows` may be ahead of the settings, by
    // unfinished typing or by a row that has no word yet.
    if (entries == m_stored)
        return;
    m_rows = m_stored = entries;
    reload();
}

void VocabularyPane::reload()
{
    m_table->reload(int(m_rows.size()));
}

void VocabularyPane::commit()
{
    std::vector<VocabEntry> entries = m_rows;
    // Only the copy loses these rows; in the table they stay, to be filled in.
    std::erase_if(entries, hasNoWord);
    if (entries == m_stored)
        return;
    // Set before the form is told, so that `show` finds nothing new if the change comes straight
    // back, and the table keeps its fields.
    m_stored = entries;
    m_form.set(&Prefs::vocabularyEntries, entries);
}

void VocabularyPane::endEditing()
{
    commit();
    if (std::erase_if(m_rows, hasNoWord) > 0)
        reload();
}

// An input method hands over what it still holds when the field loses the keyboard: that must happen while the field's
// row is where it was.
void VocabularyPane::leaveField()
{
    m_table->setFocus();
    commit();
}

void VocabularyPane::add()
{
    leaveField();
    const int row = int(m_rows.size());
    // Nothing is stored yet: `commit` leaves the row out until it has a word.
    m_rows.emplace_back();
    reload();
    m_table->select(row);
    m_table->scrollToBottom();
    // `cell` wraps the field in another widget, so it has to be looked up as a child.
    m_table->cellWidget(row, 0)->findChild<QLineEdit*>()->setFocus();
}

void VocabularyPane::removeSelected()
{
    leaveField();
    const std::optional<int> row = m_table->selectedRow();
    if (!row)
        return;
    m_rows.erase(m_rows.begin() + *row);
    reload();
    // If the removed row had no word, the settings never held it, and this finds nothing to store
    // on its account.
    commit();
}
