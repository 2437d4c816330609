/*
 * Shows a window under a temporary behaviour and gives it a lasting one once it may settle. show()
 * sets the placing behaviour, presents the window, stores a pin for it and schedules attempts on
 * the main loop. An attempt looks its pin up by window and generation, so those left over from an
 * earlier show find a newer number and do nothing.
 */
#include "panel/window/SpacePlacement.h"

#include <map>

#include <QPointer>

#include "panel/window/AppWindow.h"
#include "platform/desktop/Desktop.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

namespace {

constexpr int kPlacing = AppWindow::OnAllDesktops | AppWindow::BesideFullScreen;

struct Pin {
    int generation = 0;
    QPointer<AppWindow> window;
    std::function<int()> settled;
    platform::Observation desktopChange;
};

std::map<const AppWindow*, Pin> pins;
int generation = 0;

struct Release {
    const AppWindow* key;
    int generation;
    bool activating;

    void attempt(bool spaceChanged, bool graceOver) const
    {
        const auto found = pins.find(key);
        if (found == pins.end() || found->second.generation != generation)
            return;
        if (found->second.window && !SpacePlacement::mayRelease(activating, spaceChanged, graceOver))
            return;
        // Leaves the map before settled() and setBehavior() run, so a show() started from them
        // meets no old pin.
        const Pin pin = std::move(found->second);
        pins.erase(found);
        if (pin.window)
            pin.window->setBehavior(pin.settled());
    }
};

}

bool SpacePlacement::mayRelease(bool activating, bool spaceChanged, bool graceOver)
{
    return !activating || spaceChanged || graceOver;
}

int SpacePlacement::pinnedCount()
{
    return int(pins.size());
}

void SpacePlacement::show(
    AppWindow& window, bool activating, std::function<int()> settled, const std::function<void()>& present)
{
    std::erase_if(pins, [](const auto& entry) { return !entry.second.window; });
    // While a window is still pinned, its behaviour is the placing one, so a repeated show takes
    // the earlier pin's answer instead.
    if (!settled) {
        const auto pinned = pins.find(&window);
        settled = pinned != pins.end() ? pinned->second.settled : [own = window.behavior()] { return own; };
    }

    window.setBehavior(kPlacing);
    present();

    const Release release { &window, ++generation, activating };
    Pin pin { generation, &window, std::move(settled), {} };
    if (activating) {
        platform::desktop::watch();
        pin.desktopChange = platform::observe(platform::desktop::kCurrentDesktopChanged,
            [release] { platform::onMain([release] { release.attempt(true, false); }); });
        platform::onMainAfter(kActivationGrace, [release] { release.attempt(false, true); });
    }
    // Must be stored before the attempt below is scheduled, since an attempt without a pin does
    // nothing.
    pins[&window] = std::move(pin);
    platform::onMain([release] { release.attempt(false, false); });
}
