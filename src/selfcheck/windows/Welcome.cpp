/*
 * Feeds the welcome window made-up states and checks the page, lines, texts and focus it shows for
 * them, along with its reading samples, its close button and the terms documents. ready() builds a
 * state in which nothing is missing, and a case is a function that changes just what it is about.
 * The tables of cases make a new window for each state, because a window keeps its page when a
 * later state arrives; readSteps() uses one window throughout to check exactly that. Expected
 * texts are mostly written in English, so English has to be in force when the pages are checked.
 */
#include <QAbstractButton>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>

#include "panel/controls/Label.h"
#include "panel/window/WindowPicture.h"
#include "reading/language/LanguageRouter.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/Describe.h"
#include "selfcheck/support/UnitTests.h"
#include "windows/terms/Terms.h"
#include "windows/welcome/WelcomeWindow.h"

using UnitTests::check;
using UnitTests::described;

namespace {

using State = WelcomeState;
using Change = void (*)(State&);

// Everything is there, and nothing has been tried.
State ready(Change change = nullptr)
{
    State state;
    state.languages = { { "en-GB", Provider::Kokoro, "bf_emma" } };
    state.languagesConfirmed = state.installed = state.voiceReady = state.dictationReady = true;
    state.axGranted = state.micGranted = true;
    // Without a change the state stays ready, which is where readSteps() begins.
    if (change)
        change(state);
    return state;
}

void expect(const QString& name, const WelcomeWindow& window, const QStringList& lines)
{
    // Each expected line must be present as a whole, and further lines are ignored. A case
    // therefore lists only the lines it is about.
    const QStringList shown = window.driverState();
    check("welcome: " + name, std::ranges::all_of(lines, [&](const QString& line) { return shown.contains(line); }),
        [&] { return described(shown); });
}

QAbstractButton* button(const WelcomeWindow& window, const QString& title)
{
    // isVisibleTo() tells whether the button would show if the window did, so this works on a
    // window that is not on screen. It also passes over a button of the same title on a hidden
    // page.
    for (QAbstractButton* found : window.findChildren<QAbstractButton*>())
        if (found->isVisibleTo(&window) && found->text() == title)
            return found;
    return nullptr;
}

void press(const WelcomeWindow& window, const QString& title)
{
    // A missing button is no error here, and click() does nothing on a disabled one. The page
    // checked afterwards shows whether the press had an effect.
    if (QAbstractButton* found = button(window, title))
        found->click();
}

QStringList texts(const WelcomeWindow& window)
{
    QStringList texts;
    for (const QLabel* label : window.findChildren<QLabel*>())
        if (label->isVisibleTo(&window))
            texts += label->text();
    return texts;
}

void downloading(State& state)
{
    // Clears flags that ready() has set. Where a case needs one of them back, it must set it after
    // this call.
    state.installed = state.voiceReady = state.dictationReady = false;
}

void startPages()
{
    struct Case {
        const char* name;
        Change change;
        QStringList lines;
    };
    // The cases go through the pages in order, and small differences decide. With axGranted false
    // the setup page stays, but with an axProblem as well the window goes on to reading, since
    // waiting would not help. With triedRead set it opens on dictation, and with triedDictation
    // too on the last page.
    const Case cases[] = {
        { "unconfirmed languages come first", [](State& s) { s.languagesConfirmed = false; }, { "page=languages" } },
        { "a download holds the setup page, which offers to start now", downloading,
            { "page=setup", "next=hidden", "accessibility=check", "start=active|Start now|" + L("with Apple voices"),
                "wait=inactive|Wait for advanced voices|Advanced voices are ready" } },
        { "a permission that is yet to be given holds it too", [](State& s) { s.axGranted = false; },
            { "page=setup", "accessibility=button:Grant…", "start=hidden",
                "wait=inactive|Continue|Advanced voices are ready" } },
        { "one that cannot be had does not", [](State& s) { s.axGranted = false, s.axProblem = "No."; },
            { "page=read", "next=enabled|Next" } },
        { "a stopped download can be tried again", [](State& s) { downloading(s), s.voicesProblem = "No."; },
            { "wait=active|Try Again|Setup paused",
                "problem=No. The system's voices read meanwhile. The next start tries again." } },
        { "who started early goes on to reading", [](State& s) { downloading(s), s.startedEarly = true; },
            { "page=read", "steps=active,pending,pending", "next=disabled|Next" } },
        { "who has read goes on to dictation", [](State& s) { s.triedRead = true; },
            { "page=dictate", "steps=active,pending", "waiting=false", "next=disabled|Next" } },
        { "dictation waits for its model", [](State& s) { s.triedRead = true, s.dictationReady = false; },
            { "steps=pending,pending", "waiting=true" } },
        { "but not without a microphone",
            [](State& s) { s.triedRead = true, s.dictationReady = s.micGranted = false, s.micProblem = "No."; },
            { "waiting=false", "problem=No.", "next=enabled|Next" } },
        { "who has tried both is done", [](State& s) { s.triedRead = s.triedDictation = true; },
            { "page=done", "next=enabled|Start using Quorvane" } },
    };
    for (const auto& [name, change, lines] : cases) {
        WelcomeWindow window;
        window.apply(ready(change));
        expect(name, window, lines);
    }
}

void shownTexts()
{
    struct Case {
        const char* name;
        Change change;
        QString text;
    };
    // The numbers sit at the edges of the rounding. A fraction of 0.456 is 45.6% and shows as 46%,
    // and 59 seconds is still under a minute. 0.995 is 99.5% and shows as 100%, and 90 seconds is
    // 1.5 minutes and shows as 2. At 0.9995 the model already counts as whole, so the text speaks
    // of checking instead of a percentage.
    const Case cases[] = {
        { "under a minute", [](State& s) { downloading(s), s.installFraction = 0.456, s.installETASeconds = 59; },
            "46% · <1 min" },
        { "halves round up", [](State& s) { downloading(s), s.installFraction = 0.995, s.installETASeconds = 90; },
            "100% · ~2 min" },
        { "the corner follows the download",
            [](State& s) { downloading(s), s.startedEarly = true, s.installFraction = 0.42; }, "Setting up 42%" },
        { "a model that has come whole is being checked",
            [](State& s) { s.triedRead = true, s.dictationReady = false, s.dictationFraction = 0.9995; },
            "Checking the download…" },
        { "a first language without an interface is named",
            [](State& s) { s.languagesConfirmed = false, s.languages.front().code = "hi-IN"; },
            "Quorvane's windows aren't available in Hindi yet, so they will be in English. Reading and dictation still work in Hindi." },
    };
    for (const auto& [name, change, text] : cases) {
        WelcomeWindow window;
        window.apply(ready(change));
        check(QString("welcome: ") + name, texts(window).contains(text), [&] { return described(texts(window)); });
    }
}

void readSteps()
{
    // One window takes all the states below, so their order matters.
    WelcomeWindow window;
    State state = ready();
    window.apply(state);
    // A new window given this state would open on dictation, as startPages() checks. This one is
    // already on the reading page and has to stay there, with only its step marked as done.
    state.triedRead = true;
    window.apply(state);
    expect("a later state keeps the page, and a reader never seen is not put away", window,
        { "page=read", "steps=active,done,active", "next=disabled|Next" });
    // The reader has to be seen open before its closing counts, so true is applied first and false
    // second.
    for (const bool open : { true, false }) {
        state.readerOpen = open;
        window.apply(state);
    }
    // Leaving the page and coming back must not reset the last step to active.
    press(window, "Next");
    press(window, "Back");
    expect("a reader that was put away stays so", window, { "page=read", "steps=active,done,done" });

    QStringList tabbed;
    // The focus chain is a ring, so the walk ends when it is back at the window. Buttons that are
    // hidden or that Tab skips are left out.
    for (const QWidget* view = window.nextInFocusChain(); view != &window; view = view->nextInFocusChain())
        if (const auto* button = qobject_cast<const QAbstractButton*>(view);
            button && button->isVisibleTo(&window) && button->focusPolicy() & Qt::TabFocus)
            tabbed += button->text() + button->accessibleName();
    // A button without a text appears in the list under its accessible name.
    check("welcome: the Tab key goes through the page, then to Back and Next",
        tabbed == QStringList { "Copy the paragraph", "Back", "Next" }, [&] { return described(tabbed); });
}

void returnKey()
{
    struct Case {
        const char* name;
        Change change;
        const char* focused;
        const char* page;
    };
    // Where no control is named, Return goes to whatever the window itself has focused. The first
    // two cases both end on the setup page, but the first got there from the languages page while
    // the second was held there by the download.
    const Case cases[] = {
        { "Return turns the page", [](State& s) { s.languagesConfirmed = false; }, nullptr, "page=setup" },
        { "but not before it is complete", downloading, nullptr, "page=setup" },
        { "Return on a tile takes it", downloading, "Start now", "page=read" },
        { "Return on Back goes back", [](State& s) { s.triedRead = s.triedDictation = true; }, "Back", "page=dictate" },
    };
    for (const auto& [name, change, focused, page] : cases) {
        WelcomeWindow window;
        window.apply(ready(change));
        if (QWidget* control = focused ? button(window, focused) : nullptr)
            control->setFocus();
        QKeyEvent event(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        // Sent straight to the window's own focus widget, which is known even when the window is
        // not the active one.
        QCoreApplication::sendEvent(window.focusWidget(), &event);
        expect(name, window, { page });
    }
}

// No text is cut, on the pages with the most text.
void fitsInEveryLanguage()
{
    // The texts in L() are looked up when ready() runs the function, so they come out in the
    // language the loop has just set. A fraction of 1 with 6000 seconds makes 100% and 100
    // minutes, which gives both numbers three digits.
    const Change pages[] = {
        [](State& s) { s.languagesConfirmed = false; },
        [](State& s) { downloading(s), s.installFraction = 1, s.installETASeconds = 6000; },
        [](State& s) { downloading(s), s.voiceReady = true, s.modelProblem = L("Setup paused"); },
        [](State& s) { s.axProblem = L("Quorvane needs an X11 session for its shortcuts."); },
        [](State& s) { s.triedRead = true; },
        [](State& s) { s.triedRead = true, s.dictationReady = false; },
        [](State& s) { s.triedRead = s.triedDictation = true; },
    };
    // Kept so that the suites that run later find the language they had.
    const AppLanguage before = L10n::language();
    for (const AppLanguage language : AppLanguages::kAll) {
        L10n::use(language);
        QStringList cut;
        for (const Change page : pages) {
            WelcomeWindow window;
            window.apply(ready(page));
            // Sizes mean something only after the layout has run, which a window that is not shown
            // does not do by itself.
            WindowPicture::layOut(window);
            for (const QLabel* found : window.findChildren<QLabel*>()) {
                const auto* label = dynamic_cast<const Label*>(found);
                // A wrapped label is cut when its text needs more height at its present width: 54
                // needed and 36 given is a cut. A label on one line is cut when its text is wider
                // than the label.
                if (label && label->isVisibleTo(&window)
                    && (label->wordWrap() ? label->heightForWidth(label->width()) > label->height()
                                          : label->naturalWidth() > label->width()))
                    cut += label->text();
            }
            // Placeholders get 4 extra, so one 117 wide counts as cut in a field of 120.
            for (const QLineEdit* field : window.findChildren<QLineEdit*>())
                if (field->isEnabled()
                    && field->fontMetrics().horizontalAdvance(field->placeholderText()) + 4 > field->width())
                    cut += field->placeholderText();
        }
        // The cut texts of all the pages are collected first, so a failure names every one of them
        // for the language.
        check("welcome: no text is cut (" + AppLanguages::rawValue(language) + ")", cut.isEmpty(),
            [&] { return described(cut); });
    }
    L10n::use(before);
}

}

void Suites::welcomeSamples()
{
    const auto sample = WelcomeWindow::sample;
    check("read sample is Korean for a Korean-first user", sample({ "ko-KR", "en-US" }).contains("반가워요"));
    check("read sample is English for an English-first user",
        sample({ "en-GB", "ko-KR" }).startsWith("Welcome to Quorvane"));
    // The user's order decides among the languages that have a sample, so Korean comes next here
    // and not the English fallback.
    check("read sample skips a language with no translation", sample({ "hi-IN", "ko-KR" }).contains("반가워요"));
    check("read sample falls back to English", sample({ "hi-IN" }).startsWith("Welcome to Quorvane"));

    for (const QString code : { "ko-KR", "ja-JP", "zh-CN" }) {
        std::vector<std::optional<QString>> languages;
        // The user has just the one language here, and each run the router makes of the sample
        // must carry its code. A run without a code counts as a miss.
        for (const LanguageRun& run : LanguageRouter::route(sample({ code }), { { code, Provider::Apple, "x" } }))
            languages.push_back(run.code);
        // An empty list would have equal counts, 0 and 0, so it is ruled out first. The one
        // argument fills both places in the name.
        check(QString("%1 read sample is read whole in %1").arg(code.left(2)),
            !languages.empty() && std::ranges::count(languages, code) == std::ssize(languages),
            [&] { return described(languages); });
    }
}

void Suites::welcomeClose()
{
    WelcomeWindow window;
    int calls = 0;
    window.onClose = [&] { ++calls; };
    window.performClose();
    // A second call is as much a failure as none.
    check(
        "the welcome window's close button tells the app", calls == 1, [&] { return QString("%1 times").arg(calls); });
}

void Suites::welcomePages()
{
    startPages();
    shownTexts();
    readSteps();
    returnKey();
    fitsInEveryLanguage();
}

void Suites::terms()
{
    const QString version = Terms::version().value_or("none");
    // A set counts equal documents once, so a language that only repeats another's text leaves the
    // total short.
    QSet<QString> documents;
    for (const AppLanguage language : AppLanguages::kAll)
        if (const QString document = Terms::document(language).value_or(QString());
            document.contains(' ' + version + '\n'))
            documents.insert(document);
    check("terms: every language has a document of the present version",
        documents.size() == std::ssize(AppLanguages::kAll));
}
