/*
 * Draws the voice list and turns mouse and keyboard into row numbers for onRow and onPlay. The
 * model holds no rows of its own, just pointers to the caller's vector and set, which must outlive
 * their use here; setRows() has to follow each change to them. The delegate places every piece of
 * a row by hand, and playButton() serves both drawing and hit testing, so the two agree. Selection
 * is off: Qt's current index marks the row that the keyboard points at.
 */
#include "panel/voices/VoiceTable.h"

#include <QAbstractListModel>
#include <QAccessible>
#include <QHelpEvent>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QToolTip>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"
#include "panel/look/Symbols.h"

namespace {

constexpr int kRowHeight = 26;
// Added to each row's height in sizeHint() and taken off again in paint(), so a voice takes 28
// pixels and draws on 26.
constexpr int kRowGap = 2;
constexpr int kFirstHeading = 20;
constexpr int kHeading = 28;     // with the space that sets languages apart
constexpr int kInset = 4;     // of the mark behind a current voice
constexpr int kSpacing = 6;
constexpr int kPlayWidth = 20;
constexpr int kPlayInset = 6;

QRect playButton(const QRect& row)
{
    // QRect::right() is the last pixel inside, hence the + 1. In a row of 300 pixels from 0, the
    // button covers 274 to 293 and leaves 6 free.
    return { row.right() - kPlayInset - kPlayWidth + 1, row.top(), kPlayWidth, row.height() };
}

QString hearTip(const VoiceOption& voice)
{
    const QKeySequence keys(Qt::SHIFT | Qt::Key_Return);
    return L("Hear %@", voice.name) + " (" + keys.toString(QKeySequence::NativeText) + ')';
}

// Draws one piece after the other, from either end of a row towards the middle.
class RowCursor {
public:
    RowCursor(QPainter& painter, const QRect& room)
        : m_painter(painter)
        , m_room(room)
    {
    }

    // Takes a piece off the right end together with the gap beside it. From a room of 0 to 99, a
    // width of 20 gives 80 to 99 and leaves 0 to 73.
    QRect fromRight(int width)
    {
        const QRect place(m_room.right() - width + 1, m_room.top(), width, m_room.height());
        m_room.setRight(place.left() - 1 - kSpacing);
        return place;
    }
    QRect fromLeft(int width)
    {
        const QRect place(m_room.left(), m_room.top(), width, m_room.height());
        m_room.setLeft(place.right() + 1 + kSpacing);
        return place;
    }
    void text(const QRect& place, const QString& text, const QFont& font, const QColor& color)
    {
        m_painter.setFont(font);
        m_painter.setPen(color);
        m_painter.drawText(place, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextDontClip,
            QFontMetrics(font).elidedText(text, Qt::ElideRight, place.width()));
    }
    int room() const { return m_room.width(); }

private:
    QPainter& m_painter;
    QRect m_room;
};

// One pixel to spare, since RowCursor::text() elides whatever is wider than its place.
int widthOf(const QString& text, const QFont& font)
{
    return QFontMetrics(font).horizontalAdvance(text) + 1;
}

}

class VoiceTable::Rows : public QAbstractListModel {
public:
    using QAbstractListModel::QAbstractListModel;

    // Both belong to the caller of setRows(). Until its first call they are null and rowCount() is
    // 0, so no row is asked for.
    const std::vector<PickerRow>* rows = nullptr;
    const std::set<QString>* current = nullptr;

    int rowCount(const QModelIndex& = {}) const override { return rows ? int(rows->size()) : 0; }
    const PickerRow& at(int row) const { return (*rows)[size_t(row)]; }
    bool isCurrent(const PickerRow& row) const { return row.voice && current->contains(row.voice->id); }

    QVariant data(const QModelIndex& index, int role) const override
    {
        const PickerRow& row = at(index.row());
        if (role == Qt::DisplayRole)
            return row.voice ? row.voice->name : row.heading;
        // The checkmark is only painted, so a screen reader gets it as a word.
        if (role == Qt::AccessibleTextRole)
            return row.voice ? row.voice->label() + (isCurrent(row) ? ", " + L("Current") : QString()) : row.heading;
        if (role == Qt::AccessibleDescriptionRole && row.voice)
            return hearTip(*row.voice);
        return {};
    }

    // The caller's data has already changed by now; the reset makes the view drop what it knew of
    // the old rows, its current index included.
    void reload()
    {
        beginResetModel();
        endResetModel();
    }
};

