/*
 * Takes an update from the check to the restart. A check reads the feed on the queue and returns
 * to the main thread as found or failed; found updates the indicator, then shows an offer or holds
 * it until the user is idle. Accepting it leads to install, which prepares the files on the queue,
 * and goOnWhenIdle later swaps them in and calls onInstalled. State belongs to the main thread,
 * except the flag behind m_installing, through which the queue learns of a cancellation. start
 * loads the saved indicator and sets up the timed checks.
 */
#include "windows/updates/Updater.h"

#include <cmath>
#include <utility>

#include <QDateTime>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "platform/system/Bundle.h"
#include "platform/tasks/Notifications.h"

namespace bundle = platform::bundle;

namespace {

const QString kAutomaticKey = QStringLiteral("Updater.automaticallyChecks");
const QString kLastCheckKey = QStringLiteral("Updater.lastCheck");
constexpr double kHour = 3600, kDay = 24 * kHour;

}

Updater& Updater::shared()
{
    // Never destroyed, so the callbacks that capture this stay valid while the program ends.
    static Updater& updater = *new Updater;
    return updater;
}

Updater::Updater()
    : m_installation(hasKey() ? Installation::replaceable() : std::nullopt)
    , m_fakeVersion(UpdateIndicator::fakeVersion(QProcessEnvironment::systemEnvironment(), kIsReleaseVariant))
{
}

void Updater::start()
{
    // Returns before anything is loaded or timed, so a pretended version does not mix with the
    // saved state.
    if (m_fakeVersion) {
        apply(UpdateIndicator::WillShow { *m_fakeVersion });
        Log::write("updater: pretending that there is a version " + *m_fakeVersion);
        return;
    }
    if (!isAvailable()) {
        Log::write(hasKey() ? "updater: off (not an installed copy of this user's)" : "updater: off (no key or feed)");
        return;
    }
    // The saved state goes in directly, then Launched prunes it against the running version.
    m_indicator = UpdateIndicator::saved(defaults());
    apply(UpdateIndicator::Launched { bundle::version(), m_indicator.pending, m_indicator.skipped });
    // apply posts only when an event changes something. Usually the loaded state passes through
    // unchanged, and without this line nobody would hear of it.
    platform::post(kUpdateIndicatorChanged);
    Log::write("updater: armed (feed " + bundle::updateFeed() + ")");
    queue().async([this] { m_installation->tidy(); });
    // The timer only asks each hour whether a day has passed. A program that runs for weeks thus
    // notices within the hour, and so does one whose automatic checks were just turned on.
    m_hourly = std::make_unique<platform::RepeatingTimer>(kHour, [this] { checkIfDue(); });
    checkIfDue();
}

bool Updater::hasKey() const
{
    return !bundle::updateKey().isEmpty() && !bundle::updateFeed().isEmpty();
}

bool Updater::isAvailable() const
{
    return m_installation.has_value();
}

bool Updater::automaticallyChecks() const
{
    // Automatic checks are on until the user has chosen.
    return defaults().value(kAutomaticKey).toBool(true);
}

void Updater::setAutomaticallyChecks(bool checks)
{
    defaults().set(kAutomaticKey, checks);
}

void Updater::checkForUpdatesQuietly()
{
    // A version already known answers at once, and its offer opens as well. Only without one does
    // the quiet check run.
    if (const std::optional<QString> version = m_indicator.version()) {
        tell(onCheckResult, L("Version %@ available", *version));
        showPendingUpdate();
    } else {
        check(Check::Quiet);
    }
}

void Updater::showPendingUpdate()
{
    // The check below makes an offer of its own; a held one would open a second time later.
    m_heldOffer.reset();
    if (m_installing)
        m_alerts.bringForward();
    else
        check(Check::Shown);
}

