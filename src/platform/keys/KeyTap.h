#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "platform/keys/Keys.h"
#include "platform/tasks/MainLoop.h"

namespace platform {

// Posted (platform/tasks/Notifications.h) on the main thread when shortcuts lie on other keys: they are to be taken anew.
inline const QString kKeyboardLayoutChanged = QStringLiteral("keys.layoutChanged");

// A key with exactly these modifiers (KeyFlag), whatever Caps Lock and Num Lock do.
struct Shortcut {
    int64_t keyCode = 0;
    uint64_t flags = 0;

    bool operator==(const Shortcut&) const = default;
};

// Follows the keys and clicks of every program. Handlers run on the one thread that serves all taps, which never waits
// for the main thread; everything else may be called from any thread.
class KeyTap {
public:
    using Handler = std::function<void(const KeyEvent&)>;

    // Sees every event and changes none. None without trust.
    static std::shared_ptr<KeyTap> listen(Handler handler);

    // Takes the shortcut from the program in front; the handler gets one event a press, however long the key is held.
    // None without trust, and when another program or the desktop holds the shortcut.
    static std::shared_ptr<KeyTap> take(const Shortcut& shortcut, Handler handler);

    // Whether nobody holds the shortcut, the program itself included; true when there is no keyboard to ask.
    static bool canTake(const Shortcut& shortcut);

    ~KeyTap();
    KeyTap(const KeyTap&) = delete;
    KeyTap& operator=(const KeyTap&) = delete;

    bool isValid() const { return m_isValid; }

    // Ends the tap for good: no handler runs once this returns.
    void invalidate();

private:
    friend class KeyEvents;

    KeyTap(Handler handler, std::optional<Shortcut> shortcut);
    static std::shared_ptr<KeyTap> start(Handler handler, std::optional<Shortcut> shortcut);

    const Handler m_handler;
    const std::optional<Shortcut> m_shortcut;     // what it takes
    std::atomic<bool> m_isValid = false;
};

// Runs the task on the thread of the taps.
void onTapThreadAfter(double seconds, Task task);

}
