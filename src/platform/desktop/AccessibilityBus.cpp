#include "platform/desktop/Accessibility.h"

#include <algorithm>
#include <deque>

#include <QDBusConnection>
#include <QDBusMessage>

#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace platform::accessibility {

namespace {

const QString kBus = "accessibility";

// How long an answer may take, in milliseconds: while the user waits, and while nobody does.
constexpr int kPrompt = 50;
constexpr int kAtStart = 5000;

struct Element {
    QString program;     // its name on the bus
    QString path;
};

enum Role : uint { kLabel = 29, kPassword = 40, kTerminal = 60, kText = 61, kEntry = 79 };

// Elements that hold all of their text. Others are one paragraph of a selection that may go on in the next.
constexpr uint kWholeTexts[] = { kLabel, kTerminal, kText, kEntry };

// Stands for what is no text, such as a picture or a paragraph of its own.
constexpr QChar kObject = QChar::ObjectReplacementCharacter;

QVariant answer(const QDBusConnection& bus, const QString& program, const QString& path, const QString& interface,
    const QString& method, const QVariantList& arguments = {}, int patience = kPrompt)
{
    QDBusMessage question = QDBusMessage::createMethodCall(program, path, interface, method);
    question.setArguments(arguments);
    const QDBusMessage reply = bus.call(question, QDBus::Block, patience);
    if (reply.type() != QDBusMessage::ReplyMessage || reply.arguments().isEmpty())
        return {};
    return reply.arguments().size() == 1 ? reply.arguments().first() : reply.arguments();
}

std::optional<QString> selectedText(const QDBusConnection& bus, const Element& element)
{
    const auto ask = [&](const QString& method, const QVariantList& arguments = {}) {
        return answer(bus, element.program, element.path, "org.a11y.atspi.Text", method, arguments);
    };
    const QVariant selections = ask("GetNSelections");
    if (!selections.isValid())
        return std::nullopt;
    if (selections.toInt() == 0)
        return QString();
    const QVariantList range = ask("GetSelection", { 0 }).toList();
    if (range.size() != 2 || range[0] == range[1])
        return std::nullopt;
    const QString text = ask("GetText", range).toString();
    return text.isEmpty() || text.contains(kObject) ? std::nullopt : std::optional(text);
}

// Runs in the background: a program that hangs costs nobody else anything.
std::optional<FocusedElement> read(const std::deque<Element>& focused, pid_t process)
{
    const QDBusConnection bus(kBus);
    const auto belongs = [&](const Element& element) {
        return answer(bus, "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus",
                   "GetConnectionUnixProcessID", { element.program })
                   .toInt()
            == process;
    };
    const auto element = std::ranges::find_if(focused, belongs);
    if (element == focused.end())
        return std::nullopt;
    const QVariant role = answer(bus, element->program, element->path, "org.a11y.atspi.Accessible", "GetRole");
    if (!role.isValid())
        return std::nullopt;
    FocusedElement found { .isTerminal = role.toUInt() == kTerminal, .selectedText = std::nullopt };
    if (role.toUInt() == kPassword)
        found.selectedText = QString();
    else if (std::ranges::find(kWholeTexts, role.toUInt()) != std::end(kWholeTexts))
        found.selectedText = selectedText(bus, *element);
    return found;
}

// Hears which elements get the keyboard, and keeps the last one of each program.
class Follower : public QObject {
    Q_OBJECT

public:
    Follower()
    {
        inBackground([this] { listen(); });
    }

    std::deque<Element> focused;     // the latest first

private slots:
    void stateChanged(const QDBusMessage& message)
    {
        constexpr size_t kPrograms = 16;
        if (message.arguments().value(0) != "focused" || message.arguments().value(1).toInt() != 1)
            return;
        std::erase_if(focused, [&](const Element& element) { return element.program == message.service(); });
        focused.push_front({ message.service(), message.path() });
        focused.resize(std::min(focused.size(), kPrograms));
    }

private:
    void listen()
    {
        const QString address = answer(
            QDBusConnection::sessionBus(), "org.a11y.Bus", "/org/a11y/bus", "org.a11y.Bus", "GetAddress", {}, kAtStart)
                                    .toString();
        if (address.isEmpty())
            return;
        QDBusConnection bus = QDBusConnection::connectToBus(address, kBus);
        bus.connect({}, {}, "org.a11y.atspi.Event.Object", "StateChanged", this, SLOT(stateChanged(QDBusMessage)));
        // Without it nobody sends events.
        answer(bus, "org.a11y.atspi.Registry", "/org/a11y/atspi/registry", "org.a11y.atspi.Registry", "RegisterEvent",
            { "object:state-changed:focused", QStringList(), "" }, kAtStart);
    }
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

std::optional<FocusedElement> focusedElement(pid_t process)
{
    constexpr double kAllAnswers = 0.1;     // seconds
    using Answer = std::optional<std::optional<FocusedElement>>;
    const auto answer = std::make_shared<Answer>();
    inBackground([answer, process, focused = follower().focused] {
        const auto element = read(focused, process);
        onMain([answer, element] { *answer = element; });
    });
    turnUntil([&answer] { return answer->has_value(); }, kAllAnswers);
    return answer->value_or(std::nullopt);
}

}

#include "AccessibilityBus.moc"
