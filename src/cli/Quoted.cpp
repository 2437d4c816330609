/*
 * Escapes the text one Unicode scalar at a time, not one QChar at a time, so that a character made
 * of two surrogates is judged and written whole.
 */
#include "cli/Quoted.h"

#include <QList>

QString quoted(const QString& text)
{
    QString escaped;
    for (const uint scalar : text.toUcs4()) {
        switch (scalar) {
        case '"':
        case '\'':
        case '\\':
            escaped += u'\\';
            escaped += QChar(scalar);
            break;
        case '\n':
            escaped += "\\n";
            break;
        case '\r':
            escaped += "\\r";
            break;
        case '\t':
            escaped += "\\t";
            break;
        case '\0':
            escaped += "\\0";
            break;
        default:
            escaped += QChar::isPrint(scalar) ? QString::fromUcs4(reinterpret_cast<const char32_t*>(&scalar), 1)
                                              : "\\u{" + QString::number(scalar, 16).toUpper() + "}";
        }
    }
    return "\"" + escaped + "\"";
}