void Updater::setActivity(const Activity& activity)
{
    m_activity = activity;
    // The posted call reads m_activity when it runs, so it sees the latest state, not the one
    // passed here.
    if (m_heldOffer || m_isPrepared)
        platform::onMain([this] { goOnWhenIdle(); });     // a reading that replaces another is idle for a moment
}

void Updater::apply(const UpdateIndicator::Event& event)
{
    // Comparing before and after keeps events without effect from writing the settings and waking
    // the listeners.
    const UpdateIndicator before = m_indicator;
    m_indicator.apply(event);
    if (m_indicator == before)
        return;
    if (!m_fakeVersion)
        m_indicator.save(defaults());
    platform::post(kUpdateIndicatorChanged);
}

void Updater::checkIfDue()
{
    // No saved time reads as 0, so the first start checks at once. A time saved 30 days ahead by a
    // wrong clock gives -30 days, which abs makes due as well.
    const double since = double(QDateTime::currentSecsSinceEpoch()) - defaults().value(kLastCheckKey).toDouble();
    if (automaticallyChecks() && std::abs(since) >= kDay)     // the clock may have been wrong
        check(Check::Background);
}

void Updater::check(Check kind)
{
    // The pretended item has no address, length or signature; install turns it away before any of
    // these is needed.
    if (m_fakeVersion)
        return found(kind, UpdateItem { *m_fakeVersion, *m_fakeVersion, {}, 0, {} });
    if (!isAvailable())
        return failed(kind, { UpdateFailure::Kind::Unavailable, "the updater is off" });
    queue().async([this, kind] {
        const UpdateFeed::Newest newest = UpdateFeed::fetchNewest(QUrl(bundle::updateFeed()), bundle::updateChannel());
        platform::onMain([this, kind, newest] {
            if (const auto* failure = std::get_if<UpdateFailure>(&newest))
                return failed(kind, *failure);
            // Only a feed that was read counts as a check. After a failure the old time stays, so
            // the next hourly tick tries again.
            defaults().set(kLastCheckKey, QDateTime::currentSecsSinceEpoch());
            found(kind, std::get<std::optional<UpdateItem>>(newest));
        });
    });
}

void Updater::found(Check kind, const std::optional<UpdateItem>& newest)
{
    platform::expectMainThread();
    // Whatever this check finds replaces an offer still held from an earlier one.
    m_heldOffer.reset();
    if (!newest || !UpdateIndicator::isNewer(newest->version, bundle::version())) {
        Log::write("updater: up to date");
        apply(UpdateIndicator::NoUpdateFound {
            bundle::version(), newest ? std::optional(newest->version) : std::nullopt });
        if (kind == Check::Quiet)
            tell(onCheckResult, L("Quorvane is up to date."));
        else if (kind == Check::Shown && !m_installing)
            m_alerts.upToDate();
        return;
    }

    Log::write("updater: found version " + newest->version);
    // Quiet and shown checks count as asked for, so they can lift a skip. This has to come before
    // isPending, which reads the outcome.
    apply(UpdateIndicator::WillShow { newest->version, newest->display, kind != Check::Background });
    // A version that is not pending is one that the user has skipped.
    const bool isPending = m_indicator.pending && m_indicator.pending->version == newest->version;
    if (kind == Check::Quiet) {
        tell(onCheckResult, L("Version %@ available", newest->display));
    } else if (kind == Check::Shown) {
        offer(*newest, true);
    } else if (isPending) {
        // Held first, then tried at once: if the user is idle, the offer opens now, else a later
        // setActivity brings it up.
        m_heldOffer = newest;
        goOnWhenIdle();
    }
}

void Updater::failed(Check kind, const UpdateFailure& failure)
{
    platform::expectMainThread();
    Log::write("updater: could not check: " + failure.detail);
    // Only an unreadable feed adds its reason to the quiet answer.
    const QString why = failure.kind == UpdateFailure::Kind::Feed ? ' ' + failure.sentence() : QString();
    if (kind == Check::Quiet)
        tell(onCheckResult, L("Could not check for updates.") + why);
    else if (kind == Check::Shown && !m_installing)
        m_alerts.checkFailed(failure);
}

