#pragma once

#include <functional>

#include <QBoxLayout>
#include <QStringList>
#include <QWidget>

#include "windows/welcome/WelcomeState.h"

class Label;

// One page of the Welcome window: a column of views, made when the page is turned to.
class WelcomePage : public QWidget {
public:
    static constexpr int kWidth = 468;

    virtual void apply(const WelcomeState& state) = 0;

    // Whether Next leads on from here.
    virtual bool isComplete(const WelcomeState&) const { return true; }

    // The user has tried for a while without success.
    virtual bool isStuck() const { return false; }

    // Lines of "key=value" about what is shown.
    virtual QStringList driverState() const { return {}; }

    std::function<void()> onChange;     // by itself: it wants the state applied again
    std::function<void()> onLeave;     // a control of its own leads to the next page

protected:
    WelcomePage();

    void add(QWidget* view, int spaceAfter = kSpacing);
    void add(QLayout* row, int spaceAfter = kSpacing);
    Label* addHeading(const QString& title, const QString& intro, int spaceAfter = 18);     // gives the intro

    static constexpr int kSpacing = 12;
    QVBoxLayout* const m_column;
};
