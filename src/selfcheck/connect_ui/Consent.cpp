/*
 * Checks the question put to the user at three levels: the queue with its display and timers
 * replaced by lambdas, the card laid out but not shown, and the real prompt with cards on screen.
 * Two fixed requests, one verified and one not, serve as the subjects of the card checks. Expected
 * texts go through the same translation as the card, so they hold in whichever language is in use.
 * The group for the panel's strings also runs the ones for names, double clicks and margins.
 */
#include <QApplication>
#include <QPushButton>

#include "connect_ui/consent/ConsentPanel.h"
#include "connect_ui/consent/ConsentPrompt.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Label.h"
#include "panel/window/WindowPicture.h"
#include "selfcheck/connect_ui/Groups.h"
#include "selfcheck/support/UnitTests.h"

namespace {

void check(const QString& name, bool held, const QString& detail = {})
{
    UnitTests::check("connect: consent: " + name, held, [&] { return detail; });
}

const ConsentRequest kVerified { "x", "Folioview", "com.brindlecotelabs.folioview",
    { "ABCDE12345:com.brindlecotelabs.folioview", true, std::nullopt, "Brindlecote Labs LLC" } };
const ConsentRequest kUnverified { "y", "cli", "dev.cli", { "unverified:dev.cli" } };

// Laid out, and never shown.
struct Card : ConsentPanel {
    explicit Card(const ConsentRequest& request)
        : ConsentPanel({ request, QDateTime::currentDateTimeUtc() }, {})
    {
        // Positions and heights mean something only after this, and the margin and size checks
        // read them.
        WindowPicture::layOut(*this);
    }

    QStringList texts() const
    {
        QStringList texts;
        // The check of the complete card compares this list as a whole, so the order in which the
        // labels are found matters as well.
        for (const QLabel* label : findChildren<QLabel*>())
            texts += label->text();
        return texts;
    }

