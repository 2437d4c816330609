/*
 * Runs the welcome as a row of pages over one state that the owner hands in. The first `apply`
 * chooses a page through `startPage`, and later ones refresh it; the buttons and a page's
 * `onLeave` go through `navigate` to `turnTo`, which makes each page anew. `updatePage` hands the
 * state to the page before it asks whether Skip and Next apply, and at last makes the window high
 * enough. What the user does goes out through the inherited callbacks, and its effect comes back
 * with the next `apply`.
 */
#include "windows/welcome/WelcomeWindow.h"

#include "foundation/Tell.h"
#include "panel/controls/BrandButton.h"
#include "panel/controls/LinkButton.h"
#include "panel/look/AppIcon.h"
#include "panel/window/ReturnKey.h"
#include "panel/window/WindowPicture.h"
#include "platform/tasks/MainLoop.h"
#include "windows/welcome/DictatePage.h"
#include "windows/welcome/DonePage.h"
#include "windows/welcome/LanguagesPage.h"
#include "windows/welcome/ReadPage.h"
#include "windows/welcome/SetupCorner.h"
#include "windows/welcome/SetupPage.h"
#include "windows/welcome/WelcomeViews.h"

using Page = WelcomeWindow::Page;

namespace {

constexpr int kMargin = 36;
constexpr QSize kSize(WelcomePage::kWidth + 2 * kMargin, 480);
// In the order of `Page`, which is the index in `driverState`.
constexpr const char* kPageNames[] = { "languages", "setup", "read", "dictate", "done" };

// Finds the first page with something left to do. With languages confirmed, voices installed and
// permissions settled but nothing read yet, it is the read page, even if a dictation was tried
// before.
Page startPage(const WelcomeState& state)
{
    if (!state.languagesConfirmed)
        return Page::Languages;
    if (!(state.installed || state.startedEarly) || !state.permissionsSettled())
        return Page::Setup;
    if (!state.triedRead)
        return Page::Read;
    return state.triedDictation ? Page::Done : Page::Dictate;
}

}

WelcomeWindow::WelcomeWindow()
    : m_pageSlot(WelcomeViews::column(0))
    , m_navigation(new QWidget)
    , m_back(new BrandButton(L("Back"), false))
    , m_skip(new LinkButton(L("Skip for now")))
    , m_next(new BrandButton(L("Next"), true))
    , m_corner(new SetupCorner)
{
    setWindowTitle("Quorvane");
    setTitleShown(false);
    setResizable(false);
    build();
    center(kSize);

    onClosed = [this] { tell(onClose); };
    connect(m_back, &QPushButton::clicked, this, [this] { navigate(-1); });
    connect(m_skip, &QPushButton::clicked, this, [this] { navigate(1); });
    connect(m_next, &QPushButton::clicked, this, &WelcomeWindow::goNext);

    // The pages are made anew on the next turn, because the change may come from the list on the present one.
    m_languageChange = platform::observe(
        L10n::kLanguageChanged, [this] { platform::onMain(m_lifetime.guard([this] { navigate(0); })); });
}

void WelcomeWindow::build()
{
    QBoxLayout* buttons = WelcomeViews::row(16, m_navigation);
    buttons->addWidget(m_back);
    buttons->addStretch();
    buttons->addWidget(m_skip);
    buttons->addWidget(m_next);

    auto* content = new QWidget;
    QBoxLayout* column = WelcomeViews::column(14, content);
    column->setContentsMargins(kMargin, kMargin, kMargin, 20);
    column->addWidget(new AppIcon(64), 0, Qt::AlignHCenter);
    column->addSpacing(6);
    column->addLayout(m_pageSlot, 1);
    column->addWidget(m_navigation);
    m_corner->setParent(content);
    m_corner->hide();
    setContentView(content, true);
}

void WelcomeWindow::apply(const WelcomeState& state)
{
    m_state = state;
    // Only the first state seeds the steps, so that what was tried before this window counts as
    // done.
    if (!m_page)
        m_steps = {
            .readCopied = state.triedRead, .readerPutAway = state.triedRead, .heldVoiceKey = state.triedDictation
        };
    m_steps.sawReaderOpen |= state.readerOpen;
    // Needs a reading that was tried and a reader seen open in this window: open in one state and
    // closed in the next sets it. Later states cannot unset it here, as `|=` only adds.
    m_steps.readerPutAway |= state.triedRead && !state.readerOpen && m_steps.sawReaderOpen;
    m_steps.heldVoiceKey |= state.dictating;

    if (m_page)
        updatePage();
    else
        turnTo(startPage(state));
}

