/*
 * Pastes a text by lending it the clipboard: paste() notes what the user had there, offers the
 * text and presses the shortcut that suits the window. A Delivery then waits for the program to
 * fetch the text and puts the noted content back, or gives up after kLongestLoan and leaves the
 * clipboard as it is. The loans are also found by clipboard, so that a paste soon after another
 * still knows the user's own content. afterDelivery() hangs the next task on the last Delivery as
 * long as that one's text is still to be fetched or replaced.
 */
#include "dictation/field/Paster.h"

#include <map>

#include <unistd.h>

#include <QPointer>

#include "foundation/Log.h"
#include "foundation/Selection.h"
#include "foundation/Tell.h"
#include "platform/desktop/Accessibility.h"
#include "platform/desktop/Terminals.h"
#include "platform/tasks/MainLoop.h"
#include "platform/text/Unicode.h"

using platform::Clipboard;
using platform::ClipboardContent;

namespace {

constexpr double kBorrowed = 0.5;     // seconds that a program gets to read the clipboard, once it has begun
constexpr double kLongestLoan = 5;     // when it does not begin

// A clipboard with a pasted text, and what it gets when that has been fetched.
struct Loan {
    QPointer<Clipboard> clipboard;
    ClipboardContent afterwards;
    int64_t changeCount = 0;     // that of the pasted text

    bool isUntouched() const { return clipboard && clipboard->changeCount() == changeCount; }
};
// The deliveries own the loans, so an entry lapses with its delivery. If a new clipboard gets the
// address of a deleted one, the QPointer in the old loan is null and isUntouched() says no.
std::map<const Clipboard*, std::weak_ptr<Loan>> loans;

// What the user has copied. Right after another paste the clipboard holds that one's text, and the loan the user's.
ClipboardContent usersContent(const Clipboard& clipboard)
{
    // Say the user copied U, A was pasted, and B follows before U is back: the clipboard holds A,
    // but A's loan holds U, so B's loan gets U too. A's giveBack() then finds another change count
    // and does nothing, and B's restores U.
    const std::shared_ptr<Loan> last = loans[&clipboard].lock();
    return last && last->isUntouched() ? last->afterwards : clipboard.content(kBorrowed);
}

// A text on its way to the program that is to fetch it. A busy one comes late, and would paste what the user had copied
// if that were back by then.
class Delivery : public std::enable_shared_from_this<Delivery> {
public:
    Delivery(const QString& text, const Paster::Place& place)
        : m_text(text)
        , m_place(place)
    {
    }

    void borrow(Clipboard& clipboard, const ClipboardContent& afterwards)
    {
        // The callback holds the delivery weakly: once the loan is over and its timers are gone, a
        // late fetch does nothing.
        clipboard.offer(m_text, m_place.lead, m_place.window ? m_place.window->process : 0, [weak = weak_from_this()] {
            if (const auto delivery = weak.lock())
                delivery->fetched();
        });
        // The change count has to be read after offer(), as it is the pasted text's own count that
        // later tells whether somebody else has written.
        m_loans.push_back(std::make_shared<Loan>(Loan { &clipboard, afterwards, clipboard.changeCount() }));
        loans[&clipboard] = m_loans.back();
    }

    void await()
    {
        platform::onMainAfter(kLongestLoan, [self = shared_from_this()] {
            if (self->m_isFetched)
                return;
            // Some clipboard managers take every text over at once, and the program then fetches it from them.
            const bool isThere = std::exchange(self->m_loans, {}).front()->isUntouched();
            Log::write(isThere ? "paste: the program has not fetched the text — left in clipboard"
                               : "paste: another program has written to the clipboard before the text was fetched");
            if (isThere)
                tell(self->m_place.onUnfetched);
            // The loans are dropped before this runs, so a paste in the waiting task takes the
            // clipboard as it now stands for the user's content.
            tell(std::exchange(self->m_next, {}));
        });
    }

    // The program would fetch the next text in place of this one.
    bool holdsBack(const platform::Task& next)
    {
        // The loans stay until giveBack(), so the next task also waits through the half second
        // after the fetch. There is one place to wait: a second task replaces the first.
        const bool isOut = !m_loans.empty() && m_loans.front()->isUntouched();
        if (isOut)
            m_next = next;
        return isOut;
    }

private:
    void fetched()
    {
        // Only the first fetch starts the clock; a program may ask for the same text several
        // times.
        if (!std::exchange(m_isFetched, true))
            platform::onMainAfter(
                kBorrowed, [self = shared_from_this()] { Selection::outsideCapture([self] { self->giveBack(); }); });
    }

    void giveBack()
    {
        // Each clipboard is judged by itself: what was copied to one of them meanwhile stays, and
        // the other still gets its content back.
        for (const std::shared_ptr<Loan>& loan : std::exchange(m_loans, {}))
            if (loan->isUntouched())
                loan->clipboard->setContent(loan->afterwards);
        tell(std::exchange(m_next, {}));
    }

