#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/History.h"
#include "foundation/text/L10n.h"

// All that the Home view shows, in one value.
struct HomeState {
    enum class Status { Ready, Working, Attention };

    QString statusTitle = L("Ready");
    std::optional<QString> statusDetail;
    Status status = Status::Ready;
    bool installing = false;
    std::optional<QString> installDetail;     // none: the usual sentence, while installing
    bool needsAccessibility = false;
    std::optional<QString> accessibilityReason;     // why it cannot be granted; stands in place of the button
    bool needsMicrophone = false;
    bool canChooseMicrophone = true;     // there are sound settings to open
    QString dictateHint = L("Hold right ⌥");
    QString readHint = L("Double-tap right ⌥");
    bool dictationEnabled = true;     // for the owner; the view does not show it
    std::optional<QString> dictateNote;     // in place of the hint: why the action is off
    std::optional<QString> readNote;
    bool readsClipboard = false;     // no shortcut can read: the action itself is a button
    std::vector<HistoryItem> recents;     // readings, newest first
    std::vector<HistoryItem> dictations;
    std::optional<QString> updateTitle;

    bool operator==(const HomeState&) const = default;
};
