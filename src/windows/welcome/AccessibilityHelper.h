#pragma once

#include <QPointer>

class AppWindow;

// The floating card that tells the user what it takes for the program to see the keyboard. Main thread only.
class AccessibilityHelper {
public:
    static AccessibilityHelper& shared();

    // With trust there is nothing to tell, and no card.
    void show();

    AppWindow* panel() const;     // none while no card is shown

private:
    QPointer<AppWindow> m_panel;
};
