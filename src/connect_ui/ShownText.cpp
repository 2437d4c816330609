/*
 * Prepares names and tool tips from other programs for display.
 */
#include "connect_ui/ShownText.h"

#include <QTextDocument>

#include "connect/protocol/ClientText.h"
#include "platform/text/Unicode.h"

QString ShownText::name(const QString& text, const QString& whenBlank)
{
    static const platform::unicode::Regex gaps(R"([\p{Cc}\p{Z}\p{Bidi_Control}]+)");
    // Cut first, then collapsed, so fewer than 64 may remain: "A", two line breaks, "B" becomes "A
    // B".
    const QString shown = gaps.replaced(firstCharacters(text, 64), " ").trimmed();
    return shown.isEmpty() ? whenBlank : shown;
}

QString ShownText::toolTip(const QString& plain)
{
    return Qt::mightBeRichText(plain) ? Qt::convertFromPlainText(plain, Qt::WhiteSpacePre) : plain;
}
