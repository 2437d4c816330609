/*
 * Checks the home card in two suites. homeWidth builds the card in each language and in several
 * typical states and makes sure that nothing forces it wider than its window. homeHistory keeps
 * one card, applies ever emptier states to it and looks at which rows, labels and trash buttons
 * are left. Both go by the widgets that are not hidden, through shown(), so the card itself need
 * not be on screen.
 */
#include <algorithm>

#include "foundation/keys/KeyCombo.h"
#include "panel/controls/SegmentedControl.h"
#include "panel/home/HomeHistory.h"
#include "panel/home/HomeView.h"
#include "panel/window/WindowPicture.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/OpenSettings.h"
#include "selfcheck/support/SampleHistory.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr int kCardWidth = 360;

struct NamedState {
    const char* name;
    HomeState state;
};

// The texts are translated as the states are built, so the language has to be chosen before this
// is called. Later states start as copies of the ready one and change only what sets them apart.
std::vector<NamedState> characteristicStates()
{
    const QString key = KeyCombo::defaultVoice().displayLabel();
    HomeState ready;
    ready.statusDetail = L("Both engines warm");
    ready.dictateHint = L("Hold %@", key);
    ready.readHint = L("Double-tap %@", key);
    ready.recents = ready.dictations = SampleHistory::items(AppLanguage::English);

    HomeState update = ready;
    update.updateTitle = L("Update available: Quorvane %@", QString("0.3.25"));
    update.dictateHint = L("Press %@", key);

    HomeState needsAccessibility = ready;
    needsAccessibility.statusTitle = L("Almost ready");
    needsAccessibility.statusDetail = L("One permission left");
    needsAccessibility.status = HomeState::Status::Attention;
    needsAccessibility.needsAccessibility = true;
    needsAccessibility.dictateNote = needsAccessibility.readNote = L("Needs Accessibility");
    return { { "ready", ready }, { "update", update }, { "needs Accessibility", needsAccessibility } };
}

// The width that the card takes when it is asked to have that of its window.
int widthOf(const HomeView& home)
{
    // Never below 360, so a narrow card gives exactly 360, and content that needs 380 gives 380.
    return std::max(kCardWidth, home.minimumSizeHint().width());
}

// What the view shows: everything in it that is not hidden, in order.
template <typename View> std::vector<View*> shown(const HomeView& home)
{
    std::vector<View*> views;
    // isVisibleTo asks whether a widget would show if the card did. Plain isVisible would be false
    // for all children of a card that is not shown.
    for (QWidget* child : home.findChildren<QWidget*>())
        if (View* view = dynamic_cast<View*>(child); view && view->isVisibleTo(&home))
            views.push_back(view);
    return views;
}

QStringList labels(const HomeView& home)
{
    QStringList texts;
    for (const QLabel* label : shown<QLabel>(home))
        texts += label->text();
    return texts;
}

// Whether each history, the dictations first, can be cleared.
std::vector<bool> trashes(const HomeView& home)
{
    std::vector<bool> trashes;
    for (const HomeHistory* history : shown<HomeHistory>(home))
        trashes.push_back(history->clearButton().isVisibleTo(&home));
    return trashes;
}

// From the top down, and through everything that can be pressed.
bool tabKeyGoesDown(HomeView& home)
{
    // The positions compared below exist only after a layout at the real width.
    home.resize(kCardWidth, home.fittingHeight(kCardWidth));
    WindowPicture::layOut(home);
    std::vector<int> tops;
    // The focus chain is a ring, so the walk ends when it comes back to the card. Hidden widgets,
    // and those that Tab does not reach, are passed over.
    for (QWidget* view = home.nextInFocusChain(); view != &home; view = view->nextInFocusChain())
        if (home.isAncestorOf(view) && view->isVisibleTo(&home) && view->focusPolicy() & Qt::TabFocus)
            tops.push_back(view->mapTo(&home, QPoint()).y());
    // Equal heights count as sorted, so the order within one row is not tested. The count catches
    // a button that Tab skips, which the order alone would not.
    return std::ranges::is_sorted(tops) && tops.size() == shown<QPushButton>(home).size();
}

