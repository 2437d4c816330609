/*
 * Turns a face, size, weight and slant into a QFont with a list of families instead of a single
 * one. Qt goes down the list for characters that an earlier family lacks, so the East Asian family
 * comes last and the language decides its shapes.
 */
#include "panel/look/Fonts.h"

#include <QFontDatabase>

#include "foundation/text/L10n.h"

// Chinese characters that Japanese, Korean and Chinese share are written differently in each.
static QString eastAsianFamily()
{
    switch (L10n::language()) {
    case AppLanguage::Japanese:
        return "Noto Sans CJK JP";
    case AppLanguage::Korean:
        return "Noto Sans CJK KR";
    default:
        return "Noto Sans CJK SC";
    }
}

static QStringList families(TextFont::Face face)
{
    // Asked once and kept for the rest of the run, whereas the language is asked on each call.
    static const QString desktop = QFontDatabase::systemFont(QFontDatabase::GeneralFont).family();
    static const QString desktopMonospaced = QFontDatabase::systemFont(QFontDatabase::FixedFont).family();
    if (face == TextFont::Face::Monospaced)
        return { "JetBrains Mono", desktopMonospaced, eastAsianFamily() };
    return { "Inter", desktop, eastAsianFamily() };
}

static QFont::Weight weight(TextFont::Weight weight)
{
    switch (weight) {
    case TextFont::Weight::Regular:
        return QFont::Normal;
    case TextFont::Weight::Medium:
        return QFont::Medium;
    case TextFont::Weight::Semibold:
        return QFont::DemiBold;
    case TextFont::Weight::Bold:
        return QFont::Bold;
    }
    return QFont::Normal;
}

QFont Fonts::font(const TextFont& wanted)
{
    QFont font;
    font.setFamilies(families(wanted.face));
    // Pixel sizes are whole numbers in Qt: 12.6 becomes 13.
    font.setPixelSize(qRound(wanted.size));
    font.setWeight(weight(wanted.weight));
    font.setItalic(wanted.italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}
