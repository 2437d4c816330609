#include "connect_ui/ShownText.h"

#include <QTextDocument>

#include "connect/protocol/ClientText.h"
#include "platform/text/Unicode.h"

QString ShownText::name(const QString& text)
{
    static const platform::unicode::Regex gaps(R"([\p{Cc}\p{Z}\p{Bidi_Control}]+)");
    return gaps.replaced(firstCharacters(text, 64), " ").trimmed();
}

QString ShownText::toolTip(const QString& plain)
{
    return Qt::mightBeRichText(plain) ? Qt::convertFromPlainText(plain, Qt::WhiteSpacePre) : plain;
}
