#pragma once

#include "windows/welcome/WelcomePage.h"

class Keycap;
class ProblemNote;
class StepRow;
class TroubleHelp;

// The user has a paragraph read: copies it, presses the shortcut, puts the reader away.
class ReadPage : public WelcomePage {
public:
    ReadPage(const WelcomeActions& actions, WelcomeSteps& steps, const QString& sample);

    void apply(const WelcomeState& state) override;
    bool isComplete(const WelcomeState& state) const override;
    bool isStuck() const override;
    QStringList driverState() const override;

    // Why the shortcut cannot work, and how to have a text read without it.
    static std::optional<QString> obstacle(const WelcomeState& state);

private:
    QWidget* sampleView(const QString& sample);
    void copied();

    WelcomeSteps& m_steps;
    Keycap* m_keycap;
    TroubleHelp* m_trouble;
    ProblemNote* m_problem;
    std::vector<StepRow*> m_rows;
};
