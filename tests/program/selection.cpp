// Checks against other programs that what is selected there is found, and that clipboard and programs stay as they were.
// It presses keys and writes to the clipboard, so it runs on a desktop of its own:
//     scripts/virtual-desktop build/selection-check

#include <csignal>
#include <cstdio>

#include <QApplication>
#include <QPlainTextEdit>
#include <QProcess>

#include "dictation/field/Paster.h"
#include "foundation/Selection.h"
#include "foundation/Stopwatch.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/Clipboard.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/support/UnitTests.h"

using platform::Clipboard;
using platform::turnUntil;

namespace {

// The spaces at both ends show that a capture gives the text trimmed.
const QString kText = " Selected in an editor. ";
const QString kFound = kText.trimmed();
constexpr double kPatient = 5;

// Another program, in front until it ends.
class Program {
public:
    // Starts the program and waits until the front window has the expected title, so that the
    // checks that follow find it in front.
    Program(const QString& name, const QStringList& arguments, const QString& title, bool isAccessible = true)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        // With no bus at that address the program cannot offer itself to accessibility, which
        // leaves a capture the other ways.
        if (!isAccessible)
            environment.insert("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
        m_process.setProcessEnvironment(environment);
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start(name, arguments);
        const bool isInFront = turnUntil([&] { return this->title() == title; }, 10);
        UnitTests::check("another program comes to the front", isInFront, [this] { return this->title(); });
    }
    ~Program()
    {
        // Killed and waited for, so that it has ended before the next program starts.
        m_process.kill();
        m_process.waitForFinished();
    }

    static QString title()
    {
        const auto window = platform::frontWindow();
        return window ? window->title : QString();
    }
    bool isRunning() const { return m_process.state() == QProcess::Running; }

private:
    QProcess m_process;
};

// The editor gets `kText` as its text and is known by it, since its title follows the text; the
// pastes are checked through that title too.
struct Editor : Program {
    explicit Editor(const QStringList& ways, bool isAccessible)
        : Program(QCoreApplication::applicationDirPath() + "/editor",
            QStringList { kText, "selected", "copied" } + ways, kText, isAccessible)
    {
        // A window can be in front before its program answers to accessibility, so this waits for
        // a focused element.
        const auto tells = [] {
            return platform::accessibility::focusedElement(platform::frontWindow()->process).has_value();
        };
        if (isAccessible)
            UnitTests::check("an accessible editor tells about itself", turnUntil(tells, 5));
    }
};

std::optional<QString> capture(const char* way)
{
    const Stopwatch watch;
    const std::optional<QString> text = Selection::capture();
    const double milliseconds = watch.seconds() * 1000;
    std::fprintf(stderr, "%s: %.1f ms\n", way, milliseconds);
    UnitTests::check(QString("%1 takes no longer than 0.4 s").arg(way), milliseconds < 450);
    return text;
}

void editorsAreRead()
{
    struct Case {
        const char* way;
        QStringList arguments;
        bool isAccessible;
        int writes;     // to the clipboard
    };
    // An editor that only copies costs two writes, the copy itself and the old content put back;
    // the other two ways must leave the clipboard alone.
    const Case cases[] = {
        { "the selection that an editor only copies", {}, false, 2 },
        { "the selection that an editor offers", { "primary" }, false, 0 },
        { "the selection of an accessible editor", {}, true, 0 },
    };
    for (const auto& [way, arguments, isAccessible, writes] : cases) {
        const Editor editor(arguments, isAccessible);
        const platform::ClipboardContent before = Clipboard::general().content(kPatient);
        const int64_t count = Clipboard::general().changeCount();
        // The outer value tells whether the queued capture ran at all, the inner one what it gave.
        std::optional<std::optional<QString>> second;
        // This call and the next are queued before the capture under test, so that they come up in
        // the midst of it.
        platform::onMain([&second] { second = Selection::capture(); });
        bool hasWaited = false;
        platform::onMain([&] { Selection::outsideCapture([&] { hasWaited = !Selection::isCapturing(); }); });
        const std::optional<QString> text = capture(way);
        UnitTests::check("what would write to the clipboard meanwhile comes afterwards",
            turnUntil([&] { return hasWaited; }, kPatient));
        UnitTests::check(way, text == kFound, [&text] { return text.value_or("none"); });
        UnitTests::check("a second capture meanwhile gives none", second && !*second);
        UnitTests::check("the clipboard is as it was, with every format",
            before.formats.size() >= 3 && Clipboard::general().content(kPatient) == before);
        UnitTests::check("only a copy writes to the clipboard", Clipboard::general().changeCount() == count + writes);
    }
}

void ownWindowsArePassedOver()
{
    const Editor editor({}, false);
    QWidget panel;
    // Marks the panel as one to pass over, so the capture must still find the editor behind it
    // although the panel is active.
    platform::passOver(panel);
    panel.show();
    panel.activateWindow();
    UnitTests::check("a window of our own comes to the front", turnUntil([&] { return panel.isActiveWindow(); }, 5));
    UnitTests::check("the program before our own window is read", capture("behind our own window") == kFound);
}

void terminalsGoOn()
{
    // The window sits in the corner of the screen so that the click at 30, 30 hits the printed
    // word. `exec` puts `sleep` in the shell's place: an interrupt from a pressed Ctrl+C would end
    // it and the terminal with it.
    const Program terminal(
        "xterm", { "-T", "terminal", "-geometry", "+0+0", "-e", "printf selected; exec sleep 60" }, "terminal");
    UnitTests::check("nothing is selected in the terminal", !capture("a terminal without a selection"));
    // Tried again until it succeeds, as the word may not be printed yet; the double click selects
    // it.
    const auto selectWord = [] {
        QProcess::execute("xdotool", { "mousemove", "30", "30", "click", "--repeat", "2", "1" });
        return platform::selectedText(platform::frontWindow()->process, 0.1) == "selected";
    };
    UnitTests::check("a word is selected in the terminal", turnUntil(selectWord, 5));
    const std::optional<QString> text = capture("a terminal");
    UnitTests::check("the selection of a terminal", text == "selected", [&text] { return text.value_or("none"); });
    // Gives a terminal that was interrupted the time to end before the last check.
    platform::turnFor(0.3);
    UnitTests::check("the program in the terminal still runs", terminal.isRunning());
}

void pastesGiveTheClipboardBack()
{
    const Editor editor({}, true);
    // Taken before the first paste. If the second paste took "one, " for the user's content, the
    // last check would find that instead.
    const platform::ClipboardContent before = Clipboard::general().content(kPatient);
    const auto paste = [](const QString& text) {
        Paster::paste(text, true, Clipboard::general(), false, { .window = platform::typingWindow() });
    };
    paste("one, ");
    platform::turnFor(0.1);
    paste("two");
    platform::turnFor(0.7);
    UnitTests::check("two pastes arrive", Program::title() == "one, two", [] { return Program::title(); });
    UnitTests::check("an accessible editor tells that nothing is selected", !capture("nothing selected"));
    UnitTests::check("two pastes give the first content back", Clipboard::general().content(kPatient) == before);
}

}

int main(int count, char** values)
{
    // Must come first: the widgets need it, and `Editor` finds its program through it.
    const QApplication application(count, values);
    Selection::follow();
    // Each test ends its own programs on return, so the next begins without them in front.
    editorsAreRead();
    ownWindowsArePassedOver();
    terminalsGoOn();
    pastesGiveTheClipboardBack();
    platform::endProcess(UnitTests::sum());
}
