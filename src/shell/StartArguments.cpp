/*
 * Reads what a start was asked to do from its command line, and carries it as compact JSON to a
 * program that runs already. Both ways in drop blank texts and clamp the speed to the offered
 * range, so the receiver need not repeat that. The switches for the gesture log and the delayed
 * decoding stay out of the message, as they concern the first start.
 */
#include "shell/StartArguments.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStringDecoder>

#include "foundation/AppPaths.h"
#include "foundation/settings/Speeds.h"

namespace {

// Takes the argument after the first occurrence of the flag, even one that looks like a flag:
// "--text --stdin" gives the text "--stdin". A flag at the very end has no value.
std::optional<QString> value(const QStringList& arguments, const QString& flag)
{
    const qsizetype at = arguments.indexOf(flag);
    if (at < 0 || at + 1 >= arguments.size())
        return std::nullopt;
    return arguments[at + 1];
}

std::optional<QString> standardInput()
{
    QFile input;
    if (!input.open(stdin, QIODevice::ReadOnly))
        return std::nullopt;
    QStringDecoder decoder(QStringDecoder::Utf8);
    // The error flag is set by the decoding, so it can be asked for only after this line.
    const QString text = decoder(input.readAll());
    if (!decoder.hasError())
        return text;
    std::fputs("The text on standard input is not UTF-8.\n", stderr);
    return std::nullopt;
}

std::optional<QString> ifNotBlank(const std::optional<QString>& text)
{
    return text && !text->trimmed().isEmpty() ? text : std::nullopt;
}

// The argument after --text is never a link, whatever it looks like.
std::optional<QString> link(const QStringList& arguments)
{
    // For the first argument the index before it is -1, for which value() gives an empty string
    // instead of reading out of range.
    for (qsizetype i = 0; i < arguments.size(); i++)
        if (arguments[i].startsWith("quorvane:", Qt::CaseInsensitive) && arguments.value(i - 1) != "--text")
            return arguments[i];
    return std::nullopt;
}

std::optional<double> speed(const std::optional<QString>& text)
{
    bool isNumber = false;
    const double value = text ? text->toDouble(&isNumber) : 0;
    if (!isNumber || !std::isfinite(value))
        return std::nullopt;
    return std::clamp(value, kSpeeds.front(), kSpeeds.back());
}

}

StartArguments StartArguments::read(const QStringList& arguments)
{
    StartArguments read;
    read.text = value(arguments, "--text");
    // An empty --text still counts as given here, so standard input is not waited for; the blank
    // text is dropped afterwards.
    if (!read.text && arguments.contains("--stdin"))
        read.text = standardInput();
    read.text = ifNotBlank(read.text);
    read.voice = ifNotBlank(value(arguments, "--voice"));
    // The leading colons pick the function above; the plain name would mean the member.
    read.speed = ::speed(value(arguments, "--speed"));
    read.url = link(arguments);
    read.settings = !kIsReleaseVariant && arguments.contains("--settings");
    read.home = !kIsReleaseVariant && arguments.contains("--home");
    read.gestureLog = !kIsReleaseVariant && arguments.contains("--gesture-log");
    read.stallDecode = kIsReleaseVariant ? 0 : value(arguments, "--stall-decode").value_or("").toDouble();
    return read;
}

QByteArray StartArguments::toMessage() const
{
    QJsonObject message;
    if (text)
        message["text"] = *text;
    if (voice)
        message["voice"] = *voice;
    if (speed)
        message["speed"] = *speed;
    if (url)
        message["url"] = *url;
    // Switches are sent only when on; the other side reads a missing one as false.
    if (settings)
        message["settings"] = true;
    if (home)
        message["home"] = true;
    return QJsonDocument(message).toJson(QJsonDocument::Compact);
}

StartArguments StartArguments::fromMessage(const QByteArray& message)
{
    // A message that is not a JSON object gives an empty one, and with it a start that asks for
    // nothing.
    const QJsonObject values = QJsonDocument::fromJson(message).object();
    StartArguments read;
    if (values["text"].isString())
        read.text = ifNotBlank(values["text"].toString());
    if (values["voice"].isString())
        read.voice = values["voice"].toString();
    if (values["speed"].isDouble())
        read.speed = std::clamp(values["speed"].toDouble(), kSpeeds.front(), kSpeeds.back());
    if (values["url"].isString())
        read.url = values["url"].toString();
    read.settings = values["settings"].toBool();
    read.home = values["home"].toBool();
    return read;
}
