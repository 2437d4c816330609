#pragma once

#include <QString>

// Rules for the short strings that clients choose.

// What the log may say of one: the string itself when it is 1 to 64 ASCII letters, digits and "._:-", else "<12 chars>".
QString safeToken(const QString& text);

// Whether it has 1 to `longest` characters, all ASCII letters, digits or one of the marks.
bool isPlainToken(QStringView text, qsizetype longest, QStringView marks);

// Its first characters, as a reader counts them. A pile of accents that no language writes is cut short.
QString firstCharacters(const QString& text, qsizetype count);
