/*
 * Lets the user choose and order languages by embedding a LanguageListEditor. Edits go out through
 * onLanguagesChange, and apply() puts the state's list back into the editor and rewrites the note
 * below it.
 */
#include "windows/welcome/LanguagesPage.h"

#include "foundation/Tell.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

// English as the result is ambiguous, as it may be a fallback, so it counts only for codes that
// start with "en", such as "en-GB".
bool hasInterface(const QString& code)
{
    return AppLanguages::resolve(code) != AppLanguage::English || code.startsWith("en", Qt::CaseInsensitive);
}

QString noteOn(const std::vector<LanguagePref>& languages)
{
    // Only the first language matters here, since it sets the language of the windows. The test
    // for an empty list must precede front().
    if (languages.empty() || hasInterface(languages.front().code))
        return L(
            "Each language gets its best voice once the download finishes. You can change voices later in Settings.");
    return L(
        "Quorvane's windows aren't available in %1$@ yet, so they will be in English. Reading and dictation still work in %1$@.",
        ProviderRegistry::shortName(languages.front().code));
}

}

LanguagesPage::LanguagesPage(const WelcomeActions& actions)
    : m_note(new WrappingLabel({}, { .size = 11 }, SystemColor::kSecondaryLabel))
{
    // Holds the actions by reference, so they must outlive the page.
    m_editor.onChange = [&actions](const auto& languages) { tell(actions.onLanguagesChange, languages); };
    m_editor.refreshCapabilities();

    addHeading(L("Your languages"),
        L("Quorvane reads and dictates in these languages. The first one is also the language of Quorvane's own windows. Drag to reorder."));
    add(m_editor.listView());
    QBoxLayout* row = WelcomeViews::row(12);
    row->addWidget(m_editor.buttons());
    row->addStretch();
    row->addWidget(m_editor.note());
    add(row);
    add(m_note);
    m_column->addStretch(1);
}

void LanguagesPage::apply(const WelcomeState& state)
{
    m_editor.set(state.languages);
    m_note->setText(noteOn(state.languages));
}
