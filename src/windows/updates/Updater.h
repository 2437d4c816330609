#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include <QString>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"
#include "windows/updates/Installation.h"
#include "windows/updates/UpdateAlerts.h"
#include "windows/updates/UpdateIndicator.h"

// Posted on the main thread whenever the updater's indicator has changed.
inline const QString kUpdateIndicatorChanged = QStringLiteral("quorvane.updateIndicatorChanged");

// Looks for newer versions, offers them and installs them. Main thread only; it lives as long as the program.
class Updater {
public:
    static Updater& shared();

    // Shows what was found before, and from now on looks for updates once a day.
    void start();

    const UpdateIndicator& indicator() const { return m_indicator; }

    bool hasKey() const;     // there are a key and a feed to check updates with
    // Whether there are also an installed copy and the right to replace it.
    bool isAvailable() const;

    bool automaticallyChecks() const;
    void setAutomaticallyChecks(bool checks);

    // Answers through `onCheckResult`.
    void checkForUpdatesQuietly();
    void showPendingUpdate();

    // An offer that the user did not ask for waits until all of it has ended, a restart until the dictation has.
    struct Activity {
        bool dictating = false;
        bool settling = false;
        bool reading = false;
    };
    void setActivity(const Activity& activity);

    std::function<void(const QString& text)> onCheckResult;
    std::function<void(const QString& program)> onInstalled;     // has to end this program and start that one

private:
    enum class Check { Background, Quiet, Shown };

    Updater();
    void apply(const UpdateIndicator::Event& event);
    void checkIfDue();
    void check(Check kind);
    void found(Check kind, const std::optional<UpdateItem>& newest);
    void failed(Check kind, const UpdateFailure& failure);
    void offer(const UpdateItem& item, bool asked);
    void install(const UpdateItem& item);
    void prepared(const std::optional<UpdateFailure>& failure);
    void endInstalling();
    void giveUp(const UpdateFailure& failure);
    void goOnWhenIdle();
    platform::SerialQueue& queue();

    const std::optional<Installation> m_installation;
    const std::optional<QString> m_fakeVersion;
    UpdateIndicator m_indicator;
    Activity m_activity;
    UpdateAlerts m_alerts;
    std::optional<UpdateItem> m_heldOffer;
    std::shared_ptr<std::atomic<bool>> m_installing;     // false once the user has cancelled
    bool m_isPrepared = false;
    std::unique_ptr<platform::RepeatingTimer> m_hourly;
    std::unique_ptr<platform::SerialQueue> m_queue;
};
