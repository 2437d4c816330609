#pragma once

#include "windows/settings/PrefsForm.h"

class LanguageListEditor;

// The panes that show nothing but settings, and the views that they are given.
namespace PlainPanes {

QWidget* languages(PrefsForm& form, LanguageListEditor& editor);
QWidget* dictation(PrefsForm& form, QWidget* history);
QWidget* reading(PrefsForm& form, QWidget* shortcutNote, QWidget* history);

}
