/*
 * Puts questions to other programs on the accessibility bus and remembers which elements got the
 * keyboard lately. One Follower finds the bus in the background, registers for focus events and
 * keeps a short list; ask() and property() use its connection. Calls go through answer(), whose
 * invalid result the helpers turn into none, an empty list or 0.
 */
#include "platform/desktop/AccessibilityBus.h"

#include <algorithm>
#include <deque>
#include <mutex>

#include <QCoreApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>

#include "platform/tasks/SerialQueue.h"

namespace platform::accessibility {

namespace {

// The name under which Qt keeps the connection: once listen() has made it, any
// QDBusConnection(kBus) is the same one.
const QString kBus = "accessibility";
const QString kInterfaces = "org.a11y.atspi.";
const QString kProperties = "org.freedesktop.DBus.Properties";
const Element kLauncher { "org.a11y.Bus", "/org/a11y/bus" };
const Element kDesktop { "org.a11y.atspi.Registry", "/org/a11y/atspi/accessible/root" };

// How long an answer may take, in milliseconds: while the user waits, and while nobody does.
constexpr int kPrompt = 50;
constexpr int kAtStart = 5000;

QVariant answer(const QDBusConnection& connection, const Element& element, const QString& interface,
    const QString& method, const QVariantList& arguments = {}, int patience = kPrompt)
{
    QDBusMessage question = QDBusMessage::createMethodCall(element.program, element.path, interface, method);
    question.setArguments(arguments);
    const QDBusMessage reply = connection.call(question, QDBus::Block, patience);
    // Errors, timeouts and replies without a value look alike to the caller.
    if (reply.type() != QDBusMessage::ReplyMessage || reply.arguments().isEmpty())
        return {};
    // One result comes bare, several as a list: the start and end of a selection are a list of
    // two.
    return reply.arguments().size() == 1 ? reply.arguments().first() : reply.arguments();
}

pid_t processOf(const Element& element)
{
    // The bus itself knows which process owns a name. A failed question gives 0.
    return answer(QDBusConnection(kBus), { "org.freedesktop.DBus", "/org/freedesktop/DBus" }, "org.freedesktop.DBus",
        "GetConnectionUnixProcessID", { element.program })
        .toInt();
}

template <typename Elements> std::optional<Element> firstOf(pid_t process, const Elements& elements)
{
    // Asks the bus once for each element until one matches.
    const auto found = std::ranges::find(elements, process, processOf);
    // Process 0 would match any element whose process could not be found out.
    return !process || found == elements.end() ? std::nullopt : std::optional(*found);
}

// Reading moves the argument forward, so repeated calls walk through an array.
Element nextElement(const QDBusArgument& argument)
{
    QString program;
    QDBusObjectPath path;
    argument.beginStructure();
    argument >> program >> path;
    argument.endStructure();
    return { program, path.path() };
}

// Hears which elements get the keyboard, and keeps the last ones of each program.
class Follower : public QObject {
    Q_OBJECT

public:
    Follower()
    {
        // The first caller may be on any thread; focus events are to arrive on the main one.
        // Finding the bus can take seconds, so that part goes to the background.
        moveToThread(QCoreApplication::instance()->thread());
        inBackground([this] {
            listen();
            m_started.raise();
        });
    }

    // Not connected while the bus is still being looked for, or when there is none.
    QDBusConnection connection() const
    {
        m_started.wait(kPrompt / 1000.0);
        return QDBusConnection(kBus);
    }

    std::deque<Element> focused() const     // the latest first
    {
        // Hands out a copy, so that callers can question the bus without holding the lock.
        const std::lock_guard lock(m_mutex);
        return m_focused;
    }

