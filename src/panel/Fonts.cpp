/*
 * Turns the program's own font description into a QFont. The family lists are built once, at the
 * first request, so a later change of the desktop's font is not picked up. Each list names a
 * preferred family, then the desktop's, then one for Chinese, Japanese and Korean, and Qt goes
 * through them in that order.
 */
#include "panel/Fonts.h"

#include <QFontDatabase>

static QStringList families(TextFont::Face face)
{
    const bool monospaced = face == TextFont::Face::Monospaced;
    const QFont desktop = QFontDatabase::systemFont(monospaced ? QFontDatabase::FixedFont : QFontDatabase::GeneralFont);
    return QStringList { monospaced ? "JetBrains Mono" : "Inter", desktop.family(), "Noto Sans CJK SC" };
}

static QFont::Weight weight(TextFont::Weight weight)
{
    switch (weight) {
    case TextFont::Weight::Regular: return QFont::Normal;
    case TextFont::Weight::Medium: return QFont::Medium;
    case TextFont::Weight::Semibold: return QFont::DemiBold;
    case TextFont::Weight::Bold: return QFont::Bold;
    }
    return QFont::Normal;
}

QFont Fonts::font(const TextFont& wanted)
{
    static const QStringList system = families(TextFont::Face::System);
    static const QStringList monospaced = families(TextFont::Face::Monospaced);

    QFont font;
    font.setFamilies(wanted.face == TextFont::Face::Monospaced ? monospaced : system);
    // Qt takes whole pixels here, so a size of 12.5 becomes 13.
    font.setPixelSize(qRound(wanted.size));
    font.setWeight(weight(wanted.weight));
    font.setItalic(wanted.italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}
