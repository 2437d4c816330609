/*
 * Keeps the widgets that apply() has to reach again after the constructor has built them.
 */
#pragma once

#include "windows/welcome/WelcomePage.h"

class Keycap;
class ModelWait;
class ProblemNote;
class QLineEdit;
class StepRow;
class TroubleHelp;

// The user dictates into a field of the page, once the speech model is there.
class DictatePage : public WelcomePage {
public:
    DictatePage(const WelcomeActions& actions, const WelcomeSteps& steps);

    void apply(const WelcomeState& state) override;
    bool isComplete(const WelcomeState& state) const override;
    bool isStuck() const override;
    QStringList driverState() const override;

protected:
    void resizeEvent(QResizeEvent*) override;

private:
    QWidget* fieldBox();

    const WelcomeSteps& m_steps;
    Label* m_intro;
    // Declared before m_rows, whose initializer puts this keycap into the first step; members are
    // initialized in the order of their declaration.
    Keycap* m_keycap;
    std::vector<StepRow*> m_rows;
    QLineEdit* m_field;
    QWidget* m_success;
    ProblemNote* m_problem;
    TroubleHelp* m_trouble;
    ModelWait* m_wait;
};