void eachHistoryUnderItsHeading(const QStringList& labels)
{
    // A missing label gives -1. With the first place at 0 or more and the rest in rising order,
    // none of the four can be missing.
    const qsizetype places[] = { labels.indexOf("Dictations"), labels.indexOf("Take 1"),
        labels.lastIndexOf("Read aloud"), labels.indexOf("A longer reading") };
    check("each history sits under its own heading, Dictations first", places[0] >= 0 && std::ranges::is_sorted(places),
        [&] { return UnitTests::described(labels); });
}

}

void Suites::homeWidth()
{
    // Every language is tried, since a longer translation can widen the card.
    for (const AppLanguage language : AppLanguages::kAll) {
        L10n::use(language);
        for (const auto& [name, state] : characteristicStates()) {
            HomeView home;
            const auto fits = [&, name = name](const char* what) {
                const int width = widthOf(home);
                // The width is a whole number, so 360 passes and 361 fails.
                check(QString("%1 its 360 pt window (%2, %3)").arg(what, AppLanguages::rawValue(language), name),
                    width <= kCardWidth + 0.5, [&] { return QString("%1 pt wide").arg(double(width), 0, 'f', 1); });
            };
            home.apply(state);
            home.setVoices("bf_emma");
            home.select(1.0);
            fits("home card fits");

            // The same card is reused, so the rows of the full state have to give way to the
            // hints, whose texts must fit as well.
            HomeState empty = state;
            empty.recents.clear();
            empty.dictations.clear();
            home.apply(empty);
            fits("empty histories fit");
        }
    }
    // The language is shared by the whole program, and homeHistory compares English labels.
    L10n::use(AppLanguage::English);
}

void Suites::homeHistory()
{
    HomeState state;
    // Five dictations, newest first, are more than the card shows: three rows of these and one
    // reading make the four expected below.
    for (int i = 1; i <= 5; i++)
        state.dictations.push_back({ .text = QString("Take %1").arg(i) });
    state.recents.push_back({ .text = "A longer reading" });

    HomeView home;
    QString copied;
    QString replayed;
    home.onCopy = [&](const QString& text) { copied = text; };
    home.onReplay = [&](const QString& text) { replayed = text; };
    home.apply(state);
    check("home shows three dictations and the one reading, no tab strip",
        shown<RecentRow>(home).size() == 4 && shown<SegmentedControl>(home).empty());
    eachHistoryUnderItsHeading(labels(home));
    check("only the newest three dictations show", !labels(home).contains("Take 4"));

    check("the Tab key goes through the card as it is read", tabKeyGoesDown(home));
    RecentRow* newest = shown<RecentRow>(home).front();
    // The same state is applied again and the pointer compared. A rebuilt row would be another
    // object, and the pointer used for the click below would no longer be valid.
    home.apply(state);
    check("a control stays itself when the card is told anew", shown<RecentRow>(home).front() == newest);

    newest->click();
    check("dictation row copies instead of replaying", copied == "Take 1" && replayed.isEmpty());
    shown<RecentRow>(home).back()->click();
    // Both strings are looked at after each click, so a row that calls the wrong callback, or
    // both, is caught.
    check("reading row replays instead of copying", replayed == "A longer reading" && copied == "Take 1");
    check("each history has its own trash", trashes(home) == std::vector { true, true });

    const QString noReadings = L("Anything you have read aloud shows up here.");
    // Only the readings go, so the dictation rows and their trash show that one history does not
    // affect the other.
    state.recents.clear();
    home.apply(state);
    check("empty reading history removes stale rows, dictations stay", shown<RecentRow>(home).size() == 3);
    check("an empty history says so under its heading",
        labels(home).contains(noReadings) && labels(home).contains("Read aloud"));
    check("an empty history hides its own trash only", trashes(home) == std::vector { true, false });

    state.dictations.clear();
    home.apply(state);
    check("both empty: no rows, both hints, no trash",
        shown<RecentRow>(home).empty() && labels(home).contains(L("Nothing dictated yet."))
            && labels(home).contains(noReadings) && trashes(home) == std::vector { false, false });
    SettingsChecks::historiesFollowTheirStores();
}
