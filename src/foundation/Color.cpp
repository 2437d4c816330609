/*
 * Picks the half of a colour that fits the appearance and turns it into a QColor.
 */
#include "foundation/Color.h"

QColor Color::resolved(Appearance appearance) const
{
    const Components& components = appearance == Appearance::Dark ? m_dark : m_light;
    return QColor::fromRgbF(
        float(components.red), float(components.green), float(components.blue), float(components.alpha));
}
