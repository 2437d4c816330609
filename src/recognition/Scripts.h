#pragma once

#include <QStringList>

inline bool isHangul(QChar character)
{
    return character >= QChar(0xAC00) && character <= QChar(0xD7A3);
}

// Kana and ideographs.
inline bool isCjk(QChar character)
{
    const char16_t unit = character.unicode();
    return (unit >= 0x3040 && unit <= 0x30FF) || (unit >= 0x3400 && unit <= 0x9FFF);
}

// The stretches of a text made of such characters. Accents belong to the letter before them.
template <typename Belongs> QStringList pieces(const QString& text, Belongs belongs)
{
    QStringList found;
    QString piece;
    for (const QChar character : text + QChar('\n')) {
        if (belongs(character) || (character.isMark() && !piece.isEmpty())) {
            piece += character;
        } else if (!piece.isEmpty()) {
            found += piece;
            piece.clear();
        }
    }
    return found;
}
