#pragma once

#include "windows/welcome/WelcomePage.h"

class Keycap;
class ProblemNote;

// The two shortcuts once more, and where the program is found from now on.
class DonePage : public WelcomePage {
public:
    DonePage();

    void apply(const WelcomeState& state) override;

private:
    Keycap* m_voiceKey;
    Keycap* m_readShortcut;
    QWidget* m_tray;
    ProblemNote* m_problem;
};
