/*
 * Lets the user try dictation once: hold the key, speak, and see the words land in a text field.
 * The constructor builds the widgets, and apply() then derives what is shown from the WelcomeState
 * it is handed and from the shared steps. The page is in one of three situations: blocked by an
 * obstacle, waiting for the speech model with ModelWait laid over the steps, or possible, with the
 * field enabled. The obstacle is asked for first, so a blocked page does not show the wait.
 */
#include "windows/welcome/DictatePage.h"

#include <QGraphicsDropShadowEffect>
#include <QLineEdit>
#include <QProgressBar>

#include "foundation/Tell.h"
#include "panel/controls/Label.h"
#include "panel/controls/LinkButton.h"
#include "panel/controls/Spinner.h"
#include "panel/look/ControlStyle.h"
#include "panel/look/Fonts.h"
#include "panel/look/Symbols.h"
#include "windows/welcome/StepRow.h"
#include "windows/welcome/TroubleHelp.h"
#include "windows/welcome/WelcomeViews.h"

// Lies over the page while the speech model is not there.
class ModelWait : public PaperView {
public:
    // onSkip is moved into the click handler and runs whenever the link is pressed; the page
    // passes a function that tells its onLeave.
    ModelWait(std::function<void()> onSkip, QWidget* parent)
        : PaperView(parent)
        , m_spinner(new Spinner)
        , m_label(new WrappingLabel({}, { .weight = TextFont::Weight::Medium }))
        , m_bar(new QProgressBar)
    {
        // Translucent, so that the steps stay visible around the card.
        setFill(SystemColor::kWindowBackground.withAlpha(0.72));
        m_bar->setTextVisible(false);
        m_bar->setFixedHeight(10);
        auto* skip = new LinkButton(L("Skip for now, try dictation later"));
        connect(skip, &QPushButton::clicked, this, std::move(onSkip));

        PaperView* card = WelcomeViews::card(SystemColor::kWindowBackground, 12, SystemColor::kSeparator);
        card->setFixedWidth(420);
        auto* shadow = new QGraphicsDropShadowEffect(card);
        shadow->setColor(QColor(0, 0, 0, 46));
        shadow->setBlurRadius(18);
        shadow->setOffset(0, 4);
        card->setGraphicsEffect(shadow);

        QBoxLayout* status = WelcomeViews::row(8);
        status->addWidget(m_spinner);
        status->addWidget(m_label, 1);
        QBoxLayout* column = WelcomeViews::column(8, card);
        column->setContentsMargins(20, 18, 20, 16);
        column->addLayout(status);
        column->addWidget(m_bar);
        column->addWidget(
            new WrappingLabel(L("Dictation turns on by itself when its speech model finishes downloading."),
                { .size = 11 }, SystemColor::kSecondaryLabel));
        column->addSpacing(4);
        column->addWidget(skip);
        WelcomeViews::row(0, this)->addWidget(card, 0, Qt::AlignCenter);
    }

    void apply(const WelcomeState& state)
    {
        const std::optional<double>& fraction = state.dictationFraction;
        m_spinner->setTurning(!state.modelProblem);
        m_bar->setVisible(fraction.has_value());     // the wheel alone turns until it is known
        // The bar gets its value before the text is chosen, because the label reads the number
        // back from it; that way the two cannot differ. A problem takes precedence over the
        // fraction, and from 0.999 on the text speaks of checking instead of a percentage.
        m_bar->setValue(WelcomeViews::percent(fraction.value_or(0)));
        m_label->setText(state.modelProblem ? *state.modelProblem
                : !fraction                 ? L("Getting dictation ready…")
                : *fraction >= 0.999        ? L("Checking the download…")
                                            : L("Getting dictation ready… %d%%", m_bar->value()));
    }

private:
    Spinner* m_spinner;
    Label* m_label;
    QProgressBar* m_bar;
};

namespace {

// Why dictation cannot be tried here at all.
std::optional<QString> obstacle(const WelcomeState& state)
{
    // With both problems present only the accessibility one is returned, and the switch in
    // Settings is mentioned only when neither exists. An empty result means that the page can go
    // ahead or wait for the model.
    if (state.axProblem || state.micProblem)
        return state.axProblem ? state.axProblem : state.micProblem;
    return state.dictationEnabled ? std::nullopt : std::optional(L("Dictation is turned off in Settings."));
}

QWidget* successRow()
{
    auto* check = new SymbolView({ "checkmark.circle.fill", 15 }, SystemColor::kGreen);
    check->setAccessibleName(L("Heard"));
    PaperView* view = WelcomeViews::card(SystemColor::kGreen.withAlpha(0.12), 8);
    QBoxLayout* row = WelcomeViews::row(8, view);
    row->setContentsMargins(10, 6, 14, 6);
    row->addWidget(check);
    row->addWidget(new WrappingLabel(L("That's your voice, typed. Edit it, redo it, or press Next."),
                       { .size = 12.5, .weight = TextFont::Weight::Medium }),
        1);
    return view;
}

}

