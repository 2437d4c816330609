/*
 * Keeps an edited copy of the user's languages and draws it as table rows, made from that copy and
 * the voice catalogue. An edit changes the copy first, then rebuilds the rows if their order or
 * number has changed, and then reports the whole list to the host; a list that the host sets is
 * not reported back. A download runs through installBetterVoices, a catalogue refresh and
 * takeInstalledVoice, which may change the voice. Answers to alerts, refreshes and installs pass
 * through one lifetime, which ends with the editor.
 */
#include "windows/languages/LanguageListEditor.h"

#include <algorithm>

#include <QBoxLayout>
#include <QCollator>
#include <QGuiApplication>

#include "engine/EngineExtras.h"
#include "engine/Supervisor.h"
#include "engine/VoiceCatalog.h"
#include "engine/VoiceMenus.h"
#include "foundation/Tell.h"
#include "panel/controls/BrandButton.h"
#include "panel/controls/Form.h"
#include "panel/controls/PopUpAccess.h"
#include "panel/controls/TypeAheadMenu.h"
#include "panel/look/Paper.h"
#include "panel/voices/VoicePickerButton.h"
#include "platform/sound/Beep.h"
#include "platform/tasks/MainLoop.h"
#include "windows/languages/BetterVoices.h"
#include "windows/languages/LanguageCells.h"

namespace {

using Style = LanguageListEditor::Style;

// The values are column positions and must follow the order in columns(). Onboarding has the first
// column alone, so only names are made there.
enum Column { Name, Voice, Status };

QWidget* framed(ListTable* table, Style style)
{
    auto* frame = new PaperView;
    auto* layout = new QVBoxLayout(frame);
    layout->addWidget(table);
    if (style == Style::Settings) {     // it lies on a card of the pane
        layout->setContentsMargins(6, 2, 6, 6);
        return frame;
    }
    layout->setContentsMargins(6, 6, 6, 6);
    frame->setFill(Color::pair(Color::white(0, 0.05), Color::white(1, 0.06)));
    frame->setRadius(10);
    return frame;
}

QPushButton* button(Style style, const QString& sign, const QString& name)
{
    if (style == Style::Settings)
        return Form::smallButton(sign, name);
    return new BrandButton(name, false);
}

// Names the languages in the present interface language: the catalogue may have been made in another one.
std::vector<LanguageCapability> named(std::vector<LanguageCapability> languages)
{
    for (LanguageCapability& language : languages)
        language.name = ProviderRegistry::displayName(language.code);
    return languages;
}

std::vector<LanguageCapability> capabilitiesOf(const LanguageListEditor::Languages& declared)
{
    std::vector<LanguageCapability> found;
    // An unknown code still gets an empty entry, so that entry n describes language n: statusCell
    // indexes the result by row.
    for (const LanguagePref& language : declared)
        found.push_back(VoiceCatalog::shared().capability(language.code).value_or(LanguageCapability()));
    return named(found);
}

std::vector<LanguageCapability> byName(std::vector<LanguageCapability> languages)
{
    const QCollator order(QLocale(AppLanguages::readingLocale(L10n::language())));
    std::ranges::stable_sort(languages, [&](const auto& a, const auto& b) { return order(a.name, b.name); });
    return languages;
}

}

LanguageListEditor::LanguageListEditor(Style style)
    : m_style(style)
    , m_table(makeTable(style))
    , m_listView(framed(m_table, style))
    , m_add(button(style, "+", L("Add a language…")))
    , m_remove(button(style, "–", L("Remove")))
    , m_buttons(Form::line({ m_add, m_remove, nullptr }, style == Style::Settings ? 6 : 10))
    , m_note(new YieldingLabel({}, { .size = 11 }, SystemColor::kSecondaryLabel))
{
    m_table->setAccessibleName(L("Your languages"));
    m_table->setAccessibleDescription(L("Alt+Up and Alt+Down move the selected language."));
    m_table->makeCell = [this](int row, int column) { return cell(row, column); };
    m_table->onSelect = m_lifetime.guard([this] { updateRemoveButton(); });
    m_table->onMove = [this](int row, int gap) { move(row, gap); };
    QObject::connect(m_add, &QPushButton::clicked, m_add, [this] { openAddMenu(); });
    QObject::connect(m_remove, &QPushButton::clicked, m_remove, [this] { removeSelected(); });
    PopUpAccess::offer(*m_add);
    m_preview.onChange = [this] { showPreviewState(); };
    m_preview.onNote = [this](const QString& text) { m_note->setText(text); };

    // Rows are kept while nothing in them has changed: an open list of voices belongs to its row.
    m_catalogue = platform::observe(kVoiceCatalogChanged, [this] {
        if (m_table && capabilitiesOf(m_declared) != m_shownCapabilities)
            reload();
    });
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, m_table, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && m_table->isVisible())
            VoiceCatalog::shared().refresh();     // the user may have installed voices meanwhile
    });
    updateRemoveButton();
}