    const QString m_text;
    const Paster::Place m_place;
    std::vector<std::shared_ptr<Loan>> m_loans;
    bool m_isFetched = false;
    platform::Task m_next;
};
std::weak_ptr<Delivery> lastDelivery;

bool hasTerminalFocus(const platform::FrontWindow& window)
{
    namespace accessibility = platform::accessibility;
    if (platform::isTerminal(window, std::nullopt))
        return true;
    // The program's own window is not asked, since its answer would have to come from the main
    // thread, which is busy here.
    const auto element = window.process == getpid() ? std::nullopt : accessibility::focused(window.process);
    return element && accessibility::kind(*element) == accessibility::Kind::Terminal;
}

// What pastes in a window, and whether that is the text selected last.
struct Chord {
    int64_t key = platform::kVKey;
    uint64_t flags = platform::kControlFlag;
    bool pastesSelection = false;
};

Chord chord(const Paster::Window& window)
{
    const bool isTerminal = window && hasTerminalFocus(*window);
    // Without letters on the keyboard there is no V to press, so Shift+Insert does it. In a
    // terminal that pastes the selection, which paste() then has to lend as well.
    if (!platform::keyboardHasLetters() || (window && platform::pastesOnlySelection(*window)))
        return { platform::kInsertKey, platform::kShiftFlag, isTerminal };
    return { platform::kVKey, platform::kControlFlag | (isTerminal ? uint64_t(platform::kShiftFlag) : 0) };
}

bool hasKeyboard(const Paster::Window& window)
{
    const Paster::Window now = platform::typingWindow();
    // A take with a window needs that same window in front. A take without one needs that none is
    // found now and that keys still arrive somewhere.
    if (now && window)
        return now->id == window->id && platform::awaitKeyboard(*now);
    return !now && !window && !platform::keysGoNowhere();
}

bool type(const QString& text, const Paster::Place& place)
{
    if (place.typeText)
        return place.typeText(text);
    // Without a known window nothing is typed, even where hasKeyboard() would agree; paste() then
    // goes on to the clipboard.
    return place.window && hasKeyboard(place.window) && platform::typeText(text);
}

bool press(const Chord& chord, const Paster::Place& place)
{
    const Paster::Keys keys = Paster::commandV();
    if (place.postEvents)
        return place.postEvents(keys);
    // The keyboard is checked again, as it may have moved while the clipboard was prepared. The
    // mark kOwnKey lets HotkeyMonitor pass over these keys.
    return hasKeyboard(place.window) && platform::pressKey(chord.key, chord.flags, keys.front().userData);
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

bool Paster::paste(const QString& text, bool trusted, Clipboard& clipboard, bool keepOnClipboard, const Place& place)
{
    platform::expectMainThread();
    const auto leave = [&](const QString& reason) {
        clipboard.setText(text);
        Log::write("paste: " + reason);
        return false;
    };
    if (!trusted)
        return leave("Accessibility NOT trusted — left text in clipboard, no Ctrl+V sent");
    if (!place.postEvents && !hasKeyboard(place.window))
        return leave("the window of the take does not have the keyboard — left text in clipboard");

    const qsizetype characters = platform::unicode::characterCount(place.lead + text);
    // The lead is left out, so that a text which stays for the user to paste does not begin with a
    // space.
    const ClipboardContent transcript { .formats = { { "text/plain", text.toUtf8() } } };
    const ClipboardContent before = keepOnClipboard ? transcript : usersContent(clipboard);
    // If typing fails too, the text is pasted after all, and the loan gets the transcript as its
    // afterwards, because the old content could not be restored whole.
    if (!before.isWhole && type(place.lead + text, place)) {
        Log::write(QString("paste: the clipboard cannot be kept — typed instead (%1 chars)").arg(characters));
        return true;
    }
    const Chord pasting = chord(place.window);
    const auto delivery = std::make_shared<Delivery>(text, place);
    delivery->borrow(clipboard, before.isWhole ? before : transcript);
    if (pasting.pastesSelection)
        delivery->borrow(Clipboard::selection(), usersContent(Clipboard::selection()));
    // No timer has been started yet, so the delivery ends with this function and its loans with
    // it, and nothing later replaces the text left here.
    if (!press(pasting, place))
        return leave("the program in front gets no keys — left text in clipboard");
    Log::write(QString("paste: sent Ctrl+V (%1 chars)").arg(characters));
    // From here on the timer keeps the delivery alive; lastDelivery and the clipboard's callback
    // hold it only weakly.
    delivery->await();
    lastDelivery = delivery;
    return true;
}

void Paster::afterDelivery(const platform::Task& next)
{
    if (const std::shared_ptr<Delivery> last = lastDelivery.lock(); !last || !last->holdsBack(next))
        next();
}
