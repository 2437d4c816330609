/*
 * Holds the editor by value, so the list, buttons and note it hands to the layout belong to the
 * page's lifetime.
 */
#pragma once

#include "windows/languages/LanguageListEditor.h"
#include "windows/welcome/WelcomePage.h"

// The languages to read and dictate in.
class LanguagesPage : public WelcomePage {
public:
    explicit LanguagesPage(const WelcomeActions& actions);

    void apply(const WelcomeState& state) override;

private:
    LanguageListEditor m_editor { LanguageListEditor::Style::Onboarding };
    Label* m_note;
};
