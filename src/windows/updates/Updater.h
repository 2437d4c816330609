#pragma once

#include <functional>

#include <QString>

#include "windows/updates/UpdateIndicator.h"

// Posted on the main thread whenever the updater's indicator has changed.
inline const QString kUpdateIndicatorChanged = QStringLiteral("quorvane.updateIndicatorChanged");

// Looks for newer versions, offers them and installs them. Main thread only.
class Updater {
public:
    static Updater& shared();

    const UpdateIndicator& indicator() const { return m_indicator; }

    // Whether this copy can update itself.
    bool isAvailable() const;

    bool automaticallyChecks() const;
    void setAutomaticallyChecks(bool checks);

    // Answers through `onCheckResult`.
    void checkForUpdatesQuietly();
    void showPendingUpdate();

    std::function<void(const QString& text)> onCheckResult;

private:
    UpdateIndicator m_indicator;
};
