#include <atomic>
#include <utility>

#include <QProcess>

#include "dictation/keys/HotkeyMonitor.h"
#include "foundation/keys/EventTapThread.h"
#include "foundation/keys/Hotkey.h"
#include "platform/desktop/Desktop.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/KeyReceiver.h"
#include "platform/tasks/Notifications.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using platform::KeyEvent;
using UnitTests::check;
using Type = KeyEvent::Type;

namespace {

constexpr int64_t kA = 0, kS = 1, kC = 8, kR = 15, kTab = 48, kEscape = 53, kCapsLock = 57, kNumLock = 71, kProbe = 79;
constexpr int64_t kLeftAlt = 58, kRightAlt = 61;
constexpr uint64_t kReadFlags = platform::kOptionFlag | platform::kShiftFlag;

// Stands for the program in front.
class Front {
public:
    // The keys pressed there since the last call.
    std::vector<int64_t> typed()
    {
        // Keys arrive in order: what was typed before the probe is there once the probe is.
        platform::pressKey(kProbe, 0);
        platform::turnUntil([this] { return !m_keys.empty() && m_keys.back() == kProbe; }, 2);
        std::erase(m_keys, kProbe);
        return std::exchange(m_keys, {});
    }

private:
    std::vector<int64_t> m_keys;
    const std::unique_ptr<platform::KeyReceiver> m_receiver =
        platform::KeyReceiver::open([this](const KeyEvent& event) {
            if (event.type == Type::KeyDown)
                platform::onMain([this, key = event.keyCode] { m_keys.push_back(key); });
        });
};

QString list(const std::vector<int64_t>& keys)
{
    QStringList texts;
    for (const int64_t key : keys)
        texts += QString::number(key);
    return texts.join(' ');
}

}

// Who gets a key: the program in front, or the one whose shortcut it is.
void Suites::readShortcut()
{
    Front front;
    int fired = 0;
    Hotkey hotkey;
    hotkey.onFire = [&fired] { ++fired; };
    check("the read shortcut is installed once", hotkey.install() && hotkey.install() && hotkey.isActive());
    check("the program's own shortcut counts as claimed", SystemShortcuts::claims(hotkey.combo()));

    struct Case {
        const char* name;
        int64_t lock;     // a lock key pressed before
        int64_t key;
        uint64_t flags;
        bool fires;
    };
    const Case cases[] = {
        { "the shortcut is taken", 0, kR, kReadFlags, true },
        { "the shortcut is taken with Caps Lock on", kCapsLock, kR, kReadFlags, true },
        { "the shortcut is taken with Num Lock on, too", kNumLock, kR, kReadFlags, true },
        { "the shortcut is taken with Num Lock alone", kCapsLock, kR, kReadFlags, true },
        { "another modifier makes another shortcut", kNumLock, kR, kReadFlags | platform::kControlFlag, false },
        { "the key alone is typed", 0, kR, 0, false },
    };
    for (const Case& shown : cases) {
        if (shown.lock)
            platform::pressKey(shown.lock, 0);
        front.typed();
        fired = 0;
        platform::pressKey(shown.key, shown.flags);
        const std::vector<int64_t> typed = front.typed();
        check(shown.name, fired == shown.fires && typed.size() == !shown.fires,
            [&] { return QString("fired %1, typed %2").arg(fired).arg(list(typed)); });
    }

    fired = 0;
    hotkey.setCombo({ kS, KeyCombo::Option | KeyCombo::Shift, "⌥⇧S" });
    platform::pressKey(kS, kReadFlags);
    platform::pressKey(kR, kReadFlags);
    check("a new shortcut counts from the next press on", front.typed() == std::vector { kR } && fired == 1);

    // Without a desktop there is no other program.
    if (!platform::desktop::isPresent())
        return;
    const auto user = [](const char* does) { QProcess::execute("xdotool", QString(does).split(' ')); };
    fired = 0;
    user("keydown alt keydown shift keydown s sleep 0.8 keyup s keyup shift keyup alt");     // repeats after 0.66 s
    check("a held shortcut fires once and types nothing", front.typed().empty() && fired == 1,
        [&] { return QString::number(fired); });

    fired = 0;
    std::atomic<int> copied = 0;
    const auto copy = platform::KeyTap::take({ kC, platform::kControlFlag }, [&copied](const KeyEvent&) { ++copied; });
    user("keydown alt keydown shift");
    platform::pressKey(kC, platform::kControlFlag);
    user("key s keyup shift keyup alt");
    check("modifiers that the user holds are lifted for a posted key, and only for it",
        front.typed().empty() && copied == 1 && fired == 1, [&] { return QString("%1, %2").arg(copied).arg(fired); });

    fired = 0;
    user("keydown alt keydown shift keydown s keyup shift keyup alt");
    platform::pressKey(kC, platform::kControlFlag);
    user("keyup s key s");
    check("modifiers that the user lets go first stay up", front.typed() == std::vector { kS } && fired == 1,
        [&] { return QString::number(fired); });

    const KeyCombo working = hotkey.combo(), held { kTab, KeyCombo::Option, "⌥⇥" };     // the window manager's
    check("a shortcut that another program holds is refused", !hotkey.setCombo(held) && SystemShortcuts::claims(held));
    check("and the one before it goes on working", hotkey.isActive() && hotkey.combo() == working);
    check("a free one in its place works at once", hotkey.setCombo(KeyCombo::defaultRead()) && hotkey.isActive());
}

