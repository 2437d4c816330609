/*
 * Shows up to three entries of one history under a heading, or a hint when there are none. The
 * rows are made once in the constructor; setItems() fills as many as it has items for and hides
 * the rest. A chosen row is reported through onChoose and a confirmed clearing through onClear,
 * which by itself leaves the rows as they are until setItems() is called.
 */
#include "panel/home/HomeHistory.h"

#include <QHBoxLayout>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Alert.h"

namespace {

constexpr size_t kShownItems = 3;

// What each history is called and asks.
struct HistoryTexts {
    // texts() fills these by position, so their order has to match the lists there.
    QString title, empty, clear, question, consequence;
};

HistoryTexts texts(HistoryKind kind)
{
    if (kind == HistoryKind::Dictations)
        return { L("Dictations"), L("Nothing dictated yet."), L("Clear dictation history"),
            L("Clear dictation history?"),
            L("This deletes every stored dictation from this Mac. It cannot be undone.") };
    return { L("Read aloud"), L("Anything you have read aloud shows up here."), L("Clear reading history"),
        L("Clear reading history?"),
        L("This deletes the list of things you have had read aloud. It cannot be undone.") };
}

}

HomeHistory::HomeHistory(HistoryKind kind, QWidget* parent)
    : QWidget(parent)
    , m_kind(kind)
{
    const HistoryTexts text = texts(kind);
    auto* title = new Label(text.title, { .size = 11, .weight = TextFont::Weight::Semibold }, Paper::dim);
    title->setYields(true);
    m_clear = new QuietIconButton({ "trash", 11 }, text.clear);
    // onClear is told only after the user has confirmed in the alert.
    connect(m_clear, &QPushButton::clicked, this, [this] { askToClear(m_kind, this, [this] { tell(onClear); }); });

    auto* heading = new QWidget;
    heading->setFixedHeight(20);
    auto* line = new QHBoxLayout(heading);
    // The button brings its own margin, which is taken off here so that both together make 6, as
    // on the left.
    line->setContentsMargins(6, 0, 6 - QuietIconButton::margin, 0);
    line->setSpacing(0);
    line->addWidget(title, 1);
    line->addWidget(m_clear);

    auto* list = new QVBoxLayout(this);
    list->setContentsMargins(0, 0, 0, 0);
    list->setSpacing(0);
    list->addWidget(heading);
    for (size_t i = 0; i < kShownItems; i++) {
        RecentRow* row = m_rows.emplace_back(new RecentRow(kind));
        row->onChoose = [this](const QString& chosen) { tell(onChoose, chosen); };
        list->addWidget(row);
    }
    m_hint = new WrappingLabel(text.empty, { .size = 11 }, Paper::dim);
    m_hint->setContentsMargins(6, 4, 6, 4);
    list->addWidget(m_hint);
    // Starts out empty, with the hint shown and the rows and the clear button hidden.
    setItems({});
}

void HomeHistory::setItems(const std::vector<HistoryItem>& items)
{
    // Items after the third are ignored; with fewer, the spare rows are hidden and keep their old
    // content.
    for (size_t i = 0; i < kShownItems; i++) {
        m_rows[i]->setVisible(i < items.size());
        if (i < items.size())
            m_rows[i]->setItem(items[i]);
    }
    m_clear->setVisible(!items.empty());
    m_hint->setVisible(items.empty());
}

void HomeHistory::askToClear(HistoryKind kind, QWidget* asker, std::function<void()> clear)
{
    const HistoryTexts text = texts(kind);
    const Alert alert { text.question, text.consequence, { L("Clear"), L("Cancel") }, true };
    alert.show(asker, [clear = std::move(clear)](int button) {
        // The index follows the order of the titles above: 0 is Clear, and any other answer
        // changes nothing.
        if (button == 0)
            clear();
    });
}
