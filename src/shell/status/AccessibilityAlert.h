#pragma once

#include <functional>
#include <optional>

#include <QString>

#include "platform/tasks/Notifications.h"

// Follows whether the program may see the keyboard.
class AccessibilityAlert {
public:
    // Looks again whenever taps are dropped; with a sender, only when that one says so. `onChange` is called after each
    // look but the first.
    AccessibilityAlert(
        std::function<bool()> trusted, const void* sender = nullptr, std::function<void()> onChange = {});

    bool missing() const { return m_missing; }
    void refresh();

private:
    std::function<bool()> m_trusted;
    std::function<void()> m_onChange;
    bool m_missing;
    platform::Observation m_dropped;
};

// Whether the status item shows the alert, and what its tooltip says then. `waiting`: a dictated text waits on the
// clipboard to be pasted.
bool statusAlert(bool missing, bool waiting);
std::optional<QString> statusAlertTooltip(bool missing, bool waiting);
