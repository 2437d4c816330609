/*
 * Checks the reading highlight from the stored setting to the painted text. First come the names
 * and hex values that Prefs keeps and ReadingHighlight resolves, then the choice of black or white
 * ink by contrast, and last an open OverlayPanel whose colour changes while a word is lit. The
 * panel is read through highlightPaint(), which gives the word's ground, the ink and the sentence
 * wash.
 */
#include <cmath>
#include <set>

#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/BrandColors.h"
#include "foundation/settings/Prefs.h"
#include "foundation/settings/ReadingHighlight.h"
#include "panel/window/OverlayPanel.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

// Reads the colour as loaded settings would give it, so defaults, fallbacks and lower-casing in
// Prefs::fromJson are part of what is tested.
QString storedHighlight(const QByteArray& json)
{
    return Prefs::fromJson(QJsonDocument::fromJson(json).object()).highlightColor;
}

void setting()
{
    check("highlight colour defaults to mark-green", Prefs().highlightColor == "green");
    check("settings without a highlight get the default one", storedHighlight("{}") == "green");
    check(
        "the default highlight is the program's mark-green", ReadingHighlight::resolve("green").color == kHighlightBG);
    // One preset and one custom value, neither of them the default green, so a field that was
    // dropped would show.
    for (const char* value : { "violet", "#1a2b3c" }) {
        Prefs prefs;
        prefs.highlightColor = value;
        const QString read = storedHighlight(prefs.toJson());
        check(QString("highlight %1 round-trips").arg(value), read == value, [&] { return read; });
    }
    check("a junk highlight falls back to the default", storedHighlight(R"({"highlightColor": "plaid"})") == "green");
    check("custom hex is stored lowercase", storedHighlight(R"({"highlightColor": "#ABCDEF"})") == "#abcdef");
    check("a custom pick equal to a preset stores the preset", ReadingHighlight::stored(kGlowViolet) == "violet");
    check("a custom pick stores its hex", ReadingHighlight::stored(Color(1, 0, 0)) == "#ff0000");

    // A set drops repeated ids, so it is as large as the list only when no two presets share one.
    std::set<QString> ids;
    for (const ReadingHighlight& preset : ReadingHighlight::presets())
        ids.insert(preset.id);
    check("presets have distinct ids", ids.size() == ReadingHighlight::presets().size());
}

// The presets, a grid over all colours, and the greys between black and white ink.
std::vector<ReadingHighlight> candidates()
{
    std::vector<ReadingHighlight> colors = ReadingHighlight::presets();
    // Steps of 51 give six values for each channel, 0 to 255, and so 6 * 6 * 6 = 216 colours.
    for (int red = 0; red <= 255; red += 51)
        for (int green = 0; green <= 255; green += 51)
            for (int blue = 0; blue <= 255; blue += 51)
                colors.push_back(ReadingHighlight::resolve(QString::asprintf("#%02x%02x%02x", red, green, blue)));
    // The grid jumps over the mid greys, where neither ink has much to spare. White on #777777
    // reaches only about 4.48:1, so black has to be picked there, at about 4.69:1.
    colors.push_back(ReadingHighlight::resolve("#767676"));
    colors.push_back(ReadingHighlight::resolve("#777777"));
    return colors;
}

void ink()
{
    check("ink on mark-green is black", ReadingHighlight::defaultHighlight().ink() == SystemColor::kBlack);
    check("ink on navy is white", ReadingHighlight::resolve("#1a237e").ink() == SystemColor::kWhite);

    QString worst;
    // 21:1 is black on white, the top of the scale, so the first lower contrast replaces it. The
    // worst colour is kept by id for the failure message.
    double lowest = 21;
    for (const ReadingHighlight& highlight : candidates())
        if (const double contrast = ReadingHighlight::contrast(highlight.color, highlight.ink()); contrast < lowest) {
            worst = highlight.id;
            lowest = contrast;
        }
    check("highlight ink clears 4.5:1 on every colour", lowest >= 4.5,
        [&] { return QString("%1 is %2:1").arg(worst).arg(lowest, 0, 'f', 2); });
    const Color blue = ReadingHighlight::resolve("blue").color;
    // The wash keeps the hue and lowers only the alpha, so it follows any change of highlight.
    check("the sentence wash is the colour at 0.14",
        ReadingHighlight::resolve("blue").sentenceWash() == blue.withAlpha(0.14));
}

// A new colour shows at once on what is lit, and nothing of the old one stays behind.
void liveRepaint()
{
    OverlayPanel panel;
    panel.setContent({ "One two three. Four five.", {} });
    // Ranges are a start and a length. The first 14 characters are "One two three.", and 4, 3 is
    // the word "two" inside it.
    panel.highlightSentence(TextRange { 0, 14 });
    panel.highlight(TextRange { 4, 3 });
    OverlayPanel::Paint paint = panel.highlightPaint();
    check("the panel starts in mark-green", paint.background == kHighlightBG && paint.ink == SystemColor::kBlack);

    const ReadingHighlight pink = ReadingHighlight::resolve("pink");
    panel.setReadingHighlight(pink);
    // The paint is a copy, so it has to be fetched again after each change.
    paint = panel.highlightPaint();
    check("a new highlight repaints the word live", paint.background == pink.color);
    // The wash can be absent, which the message reports as nil.
    check("a new highlight repaints the sentence live", paint.wash == pink.sentenceWash(),
        [&] { return paint.wash ? ReadingHighlight::hexString(*paint.wash) : "nil"; });

    const ReadingHighlight navy = ReadingHighlight::resolve("#1a237e");
    panel.setReadingHighlight(navy);
    check("a dark highlight turns the word's ink white", panel.highlightPaint().ink == SystemColor::kWhite);
    // Moves the word from "two" to "three", at 8 with length 5, within the same sentence.
    panel.highlight(TextRange { 8, 5 });
    check("the next word is lit in the new colour", panel.highlightPaint().background == navy.color);
    // Position 4 is the start of "two", no longer the lit word but still in the lit sentence. It
    // must show the wash of the new colour, not the old ground.
    check(
        "the word moved on hands its ground back to the new wash", panel.highlightPaint(4).wash == navy.sentenceWash());
}

}

void Suites::highlightColor()
{
    setting();
    ink();
    liveRepaint();
    check("mark-green is the colour of the program's icon", ReadingHighlight::hexString(kHighlightBG) == "#d6f344");
}