    // None without such a button.
    std::optional<QKeySequence> key(const QString& title) const
    {
        // A button without a shortcut gives an empty sequence, which differs from no button at
        // all. Comparing with an empty QKeySequence therefore also proves that the button exists.
        for (const QPushButton* button : findChildren<QPushButton*>())
            if (button->text() == title)
                return button->shortcut();
        return std::nullopt;
    }
};

// The texts and buttons that come within 16 points of a side, or have less room than they need.
QStringList offenders(const QWidget& root)
{
    QStringList found;
    for (const QWidget* view : root.findChildren<QWidget*>()) {
        if (!view->inherits("QLabel") && !view->inherits("QPushButton"))
            continue;
        // Only the contents count, without the padding. In a root 100 wide the limit is 84: a
        // button at 60, 27 wide with 7 on each side, has contents from 67 to 80 and passes, though
        // its outer edge is at 87. Moved to 68, its contents reach 88 and it is found.
        const QRect place = view->contentsRect().translated(view->mapTo(&root, QPoint()));
        // A widget whose height does not depend on its width reports -1 here, so the last
        // condition cannot hold for it.
        if (place.left() < 16 || place.left() + place.width() > root.width() - 16
            || view->height() < view->heightForWidth(view->width()))
            found += view->property("text").toString();
    }
    return found;
}

void margins()
{
    QWidget container;
    container.resize(100, 40);
    auto* padded = new QPushButton(&container);
    padded->setContentsMargins(7, 5, 7, 7);
    padded->setGeometry(60, 0, 27, 20);
    check("a button's padding is not clipping", offenders(container).isEmpty());
    // The button has no text, so what is added is an empty string. The list still has one element
    // and is not empty.
    padded->move(68, 0);
    check("actual alignment overflow is still detected", !offenders(container).isEmpty());

    // The language is shared by the whole program, so it is put back after the loop for the checks
    // that follow.
    const AppLanguage before = L10n::language();
    QStringList found;
    for (const AppLanguage language : AppLanguages::kAll) {
        L10n::use(language);
        // The cards are made anew after each switch, because a card built earlier would keep the
        // texts of the previous language.
        found += offenders(Card(kVerified)) + offenders(Card(kUnverified));
    }
    L10n::use(before);
    check("text and buttons keep a right margin in every language", found.isEmpty(), found.join("; "));
}

void doubleClick()
{
    // Stops at the first visible button that fits. Going on after the click would mean walking a
    // list whose widgets the click may have removed.
    const auto clickAllow = [] {
        for (QWidget* view : QApplication::allWidgets())
            if (auto* button = qobject_cast<QPushButton*>(view); button && button->isVisible())
                if (button->text() == L("Allow"))
                    return button->click();
    };
    QStringList allowed;
    ConsentPrompt prompt;
    for (const ConsentRequest& request : { kVerified, kUnverified })
        prompt.ask(request, [&allowed, id = request.requestId](bool) { allowed += id; });
    // Clicks once in every turn until enough answers have come, since a card that has just
    // appeared may not take a click yet.
    const auto clickUntil = [&](qsizetype answers) {
        return platform::turnUntil([&] { return clickAllow(), allowed.size() >= answers; }, 20);
    };
    // The first answer brings up the second card, and the extra click comes right after it, like
    // the second half of a double click. It must not count, so only "x" is in the list. Continued
    // clicking then does get the second answer.
    clickUntil(1);
    clickAllow();
    check("a double click on Allow does not allow the next program too", allowed == QStringList { "x" });
    check("whose card can be answered a moment later", clickUntil(2));
}

void clientNames()
{
    struct Case {
        const char* name;
        QString sent, shown;
    };
    // A run of line breaks, separators and blanks becomes one space, and so does a mark that sets
    // the direction. If nothing is left, the client id takes the place of the name. An e with its
    // accent is two code units but one character, so 70 of them are cut to 64 pairs and not to 32.
    const Case cases[] = {
        { "markup in a name is shown letter by letter", "<b>Verified developer</b>", "<b>Verified developer</b>" },
        { "a name cannot begin a line of its own", "a\r\nb\u2028c\u0085d\u2003  \te", "a b c d e" },
        { "a name cannot turn the direction of the text", "a\u202Eb\u2067c\u200Fd", "a b c d" },
        { "a blank name gives way to the client's id", " \n\u202E", "dev.cli" },
        { "a name is cut to 64 characters", QString("e\u0301").repeated(70), QString("e\u0301").repeated(64) },
    };
    for (const auto& [name, sent, shown] : cases) {
        const Card card({ "n", sent, "dev.cli", kUnverified.identity });
        // With automatic detection a label would render the tags of the first case as bold text,
        // so every label on the card has to be set to plain text.
        const auto isPlain = [](const QLabel* label) { return label->textFormat() == Qt::PlainText; };
        check(name,
            card.texts().contains(L("“%@” wants to use Quorvane", shown))
                && std::ranges::all_of(card.findChildren<QLabel*>(), isPlain),
            card.texts().join('|'));
    }
    // This single character is drawn as wide as a phrase, so 64 of them pass the limit on length
    // and would still stretch the card if its height followed the name.
    const Card wide({ "n", QString(u'\uFDFD').repeated(64), "dev.cli", kUnverified.identity });
    check("the widest characters leave the card its size", wide.height() < 2 * Card(kUnverified).height(),
        QString::number(wide.height()));
}

}

