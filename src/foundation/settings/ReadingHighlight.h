#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/Color.h"

// The colour that lights the spoken word: a named preset, or a colour of the user's own.
struct ReadingHighlight {
    QString id;     // "green", or "#" and six hex digits
    Color color;

    static const std::vector<ReadingHighlight>& presets();
    static const ReadingHighlight& defaultHighlight();

    // The highlight for a stored setting; the default for a value that means none.
    static ReadingHighlight resolve(const QString& id);

    static std::optional<Color> hex(const QString& text);
    static QString hexString(const Color& color);
    static QString stored(const Color& color);

    static double luminance(const Color& color);
    static double contrast(const Color& a, const Color& b);
    static bool prefersDarkInk(const Color& color);

    bool isPreset() const;
    Color ink() const;     // the text on the lit word
    Color sentenceWash() const;     // behind the sentence being read

    bool operator==(const ReadingHighlight&) const = default;
};
