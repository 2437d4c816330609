/*
 * Draws one numbered step of an instruction and shows by opacity, ink and badge whether it is
 * pending, active or done. The constructor lays the views out to the right of space kept for the
 * badge and remembers which of them are labels. `set` then gives opacity and ink to the children,
 * while `paintEvent` draws the badge from the same row of `kLooks`, so both change together.
 */
#include "windows/welcome/StepRow.h"

#include <QGraphicsOpacityEffect>
#include <QPainter>

#include "panel/controls/Label.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"
#include "windows/welcome/WelcomeViews.h"

namespace {

constexpr int kBadgeSide = 22;
constexpr int kSpacing = 10;

struct Look {
    const char* name;
    double alpha;
    Color text, badgeFill, badgeEdge, number;
};

// In the order of `Status`.
constexpr Look kLooks[] = {
    { "pending", 0.45, SystemColor::kLabel, SystemColor::kClear, SystemColor::kTertiaryLabel, SystemColor::kLabel },
    { "active", 1, SystemColor::kLabel, Paper::acid, Paper::ink.withAlpha(0.9), Paper::ink },
    { "done", 0.85, SystemColor::kSecondaryLabel, SystemColor::kGreen, SystemColor::kClear, SystemColor::kWhite },
};

const Look& lookOf(StepRow::Status status)
{
    // The status is the index, so a new one needs its row in `kLooks` at the same place.
    return kLooks[size_t(status)];
}

}

StepRow::Status StepRow::statusOf(bool done, bool active)
{
    return done ? Status::Done : active ? Status::Active : Status::Pending;
}

QString StepRow::described(const std::vector<StepRow*>& rows)
{
    QStringList names;
    for (const StepRow* row : rows)
        names += lookOf(*row->m_status).name;
    return names.join(',');
}

StepRow::StepRow(int number, const std::vector<QWidget*>& views, QWidget* parent)
    : QWidget(parent)
    , m_number(number)
    , m_alpha(new QGraphicsOpacityEffect(this))
{
    setGraphicsEffect(m_alpha);
    QBoxLayout* row = WelcomeViews::row(kSpacing, this);
    // 22 + 10 = 32 pixels stay free at the left, where `paintEvent` draws the badge.
    row->setContentsMargins(kBadgeSide + kSpacing, 0, 0, 0);
    // Keeps the row at least as high as the badge, however low its views are.
    row->addStrut(kBadgeSide);
    for (QWidget* view : views) {
        row->addWidget(view);
        if (auto* label = dynamic_cast<Label*>(view))
            m_textLabels.push_back(label);
    }
    row->addStretch();
    set(Status::Pending);
}

void StepRow::set(Status status)
{
    // `m_status` is empty until the constructor's call, so even that first Pending counts as a
    // change and applies its look.
    if (std::exchange(m_status, status) == status)
        return;
    m_alpha->setOpacity(lookOf(status).alpha);
    m_alpha->setEnabled(status != Status::Active);     // an opaque effect misplaces its view in pictures
    for (Label* label : m_textLabels)
        label->setInk(lookOf(status).text);
    update();
}

void StepRow::paintEvent(QPaintEvent*)
{
    const Look& look = lookOf(*m_status);
    const QRectF badge(0, 0, kBadgeSide, kBadgeSide);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Centres the badge: in a row 40 high it moves down by (40 - 22) / 2 = 9.
    painter.translate(0, (height() - kBadgeSide) / 2.0);
    painter.setPen(QPen(resolved(look.badgeEdge, this), 1.5));
    painter.setBrush(resolved(look.badgeFill, this));
    // The inset of 1 leaves room for the pen, which reaches 0.75 beyond the outline.
    painter.drawEllipse(badge.adjusted(1, 1, -1, -1));

    painter.setPen(QPen(resolved(look.number, this), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setFont(Fonts::system(11.5, TextFont::Weight::Bold));
    if (m_status == Status::Done)
        painter.drawPolyline(QPolygonF({ { 6.5, 10.5 }, { 9.8, 14 }, { 15.8, 7.5 } }));
    else
        painter.drawText(badge, Qt::AlignCenter, QString::number(m_number));
}