// The wait gets the page as its parent but is not added to the column, so no layout places it;
// resizeEvent() does. Both references are used after the constructor has returned, so the actions
// and the steps must outlive the page.
DictatePage::DictatePage(const WelcomeActions& actions, const WelcomeSteps& steps)
    : m_steps(steps)
    , m_intro(addHeading(L("Say something"), L("Try it once in the box below. It works the same in any app.")))
    , m_keycap(new Keycap)
    , m_rows { new StepRow(1, WelcomeViews::stepViews(L("Hold %@ and speak."), m_keycap)),
        new StepRow(2, { new YieldingLabel(L("Let go — your words land where the cursor is.")) }) }
    , m_field(new QLineEdit)
    , m_success(successRow())
    , m_problem(new ProblemNote)
    , m_trouble(new TroubleHelp(ShortcutRecorder::Mode::SingleKey))
    , m_wait(new ModelWait([this] { tell(onLeave); }, this))
{
    add(m_rows[0]);
    add(m_rows[1]);
    add(fieldBox());
    add(m_success);
    add(m_problem);
    add(m_trouble->link());
    add(m_trouble);
    m_column->addStretch(1);
    // Comes after the adds, so that the wait is stacked above the widgets it has to cover.
    m_wait->raise();

    m_field->setEnabled(false);     // until a state says that it can be dictated into
    m_trouble->onChange = [this] { tell(onChange); };
    // The field takes the focus before the new key is announced, since dictated words land where
    // the cursor is.
    m_trouble->recorder().onCapture = [this, &actions](const KeyCombo& key) {
        m_field->setFocus();
        tell(actions.onRebindVoiceKey, key);
    };
}

// The card supplies background and border, so the field itself is stripped of its frame. It has no
// visible label either, hence the accessible name.
QWidget* DictatePage::fieldBox()
{
    m_field->setFrame(false);
    m_field->setProperty(ControlStyle::kBare, true);
    m_field->setFont(Fonts::system(16));
    m_field->setAccessibleName(L("Say something"));

    PaperView* box = WelcomeViews::card(SystemColor::kTextBackground, 10, SystemColor::kSeparator);
    box->setFixedHeight(56);
    QBoxLayout* row = WelcomeViews::row(4, box);
    row->setContentsMargins(16, 0, 8, 0);
    row->addWidget(new SymbolView({ "mic.fill", 14, TextFont::Weight::Medium }, SystemColor::kSecondaryLabel));
    row->addWidget(m_field, 1);
    return box;
}

void DictatePage::resizeEvent(QResizeEvent*)
{
    // Covers the page from 6 pixels below the heading to the bottom edge, so the heading stays
    // readable during the wait. If the heading ends at 80, the wait begins at 86.
    m_wait->setGeometry(rect().adjusted(0, m_intro->geometry().bottom() + 6, 0, 0));
}

void DictatePage::apply(const WelcomeState& state)
{
    const std::optional<QString> blocked = obstacle(state);
    // A dictation that has already succeeded rules out waiting, so the overlay does not return
    // over a finished try even if the model is reported as not ready.
    const bool waiting = !blocked && !state.dictationReady && !state.triedDictation;
    const bool possible = !blocked && !waiting;
    const QString key = state.voiceKey.displayLabel();

    m_wait->apply(state);
    m_wait->setVisible(waiting);
    // Must be worked out before setEnabled(). The field takes the focus only on the change from
    // disabled to enabled; otherwise a later state would pull it away from whatever the user has
    // moved to.
    const bool turnsOn = possible && !m_field->isEnabled();
    m_field->setEnabled(possible);
    if (turnsOn)
        m_field->setFocus();
    m_field->setPlaceholderText(possible ? L("The cursor is here — hold %@ and speak…", key)
            : waiting                    ? L("Dictation turns on when the download finishes.")
                                         : QString());

    m_keycap->setText(key);
    // The first argument says that a step is done, the second that it can be done now. Holding the
    // key finishes step 1 and opens step 2, which is finished by a successful dictation.
    m_rows[0]->set(StepRow::statusOf(!waiting && m_steps.heldVoiceKey, possible));
    m_rows[1]->set(StepRow::statusOf(state.triedDictation, possible && m_steps.heldVoiceKey));
    m_success->setVisible(state.triedDictation);
    // While waiting, blocked is empty, so this clears the note; a failed take is shown only when
    // dictation is possible.
    m_problem->setText(blocked || waiting ? blocked : state.takeFailure);
    m_trouble->recorder().set(state.voiceKey);
    m_trouble->setTrying(possible && !state.triedDictation);
}

bool DictatePage::isComplete(const WelcomeState& state) const
{
    // An obstacle counts as complete, because the user cannot finish the try here and should not
    // be held up by it.
    return state.triedDictation || obstacle(state);
}

bool DictatePage::isStuck() const
{
    return m_trouble->isOffered();
}

QStringList DictatePage::driverState() const
{
    // Asks isHidden() and not isVisible(), as the latter is also false when merely a parent is not
    // shown. Line breaks in the field become spaces, which keeps the entry on one line.
    return QStringList { "steps=" + StepRow::described(m_rows), m_wait->isHidden() ? "waiting=false" : "waiting=true",
        "field=" + m_field->text().replace('\n', ' ') }
    + m_problem->driverState();
}
