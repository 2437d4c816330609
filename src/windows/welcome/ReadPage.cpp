/*
 * Walks the user through having a paragraph read aloud: copy it, press the shortcut, put the
 * reader away. Copying is noticed here and recorded in the shared steps; the other two are learned
 * from the state and from those same steps. The rows do not change at the moment of an action:
 * copied() tells onChange, and the next apply() redraws them. The static obstacle() also serves
 * the closing page.
 */
#include "windows/welcome/ReadPage.h"

#include <cmath>

#include <QPainter>
#include <QTextCursor>
#include <QTextEdit>

#include "foundation/Tell.h"
#include "panel/controls/Label.h"
#include "panel/controls/LinkButton.h"
#include "panel/controls/PigtailArrow.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Symbols.h"
#include "platform/desktop/Clipboard.h"
#include "windows/welcome/StepRow.h"
#include "windows/welcome/TroubleHelp.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

constexpr int kIndent = 32;     // of the steps' texts

// Paints itself completely, so it also has to show the pressed state, by a lower opacity, and the
// focus, by an accent border.
class CopyKey : public QAbstractButton {
public:
    CopyKey()
    {
        setFixedSize(34, 34);
        setAccessibleName(L("Copy the paragraph"));
        setToolTip(accessibleName());
        setCursor(Qt::PointingHandCursor);
        // Reached by the Tab key, but a click does not move the focus to it.
        setFocusPolicy(Qt::TabFocus);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        // Inset by half of the 1.5 wide pen, so that the border is not cut off at the edge: of 34
        // pixels the path spans 0.75 to 33.25.
        const QRectF place = QRectF(rect()).adjusted(0.75, 0.75, -0.75, -0.75);
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setOpacity(isDown() ? 0.7 : 1);
        painter.setPen(QPen(resolved(hasFocus() ? SystemColor::kAccent : Paper::ink.withAlpha(0.9), this), 1.5));
        painter.setBrush(resolved(Paper::acid, this));
        painter.drawRoundedRect(place, 7.25, 7.25);
        Symbol { "doc.on.doc", 14, TextFont::Weight::Semibold }.paint(
            painter, place.center(), resolved(Paper::ink, this));
    }
};

}

ReadPage::ReadPage(const WelcomeActions& actions, WelcomeSteps& steps, const QString& sample)
    : m_steps(steps)
    , m_keycap(new Keycap)
    , m_trouble(new TroubleHelp(ShortcutRecorder::Mode::Combination))
    , m_problem(new ProblemNote)
{
    auto* copyKey = new CopyKey;
    // The sample is captured by value, because the parameter is only a reference and the click
    // comes after the constructor has returned.
    connect(copyKey, &QAbstractButton::clicked, this, [this, sample] {
        platform::Clipboard::general().setText(sample);
        copied();
    });
    m_trouble->onChange = [this] { tell(onChange); };
    m_trouble->recorder().onCapture = [&actions](const KeyCombo& combo) { tell(actions.onRebindRead, combo); };

    std::vector<QWidget*> press = WelcomeViews::stepViews(L("Press %@"), m_keycap);
    // The link to the help sits in the row of the step that may fail, while the help itself is
    // added at the bottom of the page.
    press.push_back(m_trouble->link());
    m_rows = {
        new StepRow(1, { new YieldingLabel(L("Click to copy the paragraph below.")), new PigtailArrow, copyKey }),
        new StepRow(2, press),
        new StepRow(3, WelcomeViews::stepViews(L("Press %@ to put the reader away."), new Keycap("Esc"))),
    };

    addHeading(L("Hear it read"), L("Try it once on this paragraph. It works the same in any app."));
    add(m_rows[0]);
    QBoxLayout* indented = WelcomeViews::row(0);
    indented->addSpacing(kIndent);
    indented->addWidget(sampleView(sample));
    add(indented);
    add(m_rows[1]);
    add(m_rows[2]);
    add(m_problem);
    add(m_trouble);
    m_column->addStretch(1);
}

