/*
 * Carries keys inside the program: a posted or moved key becomes an event for the listeners, then
 * for a tap with its shortcut, and else for the handler of the open receiver. That handler is set
 * and called on the thread of the taps, so it needs no lock.
 */
#include "platform/keys/KeyEvents.h"
#include "platform/keys/KeyTable.h"

namespace platform {

namespace {

// Without a display only the program itself presses keys, and only it gets them.
class KeyEventsInProcess : public KeyEvents {
public:
    std::unique_ptr<KeyReceiver> openReceiver(KeyTap::Handler handler) override
    {
        return std::make_unique<Receiver>(*this, std::move(handler));
    }

    bool post(const KeyStroke& stroke) override
    {
        const auto& [keyCode, flags] = stroke.shortcut;
        for (const bool down : { true, false })
            pass({ eventType(keyCode, down), keyCode, flags, stroke.userData, {} });
        return true;
    }

    bool moveForUser(int64_t keyCode, bool down) override
    {
        // A modifier carries its own flag while down: left Shift gives kShiftFlag, then 0 on
        // release. Other keys give 0 both times.
        pass({ eventType(keyCode, down), keyCode, down ? modifierFlag(keyCode) : 0, 0, {} });
        return true;
    }

private:
    class Receiver : public KeyReceiver {
    public:
        Receiver(KeyEventsInProcess& events, KeyTap::Handler handler)
            : m_events(events)
        {
            m_events.thread().runAndWait([&] { m_events.m_front = std::move(handler); });
        }
        ~Receiver() override
        {
            // Because this waits, no event is still inside the handler once the receiver is gone.
            m_events.thread().runAndWait([this] { m_events.m_front = nullptr; });
        }

    private:
        KeyEventsInProcess& m_events;
    };

    void pass(const KeyEvent& event)
    {
        tellListeners(event);
        // Only a key going down can be taken; its release still goes to the receiver.
        const bool isTaken = event.type == KeyEvent::Type::KeyDown && tellTaker(event);
        if (!isTaken && m_front)
            m_front(event);
    }

    KeyTap::Handler m_front;     // the receiver opened last
};

}

std::unique_ptr<KeyEvents> openKeyEventsInProcess()
{
    return std::make_unique<KeyEventsInProcess>();
}

}
