#include "foundation/Selection.h"

#include <QDeadlineTimer>
#include <QScopedValueRollback>

#include "platform/Accessibility.h"
#include "platform/Clipboard.h"
#include "platform/FrontWindow.h"
#include "platform/KeyPosting.h"
#include "platform/Keys.h"
#include "platform/MainLoop.h"
#include "platform/Terminals.h"

using platform::Clipboard;

namespace {

constexpr int64_t kC = 8;
constexpr int kPatience = 400;     // milliseconds for everything

double secondsLeft(const QDeadlineTimer& deadline)
{
    return double(deadline.remainingTime()) / 1000;
}

// Has the program copy what is selected, and gives the clipboard back.
std::optional<QString> copied(const platform::FrontWindow& window, const QDeadlineTimer& deadline)
{
    Clipboard& clipboard = Clipboard::general();
    int64_t seen = clipboard.changeCount();
    const platform::ClipboardContent before = clipboard.content(secondsLeft(deadline) - 0.1);
    // What could not be put back is not replaced.
    if (!before.isWhole || clipboard.changeCount() != seen)
        return std::nullopt;
    if (!platform::giveKeyboard(window, secondsLeft(deadline)) || !platform::pressKey(kC, platform::kControlFlag))
        return std::nullopt;

    if (!platform::turnUntil([&] { return clipboard.changeCount() != seen; }, secondsLeft(deadline)))
        return std::nullopt;
    seen = clipboard.changeCount();
    std::optional<QString> text = clipboard.text(0.1);
    if (!before.formats.empty() && clipboard.changeCount() == seen)
        clipboard.setContent(before);
    return text;
}

std::optional<QString> selected()
{
    const QDeadlineTimer deadline(kPatience, Qt::PreciseTimer);
    const auto window = platform::frontWindow();
    if (!window)
        return std::nullopt;
    const auto element = platform::accessibility::focusedElement(window->process);
    if (element && element->selectedText)
        return element->selectedText->isEmpty() ? std::nullopt : element->selectedText;
    const std::optional<QString> text = platform::selectedText(window->process, 0.1);
    if (text && !text->isEmpty())
        return text;
    if (platform::isTerminal(*window, element) || platform::holdsTerminals(window->process))
        return std::nullopt;
    return copied(*window, deadline);
}

}

void Selection::follow()
{
    platform::frontWindow();
    platform::accessibility::follow();
}

std::optional<QString> Selection::capture()
{
    static bool isCapturing = false;
    if (isCapturing)
        return std::nullopt;
    const QScopedValueRollback guard(isCapturing, true);
    const std::optional<QString> text = selected();
    return text ? std::optional(text->trimmed()) : std::nullopt;
}
