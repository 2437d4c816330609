/*
 * Checks how a window is pinned to all desktops while it is being shown and then gets its own
 * behaviour back. The release rule, mayRelease, is tried as a plain function first. After that
 * real windows are shown, and turn() runs the main loop so that the pins can let go.
 */
#include "panel/window/AppWindow.h"
#include "panel/window/SpacePlacement.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

void show(AppWindow& window, std::function<int()> settled = {})
{
    SpacePlacement::show(window, false, std::move(settled), [] {});
}

void turn()
{
    platform::turnFor(0.05);
}

QString pins()
{
    return QString("%1 pins").arg(SpacePlacement::pinnedCount());
}

}

void Suites::spacePlacement()
{
    using SpacePlacement::mayRelease;
    using SpacePlacement::pinnedCount;
    constexpr int kOwn = AppWindow::BesideFullScreen;
    // Differs from kOwn by one flag, so the checks can tell which of the two was restored.
    constexpr int kLater = AppWindow::BesideFullScreen | AppWindow::IgnoresCycle;

    // The arguments are whether the show activates, whether the desktop has switched, and whether
    // the wait for a switch is over.
    check("an activating show holds its pin on the next turn", !mayRelease(true, false, false));
    check("an activating show lets go once the desktop has switched", mayRelease(true, true, false));
    check("an activating show lets go when no switch came", mayRelease(true, false, true));
    check("a show that does not activate lets go at once", mayRelease(false, false, false));

    AppWindow window;
    const auto got = [&] { return QString("got %1").arg(window.behavior()); };
    window.setBehavior(kOwn);
    show(window);
    check("a window being placed is on every desktop", window.behavior() & AppWindow::OnAllDesktops);
    // The second show finds the window already pinned. If it took that for the window's own
    // behaviour, the window would stay on every desktop.
    show(window);
    turn();
    check("shown twice while pinned, it still returns to its own behaviour", window.behavior() == kOwn, got);

    int settled = 0;
    show(window, [&] { return settled; });
    // Changed after the show but before the pin lets go. Reading it too early would restore 0
    // instead of kLater.
    settled = kLater;
    turn();
    check("the behaviour to return to is read when the pin lets go", window.behavior() == kLater, got);

    const int before = pinnedCount();
    // The temporary window is destroyed at the end of the statement, so only its pin outlives the
    // call.
    const auto showAndLetGo = [] { show(*std::make_unique<AppWindow>()); };
    showAndLetGo();
    check("a window that goes while pinned is still pinned", pinnedCount() == before + 1, pins);
    turn();
    check("a window gone while pinned leaves no pin behind", pinnedCount() == before, pins);

    showAndLetGo();
    AppWindow next;
    next.setBehavior(kOwn);
    show(next);
    // The old pin goes and the new one comes, which makes one more than before. If the dead
    // window's pin stayed, there would be two more.
    check("a show drops the pins of windows already gone", pinnedCount() == before + 1, pins);
    turn();
    check("the next window returns to its own behaviour", next.behavior() == kOwn && pinnedCount() == before, pins);
}
