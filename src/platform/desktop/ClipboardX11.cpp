#include "platform/desktop/Clipboard.h"

#include <algorithm>
#include <map>
#include <span>

#include <poll.h>

#include <QAbstractNativeEventFilter>
#include <QClipboard>
#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QMimeData>
#include <private/qtx11extras_p.h>

#include "platform/desktop/X11.h"
#include "platform/tasks/MainLoop.h"

#include <X11/Xatom.h>
#include <X11/extensions/Xfixes.h>
#include <xcb/xproto.h>

namespace platform {

namespace {

constexpr const char* kText = "text/plain";

// Requests and second names of the text, which are no formats of their own.
constexpr std::string_view kNoFormats[] = { "TARGETS", "MULTIPLE", "TIMESTAMP", "SAVE_TARGETS", "DELETE",
    "INSERT_PROPERTY", "INSERT_SELECTION", "GTK_TEXT_BUFFER_CONTENTS", "UTF8_STRING", "STRING", "TEXT", "COMPOUND_TEXT",
    kText };

// One talk with the program that owns a selection. Qt would wait five seconds for each format; here all answers together
// have the given time.
class Talk {
public:
    Talk(Display* display, Atom selection, double seconds)
        : m_display(display)
        , m_selection(selection)
        , m_deadline(qint64(std::max(0.0, seconds) * 1000), Qt::PreciseTimer)     // -1 would be for ever
        , m_window(XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0))
    {
        XSelectInput(m_display, m_window, PropertyChangeMask);
    }
    ~Talk() { XDestroyWindow(m_display, m_window); }
    Talk(const Talk&) = delete;
    Talk& operator=(const Talk&) = delete;

    bool isLate() const { return m_deadline.hasExpired(); }

    std::optional<QString> text();
    ClipboardContent content();
    std::optional<uint32_t> takenAt();     // by the server's clock

private:
    struct Part {
        Atom type = None;
        int bits = 0;
        QByteArray data;     // numbers of 32 bits as Xlib gives them, each in a long
    };

    // None when the owner refuses or has something other than numbers of so many bits.
    std::optional<QByteArray> ask(const char* target, int bits = 8);
    std::optional<XEvent> await(int type);
    Part take();