LanguageListEditor::~LanguageListEditor()
{
    // Renewed first, so that pending answers, or a selection change while the widgets go, no
    // longer reach this object. Widgets that the host has already destroyed have left null
    // pointers, which delete accepts.
    m_lifetime.renew();
    delete m_listView;
    delete m_buttons;
    delete m_note;
}

std::vector<ListTable::Column> LanguageListEditor::columns(Style style)
{
    if (style == Style::Onboarding)
        return { { "lang", {}, 300 } };
    return { { "lang", L("Language"), 190 }, { "voice", L("Voice"), 140 }, { "status", {}, 134 } };
}

ListTable* LanguageListEditor::makeTable(Style style)
{
    const bool settings = style == Style::Settings;
    auto* table = new ListTable(columns(style), settings ? 26 : 34);
    table->setFixedHeight(settings ? 130 : 102);
    if (settings)
        table->setMinimumWidth(528);
    return table;
}

void LanguageListEditor::set(const Languages& languages)
{
    // After an edit the host may hand the same list back; the early return then leaves the rows,
    // the selection and a playing sample alone.
    if (languages == m_declared)
        return;
    stopPreview();
    m_declared = languages;
    // Deselects before the rows change, since the old row number could now stand for another
    // language.
    m_table->select(std::nullopt);
    reload();
}

void LanguageListEditor::refreshCapabilities(std::function<void()> done)
{
    VoiceCatalog::shared().refresh(m_lifetime.guard([done = std::move(done)] {
        // The caller hears of the first refresh and does not wait for the engine, which is started
        // in the background. The second refresh touches only shared objects, so it needs no guard
        // even if the editor is gone by then.
        tell(done);
        const VoiceCatalog& catalogue = VoiceCatalog::shared();
        if (!VoiceCatalog::shouldRefresh(catalogue.hasEngineVoices(), catalogue.listIsCached())
            || !Supervisor::shared().voices().isThere())
            return;
        platform::inBackground([] {
            if (Supervisor::shared().prepareReading())
                platform::onMain([] { VoiceCatalog::shared().refresh(); });
        });
    }));
}

// Rows

void LanguageListEditor::reload()
{
    // Stored before the table is reloaded, because statusCell reads it for the new rows. The
    // catalogue observer later compares against it to tell whether they are out of date.
    m_shownCapabilities = capabilitiesOf(m_declared);
    m_table->reload(int(m_declared.size()));
    updateRemoveButton();
}

void LanguageListEditor::report()
{
    tell(onChange, Languages(m_declared));
}

void LanguageListEditor::updateRemoveButton()
{
    // The button is a plain pointer, so it is used only while the widget that holds it exists.
    // Enabling it takes a selected row and at least two languages.
    if (m_buttons)
        m_remove->setEnabled(m_table && m_table->selectedRow() && m_declared.size() > 1);
}

QWidget* LanguageListEditor::cell(int row, int column)
{
    const QString name = ProviderRegistry::displayName(m_declared[size_t(row)].code);
    if (column == Voice)
        return voiceCell(row, name);
    if (column == Status)
        return statusCell(row, name);
    const bool primary = row == 0;
    m_table->describe(row, Name, primary ? name + ", " + L("Primary language") : name);
    return m_style == Style::Settings ? LanguageCells::settingsName(name, primary)
                                      : LanguageCells::onboardingName(name, primary);
}

