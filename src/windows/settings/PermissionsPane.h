#pragma once

#include "panel/controls/BarButton.h"
#include "panel/controls/Label.h"

// Whether the program has what it needs: the keyboard, a microphone, its two engines.
class PermissionsPane {
public:
    PermissionsPane();

    QWidget* view() const { return m_view; }

    void refresh();

private:
    Label* m_accessibility;
    Label* m_accessibilityProblem;
    Label* m_microphone;
    BarButton* m_soundSettings;
    Label* m_readingEngine;
    Label* m_dictationModel;
    QWidget* m_view;
};
