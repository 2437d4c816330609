/*
 * Turns the search text, the gender segment and the language menu into a list of rows, and clicks
 * and keys into picks and samples. Every change of a filter ends in rebuild(), which copies the
 * controls' state into m_choice, asks it for rows and hands them to the table. The table and the
 * preview know a voice only by its index in m_rows, so the sample is stopped whenever the rows are
 * replaced. A pick changes just the marks and leaves the rows as they are.
 */
#include "panel/voices/VoicePickerController.h"

#include <algorithm>

#include <QBoxLayout>
#include <QKeyEvent>

#include "engine/VoiceCatalog.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Label.h"
#include "panel/controls/PopUpButton.h"
#include "panel/controls/SearchField.h"
#include "panel/controls/SegmentedControl.h"
#include "panel/voices/VoiceTable.h"

namespace {

// Indexed by the selected segment, so the order must match the labels given to m_gender. The
// values are compared with the gender of a voice and therefore stay untranslated.
constexpr const char* kGenders[] = { "", "Female", "Male" };
const QString kYours = QStringLiteral("yours");
const QString kAll = QStringLiteral("all");

}

VoicePickerController::VoicePickerController(const QString& selected, const std::set<QString>& current,
    const std::vector<QString>& declared, const std::optional<QString>& fixedLanguage, QWidget* parent)
    : PaperView(parent)
    , m_selected(selected)
    , m_search(new SearchField(L("Search voices")))
    , m_gender(new SegmentedControl({ L("All"), L("Female"), L("Male") }))
    , m_languageMenu(new PopUpButton)
    , m_table(new VoiceTable)
    , m_note(new Label({}, { .size = 11 }, SystemColor::kSecondaryLabel))
{
    // Must be set before build(), because filling the language menu already asks the catalog for
    // its codes.
    m_choice.catalog = &VoiceCatalog::shared();
    m_choice.declared = declared;
    m_choice.current = current;
    // The selected voice is marked as in use even when the caller's set lacks it.
    m_choice.current.insert(selected);
    // The scope becomes that single code, so rows() looks at no other language. Declaring it too
    // keeps a pick from being reported as an added language.
    if (fixedLanguage) {
        m_choice.declared = { *fixedLanguage };
        m_choice.scope = *fixedLanguage;
    }

    setFill(Paper::background);
    setRadius(9);
    build(!fixedLanguage);
    rebuild();
}

void VoicePickerController::build(bool choosesLanguage)
{
    m_note->setYields(true);
    m_languageMenu->setYields(true);
    m_languageMenu->setVisible(choosesLanguage);
    if (choosesLanguage)
        fillLanguageMenu();

    connect(m_search, &SearchField::textChanged, this, &VoicePickerController::rebuild);
    m_gender->onSelect = [this](int) { rebuild(); };
    m_languageMenu->onSelect = [this](int) { chooseLanguages(m_languageMenu->selectedValue().toString()); };
    m_table->onRow = [this](int row) { rowClicked(row); };
    m_table->onPlay = [this](int row) { playTapped(row); };
    // Asked at each paint, so a change in the preview needs no more than a repaint of the
    // viewport.
    m_table->playSymbol = [this](int row) { return m_preview.symbol(row); };
    m_preview.onChange = [this] { m_table->viewport()->update(); };
    m_preview.onNote = [this](const QString& text) { m_note->setText(text); };

    auto* filters = new QHBoxLayout;
    filters->setContentsMargins(12, 14, 12, 10);
    filters->addWidget(m_gender);
    filters->addStretch();
    filters->addWidget(m_languageMenu);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 12, 0, 10);
    layout->setSpacing(0);
    // Only the table gets a stretch factor, so it takes the height that the other rows leave.
    const auto inset = [&](QWidget* view, int left, int right) {
        auto* row = new QHBoxLayout;
        row->setContentsMargins(left, 0, right, 0);
        row->addWidget(view);
        layout->addLayout(row, view == m_table ? 1 : 0);
    };
    inset(m_search, 12, 12);
    layout->addLayout(filters);
    inset(m_table, 4, 0);
    layout->addSpacing(6);
    inset(m_note, 12, 12);
}

