/*
 * Hands posted strokes straight to the taps, on the thread that calls post(). A full stroke of an
 * ordinary key gives listeners two events and the taker of its shortcut one, the key down.
 */
#include "platform/KeyEvents.h"
#include "platform/KeyTable.h"

namespace platform {

namespace {

// Without a display only the program itself presses keys.
class KeyEventsInProcess : public KeyEvents {
public:
    bool post(const KeyStroke& stroke) override
    {
        using Type = KeyEvent::Type;
        const auto& [keyCode, flags] = stroke.shortcut;
        // A modifier key changes flags both ways, so it has no key down and reaches no taker.
        const bool isModifier = modifierFlag(keyCode) != 0;
        if (stroke.down)
            pass({ isModifier ? Type::FlagsChanged : Type::KeyDown, keyCode, flags, stroke.userData, {} });
        if (stroke.up)
            pass({ isModifier ? Type::FlagsChanged : Type::KeyUp, keyCode, flags, stroke.userData, {} });
        return true;
    }

private:
    void pass(const KeyEvent& event)
    {
        tellListeners(event);
        if (event.type == KeyEvent::Type::KeyDown)
            tellTaker(event);
    }
};

}

std::unique_ptr<KeyEvents> openKeyEventsInProcess()
{
    return std::make_unique<KeyEventsInProcess>();
}

}