class VoiceTable::Painter : public QStyledItemDelegate {
public:
    explicit Painter(VoiceTable& table)
        : QStyledItemDelegate(&table)
        , m_table(table)
    {
    }

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const override
    {
        const bool heading = !m_table.m_rows->at(index.row()).voice;
        // The first heading has no language above it to be set apart from.
        const int height = !heading ? kRowHeight : index.row() == 0 ? kFirstHeading : kHeading;
        return { 0, height + kRowGap };
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        const PickerRow& row = m_table.m_rows->at(index.row());
        const QRect place = option.rect.adjusted(0, 0, 0, -kRowGap);
        if (row.voice)
            paintVoice(*painter, place, row, index.row(),
                option.state & QStyle::State_MouseOver || index == m_table.currentIndex());
        else
            paintHeading(*painter, place, row.heading);
        painter->restore();
    }

private:
    QColor color(const Color& color) const { return resolved(color, &m_table); }

    void paintHeading(QPainter& painter, const QRect& place, const QString& heading) const
    {
        painter.setFont(Fonts::system(11, TextFont::Weight::Semibold));
        painter.setPen(color(SystemColor::kSecondaryLabel));
        painter.drawText(place.adjusted(10, 0, 0, -3), Qt::AlignBottom | Qt::AlignLeft, heading);
    }

    void paintVoice(QPainter& painter, const QRect& place, const PickerRow& row, int index, bool pointed) const
    {
        const bool current = m_table.m_rows->isCurrent(row);
        // A current voice lies on its own fill, so its text takes the ink colour in place of the
        // system's label colours.
        const QColor main = color(current ? Paper::ink : SystemColor::kLabel);
        const QColor secondary = color(current ? Paper::ink.withAlpha(0.7) : SystemColor::kSecondaryLabel);
        if (current || pointed) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(color(current ? Paper::acid : Color::pair(Color::white(0, 0.05), Color::white(1, 0.06))));
            painter.drawRoundedRect(place.adjusted(kInset, 0, -kInset, 0), 5, 5);
        }

        const QRect play = playButton(place);
        Symbol { m_table.playSymbol(index), 10, TextFont::Weight::Semibold }.paint(
            painter, QRectF(play).center(), main);

        // What lies between the left margin and the play button. With a row of 300 pixels from 0
        // the button starts at 274, which leaves 260 pixels from 8 on.
        RowCursor cursor(
            painter, { place.left() + 8, place.top(), play.left() - kSpacing - place.left() - 8, place.height() });
        // Taken for every voice, marked or not, so that the names line up.
        const QRect check = cursor.fromLeft(12);
        if (current)
            Symbol { "checkmark", 10, TextFont::Weight::Bold }.paint(painter, QRectF(check).center(), main);

        const QFont small = Fonts::system(11);
        const QString gender = row.voice->genderLabel();
        // Placed before the name, which is then cut to the room that remains.
        if (!gender.isEmpty())
            cursor.text(cursor.fromRight(widthOf(gender, small)), gender, small, secondary);

        const QFont nameFont = Fonts::system(12.5, current ? TextFont::Weight::Semibold : TextFont::Weight::Regular);
        const QFont badgeFont = Fonts::system(10, TextFont::Weight::Medium);
        const QString badge = row.voice->provider == Provider::Apple ? L("Apple") : QString();
        const int badgeWidth = badge.isEmpty() ? 0 : widthOf(badge, badgeFont) + 10;
        // The badge stands right behind the name, so its width and gap are set aside before the
        // name is cut: a room of 150 and a badge of 42 leave 102.
        const int nameRoom = cursor.room() - (badge.isEmpty() ? 0 : badgeWidth + kSpacing);
        const QString name = QFontMetrics(nameFont).elidedText(row.voice->name, Qt::ElideRight, nameRoom);
        cursor.text(cursor.fromLeft(widthOf(name, nameFont)), name, nameFont, main);
        if (badge.isEmpty())
            return;
        const QRect box = cursor.fromLeft(badgeWidth).adjusted(0, 6, 0, -6);
        painter.setPen(Qt::NoPen);
        painter.setBrush(
            color(current ? Paper::ink.withAlpha(0.12) : Color::pair(Color::white(0, 0.1), Color::white(1, 0.1))));
        painter.drawRoundedRect(box, 4, 4);
        // The insets take 9 of the 10 pixels added to the badge's width, so its text fits without
        // being elided.
        cursor.text(box.adjusted(5, 0, -4, 0), badge, badgeFont, secondary);
    }

    VoiceTable& m_table;
};