    Display* const m_display;
    const Atom m_selection;
    const QDeadlineTimer m_deadline;
    const Window m_window;
    const Atom m_answer = XInternAtom(m_display, "QUORVANE_ANSWER", False);
    const Atom m_inParts = XInternAtom(m_display, "INCR", False);
};

std::optional<QString> Talk::text()
{
    for (const char* target : { "UTF8_STRING", "text/plain;charset=utf-8" })
        if (const auto data = ask(target))
            return QString::fromUtf8(*data);
    if (const auto data = ask("STRING"))
        return QString::fromLatin1(*data);
    return std::nullopt;
}

ClipboardContent Talk::content()
{
    ClipboardContent content;
    if (const auto text = this->text())
        content.formats.emplace_back(kText, text->toUtf8());
    const QByteArray targets = ask("TARGETS", 32).value_or(QByteArray());
    const auto* first = reinterpret_cast<const Atom*>(targets.data());
    for (const Atom target : std::span(first, size_t(targets.size()) / sizeof(Atom))) {
        const std::unique_ptr<char, int (*)(void*)> name(XGetAtomName(m_display, target), XFree);
        if (name && std::ranges::find(kNoFormats, name.get()) == std::end(kNoFormats))
            if (const auto data = ask(name.get()))
                content.formats.emplace_back(name.get(), *data);
    }
    content.isWhole = !isLate();
    return content;
}

std::optional<uint32_t> Talk::takenAt()
{
    const QByteArray time = ask("TIMESTAMP", 32).value_or(QByteArray());
    if (size_t(time.size()) < sizeof(long))
        return std::nullopt;
    return uint32_t(*reinterpret_cast<const long*>(time.data()));
}

std::optional<QByteArray> Talk::ask(const char* target, int bits)
{
    XConvertSelection(m_display, m_selection, XInternAtom(m_display, target, False), m_answer, m_window, CurrentTime);
    const std::optional<XEvent> answer = await(SelectionNotify);
    if (!answer || answer->xselection.property == None)
        return std::nullopt;
    const Part first = take();
    if (first.type != m_inParts)
        return first.bits == bits ? std::optional(first.data) : std::nullopt;

    // The owner sends a large answer in parts, each after the one before it was taken. An empty part ends it.
    QByteArray whole;
    while (await(PropertyNotify)) {
        const Part part = take();
        if (part.type != None && part.data.isEmpty())
            return whole;
        whole += part.data;
    }
    return std::nullopt;
}

std::optional<XEvent> Talk::await(int type)
{
    XEvent event;
    while (!XCheckTypedWindowEvent(m_display, m_window, type, &event)) {
        if (isLate())
            return std::nullopt;
        pollfd connection { ConnectionNumber(m_display), POLLIN, 0 };
        poll(&connection, 1, int(m_deadline.remainingTime()));
    }
    return event;
}

Talk::Part Talk::take()
{
    Part part;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    constexpr long kAll = 0x1FFFFFFF;
    XGetWindowProperty(
        m_display, m_window, m_answer, 0, kAll, True, AnyPropertyType, &part.type, &part.bits, &count, &left, &data);
    const size_t size = part.bits == 32 ? sizeof(long) : size_t(part.bits) / 8;
    part.data = QByteArray(reinterpret_cast<const char*>(data), qsizetype(count * size));
    if (data)
        XFree(data);
    return part;
}

// Apart from Qt's, which takes all events for itself. None without an X server.
Display* connection()
{
    static Display* const own = x11::display() ? XOpenDisplay(DisplayString(x11::display())) : nullptr;
    return own;
}

// Knows who is being answered: Qt tells only that somebody asks.
class Asker : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* event = static_cast<const xcb_generic_event_t*>(message);
        const bool asks = (event->response_type & 0x7F) == XCB_SELECTION_REQUEST;
        m_window = asks ? reinterpret_cast<const xcb_selection_request_event_t*>(event)->requestor : None;
        return false;
    }

    pid_t process() const { return m_window ? x11::processOf(m_window) : getpid(); }

    static Asker& shared()
    {
        static Asker asker;
        return asker;
    }

private:
    Asker() { qApp->installNativeEventFilter(this); }

    Window m_window = None;
};

// A text that is copied for one program, which gets it with the lead. It is handed over only when somebody asks.
class Offer : public QMimeData {
public:
    Offer(const QString& text, const QString& lead, pid_t reader, std::function<void()> whenFetched)
        : m_forReader((lead + text).toUtf8())
        , m_reader(reader)
        , m_whenFetched(std::move(whenFetched))
    {
        Asker::shared();
        setData(kText, text.toUtf8());
    }

protected:
    QVariant retrieveData(const QString& format, QMetaType type) const override
    {
        if (format != kText || (m_reader && Asker::shared().process() != m_reader))
            return QMimeData::retrieveData(format, type);
        if (const auto task = std::exchange(m_whenFetched, nullptr))
            onMain(task);
        return m_forReader;
    }

private:
    const QByteArray m_forReader;
    const pid_t m_reader;
    mutable std::function<void()> m_whenFetched;
};

class ClipboardX11 : public Clipboard {
public:
    explicit ClipboardX11(QClipboard::Mode mode);

    std::optional<QString> text(double seconds) const override;
    ClipboardContent content(double seconds) const override;
    void setContent(const ClipboardContent& content) override;
    void offer(const QString& text, const QString& lead, pid_t reader, std::function<void()> whenFetched) override;
    int64_t changeCount() const override;

    std::optional<uint32_t> writtenAt(double seconds) const;     // by the server's clock

private:
    struct Changes {
        int64_t count = 0;
        std::optional<uint32_t> lastAt;
    };
    const Changes& changes() const;

    void write(QMimeData* data);     // Qt takes it over

    // What this program has copied itself. It cannot ask itself through the X server: nobody would answer.
    const QMimeData* ownData() const;

    const QClipboard::Mode m_mode;
    const Atom m_selection = m_mode == QClipboard::Selection ? XA_PRIMARY : x11::atom("CLIPBOARD");
    int m_changed = 0;
};

