/*
 * Blocks the main thread on purpose and checks that keys pressed meanwhile are still handled.
 * run() installs the shortcut, the voice key monitor and an observer, proves the observer with one
 * probe key, then sleeps while typeDuringStall() posts keys from the background. The observer
 * notes arrivals in Arrivals under a lock; the other callbacks only count. judge() may run only
 * after the typing is over, and compares arrivals and counts with what one clean pass should give.
 */
#include <chrono>
#include <mutex>
#include <thread>
#include <vector>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "dictation/keys/HotkeyMonitor.h"
#include "foundation/keys/Hotkey.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/KeyReceiver.h"
#include "platform/keys/Trust.h"
#include "platform/system/SavedFiles.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace Modes {

namespace {

using Clock = std::chrono::steady_clock;

// No keyboard has these keys, so nobody else presses them meanwhile.
constexpr int64_t kProbe = platform::kF18Key;
const KeyCombo kRead { platform::kF19Key, KeyCombo::Control | KeyCombo::Option | KeyCombo::Shift | KeyCombo::Command,
    "⌃⌥⇧⌘F19" };
const KeyCombo kVoice { platform::kF20Key, 0, "F20" };

// When which key reached the program in front.
class Arrivals {
public:
    void add(const platform::KeyEvent& event)
    {
        const std::lock_guard lock(m_mutex);
        // Key-ups are left out, so one full press of a key gives one entry, which the counts of 1
        // and 2 in run() and judge() rely on.
        if (event.type == platform::KeyEvent::Type::KeyDown)
            m_presses.emplace_back(event.keyCode, Clock::now());
    }

    std::vector<Clock::time_point> of(int64_t keyCode) const
    {
        const std::lock_guard lock(m_mutex);
        std::vector<Clock::time_point> times;
        for (const auto& [key, time] : m_presses)
            if (key == keyCode)
                times.push_back(time);
        return times;
    }

private:
    mutable std::mutex m_mutex;
    std::vector<std::pair<int64_t, Clock::time_point>> m_presses;
};

void pause(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

class TapStallTest {
public:
    bool run();

    QStringList said;

private:
    void say(const QString& line);
    bool fail(const QString& line);
    void typeDuringStall();
    bool judge();

    Arrivals m_arrivals;
    Hotkey m_hotkey;
    HotkeyMonitor m_monitor;
    Clock::time_point m_probed;     // written by the typist, read after the stall
    int m_fired = 0, m_presses = 0, m_releases = 0;
};

void TapStallTest::say(const QString& line)
{
    print(line);
    said += line;
}

// The constant false lets a caller log the reason and give up, or mark the test as failed, in one
// statement.
bool TapStallTest::fail(const QString& line)
{
    say(line);
    return false;
}

bool TapStallTest::run()
{
    if (!platform::isTrusted())
        return fail("Accessibility not granted to this build");

    m_hotkey.setCombo(kRead);
    m_hotkey.onFire = [this] { ++m_fired; };
    m_monitor.key = [] { return kVoice; };
    m_monitor.onPress = [this] { ++m_presses; };
    m_monitor.onRelease = [this] { ++m_releases; };
    if (!m_hotkey.install() || !m_monitor.start())
        return fail("could not install the app's taps");

    const auto front = platform::KeyReceiver::open([this](const platform::KeyEvent& event) { m_arrivals.add(event); });
    if (!front)
        return fail("could not install the observing tap");

    // Sent while the main thread is still free. If this probe does not show up exactly once, a
    // missing key later would say nothing about the stall.
    platform::pressKey(kProbe, 0);
    platform::turnFor(0.5);
    if (m_arrivals.of(kProbe).size() != 1)
        return fail("a test key never reached the observer");

    // The four steps come about 0.3, 0.6, 0.9 and 1.2 s after this, all inside the 3 s sleep. A
    // longer script needs a longer sleep, since judge() reads m_probed without a lock.
    platform::inBackground([this] { typeDuringStall(); });
    pause(3000);     // what a busy main thread looks like
    platform::turnFor(1);
    return judge();
}

void TapStallTest::typeDuringStall()
{
    pause(300);
    m_probed = Clock::now();
    platform::pressKey(kProbe, 0);
    pause(300);
    platform::pressKey(kRead.keyCode, kRead.flags());
    pause(300);
    platform::moveKey(kVoice.keyCode, true);
    pause(300);
    platform::moveKey(kVoice.keyCode, false);
}

bool TapStallTest::judge()
{
    constexpr double kLongest = 0.25;
    bool passed = true;
    const std::vector<Clock::time_point> probes = m_arrivals.of(kProbe);
    // The trial press from run() plus the one from the stall, in order of arrival, so probes[1] is
    // the one to time. A key held back until the stall ends would show a delay of about 2.7 s,
    // well over the limit.
    if (probes.size() != 2) {
        passed = fail("a key typed during the stall never arrived");
    } else {
        const double delay = std::chrono::duration<double>(probes[1] - m_probed).count();
        say(QString::asprintf("a key typed during the stall arrived after %.3fs", delay));
        if (delay > kLongest)
            passed = fail("  — typing waited on the main thread");
    }

    const bool isSwallowed = m_arrivals.of(kRead.keyCode).empty();
    say(QString("read shortcut during the stall: %1, fired %2 time(s) after it")
            .arg(isSwallowed ? "swallowed" : "reached the app")
            .arg(m_fired));
    say(QString("voice key during the stall: %1 press, %2 release").arg(m_presses).arg(m_releases));
    // Exact counts matter: a shortcut that fires twice after the stall fails just like one that is
    // lost.
    passed = passed && isSwallowed && m_fired == 1 && m_presses == 1 && m_releases == 1;

    if (!m_hotkey.isActive() || !m_monitor.isActive())
        passed = fail("a tap was left disabled");
    return passed;
}

}

int tapStallTest(const Arguments& arguments)
{
    TapStallTest test;
    const bool passed = test.run();
    const QString verdict = passed ? "PASS" : "FAIL";
    print(verdict);
    if (const auto path = arguments.value("--out"))
        platform::savedFiles::write(*path, (test.said + QStringList(verdict)).join('\n').toUtf8());
    return passed ? 0 : 1;
}

}