// Builds the paragraph as a read-only text whose box is tall enough for all of it. With the scroll
// bar switched off, a box too low would hide the last lines, so the height is measured from the
// document.
QWidget* ReadPage::sampleView(const QString& sample)
{
    constexpr QMargins kInsets(16, 14, 16, 14);
    constexpr int kLeastHeight = 108;
    constexpr int kLineHeight = 20;

    auto* text = new QTextEdit;
    text->setReadOnly(true);
    text->setAccessibleName(L("Hear it read"));
    text->setFrameShape(QFrame::NoFrame);
    text->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    text->setContextMenuPolicy(Qt::NoContextMenu);
    text->viewport()->setAutoFillBackground(false);
    text->setFont(Fonts::system(16));
    text->setPlainText(sample);
    text->document()->setDocumentMargin(0);
    // The fonts of other scripts have higher lines, for which the page has no room.
    QTextBlockFormat lines;
    lines.setLineHeight(kLineHeight, QTextBlockFormat::FixedHeight);
    // Merges the line height into the blocks that exist now, which is why the text has to be set
    // before.
    QTextCursor all(text->document());
    all.select(QTextCursor::Document);
    all.mergeBlockFormat(lines);
    // The width that is left after the indent and both side insets, here 32 + 16 + 16 = 64 less
    // than the page. It must match the real width, or the lines would break differently from those
    // measured.
    text->document()->setTextWidth(kWidth - kIndent - kInsets.left() - kInsets.right());
    // Qt emits this when a selection appears or disappears, not when something is copied.
    // Selecting is enough for the step, since the shortcut reads selected text too.
    connect(text, &QTextEdit::copyAvailable, this, [this](bool isSelected) {
        if (isSelected)
            copied();
    });

    PaperView* box = WelcomeViews::card(SystemColor::kTextBackground, 10, SystemColor::kSeparator);
    // Four lines of 20 plus insets of 28 make 108, exactly the least height; a fifth line raises
    // the box to 128.
    const int needed = int(std::ceil(text->document()->size().height())) + kInsets.top() + kInsets.bottom();
    box->setFixedHeight(std::max(kLeastHeight, needed));
    QBoxLayout* inside = WelcomeViews::row(0, box);
    inside->setContentsMargins(kInsets);
    inside->addWidget(text);
    return box;
}

void ReadPage::copied()
{
    // The flag is set before onChange is told, so that whoever reacts with an apply() already
    // finds it.
    m_steps.readCopied = true;
    tell(onChange);
}

std::optional<QString> ReadPage::obstacle(const WelcomeState& state)
{
    if (!state.axProblem)
        return std::nullopt;
    // The reason and the way around it are put on separate lines of the same note.
    return *state.axProblem + '\n' + L("To hear a text, copy it and click Read aloud in Quorvane's window.");
}

void ReadPage::apply(const WelcomeState& state)
{
    // The shortcut is open for trying only after the copy and without an accessibility problem.
    // The help is offered under the same condition and withdrawn once a text has been read.
    const bool canPress = m_steps.readCopied && !state.axProblem;
    m_keycap->setText(state.readShortcut.displayLabel());
    m_rows[0]->set(StepRow::statusOf(m_steps.readCopied, true));
    m_rows[1]->set(StepRow::statusOf(state.triedRead, canPress));
    m_rows[2]->set(StepRow::statusOf(m_steps.readerPutAway, state.triedRead));
    // An accessibility problem hides the note about the shortcut, which is of no use while
    // shortcuts cannot work.
    m_problem->setText(state.axProblem ? obstacle(state) : state.shortcutNote);
    m_trouble->recorder().set(state.readShortcut);
    m_trouble->setTrying(canPress && !state.triedRead);
}

bool ReadPage::isComplete(const WelcomeState& state) const
{
    // With an accessibility problem the steps cannot be finished, so the page lets the user pass.
    // Otherwise both the reading and the putting away are required; the copy needs no test of its
    // own.
    return state.axProblem || (state.triedRead && m_steps.readerPutAway);
}

bool ReadPage::isStuck() const
{
    return m_trouble->isOffered();
}

QStringList ReadPage::driverState() const
{
    return QStringList { "steps=" + StepRow::described(m_rows) } + m_problem->driverState();
}
