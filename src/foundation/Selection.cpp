/*
 * Finds the selected text by trying several sources in turn, from those that merely ask to the one
 * that presses keys in the other program. The first source that answers ends the search, and each
 * result carries a reason for the log. Waiting for the copy turns the main loop, so other code of
 * the program can run in the middle of a capture. The two variables below deal with that: one
 * turns away a second capture, the other holds tasks back until the first has ended.
 */
#include "foundation/Selection.h"

#include <utility>
#include <vector>

#include <QDeadlineTimer>
#include <QScopedValueRollback>

#include "foundation/Log.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/Clipboard.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/Terminals.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Keys.h"
#include "platform/tasks/MainLoop.h"

using platform::Clipboard;

namespace {

constexpr int64_t kC = 8;
constexpr int kPatience = 400;     // milliseconds for everything

bool captures = false;     // a capture is running
std::vector<platform::Task> waiting;     // tasks that run when it has ended

double secondsLeft(const QDeadlineTimer& deadline)
{
    return double(deadline.remainingTime()) / 1000;
}

// No text means that the search failed, and `how` then says why.
struct Found {
    std::optional<QString> text;
    const char* how;     // for the log
};

// Has the program copy what is selected, and gives the clipboard back.
Found copied(const platform::FrontWindow& window, const QDeadlineTimer& deadline)
{
    Clipboard& clipboard = Clipboard::general();
    int64_t seen = clipboard.changeCount();
    // A tenth of a second is held back for the steps that follow, since the deadline covers them
    // all.
    const platform::ClipboardContent before = clipboard.content(secondsLeft(deadline) - 0.1);
    // The copy would replace the clipboard's content, so nothing is copied where that could not be put back.
    if (!before.isWhole || clipboard.changeCount() != seen)
        return { {}, "the clipboard cannot be kept" };
    if (!platform::giveKeyboard(window, secondsLeft(deadline))
        || !platform::pressKey(kC, platform::kControlFlag, platform::kOwnKey))
        return { {}, "the program gets no keys" };

    // Any change of the count ends the wait, whoever made it; that is why tasks of our own that
    // touch the clipboard go through outsideCapture.
    if (!platform::turnUntil([&] { return clipboard.changeCount() != seen; }, secondsLeft(deadline)))
        return { {}, "the program copies nothing" };
    seen = clipboard.changeCount();
    const std::optional<QString> text = clipboard.text(0.1);
    // Put back only if nothing changed since the copy was seen; otherwise newer content would be
    // overwritten.
    if (!before.formats.empty() && clipboard.changeCount() == seen)
        clipboard.setContent(before);
    return { text, "copied" };
}

Found selected()
{
    const QDeadlineTimer deadline(kPatience, Qt::PreciseTimer);
    const auto window = platform::frontWindow();
    if (!window)
        return { {}, "no program is in front" };
    if (const std::optional<QString> own = platform::ownSelectedText(*window))
        return { own, "a window of our own" };
    const auto element = platform::accessibility::focusedElement(window->process);
    // An empty selection told by the field is an answer too: the search ends here and no keys are
    // pressed. An empty one from the desktop, below, lets it go on.
    if (element && element->selectedText)
        return { element->selectedText, "told by the field" };
    const std::optional<QString> text = platform::selectedText(window->process, 0.1);
    const bool isTerminal = platform::isTerminal(*window, element);
    // Terminals keep offering a selection that they no longer show.
    if (text && isTerminal && platform::copiedSinceSelecting(0.1))
        return { {}, "the clipboard is newer" };
    if (text && !text->isEmpty())
        return { text, "the desktop's selection" };
    // Terminals end here, as does any program that holds some, since the last way presses Ctrl+C.
    if (isTerminal || platform::holdsTerminals(window->process))
        return { {}, "Ctrl+C could end a program" };
    return copied(*window, deadline);
}

}

void Selection::follow()
{
    platform::frontWindow();
    Clipboard::general();
    platform::accessibility::follow();
}

bool Selection::isCapturing()
{
    return captures;
}

// The task is run before this returns or kept in `waiting`, so whatever it refers to must live
// until the capture has ended.
void Selection::outsideCapture(const std::function<void()>& task)
{
    platform::expectMainThread();
    if (captures)
        waiting.push_back(task);
    else
        task();
}

std::optional<QString> Selection::capture()
{
    // Reached when something that runs while the main loop turns asks for the selection again.
    if (captures)
        return std::nullopt;
    // Resets the flag on every way out, but not before the waiting tasks below have been handed
    // on.
    const QScopedValueRollback guard(captures, true);
    auto [text, how] = selected();
    // The list is emptied before the loop, and each task goes through outsideCapture again, so one
    // whose turn comes during a later capture waits once more.
    for (const platform::Task& task : std::exchange(waiting, {}))
        platform::onMain([task] { outsideCapture(task); });
    // The log gets the length and the way, never the text itself.
    Log::write(QString("selection: %1 (%2)").arg(text ? QString("%1 chars").arg(text->size()) : "none", how));
    if (!text || text->isEmpty())
        return std::nullopt;
    // Browsers put one in place of each picture and field.
    return text->remove(QChar::ObjectReplacementCharacter).trimmed();
}
