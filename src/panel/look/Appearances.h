#pragma once

#include <QPalette>
#include <QString>

#include "foundation/Color.h"

class QWidget;

// The light or dark look that a view is drawn in. It travels in the palette: a window passes it on to all that it holds,
// and a view that is repainted resolves its colours anew.
namespace Appearances {

Appearance of(const QWidget* view);
Appearance of(const QPalette& palette);
Appearance program();

// "light" or "dark"; anything else follows the desktop.
void useForProgram(const QString& setting);

// For one window alone; anything else than "light" or "dark" follows the program.
void use(QWidget& window, const QString& setting);

QPalette palette(Appearance appearance);

}

// The colour in which the view draws it now.
QColor resolved(const Color& color, const QWidget* view);
