/*
 * Keeps whether trust is missing, asking again when event taps are dropped, and words the status
 * alert.
 */
#include "shell/status/AccessibilityAlert.h"

#include "foundation/keys/EventTapThread.h"
#include "foundation/text/L10n.h"

// `onChange` is not called from here, so the owner reads the first state itself.
AccessibilityAlert::AccessibilityAlert(
    std::function<bool()> trusted, const void* sender, std::function<void()> onChange)
    : m_trusted(std::move(trusted))
    , m_onChange(std::move(onChange))
    , m_missing(!m_trusted())
    , m_dropped(platform::observe(
          kEventTapsDropped, [this] { refresh(); }, sender))
{
}

void AccessibilityAlert::refresh()
{
    m_missing = !m_trusted();
    if (m_onChange)
        m_onChange();
}

bool statusAlert(bool missing, bool waiting)
{
    return missing || waiting;
}

std::optional<QString> statusAlertTooltip(bool missing, bool waiting)
{
    // Comes first because its text also names the missing permission; with both true, the other
    // would hide the waiting text.
    if (waiting)
        return L("Accessibility permission missing — text copied to clipboard, paste with ⌘V");
    if (missing)
        return L("Accessibility permission missing");
    return std::nullopt;
}
