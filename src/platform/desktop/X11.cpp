/*
 * Wraps the Xlib calls that read window properties, find a window's process and send requests to
 * the window manager, all by default on Qt's own connection. `Property` owns the memory of one
 * answer, and `numbers` and `text` copy from it before it is freed. They check the format first,
 * so a property that is absent reads as empty.
 */
#include <QGuiApplication>

#include "platform/desktop/X11.h"

#include <X11/Xatom.h>
#include <X11/extensions/XRes.h>

namespace platform::x11 {

namespace {

// `most` counts units of 32 bits, whatever the format: the 1024 in `text` allow 4096 bytes.
// Copying is forbidden because two owners would free `data` twice.
struct Property {
    Property(Display* connection, Window window, const char* name, Atom type, long most)
    {
        Atom found = 0;
        unsigned long left = 0;
        XGetWindowProperty(connection, window, XInternAtom(connection, name, False), 0, most, False, type, &found,
            &format, &count, &left, &data);
    }
    ~Property()
    {
        if (data)
            XFree(data);
    }
    Property(const Property&) = delete;
    Property& operator=(const Property&) = delete;

    int format = 0;
    unsigned long count = 0;
    unsigned char* data = nullptr;
};

}

Display* display()
{
    // Null when Qt runs on another platform, such as Wayland.
    const auto* x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->display() : nullptr;
}

Atom atom(const char* name)
{
    return XInternAtom(display(), name, False);
}

std::vector<unsigned long> numbers(Window window, const char* name, Atom type, long most, Display* connection)
{
    const Property property(connection, window, name, type, most);
    if (property.format != 32)
        return {};
    // Xlib hands out 32-bit items as `long`, which takes 8 bytes on 64-bit Linux, so they must not
    // be read as 32-bit integers.
    const auto* first = reinterpret_cast<const unsigned long*>(property.data);
    std::vector<unsigned long> numbers(first, first + property.count);
    // A value of 0x80000000 may arrive as 0xFFFFFFFF80000000, and would then not equal the same id
    // or atom from elsewhere.
    for (unsigned long& number : numbers)
        number &= 0xFFFFFFFF;     // Xlib extends the sign
    return numbers;
}

std::string text(Window window, const char* name)
{
    const Property property(display(), window, name, AnyPropertyType, 1024);
    if (property.format != 8)
        return {};
    return { reinterpret_cast<const char*>(property.data), property.count };
}

Window activeWindow()
{
    if (!display())
        return None;
    const std::vector<unsigned long> active = numbers(DefaultRootWindow(display()), "_NET_ACTIVE_WINDOW", XA_WINDOW);
    return active.empty() ? None : active.front();
}

void ask(Window window, const char* message, const std::vector<long>& data)
{
    XEvent event {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = atom(message);
    event.xclient.format = 32;
    // The event has room for five numbers, so `data` must not hold more. Those not given stay 0.
    std::copy(data.begin(), data.end(), event.xclient.data.l);
    // Sent to the root window with these two masks, as window managers listen there for such
    // requests. The flush sends it off at once, but nothing waits for an answer.
    XSendEvent(
        display(), DefaultRootWindow(display()), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    XFlush(display());
}

pid_t processOf(Window window)
{
    XResClientIdSpec wanted { window, XRES_CLIENT_ID_PID_MASK };
    long count = 0;
    XResClientIdValue* ids = nullptr;
    if (XResQueryClientIds(display(), 1, &wanted, &count, &ids) != Success)
        return 0;
    pid_t process = 0;
    // `XResGetClientPid` gives -1 for an entry that holds no process id, and the maximum with 0
    // drops it.
    for (long index = 0; index < count; ++index)
        process = std::max(process, XResGetClientPid(&ids[index]));
    XResClientIdsDestroy(count, ids);
    return process;
}

}