void Updater::offer(const UpdateItem& item, bool asked)
{
    // An offer would take the place of the download's alert, and with it the way to cancel.
    if (m_installing)
        return;
    Log::write("updater: offering version " + item.version);
    // The item is copied into the callback, as the answer may come long after this call. Later
    // does nothing, so the version stays pending.
    m_alerts.offer(item.display, asked, [this, item](UpdateAlerts::Answer answer) {
        if (answer == UpdateAlerts::Answer::Install)
            install(item);
        else if (answer == UpdateAlerts::Answer::Skip)
            apply(UpdateIndicator::Skipped { item.version });
    });
}

void Updater::install(const UpdateItem& item)
{
    if (m_fakeVersion)
        return giveUp({ UpdateFailure::Kind::Unavailable, "the version is only pretended" });
    Log::write("updater: downloading version " + item.version);
    // Each installation gets a flag of its own. A cancelled job keeps its old flag, which stays
    // false even when a new installation has begun.
    m_installing = std::make_shared<std::atomic<bool>>(true);
    m_alerts.downloading(item.display, [this] {
        Log::write("updater: cancelled");
        endInstalling();
    });
    queue().async([this, item, wanted = m_installing] {
        const auto onMainIfWanted = [wanted](platform::Task task) {
            platform::onMain([wanted, task = std::move(task)] {
                // Asked again on the main thread, since the user may cancel after the task was
                // posted but before it runs. A late prepared would otherwise go on with an
                // installation already ended.
                if (*wanted)
                    task();
            });
        };
        // Each progress call returns the flag, so prepare learns of a cancellation while it works.
        const auto failure = m_installation->prepare(item, bundle::updateKey(), [&](int percent) {
            onMainIfWanted([this, percent] { m_alerts.showProgress(percent); });
            return wanted->load();
        });
        onMainIfWanted([this, failure] { prepared(failure); });
    });
}

void Updater::prepared(const std::optional<UpdateFailure>& failure)
{
    platform::expectMainThread();
    if (failure)
        return giveUp(*failure);
    m_isPrepared = true;
    goOnWhenIdle();
}

void Updater::endInstalling()
{
    m_isPrepared = false;
    // Taking the pointer out makes a second call harmless: it finds null and queues nothing.
    if (const auto wanted = std::exchange(m_installing, nullptr)) {
        *wanted = false;
        // Goes through the queue so that it runs after a prepare still under way, not beside it.
        queue().async([this] { m_installation->tidy(); });
    }
}

void Updater::giveUp(const UpdateFailure& failure)
{
    Log::write("updater: not installed: " + failure.detail);
    endInstalling();
    m_alerts.installFailed(failure);
}

void Updater::goOnWhenIdle()
{
    const auto [dictating, settling, reading] = m_activity;
    // Prepared files go before a held offer. Reading alone does not stop them: with only reading
    // true the swap happens, while an offer would wait.
    if (m_isPrepared && !dictating && !settling) {
        if (const std::optional<UpdateFailure> failure = m_installation->swap())
            return giveUp(*failure);
        Log::write("updater: installed, starting again");
        // The state is cleared first because the handler is expected to end the program.
        endInstalling();
        tell(onInstalled, m_installation->program());
    } else if (m_heldOffer
        && UpdateIndicator::alertTiming(false, dictating, settling, reading) == UpdateIndicator::AlertTiming::Now) {
        // Emptied as it is offered, so the next change of activity does not open it again.
        offer(*std::exchange(m_heldOffer, std::nullopt), false);
    }
}

platform::SerialQueue& Updater::queue()
{
    // Made at first use. No lock is needed, as only the main thread calls this.
    if (!m_queue)
        m_queue = std::make_unique<platform::SerialQueue>("com.quorvane.updater");
    return *m_queue;
}
