/*
 * Builds the card that asks for consent and passes the click on one of its two buttons to the
 * given answer callback. The constructor fixes the closing time, builds the content and centres
 * the window; present then shows it without taking the keyboard and holds "Allow" back for a
 * moment. A timer rewrites the remaining time each second, but gives no answer when that time is
 * over.
 */
#include "connect_ui/consent/ConsentPanel.h"

#include <QBoxLayout>
#include <QPushButton>

#include "connect_ui/ProgramIconView.h"
#include "connect_ui/ShownText.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"
#include "panel/look/AppIcon.h"
#include "panel/look/Fonts.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/desktop/OtherWindows.h"

namespace {

constexpr int kTextWidth = 300;

Label* badge(const ConnectIdentity& identity)
{
    // The developer's name is told only for a verified identity, and may be missing even then.
    const QString text = !identity.verified ? L("Unverified build")
        : identity.developerName            ? L("Verified developer: %@", ShownText::name(*identity.developerName))
                                            : L("Verified developer");
    auto* badge = new Label(text, { .size = 11, .weight = TextFont::Weight::Semibold },
        identity.verified ? SystemColor::kGreen : SystemColor::kOrange);
    badge->setYields(true);
    return badge;
}

QLabel* identityLine(const QString& identity)
{
    auto* line = new QLabel;
    // The identity comes from the asking program, so markup in it is shown as it is and not
    // interpreted.
    line->setTextFormat(Qt::PlainText);
    line->setFont(Fonts::font({ .face = TextFont::Face::Monospaced, .size = 10.5 }));
    line->setForegroundRole(QPalette::PlaceholderText);
    // Cut in the middle, so that both ends stay readable; the tooltip has the whole.
    line->setText(line->fontMetrics().elidedText(identity, Qt::ElideMiddle, kTextWidth));
    line->setToolTip(ShownText::toolTip(identity));
    line->setTextInteractionFlags(Qt::TextSelectableByMouse);
    line->setContextMenuPolicy(Qt::NoContextMenu);     // the toolkit's own is not translated
    return line;
}

QWidget* texts(const ConsentRequest& request, Label* countdown)
{
    constexpr TextFont kTitle { .weight = TextFont::Weight::Bold };
    // Two full lines at most, measured in the bold font of the title, so a long name cannot push
    // the rest of the card away.
    constexpr int kLongestName = 2 * kTextWidth;     // some characters are as wide as a line
    const QString name =
        QFontMetrics(Fonts::font(kTitle))
            .elidedText(ShownText::name(request.appName, request.clientId), Qt::ElideRight, kLongestName);
    auto* title = new WrappingLabel(L("“%@” wants to use Quorvane", name), kTitle);
    auto* body = new WrappingLabel(
        L("%@ can send text for Quorvane to read aloud and will receive reading progress.", name), { .size = 12 });
    QWidget* who = Form::column({ title, badge(request.identity), identityLine(request.identity.string) }, 5);
    QWidget* notes = Form::column({ Form::note(L("Change this anytime in Settings → Connections.")), countdown }, 5);
    QWidget* column = Form::column({ who, Form::column({ body, notes }, 8) }, 10);
    column->setFixedWidth(kTextWidth);
    return column;
}

QWidget* buttons(QPushButton* allow, bool verified, const ConsentQueue::Answer& answer)
{
    auto* deny = new QPushButton(L("Don’t Allow"));
    deny->setShortcut(Qt::Key_Escape);
    // An unverified program can be allowed only by going to the button itself, while Escape denies
    // in either case.
    if (verified) {
        allow->setShortcut(Qt::Key_Return);
        allow->setDefault(true);
    }
    // The lambda keeps its own copy of the answer and whether its button is the allowing one, as
    // both parameters are gone by the time of the click.
    for (QPushButton* button : { deny, allow })
        QObject::connect(button, &QPushButton::clicked, [answer, allowed = button == allow] { tell(answer, allowed); });
    return Form::line({ nullptr, deny, allow }, 8);
}

}

ConsentPanel::ConsentPanel(const ConsentQueue::Entry& entry, const ConsentQueue::Answer& answer)
    : m_closesAt(entry.askedAt.addSecs(entry.request.timeoutSeconds))
    , m_countdown(Form::note({}))
    , m_allow(new QPushButton(L("Allow")))
    , m_tick(1, [this] { countDown(); })
{
    platform::passOver(*this);
    setWindowTitle("Quorvane");
    setTitleShown(false);
    setResizable(false);
    hideCloseButton();
    shouldClose = [] { return false; };
    // Fills in the time before the content is measured below, instead of leaving the label empty
    // until the first tick.
    countDown();

    QWidget* card = content(entry.request, answer);
    setContentView(card, true);
    card->setFocus();     // on no button: a key that was meant for another window answers nothing
    const int width = card->sizeHint().width();
    // The text wraps, so the height has to be asked for at the chosen width.
    center(QSize(width, card->heightForWidth(width)));
}

void ConsentPanel::present()
{
    // A click that was meant for what stood here before, such as the card of another program, allows nothing.
    constexpr double kUnseenSeconds = 0.6;
    // A disabled button also ignores its Return shortcut. "Don't Allow" works from the start, as a
    // stray click there grants nothing.
    m_allow->setEnabled(false);
    m_unseen = platform::after(kUnseenSeconds, [this] { m_allow->setEnabled(true); });

    // Has to precede orderFront, because changing a flag hides a window that is already shown.
    if (platform::coversAll())
        setWindowFlag(Qt::BypassWindowManagerHint);
    setLevel(Level::Floating);
    orderFront(false);
    setBehavior(OnAllDesktops | BesideFullScreen);
}

QWidget* ConsentPanel::content(const ConsentRequest& request, const ConsentQueue::Answer& answer)
{
    QWidget* icon = badgedIcon(request);
    QWidget* top = Form::line({ icon, texts(request, m_countdown) }, 14);
    top->layout()->setAlignment(icon, Qt::AlignTop);
    QWidget* card = Form::column({ top, buttons(m_allow, request.identity.verified, answer) }, 16);
    card->layout()->setContentsMargins(20, 28, 20, 18);
    return card;
}

QWidget* ConsentPanel::badgedIcon(const ConsentRequest& request, int side)
{
    auto* icon = new ProgramIconView(side);
    icon->showProgram(request.identity.bundlePath);
    // At the default side of 56 this asks for an icon of 26, and the next line puts it in the
    // lower right corner.
    auto* ours = new AppIcon(qRound(0.46 * side), icon);
    ours->move(side - ours->width(), side - ours->height());
    return icon;
}

QString ConsentPanel::closesIn(int seconds)
{
    // Rounds up to whole minutes: 61 and 120 seconds both give 2, 121 gives 3. A minute or less,
    // even zero or a negative number, gives 1.
    return seconds <= 60 ? L("Closes in 1 minute.") : L("Closes in %d minutes.", (seconds + 59) / 60);
}

void ConsentPanel::countDown()
{
    // Adding 999 rounds a started second up, so 60,001 milliseconds count as 61 seconds and still
    // read as 2 minutes.
    m_countdown->setText(closesIn(int((QDateTime::currentDateTimeUtc().msecsTo(m_closesAt) + 999) / 1000)));
}
