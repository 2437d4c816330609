/*
 * Describes colours as constants that hold a light and a dark version, so that the choice between
 * them waits until the appearance is known. The constructors and helpers give both halves the same
 * value, and pair joins halves of two colours into one. Everything but resolved and the comparison
 * is declared constexpr, which lets the palette below be built at compile time.
 */
#pragma once

#include <QColor>

enum class Appearance { Light, Dark };

// A colour in sRGB: one for both appearances, or a pair that is resolved when it is drawn.
class Color {
public:
    // Both halves are zero in all components: transparent black.
    constexpr Color() = default;
    constexpr Color(double red, double green, double blue, double alpha = 1)
        : m_light { red, green, blue, alpha }
        , m_dark { m_light }
    {
    }
    // Takes the light half of one and the dark half of the other, so a pair passed as `light`
    // loses its dark half.
    static constexpr Color pair(const Color& light, const Color& dark)
    {
        Color color;
        color.m_light = light.m_light;
        color.m_dark = dark.m_dark;
        return color;
    }
    static constexpr Color white(double level, double alpha = 1) { return { level, level, level, alpha }; }
    // Bytes run from 0 to 255 and are not clamped: 51 becomes 0.2 and 255 becomes 1.
    static constexpr Color bytes(int red, int green, int blue) { return { red / 255.0, green / 255.0, blue / 255.0 }; }

    QColor resolved(Appearance appearance) const;
    // Replaces the alpha of both halves and does not multiply it: kLabel with 0.5 has 0.5, not
    // 0.425.
    constexpr Color withAlpha(double alpha) const
    {
        Color color = *this;
        color.m_light.alpha = alpha;
        color.m_dark.alpha = alpha;
        return color;
    }

    // The same in both appearances.
    constexpr bool isFixed() const { return m_light == m_dark; }

    bool operator==(const Color&) const = default;

private:
    struct Components {
        double red = 0, green = 0, blue = 0, alpha = 0;
        bool operator==(const Components&) const = default;
    };
    Components m_light;
    Components m_dark;
};

// The colours that every desktop program shares.
namespace SystemColor {

inline constexpr Color kClear = Color::white(0, 0);
inline constexpr Color kBlack = Color::white(0);
inline constexpr Color kWhite = Color::white(1);
// Text is black on light and white on dark, and its alpha lets the background show through, so it
// suits backgrounds of different shades.
inline constexpr Color kLabel = Color::pair(Color::white(0, 0.85), Color::white(1, 0.85));
inline constexpr Color kSecondaryLabel = Color::pair(Color::white(0, 0.5), Color::white(1, 0.55));
inline constexpr Color kTertiaryLabel = Color::pair(Color::white(0, 0.4), Color::white(1, 0.4));
inline constexpr Color kLink = Color::pair(Color::bytes(0, 104, 218), Color::bytes(65, 156, 255));
inline constexpr Color kSeparator = Color::pair(Color::white(0, 0.1), Color::white(1, 0.1));
inline constexpr Color kAccent = Color::pair(Color::bytes(0, 122, 255), Color::bytes(10, 132, 255));
inline constexpr Color kRed = Color::pair(Color::bytes(215, 0, 21), Color::bytes(255, 105, 97));
inline constexpr Color kOrange = Color::pair(Color::bytes(255, 149, 0), Color::bytes(255, 159, 10));
inline constexpr Color kGreen = Color::pair(Color::bytes(40, 185, 65), Color::bytes(50, 205, 75));
inline constexpr Color kQuaternaryFill = Color::pair(Color::white(0, 0.04), Color::white(1, 0.05));
// Uses kWhite, which must therefore stay above it.
inline constexpr Color kTextBackground = Color::pair(kWhite, Color::bytes(30, 30, 30));
inline constexpr Color kWindowBackground = Color::pair(Color::bytes(236, 236, 236), Color::bytes(40, 40, 40));

}
