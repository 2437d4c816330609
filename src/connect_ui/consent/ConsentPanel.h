#pragma once

#include "connect_ui/consent/ConsentQueue.h"
#include "panel/window/AppWindow.h"

class Label;
class QPushButton;

// The card that asks whether a program may read aloud. It cannot be closed without an answer, and has the keyboard only
// when the user gives it.
class ConsentPanel : public AppWindow {
public:
    ConsentPanel(const ConsentQueue::Entry& entry, const ConsentQueue::Answer& answer);

    void present();

    static QString closesIn(int seconds);

    // The asking program's icon with ours in its corner.
    static QWidget* badgedIcon(const ConsentRequest& request, int side = 56);

private:
    // Return allows only a program that has proved who it is.
    QWidget* content(const ConsentRequest& request, const ConsentQueue::Answer& answer);
    void countDown();

    const QDateTime m_closesAt;
    Label* const m_countdown;
    QPushButton* const m_allow;
    const platform::RepeatingTimer m_tick;
    platform::Timer m_unseen;
};
