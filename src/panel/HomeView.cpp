/*
 * Draws a HomeState as the Home card and passes what the user does to callbacks. build runs once,
 * from the constructor, and lays out the lasting header, two empty lists and the footer. apply
 * then stores a state, updates the header in place, and has refreshRows and refreshHistory empty
 * their lists and fill them with new widgets. The callbacks are looked up when a control is used,
 * so the owner can set them after construction. A click does not change the state here; a change
 * shows when apply is called again.
 */
#include "panel/HomeView.h"

#include <ranges>

#include <QBoxLayout>
#include <QMessageBox>

#include "foundation/Tell.h"
#include "panel/Fonts.h"
#include "panel/HomeTiles.h"
#include "panel/Label.h"
#include "panel/PopUpButton.h"
#include "panel/Spinner.h"
#include "panel/VoicePickerButton.h"

namespace {

// Counts for one history, so the card shows at most six texts however long the stored lists are.
constexpr int kShownItems = 3;
constexpr TextFont::Weight kSemibold = TextFont::Weight::Semibold;

// What each history is called and asks.
struct HistoryTexts {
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

// Takes all views out. One of them may be what the user has just clicked: it must outlive its own event.
void empty(QLayout* layout)
{
    while (QLayoutItem* item = layout->takeAt(0)) {
        if (QWidget* view = item->widget()) {
            view->hide();
            view->setParent(nullptr);
            // Without a parent nothing else would free the view; this does it once control is back
            // in the event loop.
            view->deleteLater();
        }
        // takeAt hands the item over to the caller. The gap between the two histories has no
        // widget, so for it this is all there is to free.
        delete item;
    }
}

// The layout alone would show the view on the next turn only, and leave it out of its height until then.
void addRow(QBoxLayout* list, QWidget* view)
{
    list->addWidget(view);
    view->show();
}

QBoxLayout* withMargins(QBoxLayout* layout, int left, int top, int right, int bottom, int spacing)
{
    layout->setContentsMargins(left, top, right, bottom);
    layout->setSpacing(spacing);
    return layout;
}

BarButton* smallButton(const QString& title)
{
    auto* button = new BarButton(title);
    button->setFont(Fonts::system(11));
    return button;
}

}

HomeView::HomeView(QWidget* parent)
    : PaperView(parent)
    , m_statusDot(new PaperView)
    , m_statusTitle(new Label({}, { .size = 13.5, .weight = kSemibold }, Paper::head))
    , m_statusDetail(new Label({}, { .size = 11 }, Paper::dim))
    , m_spinner(new Spinner)
    , m_settings(new QuietIconButton({ "gearshape", 13 }, L("Settings…")))
    , m_rows(new QVBoxLayout)
    , m_recentList(new QVBoxLayout)
    , m_voicePicker(new VoicePickerButton)
    , m_speedPopup(new PopUpButton)
{
    setFill(Paper::background);
    setFocusPolicy(Qt::StrongFocus);     // takes the first focus, so that no control looks chosen
    build();
}

// Widgets and inner layouts are created without a parent and get their owner when they end up in
// the layout installed on this view. A control left out of the layouts would belong to nobody.
void HomeView::build()
{
    m_statusDot->setRadius(4);
    m_statusDot->setFixedSize(8, 8);
    m_statusDetail->setYields(true);
    m_statusTitle->setYields(true);

    connect(m_settings, &QPushButton::clicked, this, [this] { tell(onSettings); });
    m_voicePicker->onPick = [this](const QString& voice) { tell(onVoice, voice); };

    std::vector<PopUpButton::Item> speeds;
    // The items keep the order of kSpeeds, which lets onSelect turn an item's index back into a
    // speed. Sorting or filtering one of the two alone would report a wrong speed.
    for (const double speed : kSpeeds)
        speeds.push_back({ speedTitle(speed), speed });
    m_speedPopup->setItems(std::move(speeds));
    m_speedPopup->onSelect = [this](int index) { tell(onSpeed, kSpeeds[size_t(index)]); };

    auto* header = withMargins(new QHBoxLayout, 0, 0, 0, 0, 7);
    header->addWidget(m_statusDot);
    header->addWidget(m_statusTitle);
    header->addWidget(m_spinner);
    header->addStretch();
    header->addWidget(m_settings);
    // The settings button has an empty margin of 3 around its symbol, so the right margin is 14 -
    // 3 = 11 and the symbol itself ends 14 from the edge, matching the left side.
    auto* headerBlock = withMargins(new QVBoxLayout, 14, 34, 14 - QuietIconButton::margin, 12, 2);
    headerBlock->addLayout(header);
    headerBlock->addWidget(m_statusDetail);

    auto* footer = withMargins(new QHBoxLayout, 14, 9, 14, 11, 6);
    footer->addWidget(m_voicePicker);
    footer->addWidget(m_speedPopup);
    footer->addStretch();

    auto* separator = new PaperView;
    separator->setFill(Paper::line);
    separator->setFixedHeight(1);

    auto* all = withMargins(new QVBoxLayout(this), 0, 0, 0, 0, 0);
    all->addLayout(headerBlock);
    all->addLayout(withMargins(m_rows, 14, 0, 14, 10, 8));
    all->addLayout(withMargins(m_recentList, 8, 0, 8, 10, 0));
    all->addStretch();
    all->addWidget(separator);
    all->addLayout(footer);
}

void HomeView::apply(const HomeState& state)
{
    // Both refresh methods read m_state, so it must be stored before they run.
    m_state = state;
    m_statusTitle->setText(state.statusTitle);
    m_statusDetail->setText(state.statusDetail.value_or(QString()));
    // A missing detail and an empty one count the same: the label is hidden and takes no height.
    m_statusDetail->setVisible(!m_statusDetail->text().isEmpty());

    const bool ready = state.status == HomeState::Status::Ready;
    // Any status other than Ready and Working falls through to red, so a newly added one would
    // look like a failure until it gets a case here.
    m_statusDot->setFill(ready                           ? Paper::acid
            : state.status == HomeState::Status::Working ? SystemColor::kOrange
                                                         : Paper::red);
    m_statusDot->setEdge(ready ? std::optional(Paper::acidEdge) : std::nullopt);
    m_spinner->setTurning(state.installing);

    refreshRows();
    refreshHistory();
}

// The order of the calls is the order on the card: notices first, the two tiles last. A notice
// without cause is not created at all, so it leaves no gap.
void HomeView::refreshRows()
{
    empty(m_rows);
    if (m_state.updateTitle)
        addRow(m_rows, updateRow(*m_state.updateTitle));
    if (m_state.installing)
        addRow(m_rows, new WrappingLabel(
            m_state.installDetail.value_or(
                L("Downloading the voice and speech models. This happens once and takes a few minutes.")),
            { .size = 11.5 }, Paper::body));
    if (m_state.needsAccessibility)
        addRow(m_rows, grantRow("lock.shield", L("Accessibility"), Permission::Accessibility));
    if (m_state.needsMicrophone)
        addRow(m_rows, grantRow("mic.slash", L("Microphone"), Permission::Microphone));

    auto* tiles = new QWidget;
    auto* layout = withMargins(new QHBoxLayout(tiles), 0, 0, 0, 0, 8);
    layout->addWidget(new ActionTile({ "mic", 15 }, L("Dictate"), m_state.dictateHint, m_state.dictateNote), 1);
    layout->addWidget(new ActionTile({ "speaker.wave.2", 15 }, L("Read aloud"), m_state.readHint, m_state.readNote), 1);
    addRow(m_rows, tiles);
}

QWidget* HomeView::updateRow(const QString& title)
{
    auto* row = new PaperView;
    row->setFill(Paper::tile);
    row->setEdge(Paper::line);
    row->setRadius(8);
    auto* label = new YieldingLabel(title, { .size = 11.5 }, Paper::head);
    // The label stops at two lines, so the tooltip keeps a longer title readable.
    label->setToolTip(title);
    BarButton* install = smallButton(L("Install…"));
    connect(install, &QPushButton::clicked, this, [this] { tell(onInstallUpdate); });

    auto* layout = withMargins(new QHBoxLayout(row), 8, 5, 6, 5, 6);
    layout->addWidget(new SymbolView({ "arrow.down.circle", 13 }, Paper::head, 15));
    layout->addWidget(label, 1);
    layout->addWidget(install);
    return row;
}

QWidget* HomeView::grantRow(const QString& symbol, const QString& title, Permission permission)
{
    auto* row = new QWidget;
    BarButton* grant = smallButton(L("Grant…"));
    connect(grant, &QPushButton::clicked, this, [this, permission] { tell(onGrant, permission); });

    auto* layout = withMargins(new QHBoxLayout(row), 0, 1, 0, 1, 8);
    layout->addWidget(new SymbolView({ symbol }, SystemColor::kOrange, 17));
    layout->addWidget(new Label(title, { .size = 12.5 }, Paper::head));
    layout->addStretch();
    layout->addWidget(grant);
    return row;
}

void HomeView::refreshHistory()
{
    empty(m_recentList);
    addHistory(HistoryKind::Dictations, m_state.dictations);
    m_recentList->addSpacing(8);
    addHistory(HistoryKind::Readings, m_state.recents);
}

QWidget* HomeView::historyHeading(HistoryKind kind, bool isEmpty)
{
    const HistoryTexts text = texts(kind);
    auto* heading = new QWidget;
    // Keeps the heading equally high with and without the trash button.
    heading->setFixedHeight(20);
    auto* title = new Label(text.title, { .size = 11, .weight = kSemibold }, Paper::dim);
    title->setYields(true);
    auto* trash = new QuietIconButton({ "trash", 11 }, text.clear);
    trash->setObjectName(kClearHistory);
    trash->setProperty("kind", int(kind));
    trash->setVisible(!isEmpty);
    connect(trash, &QPushButton::clicked, this, [this, kind] { clearHistory(kind); });

    auto* layout = withMargins(new QHBoxLayout(heading), 6, 0, 6 - QuietIconButton::margin, 0, 0);
    layout->addWidget(title, 1);
    layout->addWidget(trash);
    return heading;
}

void HomeView::addHistory(HistoryKind kind, const std::vector<HistoryItem>& items)
{
    addRow(m_recentList, historyHeading(kind, items.empty()));
    // Takes items from the front without sorting: of five, the first three are shown. A shorter
    // list is shown whole.
    for (const HistoryItem& item : items | std::views::take(kShownItems)) {
        // The lambda keeps its own copy of the text, because item refers into m_state, which the
        // next apply overwrites, possibly while this callback is still running.
        addRow(m_recentList, new RecentRow(item, kind, [this, kind, text = item.text] {
            tell(kind == HistoryKind::Dictations ? onCopy : onReplay, text);
        }));
    }
    if (items.empty()) {
        auto* hint = new WrappingLabel(texts(kind).empty, { .size = 11 }, Paper::dim);
        hint->setContentsMargins(6, 4, 6, 4);
        addRow(m_recentList, hint);
    }
}

// Shows the question and returns at once; the answer comes later through buttonClicked. Cancel
// leads to no call, as the handler compares the chosen button with clear. The texts stay on the
// card until the owner calls apply with a state that no longer has them.
void HomeView::clearHistory(HistoryKind kind)
{
    const HistoryTexts text = texts(kind);
    auto* alert = new QMessageBox(QMessageBox::Warning, {}, text.question, QMessageBox::NoButton, this);
    // Nobody waits for the box, so it has to free itself on closing.
    alert->setAttribute(Qt::WA_DeleteOnClose);
    alert->setPalette(palette());
    alert->setWindowModality(Qt::ApplicationModal);
    alert->setInformativeText(text.consequence);
    QPushButton* clear = alert->addButton(L("Clear"), QMessageBox::AcceptRole);
    alert->setDefaultButton(clear);
    alert->addButton(L("Cancel"), QMessageBox::RejectRole);
    connect(alert, &QMessageBox::buttonClicked, this, [this, kind, clear](QAbstractButton* chosen) {
        if (chosen == clear && onClearHistory)
            onClearHistory(kind);
    });
    alert->show();
}

// Defined here because the header knows QuietIconButton by name alone, and returning it as a
// QWidget needs the full type.
QWidget& HomeView::settingsButton() const
{
    return *m_settings;
}

void HomeView::setVoices(const QString& selected)
{
    m_voicePicker->select(selected);
}

void HomeView::select(double speed)
{
    m_speedPopup->selectValue(speed);
}

// Wrapping labels grow taller as the card gets narrower, so the layout is asked for its height at
// this very width. If no item's height depends on the width, the plain size hint serves.
int HomeView::fittingHeight(int width) const
{
    const QLayout* all = layout();
    return all->hasHeightForWidth() ? all->totalHeightForWidth(width) : all->totalSizeHint().height();
}

QString HomeView::relative(const QDateTime& date)
{
    // Units are rounded down: 119 seconds give 1m, 3599 give 59m and 86400 give 1d. A date in the
    // future gives negative seconds and reads as now; so does an invalid one, for which secsTo
    // returns 0.
    const qint64 seconds = date.secsTo(QDateTime::currentDateTime());
    if (seconds < 60)
        return L("now");
    if (seconds < 3600)
        return L("%dm", seconds / 60);
    if (seconds < 86400)
        return L("%dh", seconds / 3600);
    return L("%dd", seconds / 86400);
}