    void note(const Element& element)
    {
        constexpr size_t kAll = 32;
        constexpr int kOfEach = 2;
        const std::lock_guard lock(m_mutex);
        // An element noted again moves to the front instead of standing there twice.
        std::erase(m_focused, element);
        m_focused.push_front(element);
        int ofThis = 0;
        // Counts from the front, so the oldest go: after a third element of a program, its first
        // is dropped. The second is kept for lastFocused(), which may have to pass over the
        // latest.
        std::erase_if(
            m_focused, [&](const Element& noted) { return noted.program == element.program && ++ofThis > kOfEach; });
        // The minimum keeps resize() from filling a short list up with empty elements.
        m_focused.resize(std::min(m_focused.size(), kAll));
    }

private slots:
    void stateChanged(const QDBusMessage& message)
    {
        // 1 means that the state was gained; the loss of the keyboard is not noted.
        if (message.arguments().value(0) == "focused" && message.arguments().value(1).toInt() == 1)
            note({ message.service(), message.path() });
    }

private:
    void listen()
    {
        // The accessibility bus is separate from the session bus, which only tells its address.
        const QString address =
            answer(QDBusConnection::sessionBus(), kLauncher, "org.a11y.Bus", "GetAddress", {}, kAtStart).toString();
        if (address.isEmpty())
            return;
        QDBusConnection connection = QDBusConnection::connectToBus(address, kBus);
        // Empty service and path stand for every sender. The slot is connected before the
        // registration, so the first events are not missed.
        connection.connect(
            {}, {}, kInterfaces + "Event.Object", "StateChanged", this, SLOT(stateChanged(QDBusMessage)));
        // Programs send these events only while somebody is registered for them.
        answer(connection, { kDesktop.program, "/org/a11y/atspi/registry" }, kInterfaces + "Registry", "RegisterEvent",
            { "object:state-changed:focused", QStringList(), "" }, kAtStart);
    }

    Signal m_started;
    mutable std::mutex m_mutex;
    std::deque<Element> m_focused;
};

Follower& follower()
{
    static auto* const follower = new Follower;     // never destroyed: the bus may call it until the program ends
    return *follower;
}

}

void follow()
{
    follower();
}

void switchOn()
{
    inBackground([] {
        // Set expects a variant as its value, hence the wrapping.
        answer(QDBusConnection::sessionBus(), kLauncher, kProperties, "Set",
            { "org.a11y.Status", "IsEnabled", QVariant::fromValue(QDBusVariant(true)) }, kAtStart);
    });
}

QVariant bus::ask(
    const Element& element, const QString& interface, const QString& method, const QVariantList& arguments)
{
    return answer(follower().connection(), element, kInterfaces + interface, method, arguments);
}

QVariant bus::property(const Element& element, const QString& interface, const QString& name)
{
    // Get wraps the value in a variant, which is taken off here; after a failure this ends in an
    // invalid QVariant.
    return answer(follower().connection(), element, kProperties, "Get", { kInterfaces + interface, name })
        .value<QDBusVariant>()
        .variant();
}

std::optional<Element> bus::elementIn(const QVariant& answer)
{
    const auto argument = answer.value<QDBusArgument>();
    // A pair of bus name and object path. An invalid answer has an empty signature and gives none.
    return argument.currentSignature() == "(so)" ? std::optional(nextElement(argument)) : std::nullopt;
}

std::vector<Element> children(const Element& element)
{
    const auto list = bus::ask(element, "Accessible", "GetChildren").value<QDBusArgument>();
    std::vector<Element> children;
    if (list.currentSignature() != "a(so)")
        return children;
    for (list.beginArray(); !list.atEnd();)
        children.push_back(nextElement(list));
    return children;
}

std::optional<Element> application(pid_t process)
{
    return firstOf(process, children(kDesktop));
}

// LibreOffice announces the pane around a document last, which never has the keyboard.
std::optional<Element> bus::lastFocused(pid_t process)
{
    const std::deque<Element> noted = follower().focused();
    const std::optional<Element> last = firstOf(process, noted);
    // With the pane noted last and the document before it, the pane has neither state and the
    // document is found. Only called when there is a last element.
    const auto canHaveKeyboard = [&last](const Element& element) {
        if (element.program != last->program)
            return false;
        const std::optional<States> found = states(element);
        // An element that does not answer gets the benefit of the doubt.
        return !found || found->has(kFocused) || found->has(kFocusable);
    };
    const auto found = last ? std::ranges::find_if(noted, canHaveKeyboard) : noted.end();
    // If none of them can have the keyboard, the latest stands.
    return found == noted.end() ? last : std::optional(*found);
}

void bus::noteFocused(const Element& element)
{
    follower().note(element);
}

std::optional<uint> bus::role(const Element& element)
{
    const QVariant role = ask(element, "Accessible", "GetRole");
    return role.isValid() ? std::optional(role.toUInt()) : std::nullopt;
}

std::optional<bus::States> bus::states(const Element& element)
{
    const auto words = ask(element, "Accessible", "GetState").value<QDBusArgument>();
    if (words.currentSignature() != "au")
        return std::nullopt;
    // The states come as words of 32 bits; the first covers bits 0 to 31, and so every State.
    return States { qdbus_cast<QList<uint>>(words).value(0) };
}

}

#include "AccessibilityBus.moc"