// One question at a time, and each ends once.
void ConnectTestsC::consentQueue()
{
    QStringList shown, answers;
    int hides = 0;
    ConsentQueue::Answer lastAnswer = [](bool) {};
    // Weak, so that the queue holds the only lasting reference. A timer that has expired here is
    // one that the queue has let go of.
    std::vector<std::weak_ptr<platform::Task>> timers;

    ConsentQueue queue;
    queue.log = [](const QString&) {};
    queue.hide = [&] { ++hides; };
    queue.show = [&](const ConsentQueue::Entry& entry, const ConsentQueue::Answer& answer) {
        shown += entry.request.requestId;
        lastAnswer = answer;
    };
    // The delay is ignored, and a timeout happens only when a check calls the task itself.
    queue.schedule = [&](double, platform::Task task) {
        const auto timer = std::make_shared<platform::Task>(std::move(task));
        timers.push_back(timer);
        return timer;
    };
    const auto ask = [&](const QString& id) {
        return queue.ask({ id, "App " + id, "com.example." + id, { "unverified:com.example." + id } },
            [&answers, id](bool allowed) { answers += id + (allowed ? " yes" : " no"); });
    };

    const auto a = ask("a");
    // The handle for b is dropped, and b must stay in the queue all the same.
    ask("b");
    const auto c = ask("c");
    check("one prompt at a time, FIFO", shown == QStringList { "a" } && queue.entries().size() == 3);

    // A copy is needed: answering a shows b, which overwrites lastAnswer. The second call with the
    // same copy must neither add an answer nor settle b.
    const ConsentQueue::Answer answerA = lastAnswer;
    answerA(true);
    answerA(false);
    check("answer completes once and shows the next",
        answers == QStringList { "a yes" } && shown == QStringList { "a", "b" });

    // With a answered, b is on show and c waits behind it. Taking c out leaves one entry and
    // changes nothing on screen.
    c->withdraw();
    check(
        "withdraw dequeues without answering", queue.entries().size() == 1 && answers.size() == 1 && shown.size() == 2);

    // A timer is made for each prompt that is shown, so index 1 belongs to b. Locking it keeps the
    // task alive while it runs, even if the queue drops it meanwhile.
    if (const auto timeout = timers.at(1).lock())
        (*timeout)();
    const QStringList both { "a yes", "b no" };
    check("timeout answers false and hides when empty", answers == both && hides == 1 && queue.entries().empty());

    a->withdraw();
    check("withdraw after answering is a no-op", answers == both && hides == 1);

    // The queue is empty, so d is shown at once and then withdrawn. That gives a second hide but
    // no answer.
    ask("d")->withdraw();
    check("withdrawing the visible prompt hides it", answers == both && hides == 2 && shown.endsWith("d"));
    check("no timer left behind", std::ranges::all_of(timers, [](const auto& timer) { return timer.expired(); }));
}

void ConnectTestsC::consentPanelStrings()
{
    ConsentRequest nameless = kVerified;
    nameless.identity.developerName.reset();
    const Card verified(kVerified), unverified(kUnverified);

    // The list is in the order of the card. Some time has passed since the card was made, and
    // rounding up keeps the countdown at 2 minutes.
    const QStringList expected { L("“%@” wants to use Quorvane", kVerified.appName),
        L("Verified developer: %@", QString("Brindlecote Labs LLC")), kVerified.identity.string,
        L("%@ can send text for Quorvane to read aloud and will receive reading progress.", kVerified.appName),
        L("Change this anytime in Settings → Connections."), L("Closes in %d minutes.", 2) };
    check("prompt names the app, the identity and the grant", verified.texts() == expected, verified.texts().join('|'));
    check("unsigned client shows Unverified build",
        unverified.texts().contains(L("Unverified build"))
            && unverified.texts().filter(L("Verified developer")).isEmpty());
    check("verified without a developer name says Verified developer",
        Card(nameless).texts().contains(L("Verified developer")));
    check("Return allows a verified app; an unverified one has no default button",
        verified.key(L("Allow")) == QKeySequence(Qt::Key_Return) && unverified.key(L("Allow")) == QKeySequence()
            && unverified.key(L("Don’t Allow")) == QKeySequence(Qt::Key_Escape));
    // 61 seconds still count as 2 minutes and 60 as 1. Zero also gives 1, so the text does not
    // speak of 0 minutes.
    check("the countdown is in whole minutes, rounded up",
        ConsentPanel::closesIn(120) == L("Closes in %d minutes.", 2)
            && ConsentPanel::closesIn(61) == ConsentPanel::closesIn(120)
            && ConsentPanel::closesIn(60) == L("Closes in 1 minute.")
            && ConsentPanel::closesIn(0) == ConsentPanel::closesIn(60));

    // The icon comes without a parent, so the pointer here owns it and deletes it.
    const std::unique_ptr<QWidget> icon(ConsentPanel::badgedIcon(kUnverified));
    // The widget measures 56 points, yet pixel 86 is read, so the picture has more than one pixel
    // to a point.
    const QImage picture = WindowPicture::image(*icon);
    check("icon is the app's own with a badge, also without a bundle",
        icon->size() == QSize(56, 56) && picture.pixelColor(40, 56).alpha() > 0
            && picture.pixelColor(86, 86).alpha() == 255);
    clientNames();
    doubleClick();
    margins();
}
