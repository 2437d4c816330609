/*
 * Lines up checkable buttons in a button group that lets only one be checked. The control paints
 * the common track, and the segments paint over it, the checked one with a raised plate. The group
 * holds the selection, with the segments' positions as ids. What the user changes reaches onSelect
 * through the group's signal; select() keeps that signal back.
 */
#include "panel/controls/SegmentedControl.h"

#include <QButtonGroup>
#include <QHBoxLayout>
#include <QPainter>
#include <QPushButton>

#include "foundation/Tell.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"

namespace {

constexpr int kHeight = 22;
constexpr double kRadius = 6;

class Segment : public QPushButton {
public:
    explicit Segment(const QString& label)
        : QPushButton(label)
    {
        setCheckable(true);
        setFlat(true);
        setFocusPolicy(Qt::TabFocus);
        setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    }

    QSize sizeHint() const override { return { fontMetrics().horizontalAdvance(text()) + 18, kHeight }; }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (isChecked()) {
            constexpr Color kRaised = Color::pair(Color::white(1), Color::white(1, 0.2));
            constexpr Color kEdge = Color::pair(Color::white(0, 0.1), Color::white(1, 0));
            painter.setPen(QPen(resolved(hasFocus() ? Paper::keyFill : kEdge, this), 1));
            painter.setBrush(resolved(kRaised, this));
            // The plate is 1.5 inside the track, and its radius is smaller by as much, so that the
            // two curves run parallel.
            painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), kRadius - 1.5, kRadius - 1.5);
        }
        painter.setPen(resolved(isChecked() ? SystemColor::kLabel : SystemColor::kSecondaryLabel, this));
        painter.drawText(rect(), Qt::AlignCenter, text());
    }
};

}

SegmentedControl::SegmentedControl(const QStringList& labels, QWidget* parent)
    : QWidget(parent)
    , m_segments(new QButtonGroup(this))
{
    // The segments inherit this font when the layout makes them children, and their size hints are
    // measured with it.
    setFont(Fonts::system(11, TextFont::Weight::Medium));
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    for (const QString& label : labels) {
        auto* segment = new Segment(label);
        // The count is taken before the button is added, so the ids are 0, 1, 2 and so on.
        m_segments->addButton(segment, int(m_segments->buttons().size()));
        layout->addWidget(segment);
    }
    // Without labels there is no segment 0; nothing is checked then, and selected() gives -1.
    select(0);
    // A screen reader toggles without a click.
    connect(m_segments, &QButtonGroup::idToggled, this, [this](int index, bool isSelected) {
        // Each change toggles two segments, the one left and the one taken; only the latter
        // counts.
        if (isSelected)
            tell(onSelect, index);
    });
}

int SegmentedControl::selected() const
{
    return m_segments->checkedId();
}

void SegmentedControl::select(int index)
{
    // Blocks the group's signals only. The group still unchecks the previous segment, and both
    // repaint. An index without a segment changes nothing.
    const QSignalBlocker quietly(m_segments);
    if (QAbstractButton* segment = m_segments->button(index))
        segment->setChecked(true);
}

void SegmentedControl::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(Color::pair(Color::white(0, 0.07), Color::white(1, 0.08)), this));
    painter.drawRoundedRect(rect(), kRadius, kRadius);
}
