/*
 * Reads the keys that reach a tiny window, over a connection of its own. The constructor takes the
 * keyboard, `hasKeyboard` asks whether that worked, and only then `start` lets the thread read.
 * From then on the connection is used on that thread, so even the destructor goes there to give
 * the keyboard back.
 */
#include "platform/keys/KeyEvents.h"
#include "platform/keys/KeyTable.h"
#include "platform/keys/KeyTableX11.h"

namespace platform {

namespace {

// A window that has the keyboard.
class KeyReceiverX11 : public KeyReceiver {
public:
    KeyReceiverX11(Display* display, KeyTap::Handler handler)
        : m_handler(std::move(handler))
        , m_display(display, XCloseDisplay)
    {
        XGetInputFocus(display, &m_before, &m_revert);

        // No window manager has a say in this window, so it is there at once.
        XSetWindowAttributes attributes {};
        attributes.override_redirect = True;
        attributes.event_mask = KeyPressMask | KeyReleaseMask;
        m_window = XCreateWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, CopyFromParent, InputOnly,
            CopyFromParent, CWOverrideRedirect | CWEventMask, &attributes);
        XMapWindow(display, m_window);
        XSetInputFocus(display, m_window, RevertToParent, CurrentTime);
    }

    ~KeyReceiverX11() override
    {
        m_thread.runAndWait([this] {
            XSetInputFocus(m_display.get(), m_before, m_revert, CurrentTime);
            XSync(m_display.get(), False);
        });
    }

    bool hasKeyboard() const
    {
        Window focused = None;
        int revert = 0;
        // This waits for the server's answer, so the focus request sent earlier has been handled
        // by then.
        XGetInputFocus(m_display.get(), &focused, &revert);
        return focused == m_window;
    }

    void start()
    {
        m_thread.watch(ConnectionNumber(m_display.get()), [this] {
            readEvents();
            return true;
        });
    }

private:
    void readEvents()
    {
        // Xlib may have read several events at once, and the connection does not wake the thread
        // again for those, so the queue is emptied.
        while (XPending(m_display.get())) {
            XEvent event;
            XNextEvent(m_display.get(), &event);
            // KeyEventsX11 taps this code just to keep menus shut, so the handler is not told.
            if ((event.type != KeyPress && event.type != KeyRelease) || event.xkey.keycode == x11::kFirstCode)
                continue;
            const int64_t key = x11::virtualKeyOf(int(event.xkey.keycode));
            // X gives the state before the event: the press of Shift itself comes without Shift in
            // it.
            m_handler({ eventType(key, event.type == KeyPress), key, x11::flagsOf(m_display.get(), event.xkey.state), 0,
                {} });
        }
    }

    const KeyTap::Handler m_handler;
    const std::unique_ptr<Display, int (*)(Display*)> m_display;
    Window m_window = None, m_before = None;
    int m_revert = 0;
    LoopThread m_thread { "key-receiver" };     // ends before the connection that it reads
};

}

std::unique_ptr<KeyReceiver> openKeyReceiverX11(KeyTap::Handler handler)
{
    Display* const display = XOpenDisplay(nullptr);
    if (!display)
        return nullptr;
    auto receiver = std::make_unique<KeyReceiverX11>(display, std::move(handler));
    // Dropping the receiver here gives the keyboard back and closes the display.
    if (!receiver->hasKeyboard())
        return nullptr;
    receiver->start();
    return receiver;
}

}
