#include <QLabel>

#include "dictation/DictationController.h"
#include "foundation/History.h"
#include "panel/home/HomeView.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using namespace std::chrono_literals;
using Outcome = LiveSession::Outcome;
using UnitTests::check;

namespace {

void settledLine()
{
    const TakeClock::time_point up(1000s);
    const QString line = TakeSettling::settledLine(up + 20ms, up + 110ms, 0.35, up + 610ms, up, 212);
    const auto detail = [&] { return line; };
    check("the settled line starts with the wait and its parts",
        line.startsWith("dictation: settled 0.59s after release (language 0.09s, whisper 0.35s, live 0.15s"), detail);
    check("the settled line carries key-up to settled and to the handler",
        line.contains("keyup→settled 0.61s") && line.contains("release→handler 0.02s"), detail);
    check("the settled line counts the correction's keystrokes", line.contains("correction 212 events"), detail);

    const QString keyless = TakeSettling::settledLine(up, up, 0.3, up + 400ms, {}, 0);
    check("a take with no key event logs no key-up times", !keyless.contains("keyup"), [&] { return keyless; });
}

void warming()
{
    const auto warms = [](bool separate, bool tried) {
        Prefs prefs;
        prefs.separateShortcuts = separate;
        prefs.triedDictation = tried;
        return DictationController::prewarmsAtPress(prefs);
    };
    check("the model warms at the press of the dictation key", warms(true, false) && warms(false, true));
    check("a shared key's press warms nothing for someone who has never dictated", !warms(false, false));
}

void pasting()
{
    check("leaving the live text pastes nothing and posts no banner", !TakeSettling::landing(Outcome::LeftLive).paste);
    check(
        "typing that stopped mid-take pastes nothing and posts nothing", !TakeSettling::landing(Outcome::Frozen).paste);
}

// A clipboard of its own, so that the user's is never touched.
void landing()
{
    HistoryStore& history = HistoryStore::of(HistoryKind::Dictations);
    const auto newest = [&history] { return history.items().empty() ? "nil" : history.items().front().text; };
    platform::Clipboard clipboard;
    clipboard.setText("what the user copied");
    const auto copied = [&clipboard] { return clipboard.text().value_or("nil"); };
    DictationController controller;

    const QString partway = "I went to the store and bought milk.";
    controller.land(partway, Outcome::Frozen, {}, {}, false, clipboard);
    check("frozen partway: history holds whisper's full text", newest() == partway, newest);
    check("frozen partway: the clipboard is left alone",
        copied() == "what the user copied" && clipboard.changeCount() == 1, copied);
    check("frozen partway: nothing waits on the clipboard", !controller.waitingOnClipboard());

    const QString draft = "Send the draft by Friday.";
    controller.land(draft, Outcome::NothingTyped, RetainedTake::Landed { draft, {}, 0 }, partway, false, clipboard);
    check("without Accessibility the take is on the clipboard", copied() == draft, copied);
    check("without Accessibility the take waits on the clipboard", controller.waitingOnClipboard());
    check("without Accessibility the take is in history", newest() == draft);
    check("a redone take leaves the history", std::ranges::count(history.items(), partway, &HistoryItem::text) == 0);
    history.clear();

    HomeView home;
    HomeState state;
    state.needsAccessibility = true;
    home.apply(state);
    check("no clipboard line on the home card",
        std::ranges::none_of(home.findChildren<QLabel*>(), [](const QLabel* label) {
            return label->text() == L("Accessibility permission missing — text copied to clipboard, paste with ⌘V");
        }));
    controller.clearWaitingOnClipboard();
    check("the clipboard state clears", !controller.waitingOnClipboard());
}

}

void Suites::settling()
{
    settledLine();
    warming();
    pasting();
    landing();
}
