/*
 * Shows one history as a list of rows under a heading that opens and closes it. Deleting and
 * clearing change only the store; its notification calls refresh(), which discards all rows and
 * builds new ones from items(). A sample, once set, takes the place of the store's items and
 * leaves the row buttons without effect. Opening runs from the heading's toggled signal to
 * setExpanded() and on to reveal(), which scrolls the page.
 */
#include "windows/settings/HistoryGroup.h"

#include <utility>

#include <QBoxLayout>
#include <QPainter>
#include <QPointer>
#include <QScrollBar>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"
#include "panel/controls/QuietIconButton.h"
#include "panel/controls/TopAlignedScrollArea.h"
#include "panel/home/HomeHistory.h"
#include "panel/home/HomeView.h"
#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"
#include "panel/window/WindowPicture.h"
#include "platform/desktop/Clipboard.h"
#include "platform/tasks/MainLoop.h"

namespace {

constexpr int kListHeight = 104;
constexpr double kIconSize = 10.5;

struct Texts {
    QString title, note, empty;
};

Texts texts(HistoryKind kind)
{
    if (kind == HistoryKind::Dictations)
        return { L("Recent dictations"), L("Last 20 dictations, stored locally."), L("Nothing dictated yet.") };
    return { L("Read aloud history"), L("Last 10 readings, stored locally."), L("No readings yet.") };
}

// A heading whose arrow says whether what belongs to it is shown.
class Disclosure : public QPushButton {
public:
    explicit Disclosure(const QString& title)
        : QPushButton(title)
    {
        setCheckable(true);
        setFocusPolicy(Qt::TabFocus);
    }

    // Room for the arrow, the text and a margin of 6: a title 120 wide asks for 21 + 120 + 6 =
    // 147.
    QSize sizeHint() const override { return { kIndent + fontMetrics().horizontalAdvance(text()) + 6, 24 }; }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        Symbol { isChecked() ? "chevron.down" : "chevron.right", 9, TextFont::Weight::Semibold }.paint(
            painter, { 9, height() / 2.0 }, resolved(SystemColor::kSecondaryLabel, this));
        painter.setPen(resolved(SystemColor::kLabel, this));
        painter.drawText(rect().adjusted(kIndent, 0, 0, 0), Qt::AlignVCenter, text());
        if (!hasFocus())
            return;
        painter.setPen(QPen(resolved(Paper::keyFill, this), 2));
        painter.drawRoundedRect(rect().adjusted(1, 1, -1, -1), 5, 5);
    }

private:
    static constexpr int kIndent = 21;
};

// Swaps the button's face for a check mark and restores it after 1.2 seconds. A refresh may delete
// the button in the meantime, so the delayed call holds it by QPointer and does nothing once it is
// gone.
void copy(const QString& text, QuietIconButton* button)
{
    constexpr double kShownFor = 1.2;
    platform::Clipboard::general().setText(text);
    button->setFace({ "checkmark", kIconSize }, L("Copied"));
    platform::onMainAfter(kShownFor, [button = QPointer(button)] {
        if (button)
            button->setFace({ "doc.on.doc", kIconSize }, L("Copy"));
    });
}

}

HistoryGroup::HistoryGroup(HistoryKind kind, QWidget* parent)
    : QWidget(parent)
    , m_kind(kind)
    , m_disclosure(new Disclosure(texts(kind).title))
    , m_clear(Form::smallButton(L("Clear")))
    , m_list(Form::column({}, 1))
    , m_store(platform::observe(
          HistoryStore::kDidChange, [this] { refresh(); }, &HistoryStore::of(kind)))
{
    auto* scroller = new TopAlignedScrollArea(m_list);
    scroller->setFixedHeight(kListHeight);
    scroller->setFocusPolicy(Qt::NoFocus);
    m_body = Form::column({ scroller, Form::note(texts(kind).note) }, 8);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(12);
    layout->addWidget(Form::line({ m_disclosure, nullptr, m_clear }, 8));
    layout->addWidget(m_body);

    connect(m_disclosure, &QPushButton::toggled, this, &HistoryGroup::setExpanded);
    // The answer may come later, so the inner callback carries the kind by value and does not need
    // this group to clear the store.
    connect(m_clear, &QPushButton::clicked, this,
        [this] { HomeHistory::askToClear(m_kind, this, [kind = m_kind] { HistoryStore::of(kind).clear(); }); });
    // The heading starts unchecked and sends no signal for that, so the closed state is applied by
    // hand. m_body must exist by now.
    setExpanded(false);
    refresh();
}