void VoicePickerController::fillLanguageMenu()
{
    std::vector<PopUpButton::Item> items { { L("Your languages"), kYours }, { L("All languages"), kAll },
        PopUpButton::Item::separator() };
    // The codes arrive with the declared languages first and the others sorted by name; the menu
    // keeps that order.
    for (const QString& code : m_choice.languages(VoicePickerRows::AllLanguages()))
        items.push_back({ m_choice.languageName(code), code });
    m_languageMenu->setItems(std::move(items));
}

void VoicePickerController::chooseLanguages(const QString& value)
{
    // An empty value, as from an item without one, falls back to the user's languages.
    if (value == kAll)
        m_choice.scope = VoicePickerRows::AllLanguages();
    else if (value == kYours || value.isEmpty())
        m_choice.scope = VoicePickerRows::YourLanguages();
    else
        m_choice.scope = value;
    rebuild();
}

void VoicePickerController::showEvent(QShowEvent*)
{
    m_search->setFocus();
    const auto selected = std::find_if(m_rows.begin(), m_rows.end(),
        [this](const PickerRow& row) { return row.voice && row.voice->id == m_selected; });
    if (selected == m_rows.end())
        return;
    const int row = int(selected - m_rows.begin());
    // Shows some neighbours of the selected voice, clamped to the list. Row 10 of 40 reveals 13,
    // then 9; the last row, 39, reveals 39, then 38. The row above comes second, so it wins if the
    // view is too low for both.
    m_table->reveal(std::min(row + 3, int(m_rows.size()) - 1));
    m_table->reveal(std::max(row - 1, 0));
}

// Gets the keys that the search field does not use itself.
void VoicePickerController::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Down:
        return m_table->pointBeyond(1);
    case Qt::Key_Up:
        return m_table->pointBeyond(-1);
    case Qt::Key_Return:
    case Qt::Key_Enter:
        // With no row pointed at, voiceRow() refuses the index and the key does nothing.
        return event->modifiers() & Qt::ShiftModifier ? playTapped(m_table->pointed()) : rowClicked(m_table->pointed());
    default:
        PaperView::keyPressEvent(event);
    }
}

void VoicePickerController::rebuild()
{
    m_choice.search = m_search->text();
    m_choice.gender = kGenders[m_gender->selected()];
    m_rows = m_choice.rows();
    m_preview.stop();     // its row may be another voice's now
    m_table->setRows(m_rows, m_choice.current);

    // The label also carries messages of the preview and of picks, so only this method's own text
    // is cleared here.
    const QString nothing = L("No voices match.");
    if (m_rows.empty())
        m_note->setText(nothing);
    else if (m_note->text() == nothing)
        m_note->clear();
}

// Null for a heading and for an index outside the list. The pointer leads into m_rows and is valid
// until the next rebuild().
const PickerRow* VoicePickerController::voiceRow(int row) const
{
    return row >= 0 && row < int(m_rows.size()) && m_rows[size_t(row)].voice ? &m_rows[size_t(row)] : nullptr;
}

void VoicePickerController::rowClicked(int index)
{
    const PickerRow* row = voiceRow(index);
    if (!row)
        return;
    // `row` is still read after this call, so the callback must not cause a rebuild().
    tell(onPick, row->voice->id);
    const bool added = m_choice.pick(*row);
    m_note->setText(added ? L("Added %@ to your languages", m_choice.languageName(row->code)) : QString());
    // Only the marks are new. A language just added takes its place among the declared ones at the
    // next rebuild().
    m_table->setRows(m_rows, m_choice.current);
}

void VoicePickerController::playTapped(int index)
{
    if (const PickerRow* row = voiceRow(index))
        m_preview.toggle(index, { row->code, row->voice->provider, row->voice->id });
}