QWidget* LanguageListEditor::voiceCell(int row, const QString& name)
{
    const LanguagePref& language = m_declared[size_t(row)];
    auto* picker = new VoicePickerButton;
    picker->setFixedHeight(20);
    picker->fixedLanguage = language.code;
    picker->select(language.voice);
    picker->setAccessibleName(L("Voice for %@", name));
    picker->setAccessibleDescription(picker->text());
    m_table->describe(row, Voice, picker->text());
    picker->onPick = [this, picker, row, code = language.code](const QString& id) {
        // The catalogue is asked at the time of the pick, as it may have changed since the row was
        // made. An id that is not among the usable voices changes nothing.
        const auto capability = VoiceCatalog::shared().capability(code);
        for (const VoiceOption& voice : capability ? capability->usableVoices() : std::vector<VoiceOption>()) {
            if (voice.id != id)
                continue;
            picker->setAccessibleDescription(voice.name);
            m_table->describe(row, Voice, voice.name);
            return useVoice(code, voice);
        }
    };
    QWidget* cell = Form::line({ picker, nullptr }, 0);
    cell->layout()->setContentsMargins(0, 0, 6, 0);
    return cell;
}

QWidget* LanguageListEditor::statusCell(int row, const QString& name)
{
    const QString code = m_declared[size_t(row)].code;
    auto* cell = new PreviewCell(m_preview.symbol(row), m_shownCapabilities[size_t(row)].needsExtra.has_value());
    cell->play->setAccessibleDescription(name);
    m_table->describe(row, Status, cell->play->accessibleName());
    QObject::connect(cell->play, &QPushButton::clicked, cell, [this, row] {
        if (row < int(m_declared.size()))
            m_preview.toggle(row, m_declared[size_t(row)]);
    });
    if (cell->improve) {
        // A rebuilt row keeps its button disabled during a download, because the set outlives the
        // cells. The request goes by code, not by row, so it still fits after the list has been
        // reordered.
        cell->improve->setEnabled(!m_installing.contains(code));
        QObject::connect(cell->improve, &QPushButton::clicked, cell, [this, code] { askToImprove(code); });
    }
    return cell;
}

void LanguageListEditor::showPreviewState()
{
    // Only the symbols change, so the rows and an open list of voices stay. The cast skips rows
    // that have no PreviewCell.
    for (int row = 0; row < m_table->rowCount(); row++)
        if (auto* cell = dynamic_cast<PreviewCell*>(m_table->cellWidget(row, Status)))
            cell->setSymbol(m_preview.symbol(row));
}

// Editing

std::vector<LanguageListEditor::MenuGroup> LanguageListEditor::addMenuGroups(
    const std::vector<LanguageCapability>& languages)
{
    std::vector<MenuGroup> groups { { L("Advanced voices"), {} }, { L("Apple voices"), {} } };
    // Sorts by preferred provider and keeps the incoming order inside each group. Three languages
    // that prefer Kokoro, Apple and Kokoro put two in the first group and one in the second; a
    // group left empty loses its title too.
    for (const LanguageCapability& language : languages)
        groups[language.preferred == Provider::Apple ? 1 : 0].languages.push_back(language);
    std::erase_if(groups, [](const MenuGroup& group) { return group.languages.empty(); });
    return groups;
}

void LanguageListEditor::openAddMenu()
{
    std::vector<LanguageCapability> candidates = byName(named(VoiceCatalog::shared().capabilities()));
    // Taken before the filter: an empty catalogue means that voices are still being looked for,
    // while a list emptied by the filter means that nothing is left to add.
    const bool isStillFinding = candidates.empty();
    std::erase_if(candidates, [this](const LanguageCapability& language) {
        return !language.isAvailable() || std::ranges::count(m_declared, language.code, &LanguagePref::code) > 0;
    });

    auto* menu = new TypeAheadMenu(m_add);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setPalette(m_add->palette());
    const auto addLabel = [menu](const QString& text) { menu->addAction(text)->setEnabled(false); };
    if (candidates.empty())
        addLabel(
            isStillFinding ? L("Still finding this Mac's voices…") : L("Every language this Mac can speak is listed"));
    const auto groups =
        m_style == Style::Settings ? addMenuGroups(candidates) : std::vector { MenuGroup { {}, candidates } };
    for (const MenuGroup& group : groups) {
        if (!group.title.isEmpty())
            addLabel(group.title);
        // A lone & would mark a shortcut letter in a menu, so it is doubled. The code is copied
        // into the action, since popup() returns at once and the candidates are gone when the user
        // picks.
        for (const LanguageCapability& language : group.languages)
            menu->addAction(
                QString(language.name).replace('&', "&&"), menu, [this, code = language.code] { add(code); });
    }
    menu->popup(m_add->mapToGlobal(QPoint(0, m_add->height() + 2)));
}

