#pragma once

#include "windows/welcome/WelcomePage.h"

class ChoiceTile;
class PermissionCard;
class ProblemNote;

// What the program needs, and the choice between starting at once and waiting for the download.
class SetupPage : public WelcomePage {
public:
    explicit SetupPage(const WelcomeActions& actions);

    void apply(const WelcomeState& state) override;
    bool isComplete(const WelcomeState& state) const override;
    QStringList driverState() const override;

private:
    void applyToTiles(const WelcomeState& state);

    Label* m_heading;
    PermissionCard* m_accessibility;
    PermissionCard* m_microphone;
    ProblemNote* m_problem;
    ChoiceTile* m_startTile;
    ChoiceTile* m_waitTile;
    bool m_offersRetry = false;
};
