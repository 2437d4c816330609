/*
 * Asks for the two permissions while the download runs, and offers two ways on: starting early or
 * waiting for the better voices. apply() passes the state to the permission cards and the tiles;
 * clicks go out through the actions and onLeave. The wait tile has three roles, showing progress,
 * retrying or continuing, and m_offersRetry links what it displays to what its click does. Leaving
 * this page takes settled permissions together with a finished installation or an early start.
 */
#include "windows/welcome/SetupPage.h"

#include <cmath>

#include "foundation/Tell.h"
#include "panel/controls/BrandButton.h"
#include "panel/controls/Label.h"
#include "panel/look/Symbols.h"
#include "windows/welcome/ChoiceTile.h"
#include "windows/welcome/WelcomeViews.h"

// One permission: what it is for, and a check mark, a button or the reason why it cannot be had.
class PermissionCard : public PaperView {
public:
    PermissionCard(const QString& symbol, const QString& title, const QString& why, std::function<void()> onGrant)
        : m_problem(new WrappingLabel({}, { .size = 12, .weight = TextFont::Weight::Semibold }))
        , m_check(new SymbolView({ "checkmark.circle.fill", 17 }, SystemColor::kGreen))
        , m_warning(new SymbolView({ "exclamationmark.triangle", 17 }, SystemColor::kOrange))
        , m_button(new BrandButton({}, false))
    {
        setFill(SystemColor::kQuaternaryFill);
        setRadius(10);
        m_check->setAccessibleName(L("Granted"));
        // The same callback runs whether the button asks for the grant or carries a remedy, so the
        // receiver has to tell the two apart.
        connect(m_button, &QPushButton::clicked, this, std::move(onGrant));

        PaperView* tile = WelcomeViews::card(kHighlightBG.withAlpha(0.35), 8);
        tile->setFixedSize(34, 34);
        WelcomeViews::row(0, tile)->addWidget(
            new SymbolView({ symbol, 16, TextFont::Weight::Medium }, SystemColor::kLabel), 0, Qt::AlignCenter);

        QBoxLayout* texts = WelcomeViews::column(3);
        texts->addWidget(new Label(title, { .weight = TextFont::Weight::Semibold }));
        texts->addWidget(new WrappingLabel(why, { .size = 12 }, SystemColor::kSecondaryLabel));
        texts->addWidget(m_problem);

        QBoxLayout* row = WelcomeViews::row(12, this);
        row->setContentsMargins(14, 13, 14, 13);
        row->addWidget(tile);
        row->addLayout(texts, 1);
        row->addWidget(m_check);
        row->addWidget(m_warning);
        row->addWidget(m_button);
    }

    // `remedy`: the title of a button that may help with the problem.
    void apply(bool granted, const std::optional<QString>& problem, const std::optional<QString>& remedy = {})
    {
        // Exactly one of check, button and warning is shown. Granted gives the check, whatever
        // else is passed; no problem gives the grant button; a problem gives its text, with the
        // remedy's button if there is one and the warning sign if not.
        const std::optional<QString> button = problem ? remedy : L("Grant…");
        m_problem->setText(problem.value_or(QString()));
        m_problem->setVisible(!granted && problem);
        m_button->setText(button.value_or(QString()));
        m_button->setVisible(!granted && button);
        m_warning->setVisible(!granted && !button);
        m_check->setVisible(granted);
    }

    QString described() const
    {
        // Uses isHidden(), which reports what apply() has set even when the page itself is not on
        // screen.
        if (!m_check->isHidden())
            return "check";
        return m_button->isHidden() ? "problem:" + m_problem->text() : "button:" + m_button->text();
    }

private:
    Label* m_problem;
    SymbolView* m_check;
    SymbolView* m_warning;
    BrandButton* m_button;
};

namespace {

std::optional<QString> estimate(const std::optional<double>& seconds)
{
    if (!seconds)
        return std::nullopt;
    // Rounded to the nearest minute, halves upwards: 59 seconds give "<1 min", 80 give "~1 min"
    // and 150 give "~3 min". An unknown time stays empty.
    return *seconds < 60 ? L("<1 min") : L("~%d min", std::lround(*seconds / 60));
}

std::optional<QString> whatHasStopped(const WelcomeState& state)
{
    // Only one problem is reported; that of the voices goes before that of the speech model. Each
    // comes with what happens next.
    if (state.voicesProblem)
        return L10n::joined(*state.voicesProblem, L("The system's voices read meanwhile. The next start tries again."));
    if (state.modelProblem)
        return L10n::joined(*state.modelProblem, L("Dictation turns on when the download finishes."));
    return std::nullopt;
}

// The text and subtitle are listed even when the bar covers the subtitle, so they tell what was
// set and not necessarily what is seen.
QString described(const ChoiceTile& tile)
{
    if (tile.isHidden())
        return "hidden";
    return QStringList { tile.isEnabled() ? "active" : "inactive", tile.text(), tile.subtitle() }.join('|');
}

}