VoiceTable::VoiceTable(QWidget* parent)
    : QListView(parent)
    , m_rows(new Rows(this))
{
    setModel(m_rows);
    setAccessibleName(L("Choose a voice"));
    setItemDelegate(new Painter(*this));
    setFrameShape(QFrame::NoFrame);
    // Without a selection, the current index alone shows where the keyboard is.
    setSelectionMode(NoSelection);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);     // its place is kept, so that rows never change their width
    // Typing goes on in the search field while the arrow keys move through this list.
    setFocusPolicy(Qt::NoFocus);
    // Moves must arrive without a pressed button too, for the cursor to change over a voice.
    setMouseTracking(true);
    viewport()->setAutoFillBackground(false);
}

void VoiceTable::setRows(const std::vector<PickerRow>& rows, const std::set<QString>& current)
{
    m_rows->rows = &rows;
    m_rows->current = &current;
    // Read before the reset, which loses the scroll position. The layout is then done at once, so
    // that the scroll bar has its new range when the value is set; a shorter list clamps it.
    const int offset = verticalOffset();
    m_rows->reload();
    doItemsLayout();
    verticalScrollBar()->setValue(offset);
}

void VoiceTable::reveal(int row)
{
    scrollTo(m_rows->index(row, 0));
}

void VoiceTable::pointBeyond(int step)
{
    const int count = m_rows->rowCount();
    int row = pointed();
    // With nothing pointed at, the first current voice in the list is the start. If there is none
    // either, a step down from -1 reaches the first voice and a step up does nothing.
    for (int at = 0; row < 0 && at < count; ++at)
        if (m_rows->isCurrent(m_rows->at(at)))
            row = at;
    // Passes over headings. With headings at 0 and 3, a step down from 2 lands on 4; a step up
    // from 1 runs out of the list and leaves the pointed row as it was.
    do
        row += step;
    while (row >= 0 && row < count && !m_rows->at(row).voice);
    if (row < 0 || row >= count)
        return;
    setCurrentIndex(m_rows->index(row, 0));
    // The keyboard stays in the search field, and newer versions of Qt tell screen readers only of a list that has it.
    QAccessibleEvent pointedAt(this, QAccessible::Focus);
    pointedAt.setChild(row);
    QAccessible::updateAccessibility(&pointedAt);
}

// Nothing for a heading or the space below the rows, so these neither react to clicks nor show a
// hand.
std::optional<VoiceTable::Target> VoiceTable::targetAt(const QPoint& point) const
{
    const QModelIndex index = indexAt(point);
    if (!index.isValid() || !m_rows->at(index.row()).voice)
        return std::nullopt;
    // visualRect() includes the gap under a row, so a click there still counts for that row.
    return Target { index.row(), playButton(visualRect(index)).contains(point) };
}

void VoiceTable::mousePressEvent(QMouseEvent* event)
{
    // Not passed on to QListView, so a click does not move the current index.
    m_pressed = event->button() == Qt::LeftButton ? targetAt(event->pos()) : std::nullopt;
}

void VoiceTable::mouseReleaseEvent(QMouseEvent* event)
{
    // A click counts only when press and release hit the same target: pressing the play button and
    // letting go on the name does nothing. The target is a local copy, since the callback may
    // replace the rows.
    const std::optional<Target> pressed = std::exchange(m_pressed, std::nullopt);
    if (pressed && pressed == targetAt(event->pos()))
        tell(pressed->isPlayButton ? onPlay : onRow, pressed->row);
}

void VoiceTable::mouseMoveEvent(QMouseEvent* event)
{
    viewport()->setCursor(targetAt(event->pos()) ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

bool VoiceTable::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QListView::viewportEvent(event);
    const auto* help = static_cast<const QHelpEvent*>(event);
    const std::optional<Target> target = targetAt(help->pos());
    QString tip;
    if (target) {
        const VoiceOption& voice = *m_rows->at(target->row).voice;
        // The name may be cut off in the row, so its tip gives it in full.
        tip = target->isPlayButton ? hearTip(voice) : voice.name;
    }
    // An empty tip hides one that is still showing, as when the mouse goes from a voice to a
    // heading.
    QToolTip::showText(help->globalPos(), tip, this);
    return true;
}
