/*
 * Draws a check box as a track with a knob, on the left when off and on the right when on; the
 * state and its signals remain those of QCheckBox.
 */
#include "panel/controls/SettingsSwitch.h"

#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"

SettingsSwitch::SettingsSwitch(const QString& title, QWidget* parent)
    : QCheckBox(parent)
{
    setAccessibleName(title);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void SettingsSwitch::paintEvent(QPaintEvent*)
{
    constexpr Color kOff = Color::pair(Color::white(0, 0.2), Color::white(1, 0.22));
    constexpr Color kKnobOff = Color::pair(Color::white(1), Color::white(0.93));
    constexpr double kGap = 2.5;

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.45);
    const QRectF track(0, (height() - 18) / 2.0, 32, 18);
    const bool ringed = isChecked() || hasFocus();
    painter.setPen(ringed ? QPen(resolved(Paper::keyFill, this), hasFocus() ? 2 : 1) : QPen(Qt::NoPen));
    painter.setBrush(resolved(isChecked() ? Paper::acid : kOff, this));
    // Half the pen's width, so that the outline stays within the track: 1 for the focus ring, 0.5
    // for the thin edge of a checked switch.
    const double inset = !ringed ? 0 : hasFocus() ? 1 : 0.5;
    painter.drawRoundedRect(track.adjusted(inset, inset, -inset, -inset), 9 - inset, 9 - inset);

    const double knob = track.height() - 2 * kGap;
    painter.setPen(Qt::NoPen);
    painter.setBrush(resolved(isChecked() ? Paper::ink : kKnobOff, this));
    // The knob is 18 - 2 * 2.5 = 13 wide. It starts at 2.5 when off and at 32 - 2.5 - 13 = 16.5
    // when on.
    painter.drawEllipse(QRectF(isChecked() ? track.right() - kGap - knob : kGap, track.top() + kGap, knob, knob));
}
