/*
 * Keeps two facts, the version that waits and the version that was skipped, and changes them by
 * events. apply hands an event to the matching overload of Apply, which edits the indicator in
 * place; badge, version and titles follow from pending alone. save and saved carry both facts
 * through Defaults. After loading, a Launched event is needed to drop what the running version has
 * caught up with. apply does not save, so the caller has to.
 */
#include "windows/updates/UpdateIndicator.h"

#include <QJsonObject>
#include <QVersionNumber>

#include "foundation/text/L10n.h"

namespace {

const QString kPendingKey = QStringLiteral("UpdateIndicator.pending");
const QString kSkippedKey = QStringLiteral("UpdateIndicator.skipped");

struct Apply {
    static constexpr auto isNewer = UpdateIndicator::isNewer;

    UpdateIndicator& indicator;

    void operator()(const UpdateIndicator::Launched& launch) const
    {
        const auto& [running, pending, skipped] = launch;
        // A skip matters only while it is ahead of the running version: with 1.6 running, a
        // skipped 1.5 is forgotten.
        indicator.skipped = skipped && isNewer(*skipped, running) ? skipped : std::nullopt;
        // Relies on the skip settled just above. With 1.4 running and 1.5 skipped, a pending 1.5
        // is dropped and a pending 1.6 stays.
        const bool waits = pending && isNewer(pending->version, running)
            && (!indicator.skipped || isNewer(pending->version, *indicator.skipped));
        indicator.pending = waits ? pending : std::nullopt;
    }

    void operator()(const UpdateIndicator::WillShow& offer) const
    {
        // A skip covers its version and those below: after 1.5, an unasked offer of 1.4 or 1.5 is
        // ignored, one of 1.6 is not.
        const bool wasSkipped = indicator.skipped && !isNewer(offer.version, *indicator.skipped);
        if (wasSkipped && !offer.userInitiated)
            return;
        // Asking for a version takes back a skip of it or of an older one. A skip of a newer
        // version stays.
        if (offer.userInitiated && indicator.skipped && !isNewer(*indicator.skipped, offer.version))
            indicator.skipped.reset();
        indicator.pending = { offer.version, offer.display.value_or(offer.version) };
    }

    void operator()(const UpdateIndicator::Skipped& skip) const
    {
        indicator.skipped = skip.version;
        if (indicator.pending && !isNewer(indicator.pending->version, skip.version))
            indicator.pending.reset();
    }

    void operator()(const UpdateIndicator::NoUpdateFound& found) const
    {
        // With a newer version still in the feed, the pending one is kept.
        if (!found.latestInFeed || !isNewer(*found.latestInFeed, found.running))
            indicator.pending.reset();
    }

    // These two change nothing: the update still waits.
    void operator()(const UpdateIndicator::UserAttention&) const { }
    void operator()(const UpdateIndicator::SessionFinished&) const { }
};

// A missing value and one of another type both give none.
std::optional<QString> text(const QJsonValue& value)
{
    return value.isString() ? std::optional(value.toString()) : std::nullopt;
}

}

bool UpdateIndicator::isNewer(const QString& version, const QString& than)
{
    // Without normalized, which drops trailing zeros, 1.2.0 would count as newer than 1.2.
    // Numbers, not letters, are compared, so 1.10 is above 1.9.
    return QVersionNumber::fromString(version).normalized() > QVersionNumber::fromString(than).normalized();
}

void UpdateIndicator::apply(const Event& event)
{
    std::visit(Apply { *this }, event);
}

std::optional<QString> UpdateIndicator::version() const
{
    return pending ? std::optional(pending->display) : std::nullopt;
}

std::optional<QString> UpdateIndicator::menuTitle() const
{
    return pending ? std::optional(L("Update Available: Quorvane %@…", pending->display)) : std::nullopt;
}

std::optional<QString> UpdateIndicator::homeTitle() const
{
    return pending ? std::optional(L("Update available: Quorvane %@", pending->display)) : std::nullopt;
}

void UpdateIndicator::save(platform::Defaults& defaults) const
{
    // An absent fact removes its key, else the old value would come back at the next start.
    if (pending)
        defaults.set(kPendingKey, QJsonObject { { "version", pending->version }, { "display", pending->display } });
    else
        defaults.remove(kPendingKey);
    if (skipped)
        defaults.set(kSkippedKey, *skipped);
    else
        defaults.remove(kSkippedKey);
}

UpdateIndicator UpdateIndicator::saved(const platform::Defaults& defaults)
{
    UpdateIndicator indicator;
    const QJsonObject pending = defaults.value(kPendingKey).toObject();
    if (const auto version = text(pending["version"]))
        indicator.pending = { *version, text(pending["display"]).value_or(*version) };
    indicator.skipped = text(defaults.value(kSkippedKey));
    return indicator;
}

UpdateIndicator::AlertTiming UpdateIndicator::alertTiming(
    bool userInitiated, bool dictating, bool settling, bool reading)
{
    if (userInitiated)
        return AlertTiming::AlreadyShown;
    return dictating || settling || reading ? AlertTiming::WhenIdle : AlertTiming::Now;
}

std::optional<QString> UpdateIndicator::fakeVersion(const QProcessEnvironment& environment, bool isRelease)
{
    // A variable that is unset or holds only spaces counts as no version.
    const QString version = environment.value("QUORVANE_FAKE_UPDATE").trimmed();
    return isRelease || version.isEmpty() ? std::nullopt : std::optional(version);
}