void LanguageListEditor::add(const QString& code)
{
    const auto language = VoiceCatalog::shared().capability(code);
    const auto voice = language ? language->defaultVoice() : std::nullopt;
    // Without a default voice there is nothing to read with. A code may be listed once only,
    // because later searches by code take the first match.
    if (!voice || std::ranges::count(m_declared, code, &LanguagePref::code) > 0)
        return;
    m_declared.push_back({ code, voice->provider, voice->id });
    reload();
    m_table->scrollToBottom();
    report();

    // This system has no better voices of its own to send the user to.
    const VoiceUpgrade upgrade = language->upgrade(*voice);
    if (upgrade.kind != VoiceUpgrade::Kind::InApp)
        return;
    // The kind is InApp here, for which an alert is sure to exist, so the optional can be
    // dereferenced.
    BetterVoices::upgradeAlert(upgrade, code)->show(m_table->window(), m_lifetime.guard([this, code](int button) {
        if (button == 0)
            installBetterVoices(code);
    }));
}

void LanguageListEditor::removeSelected()
{
    const std::optional<int> row = m_table->selectedRow();
    if (!row)
        return;
    if (m_declared.size() < 2) {
        platform::beep();
        m_note->setText(L("Keep at least one language."));
        return;
    }
    stopPreview();
    m_declared.erase(m_declared.begin() + *row);
    m_table->select(std::nullopt);
    reload();
    report();
}

void LanguageListEditor::move(int row, int gap)
{
    const int count = int(m_declared.size());
    // The gap is counted before the move, so one is taken off when the row comes from above it. Of
    // four rows, row 0 dropped in gap 2 lands at 1, row 3 in gap 1 lands at 1, and row 1 in gap 1
    // or 2 stays. The inner max keeps the range valid for an empty list.
    const int place = std::clamp(row < gap ? gap - 1 : gap, 0, std::max(0, count - 1));
    if (row < 0 || row >= count || place == row)
        return;
    stopPreview();
    const LanguagePref moved = m_declared[size_t(row)];
    m_declared.erase(m_declared.begin() + row);
    m_declared.insert(m_declared.begin() + place, moved);
    reload();
    m_table->select(place);
    report();
}

// Changes the stored entry and reports it, but does not rebuild the rows; a caller that needs new
// rows reloads afterwards, as takeInstalledVoice does.
void LanguageListEditor::useVoice(const QString& code, const VoiceOption& voice)
{
    const auto entry = std::ranges::find(m_declared, code, &LanguagePref::code);
    if (entry == m_declared.end())
        return;
    *entry = { code, voice.provider, voice.id };
    report();
}

// Better voices

void LanguageListEditor::askToImprove(const QString& code)
{
    const auto language = VoiceCatalog::shared().capability(code);
    if (!language || !language->needsExtra)
        return;
    BetterVoices::improveAlert(*language).show(m_table->window(), m_lifetime.guard([this, code](int button) {
        if (button == 0)
            installBetterVoices(code);
    }));
}

void LanguageListEditor::installBetterVoices(const QString& code)
{
    const auto language = VoiceCatalog::shared().capability(code);
    // insert tells whether the code is new, so a second request during a download ends here. The
    // reload that follows then disables the button.
    if (!language || !language->needsExtra || !m_installing.insert(code).second)
        return;
    reload();
    m_note->setText(BetterVoices::installingNote(code));
    ProviderRegistry::installExtra(code, m_lifetime.guard([this, code](const auto& failure) {
        // Has to come before the next reload, or the improve button would be made disabled again.
        // On success the rows wait for the refreshed catalogue, and takeInstalledVoice rebuilds
        // them.
        m_installing.erase(code);
        if (failure) {
            m_note->setText(L("Could not install: %@", failure->localizedDescription()));
            return reload();
        }
        m_note->setText(BetterVoices::installedNote(code));
        refreshCapabilities([this, code] { takeInstalledVoice(code); });
    }));
}

void LanguageListEditor::takeInstalledVoice(const QString& code)
{
    // The language may have been removed or given another voice during the download, so its entry
    // and capability are looked up afresh. The reload at the end runs in any case, as the row may
    // no longer need its improve button.
    const auto entry = std::ranges::find(m_declared, code, &LanguagePref::code);
    const auto language = VoiceCatalog::shared().capability(code);
    if (entry != m_declared.end() && language)
        if (const auto voice = BetterVoices::voiceAfterInstall(*entry, *language))
            useVoice(code, *voice);
    reload();
}
