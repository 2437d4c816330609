/*
 * Turns the stored highlight setting into a colour and back, and picks the text colour that stands
 * out more on it. A setting is a preset's id or a hex text: resolve reads both, and stored prefers
 * the id when the colour equals a preset's. The ink follows from contrast, which compares the
 * luminance of two colours.
 */
#include "foundation/settings/ReadingHighlight.h"

#include <algorithm>
#include <cmath>

#include <QColor>
#include <QRegularExpression>

#include "foundation/BrandColors.h"

namespace {

// The components as they are drawn in a light window; a highlight is the same in both appearances.
QColor components(const Color& color)
{
    return color.resolved(Appearance::Light);
}

double linear(double component)
{
    // Undoes the sRGB curve, since the weighted sum in luminance needs linear light: 0.5 becomes
    // about 0.214.
    return component <= 0.04045 ? component / 12.92 : std::pow((component + 0.055) / 1.055, 2.4);
}

}

const std::vector<ReadingHighlight>& ReadingHighlight::presets()
{
    // The first entry is the default. Settings hold these ids, so a renamed one would resolve to
    // the default.
    static const std::vector<ReadingHighlight> presets {
        { "green", kHighlightBG },
        { "yellow", Color::bytes(255, 221, 74) },
        { "orange", Color::bytes(255, 171, 92) },
        { "pink", Color::bytes(255, 143, 200) },
        { "blue", Color::bytes(124, 194, 255) },
        { "violet", kGlowViolet },
    };
    return presets;
}

const ReadingHighlight& ReadingHighlight::defaultHighlight()
{
    return presets().front();
}

ReadingHighlight ReadingHighlight::resolve(const QString& id)
{
    for (const ReadingHighlight& preset : presets())
        if (preset.id == id)
            return preset;
    // The id is put in lower case so that "#FFDD4A" and "#ffdd4a" compare equal.
    if (const auto color = hex(id))
        return { id.toLower(), *color };
    return defaultHighlight();
}

std::optional<Color> ReadingHighlight::hex(const QString& text)
{
    static const QRegularExpression form("\\A#([0-9a-fA-F]{6})\\z");
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch())
        return std::nullopt;
    const int value = match.captured(1).toInt(nullptr, 16);
    // "#ffdd4a" gives 255, 221 and 74.
    return Color::bytes(value >> 16, value >> 8 & 255, value & 255);
}

QString ReadingHighlight::hexString(const Color& color)
{
    // A colour that is not fixed is written as the green preset's.
    const QColor rgb = components(color.isFixed() ? color : kHighlightBG);
    const auto byte = [](double component) { return int(std::round(component * 255)); };
    return QString::asprintf("#%02x%02x%02x", byte(rgb.redF()), byte(rgb.greenF()), byte(rgb.blueF()));
}

QString ReadingHighlight::stored(const Color& color)
{
    const QString picked = hexString(color);
    for (const ReadingHighlight& preset : presets())
        if (hexString(preset.color) == picked)
            return preset.id;
    return picked;
}

double ReadingHighlight::luminance(const Color& color)
{
    const QColor rgb = components(color);
    return 0.2126 * linear(rgb.redF()) + 0.7152 * linear(rgb.greenF()) + 0.0722 * linear(rgb.blueF());
}

double ReadingHighlight::contrast(const Color& a, const Color& b)
{
    const auto [darker, lighter] = std::minmax({ luminance(a), luminance(b) });
    // Runs from 1 for equal luminance to 21 for black and white; the 0.05 keeps the divisor above
    // zero.
    return (lighter + 0.05) / (darker + 0.05);
}

bool ReadingHighlight::prefersDarkInk(const Color& color)
{
    // The yellow preset has about 1.3 against white and 15.7 against black, so it takes dark ink;
    // a tie does too.
    return contrast(color, SystemColor::kWhite) <= contrast(color, SystemColor::kBlack);
}

bool ReadingHighlight::isPreset() const
{
    // Goes by the id: "#ffdd4a" is no preset, though it looks like "yellow".
    return std::any_of(presets().begin(), presets().end(), [this](const auto& preset) { return preset.id == id; });
}

Color ReadingHighlight::ink() const
{
    return prefersDarkInk(color) ? SystemColor::kBlack : SystemColor::kWhite;
}

Color ReadingHighlight::sentenceWash() const
{
    return color.withAlpha(0.14);
}