SetupPage::SetupPage(const WelcomeActions& actions)
    : m_heading(new WrappingLabel({}, { .weight = TextFont::Weight::Semibold }))
    , m_accessibility(new PermissionCard("lock.shield", L("Accessibility"),
          L("So the shortcuts work in any app, and dictation can type where your cursor is."),
          [&actions] { tell(actions.onGrant, HomeView::Permission::Accessibility); }))
    , m_microphone(new PermissionCard("mic", L("Microphone"),
          L("So dictation can hear you. Audio is transcribed on this Mac and never uploaded."),
          [&actions] { tell(actions.onGrant, HomeView::Permission::Microphone); }))
    , m_problem(new ProblemNote)
    , m_startTile(new ChoiceTile(L("Start now"), {}, false))
    , m_waitTile(new ChoiceTile({}, {}, true))
{
    add(m_heading);
    add(m_accessibility);
    add(m_microphone);
    add(m_problem);
    m_column->addStretch(1);
    QBoxLayout* tiles = WelcomeViews::row(12);
    tiles->addWidget(m_startTile, 1);
    tiles->addWidget(m_waitTile, 1);
    add(tiles);

    connect(m_startTile, &QAbstractButton::clicked, this, [this, &actions] {
        // The early start is announced before leaving, because isComplete() depends on
        // startedEarly as long as the installation is unfinished.
        tell(actions.onStartEarly);
        tell(onLeave);
    });
    // The role is looked up at the time of the click, so the connection made here stays right when
    // a later state changes it.
    connect(m_waitTile, &QAbstractButton::clicked, this,
        [this, &actions] { tell(m_offersRetry ? actions.onRetryDownloads : onLeave); });
}

void SetupPage::apply(const WelcomeState& state)
{
    // Has to be set before applyToTiles(), which reads it. Once everything is installed, a
    // download problem no longer leads to a retry.
    m_offersRetry = !state.installed && state.downloadProblem();
    m_heading->setText(state.installed || m_offersRetry ? L("Grant two permissions:")
                                                        : L("While it downloads, grant two permissions:"));
    // No remedy is passed here, so a problem with this permission shows the warning sign instead
    // of a button.
    m_accessibility->apply(state.axGranted, state.axProblem);
    m_microphone->apply(state.micGranted, state.micProblem,
        state.hasSoundSettings ? std::optional(L("Sound Settings…")) : std::nullopt);
    m_problem->setText(whatHasStopped(state));
    applyToTiles(state);
}

void SetupPage::applyToTiles(const WelcomeState& state)
{
    const bool settled = state.permissionsSettled();
    m_startTile->setVisible(!state.installed);
    m_startTile->setEnabled(settled);
    m_startTile->setSelected(state.startedEarly);
    // The first condition that holds decides: missing permissions hide the other texts, and a
    // voice that is ready matters more than an early start.
    m_startTile->setSubtitle(!settled                   ? L("after the two permissions")
            : state.voiceReady && !state.dictationReady ? L("dictation follows later")
            : state.startedEarly                        ? L("Started with Apple voices")
                                                        : L("with Apple voices"));

    const bool isDownloading = !state.installed && !m_offersRetry;
    // A retry is possible without the permissions, as it concerns only the download. Going on
    // needs both them and the installation, so the tile is disabled while it merely shows
    // progress.
    m_waitTile->setEnabled(m_offersRetry || (settled && state.installed));
    m_waitTile->setTitle(state.installed ? L("Continue")
            : m_offersRetry              ? L("Try Again")
                                         : L("Wait for advanced voices"));
    // During the download this also says that the voices are ready, but the bar then takes the
    // subtitle's place. The empty fraction below brings the subtitle back.
    m_waitTile->setSubtitle(m_offersRetry ? L("Setup paused") : L("Advanced voices are ready"));
    // An unknown fraction counts as 0, so the bar is there from the beginning of the download.
    m_waitTile->setProgress(isDownloading ? std::optional(state.installFraction.value_or(0)) : std::nullopt,
        estimate(state.installETASeconds));
}

bool SetupPage::isComplete(const WelcomeState& state) const
{
    return (state.installed || state.startedEarly) && state.permissionsSettled();
}

QStringList SetupPage::driverState() const
{
    return QStringList { "accessibility=" + m_accessibility->described(), "microphone=" + m_microphone->described(),
        "start=" + described(*m_startTile), "wait=" + described(*m_waitTile) }
    + m_problem->driverState();
}
