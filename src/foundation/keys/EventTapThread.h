#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include <QString>

#include "platform/keys/KeyTap.h"

// Posted on the main thread when the program may no longer see the keyboard and its taps are gone.
inline const QString kEventTapsDropped = QStringLiteral("QuorvaneEventTapsDropped");

// Hosts the program's taps as long as it may see the keyboard. Any thread.
class EventTapThread {
public:
    using Tap = std::shared_ptr<platform::KeyTap>;

    static EventTapThread& shared();

    // Lives as long as the program.
    explicit EventTapThread(std::function<bool()> isTrusted, double secondsBetweenLooks = 2);

    void add(const Tap& tap);
    void remove(const Tap& tap);     // invalid afterwards, whether it was hosted or not

private:
    void lookAgain();
    void checkTrust();

    const std::function<bool()> m_isTrusted;
    const double m_secondsBetweenLooks;
    std::mutex m_mutex;
    std::vector<Tap> m_installed;     // this and the next are guarded by the mutex
    bool m_isLooking = false;     // the next look at the trust is due; there is none without taps
};
