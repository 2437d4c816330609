/*
 * Checks a request to read text and fills in defaults for what it leaves out. ReadRequest::parse()
 * stops at the first error, starting with the session id. It asks the caller's isLive() whether
 * that id is taken, since it keeps no sessions itself. The rate check and the shared errors are
 * separate functions, so that other commands can answer alike.
 */
#include "connect/protocol/ReadRequest.h"

#include <algorithm>
#include <cmath>

#include "connect/protocol/ConnectLimits.h"

std::variant<ReadRequest, ConnectError> ReadRequest::parse(
    const ConnectMessage& message, const std::function<bool(const QString&)>& isLive)
{
    ReadRequest request;
    request.sessionId = message.string(u"sessionId").value_or(QString());
    if (request.sessionId.isEmpty())
        return noSessionId();
    const std::optional<QString> text = message.string(u"text");
    if (!text)
        return textIsNoString();
    request.text = *text;
    // A null "more" is an error here, whereas a null rate or startOffset counts as not given.
    if (message.contains(u"more") && !message.boolean(u"more"))
        return moreIsNoBoolean();
    request.more = message.boolean(u"more") == true;
    // Empty text is fine for a session whose text comes in later chunks.
    if (text->isEmpty() && !request.more)
        return ConnectError::invalidArgument("text", "text is empty.");
    if (isLive(request.sessionId))
        return ConnectError { "sessionExists", "That sessionId is live on this connection." };

    if (message.gives(u"rate")) {
        const auto rate = rateOf(message);
        if (const auto* error = std::get_if<ConnectError>(&rate))
            return *error;
        request.rate = std::get<double>(rate);
    }
    if (message.gives(u"startOffset") && !message.integer(u"startOffset"))
        return ConnectError::invalidArgument("startOffset", "startOffset must be an integer.");
    request.startOffset = message.integer(u"startOffset").value_or(0);

    // Measured in UTF-8, while text->size() counts UTF-16 units: "é" is one unit but two bytes.
    if (text->toUtf8().size() > ConnectLimits::kMaxTextBytes)
        return ConnectError { "limitExceeded", QString("Text exceeds %1 bytes.").arg(ConnectLimits::kMaxTextBytes) };
    // The end itself is allowed: a text of 5 units takes 0 to 5. With more text to come, a larger
    // offset may still prove to be inside.
    if (request.startOffset < 0 || (request.startOffset > text->size() && !request.more))
        return ConnectError { "invalidOffset",
            QString("startOffset %1 is outside 0…%2.").arg(request.startOffset).arg(text->size()) };

    // A missing value or one of another kind means true, without an error.
    request.preempt = message.boolean(u"preempt").value_or(true);
    request.voice = message.string(u"voice");
    return request;
}

std::variant<double, ConnectError> ReadRequest::rateOf(const ConnectMessage& message)
{
    // A missing or mistyped rate becomes 0 and is refused below, so a caller for whom it is
    // optional checks gives() first.
    const double rate = message.number(u"rate").value_or(0);
    if (!std::isfinite(rate) || rate <= 0)
        return ConnectError::invalidArgument("rate", "rate must be a positive number.");
    // Out of range is no error: 0.1 becomes 0.25 and 10 becomes 4.
    return std::clamp(rate, ConnectLimits::kMinRate, ConnectLimits::kMaxRate);
}

ConnectError ReadRequest::noSessionId()
{
    return ConnectError::invalidArgument("sessionId", "sessionId is required.");
}

ConnectError ReadRequest::textIsNoString()
{
    return ConnectError::invalidArgument("text", "text must be a string.");
}

ConnectError ReadRequest::moreIsNoBoolean()
{
    return ConnectError::invalidArgument("more", "more must be a boolean.");
}
