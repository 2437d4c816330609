#pragma once

#include <QFont>

#include "foundation/text/AttributedText.h"

// The fonts of all views, in pixels, so that a layout is the same on every desktop.
namespace Fonts {

QFont font(const TextFont& font);
inline QFont system(double size, TextFont::Weight weight = TextFont::Weight::Regular)
{
    return font({ TextFont::Face::System, size, weight, false });
}

}
