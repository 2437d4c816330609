#pragma once

#include <functional>

#include <QPointer>

#include "shell/state/LiveSettings.h"

class TermsWindow;

// Holds the start back until the user has accepted the present terms.
class TermsGate {
public:
    explicit TermsGate(LiveSettings& settings);

    std::function<void()> onDecline;

    // Goes on at once when there is nothing to accept or nobody to ask, else after "Agree".
    void pass(platform::Task task);

    void bringForward();     // its window, while it asks

private:
    void accept(const QString& version);

    LiveSettings& m_settings;
    QPointer<TermsWindow> m_window;
};