std::vector<HistoryItem> HistoryGroup::items() const
{
    // A sample wins even when it is empty, which shows the note for an empty history.
    return m_sample.value_or(HistoryStore::of(m_kind).items());
}

void HistoryGroup::setSample(const std::vector<HistoryItem>& items)
{
    m_sample = items;
    refresh();
}

void HistoryGroup::refresh()
{
    // The rows are about to go and Clear may become disabled, so focus held anywhere in the group
    // moves to the heading, which stays. With no focus widget the test is false.
    if (isAncestorOf(window()->focusWidget()))
        m_disclosure->setFocus();
    // One of them may hold the button that is being clicked.
    for (QWidget* old : m_list->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        // Taking the row out of the list now keeps the search for buttons below from finding old
        // ones, while its deletion waits for the event loop.
        old->setParent(nullptr);
        old->deleteLater();
    }

    const std::vector<HistoryItem> shown = items();
    m_clear->setEnabled(!shown.empty());
    if (shown.empty())
        m_list->layout()->addWidget(Form::note(texts(m_kind).empty));
    for (const HistoryItem& item : shown)
        m_list->layout()->addWidget(row(item));

    // Chains the tab order from Clear through the buttons of the new rows. exchange() hands over
    // the previous button and remembers this one, so two rows give Clear, use 1, remove 1, use 2,
    // remove 2.
    QWidget* previous = m_clear;
    for (QWidget* button : m_list->findChildren<QPushButton*>())
        setTabOrder(std::exchange(previous, button), button);
}

QWidget* HistoryGroup::row(const HistoryItem& item)
{
    constexpr qsizetype kLongestToolTip = 2000;     // a reading may be a whole book
    auto* preview = new Label(item.preview(), { .size = 11.5 });
    preview->setYields(true);
    // Turns the text into escaped rich text, so that long lines wrap and anything in it that looks
    // like a tag is shown as written.
    preview->setToolTip(Qt::convertFromPlainText(item.text.left(kLongestToolTip), Qt::WhiteSpaceNormal));

    auto* age = new Label(HomeView::relative(item.date), { .face = TextFont::Face::Monospaced, .size = 10 },
        SystemColor::kSecondaryLabel);
    age->setToolTip(QLocale(AppLanguages::readingLocale(L10n::language())).toString(item.date, QLocale::ShortFormat));

    const bool copies = m_kind == HistoryKind::Dictations;
    auto* use =
        new QuietIconButton({ copies ? "doc.on.doc" : "play.fill", kIconSize }, copies ? L("Copy") : L("Read again"));
    auto* remove = new QuietIconButton({ "trash", kIconSize }, L("Delete"));
    // The buttons carry the same names in each row; the preview tells a screen reader which entry
    // they belong to.
    for (QuietIconButton* button : { use, remove })
        button->setAccessibleDescription(preview->text());
    // Sample rows look the same, but their buttons are left unconnected so that they cannot touch
    // the real store.
    if (!m_sample) {
        // Keeps the full text by value, because the item is gone after refresh() and the label
        // holds only a preview.
        connect(use, &QPushButton::clicked, this,
            [=, this, text = item.text] { copies ? copy(text, use) : tell(onReplay, text); });
        connect(remove, &QPushButton::clicked, this, [this, id = item.id] { HistoryStore::of(m_kind).remove(id); });
    }

    QWidget* row = Form::line({ preview, nullptr, age, Form::line({ use, remove }, 0) }, 8);
    row->layout()->setContentsMargins(2, 2, 2, 2);
    return row;
}

bool HistoryGroup::isExpanded() const
{
    return m_disclosure->isChecked();
}

// When the group is open already, setChecked() sends no signal, so reveal() is called here as
// well. When it was closed, reveal() runs twice.
void HistoryGroup::expand()
{
    m_disclosure->setChecked(true);
    reveal();
}

void HistoryGroup::setExpanded(bool expanded)
{
    m_body->setVisible(expanded);
    m_clear->setVisible(expanded);
    if (expanded)
        reveal();
}

// Scrolls to the opened group, which lies at the end of its page.
void HistoryGroup::reveal()
{
    // The scroll bar's maximum dates from the last layout, when the body was still hidden. Without
    // a fresh layout the page would stop short of the opened list.
    WindowPicture::layOut(*window());
    // Starts above this group, so its own list keeps its position, and moves each scroll area on
    // the way up.
    for (QWidget* above = parentWidget(); above; above = above->parentWidget())
        if (auto* page = qobject_cast<QScrollArea*>(above))
            page->verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
}
