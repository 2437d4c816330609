/*
 * Judges the language of a take from the latest detection pass and the readings of the watch. The
 * functions hold no state: they weigh the evidence they are given against fixed limits and leave
 * it to the caller to run another pass or change the language.
 */
#include "dictation/text/TakeLanguage.h"

#include <algorithm>

using LanguageSwitch::Reading;

namespace TakeLanguage {

QString chooseLanguage(
    const Pass& pass, size_t heardSamples, const std::optional<QString>& sticky, const QStringList& declared)
{
    if (!pass)
        return sticky.value_or(declared.value(0, "en"));
    // An unconfident pass with a share of 0.7 gives way after 2 s of sound but holds after 3 s.
    // Without a `sticky` language even a weak pass decides.
    const bool isWeak = !pass->isConfident() && (pass->share < 0.6F || WhisperEngine::seconds(heardSamples) < 2.5);
    return isWeak ? sticky.value_or(pass->code) : pass->code;
}

std::optional<QString> redetectReason(const Evidence& evidence, size_t totalSamples)
{
    const auto& [pass, seen, readings, watched] = evidence;
    // Another pass from the start of the take would hear no more than this one did.
    if (seen >= kLongestPass)
        return std::nullopt;
    const double over = WhisperEngine::seconds(seen);
    // The `min` keeps the unsigned difference from wrapping when `seen` is the larger; the growth
    // is then 0.
    const double grew = WhisperEngine::seconds(totalSamples - std::min(seen, totalSamples));

    if (!pass && grew >= 1.5)
        return QString::asprintf(" (unsure: no pass landed, grew %.2f s)", grew);
    // The checks below read the pass, so its absence must be settled here.
    if (!pass)
        return std::nullopt;
    if (!pass->isConfident() && grew >= 1.5) {
        return QString::asprintf(" (unsure: %s share %.2f over %.2f s, grew %.2f s)", qUtf8Printable(pass->code),
            double(pass->share), over, grew);
    }
    if (!pass->undeclared && pass->declaredP <= 0.1F && grew >= 0.5) {
        return QString::asprintf(
            " (elsewhere: declared together p=%.2f over %.2f s, grew %.2f s)", double(pass->declaredP), over, grew);
    }
    for (const Reading& reading : readings) {
        // The reading must end at least 2 s after the sound the pass saw: after a pass over 4 s,
        // one that ends at 6 s counts, one at 5.5 s does not.
        if (reading.isSure() && reading.code != pass->code && reading.end - 2 >= over) {
            return QString::asprintf(" (stale: %s read at %.2f s, the last pass saw %.2f s)",
                qUtf8Printable(reading.code), reading.end, over);
        }
    }
    const auto isLater = [over](const Reading& reading) { return reading.end > over + 0.01; };
    // Holds for an empty list as well, so a watch that ran without reading anything is also a
    // reason.
    if (watched && grew >= 1.5 && std::ranges::none_of(readings, isLater)) {
        return QString::asprintf(" (unwatched: no watch reading after the %.2f s the last pass saw, of %.2f s)", over,
            WhisperEngine::seconds(totalSamples));
    }
    return std::nullopt;
}

bool needsRedetectAtCommit(const Evidence& evidence, size_t totalSamples)
{
    return redetectReason(evidence, totalSamples).has_value();
}

std::optional<QString> watchOverrules(
    const QString& settled, const Pass& latest, const LanguageSwitch::Readings& readings)
{
    // Asking for two sure readings also ensures that `front` below has something to return.
    if (!latest || latest->isConfident() || std::ranges::count_if(readings, &Reading::isSure) < 2)
        return std::nullopt;
    const QString heard = readings.front().code;
    // Unsure readings count here too: a single one in another language prevents the overruling.
    const bool allAgree =
        std::ranges::all_of(readings, [&heard](const Reading& reading) { return reading.code == heard; });
    return allAgree && heard != latest->code && heard != settled ? std::optional(heard) : std::nullopt;
}

}