// What the voice key's listener makes of the user's keys, in one sequence.
void Suites::voiceKeyListener()
{
    QStringList heard;
    HotkeyMonitor monitor;
    monitor.onPress = [&] { heard += "press"; };
    monitor.onRelease = [&] { heard += "release"; };
    monitor.onInput = [&] { heard += "input"; };
    monitor.onClick = [&] { heard += "click"; };
    monitor.onEscape = [&] { heard += "escape"; };
    monitor.onKey = [&](int64_t key) { heard += QString::number(key); };

    struct Case {
        const char* name;
        KeyEvent event;
        const char* heard;
    };
    constexpr uint64_t kAlt = platform::kOptionFlag;
    const Case cases[] = {
        { "a key", { Type::KeyDown, kA, 0, 0, {} }, "input 0" },
        { "its release", { Type::KeyUp, kA, 0, 0, {} }, "" },
        { "a key that the program types", { Type::KeyDown, kA, 0, platform::kOwnKey, {} }, "" },
        { "a click", { Type::LeftMouseDown, 0, 0, 0, {} }, "input click" },
        { "Escape", { Type::KeyDown, kEscape, 0, 0, {} }, "input 53" },
        { "the other Alt key", { Type::FlagsChanged, kLeftAlt, kAlt, 0, {} }, "" },
        { "the voice key", { Type::FlagsChanged, kRightAlt, kAlt, 0, {} }, "press" },
        { "Escape while it is held", { Type::KeyDown, kEscape, kAlt, 0, {} }, "input escape" },
        { "its release with the other Alt key held", { Type::FlagsChanged, kRightAlt, kAlt, 0, {} }, "release" },
    };
    for (const auto& [name, event, expected] : cases) {
        heard.clear();
        monitor.simulate(event);
        check(QString("the voice key's listener hears %1").arg(name), heard.join(' ') == expected,
            [&] { return heard.join(' '); });
    }
}

// Taps live as long as the program may see the keyboard.
void Suites::droppedTaps()
{
    static std::atomic<bool> isTrusted = true;
    static auto& thread = *new EventTapThread([] { return isTrusted.load(); }, 0.01);
    int dropped = 0;
    const auto observation = platform::observe(kEventTapsDropped, [&dropped] { ++dropped; });

    const auto listen = [] {
        auto tap = platform::KeyTap::listen([](const KeyEvent&) {});
        thread.add(tap);
        return tap;
    };
    const auto first = listen(), second = listen(), removed = listen();
    thread.remove(removed);
    platform::turnFor(0.05);
    check(
        "key listeners with trust stay", first->isValid() && second->isValid() && !removed->isValid() && dropped == 0);

    isTrusted = false;
    platform::turnFor(0.05);
    check("without trust all key listeners are dropped, with one notice",
        !first->isValid() && !second->isValid() && dropped == 1, [&] { return QString::number(dropped); });
}