void WelcomeWindow::goNext()
{
    if (m_page == Page::Done)
        return tell(onDone);
    // The owner hears of it while the languages page is still there; a state applied in response
    // only refreshes that page.
    if (m_page == Page::Languages)
        tell(onLanguagesConfirmed);
    navigate(1);
}

void WelcomeWindow::navigate(int pages)
{
    // Before the first state there is no page to leave. The clamp holds at both ends, and 0 makes
    // the present page anew.
    if (m_page)
        turnTo(Page(std::clamp(int(*m_page) + pages, int(Page::Languages), int(Page::Done))));
}

void WelcomeWindow::turnTo(Page page)
{
    contentView()->setFocus();     // so that no control looks chosen
    if (m_pageView) {
        m_pageSlot->removeWidget(m_pageView);
        m_pageView->hide();
        m_pageView->deleteLater();     // one of its controls may be calling
    }
    m_page = page;
    m_pageView = makePage(page);
    m_pageView->onChange = [this] { updatePage(); };
    m_pageView->onLeave = [this] { navigate(1); };
    m_pageSlot->addWidget(m_pageView);
    m_pageView->show();
    // Taken out and put back, so that the Tab key comes to its buttons after those of the new page.
    m_navigation->setParent(nullptr);
    // `setParent` has hidden the row; `updatePage` decides afresh whether it shows.
    contentView()->layout()->addWidget(m_navigation);
    updatePage();
}

WelcomePage* WelcomeWindow::makePage(Page page)
{
    switch (page) {
    case Page::Languages:
        return new LanguagesPage(*this);
    case Page::Setup:
        return new SetupPage(*this);
    case Page::Read: {
        // The paragraph is chosen from the languages as they are at the moment the page is made.
        std::vector<QString> codes;
        std::ranges::transform(m_state.languages, std::back_inserter(codes), &LanguagePref::code);
        return new ReadPage(*this, m_steps, sample(codes));
    }
    case Page::Dictate:
        return new DictatePage(*this, m_steps);
    case Page::Done:
        break;
    }
    return new DonePage;
}

void WelcomeWindow::updatePage()
{
    m_pageView->apply(m_state);

    m_corner->apply(m_state);
    m_corner->move(width() - m_corner->width() - 40, 13);     // beside the close button
    m_corner->setVisible(m_state.startedEarly && !m_state.installed && m_page != Page::Setup);

    m_navigation->setVisible(m_page != Page::Setup);
    // Set on every update, since these buttons outlive a change of language while the pages do
    // not.
    m_back->setText(L("Back"));
    // Back starts with the read page. From there it leads to setup, where the whole row is hidden.
    m_back->setVisible(m_page > Page::Setup);
    m_skip->setText(L("Skip for now"));
    m_skip->setVisible(m_pageView->isStuck());
    m_next->setText(m_page == Page::Done ? L("Start using Quorvane") : L("Next"));
    m_next->setEnabled(m_pageView->isComplete(m_state));
    fitPage();
}

// Grows for a page that needs more room, and stays so: the buttons do not jump from page to page.
void WelcomeWindow::fitPage()
{
    // While the window is hidden, its layouts do not hear of what has changed.
    for (QWidget* view : findChildren<QWidget*>())
        view->updateGeometry();
    const int needed = contentView()->layout()->totalHeightForWidth(kSize.width());
    if (needed <= height())
        return;
    // A needed height of 530 in a window of 480 moves the top edge by -50, so the buttons at the
    // bottom keep their place unless `clamped` moves the frame.
    if (isVisible())
        setFrame(clamped(frame().adjusted(0, height() - needed, 0, 0)));
    else
        center(QSizeF(kSize.width(), needed));
}

// Next is not shown on the setup page, but leads on from there as well once the page is complete.
void WelcomeWindow::keyPressEvent(QKeyEvent* event)
{
    if (!pressButtonOnReturn(*event, *this, *m_next))
        AppWindow::keyPressEvent(event);
}

QStringList WelcomeWindow::driverState() const
{
    // The lines are for example "page=read" and "next=enabled|Next", followed by those of the page
    // itself; before the first state the page is "none".
    const QString next =
        m_navigation->isHidden() ? "hidden" : (m_next->isEnabled() ? "enabled|" : "disabled|") + m_next->text();
    const QStringList lines { QString("page=") + (m_page ? kPageNames[size_t(*m_page)] : "none"), "next=" + next };
    return m_pageView ? lines + m_pageView->driverState() : lines;
}

bool WelcomeWindow::snapshot(const QString& path, const WelcomeState& state, bool dark, bool shadow)
{
    WelcomeWindow window;
    window.setAppearance(dark ? "dark" : "light");
    // As the first state of a new window, this also picks the page to draw.
    window.apply(state);
    return WindowPicture::write(WindowPicture::image(window, shadow), path);
}
