#include "dictation/field/Paster.h"

#include <QPointer>

#include "foundation/Log.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/Terminals.h"
#include "platform/keys/KeyPosting.h"
#include "platform/tasks/MainLoop.h"

using platform::Clipboard;
using platform::ClipboardContent;

namespace {

constexpr int64_t kV = 9;
constexpr double kBorrowed = 0.5;     // seconds until the program in front has read the clipboard

// What the clipboard held before a paste.
struct Borrowed {
    QPointer<Clipboard> clipboard;
    ClipboardContent content;
    int64_t changeCount = 0;     // that of the pasted text

    bool isUntouched() const { return clipboard && clipboard->changeCount() == changeCount; }
};

// Until it is given back.
std::weak_ptr<Borrowed> lastBorrowed;

// The text of a paste just before is not the user's, but what that one borrowed is.
ClipboardContent usersContent(const Clipboard& clipboard)
{
    const std::shared_ptr<Borrowed> last = lastBorrowed.lock();
    return last && last->clipboard == &clipboard && last->isUntouched() ? last->content : clipboard.content(kBorrowed);
}

}

Paster::Keys Paster::commandV()
{
    platform::KeyEvent down {
        .keyCode = kV, .flags = platform::kCommandFlag, .userData = platform::kOwnKey, .characters = {}
    };
    platform::KeyEvent up = down;
    up.type = platform::KeyEvent::Type::KeyUp;
    return { down, up };
}

void Paster::press(const Keys& keys)
{
    uint64_t flags = platform::kControlFlag;
    if (const auto window = platform::frontWindow()) {
        platform::giveKeyboard(*window, 0.2);
        if (platform::isTerminal(*window, platform::accessibility::focusedElement(window->process)))
            flags |= platform::kShiftFlag;
    }
    platform::pressKey(keys.front().keyCode, flags, keys.front().userData);
}

bool Paster::paste(const QString& text, bool trusted, Clipboard& clipboard, bool keepOnClipboard,
    const std::function<void(const Keys&)>& postEvents)
{
    const auto borrowed = std::make_shared<Borrowed>(Borrowed { &clipboard, usersContent(clipboard), 0 });
    clipboard.setText(text);
    borrowed->changeCount = clipboard.changeCount();
    if (!trusted) {
        Log::write("paste: Accessibility NOT trusted — left text in clipboard, no ⌘V sent");
        return false;
    }
    if (!keepOnClipboard)
        lastBorrowed = borrowed;
    postEvents(commandV());
    Log::write(QString("paste: sent ⌘V (%1 chars)").arg(text.size()));
    if (keepOnClipboard)
        return true;
    platform::onMainAfter(kBorrowed, [borrowed] {
        if (borrowed->isUntouched())
            borrowed->clipboard->setContent(borrowed->content);
    });
    return true;
}
