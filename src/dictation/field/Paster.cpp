#include "dictation/field/Paster.h"

#include <map>

#include <unistd.h>

#include <QPointer>

#include "foundation/Log.h"
#include "foundation/Selection.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/Terminals.h"
#include "platform/tasks/MainLoop.h"
#include "platform/text/Unicode.h"

using platform::Clipboard;
using platform::ClipboardContent;

namespace {

constexpr int64_t kInsert = 114;
constexpr double kBorrowed = 0.5;     // seconds that a program gets to read the clipboard, once it has begun
constexpr double kLongestLoan = 5;     // when none begins

// What a clipboard held before a paste, until it is given back.
struct Loan {
    ClipboardContent content;
    int64_t changeCount = 0;     // that of the pasted text
};
std::map<const Clipboard*, std::weak_ptr<Loan>> loans;

// The text of a paste just before is not the user's, but what that one borrowed is.
ClipboardContent usersContent(const Clipboard& clipboard)
{
    const std::shared_ptr<Loan> last = loans[&clipboard].lock();
    return last && last->changeCount == clipboard.changeCount() ? last->content : clipboard.content(kBorrowed);
}

// A busy program comes late for the text, and would paste what the user had copied in its place.
void giveBackSoon(Clipboard& clipboard, const ClipboardContent& content)
{
    const auto loan = std::make_shared<Loan>(Loan { content, clipboard.changeCount() });
    loans[&clipboard] = loan;
    const auto giveBack = [loan, clipboard = QPointer(&clipboard)] {
        Selection::outsideCapture([=] {
            if (clipboard && clipboard->changeCount() == loan->changeCount)
                clipboard->setContent(loan->content);
        });
    };
    clipboard.whenFetched([giveBack] { platform::onMainAfter(kBorrowed, giveBack); });
    platform::onMainAfter(kLongestLoan, giveBack);
}

bool hasTerminalFocus(const platform::FrontWindow& window)
{
    namespace accessibility = platform::accessibility;
    if (platform::isTerminal(window, std::nullopt))
        return true;
    const auto element = window.process == getpid() ? std::nullopt : accessibility::focused(window.process);
    return element && accessibility::kind(*element) == accessibility::Kind::Terminal;
}

bool pasteOverSelection(int64_t userData)
{
    Clipboard& selection = Clipboard::selection();
    const ClipboardContent before = usersContent(selection);
    selection.setContent(Clipboard::general().content());
    if (before.isWhole)
        giveBackSoon(selection, before);
    return platform::pressKey(kInsert, platform::kShiftFlag, userData);
}

}

Paster::Keys Paster::commandV()
{
    platform::KeyEvent down {
        .keyCode = platform::kVKey, .flags = platform::kCommandFlag, .userData = platform::kOwnKey, .characters = {}
    };
    platform::KeyEvent up = down;
    up.type = platform::KeyEvent::Type::KeyUp;
    return { down, up };
}

bool Paster::press(const Keys& keys)
{
    const platform::KeyEvent& key = keys.front();
    const auto window = platform::typingWindow();
    if (window ? !platform::awaitKeyboard(*window) : platform::keysGoNowhere())
        return false;
    if (window && platform::pastesOnlySelection(*window))
        return pasteOverSelection(key.userData);
    const uint64_t shift = window && hasTerminalFocus(*window) ? uint64_t(platform::kShiftFlag) : 0;
    return platform::pressKey(key.keyCode, platform::kControlFlag | shift, key.userData);
}

bool Paster::type(const QString& text)
{
    const auto window = platform::typingWindow();
    return window && platform::awaitKeyboard(*window) && platform::typeText(text);
}

bool Paster::paste(const QString& text, bool trusted, Clipboard& clipboard, bool keepOnClipboard,
    const std::function<bool(const Keys&)>& postEvents, const std::function<bool(const QString&)>& typeText)
{
    const qsizetype characters = platform::unicode::characterCount(text);
    const bool borrows = trusted && !keepOnClipboard;
    const ClipboardContent before = borrows ? usersContent(clipboard) : ClipboardContent();
    if (!before.isWhole && typeText(text)) {
        Log::write(QString("paste: the clipboard cannot be kept — typed instead (%1 chars)").arg(characters));
        return true;
    }
    clipboard.setText(text);
    if (!trusted) {
        Log::write("paste: Accessibility NOT trusted — left text in clipboard, no Ctrl+V sent");
        return false;
    }
    if (!postEvents(commandV())) {
        Log::write("paste: the program in front gets no keys — left text in clipboard");
        return false;
    }
    Log::write(QString("paste: sent Ctrl+V (%1 chars)").arg(characters));
    if (borrows && before.isWhole)
        giveBackSoon(clipboard, before);
    return true;
}