ClipboardX11::ClipboardX11(QClipboard::Mode mode)
    : m_mode(mode)
{
    int error = 0;
    XFixesQueryExtension(connection(), &m_changed, &error);
    m_changed += XFixesSelectionNotify;
    XFixesSelectSelectionInput(
        connection(), DefaultRootWindow(connection()), m_selection, XFixesSetSelectionOwnerNotifyMask);
}

std::optional<QString> ClipboardX11::text(double seconds) const
{
    if (const QMimeData* own = ownData())
        return own->hasText() ? std::optional(own->text()) : std::nullopt;
    return Talk(connection(), m_selection, seconds).text();
}

ClipboardContent ClipboardX11::content(double seconds) const
{
    const QMimeData* own = ownData();
    if (!own)
        return Talk(connection(), m_selection, seconds).content();
    ClipboardContent content;
    for (const QString& format : own->formats())
        content.formats.emplace_back(format, own->data(format));
    return content;
}

void ClipboardX11::setContent(const ClipboardContent& content)
{
    auto* const data = content.formats.empty() ? nullptr : new QMimeData;
    for (const auto& [format, bytes] : content.formats)
        data->setData(format, bytes);
    write(data);
}

void ClipboardX11::offer(const QString& text, const QString& lead, pid_t reader, std::function<void()> whenFetched)
{
    write(new Offer(text, lead, reader, std::move(whenFetched)));
}

// The server ignores a new owner that names an earlier time than the one before, and Qt names that of its last event.
void ClipboardX11::write(QMimeData* data)
{
    QX11Info::setAppTime(QX11Info::getTimestamp());
    if (data)
        QGuiApplication::clipboard()->setMimeData(data, m_mode);
    else
        QGuiApplication::clipboard()->clear(m_mode);
}

const ClipboardX11::Changes& ClipboardX11::changes() const
{
    static std::map<Atom, Changes> bySelection;     // of all clipboards: one connection gets their events
    XSync(connection(), False);
    while (XPending(connection())) {
        XEvent event;
        XNextEvent(connection(), &event);
        if (event.type != m_changed)
            continue;
        const auto& change = reinterpret_cast<const XFixesSelectionNotifyEvent&>(event);
        ++bySelection[change.selection].count;
        bySelection[change.selection].lastAt = uint32_t(change.timestamp);
    }
    return bySelection[m_selection];
}

int64_t ClipboardX11::changeCount() const
{
    return changes().count;
}

std::optional<uint32_t> ClipboardX11::writtenAt(double seconds) const
{
    if (!XGetSelectionOwner(connection(), m_selection))
        return std::nullopt;
    const std::optional<uint32_t> seen = changes().lastAt;
    return seen || ownData() ? seen : Talk(connection(), m_selection, seconds).takenAt();
}

const QMimeData* ClipboardX11::ownData() const
{
    const Window owner = XGetSelectionOwner(connection(), m_selection);
    return owner && x11::processOf(owner) == getpid() ? QGuiApplication::clipboard()->mimeData(m_mode) : nullptr;
}

std::unique_ptr<Clipboard> usersClipboard(QClipboard::Mode mode)
{
    return connection() ? std::make_unique<ClipboardX11>(mode) : std::make_unique<Clipboard>();
}

}

Clipboard& Clipboard::selection()
{
    expectMainThread();
    static const std::unique_ptr<Clipboard> clipboard = usersClipboard(QClipboard::Selection);
    return *clipboard;
}

Clipboard& Clipboard::general()
{
    expectMainThread();
    static const std::unique_ptr<Clipboard> clipboard = usersClipboard(QClipboard::Clipboard);
    return *clipboard;
}

std::optional<QString> selectedText(pid_t owner, double seconds)
{
    if (!connection())
        return std::nullopt;
    const Window selected = XGetSelectionOwner(connection(), XA_PRIMARY);
    if (!selected || x11::processOf(selected) != owner)
        return std::nullopt;
    return Talk(connection(), XA_PRIMARY, seconds).text();
}

bool copiedSinceSelecting(double seconds)
{
    if (!connection())
        return false;
    const auto selected = Talk(connection(), XA_PRIMARY, seconds / 2).takenAt();
    const auto copied = static_cast<const ClipboardX11&>(Clipboard::general()).writtenAt(seconds / 2);
    return selected && copied && int32_t(*copied - *selected) > 0;     // the clock starts anew after 49 days
}

}
