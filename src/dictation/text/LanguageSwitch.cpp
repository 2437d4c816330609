/*
 * Turns the readings of a take's language into parts that can be decoded one by one, or into a
 * reason to leave it whole. Sure readings are gathered into runs, stray ones are dropped, and each
 * border between two runs is moved to the quietest place near it. A split needs exactly English
 * and one other language, and every part must be long enough. The parts lie end to end from the
 * first sample to the last, which the judging of texts relies on for the length of the take.
 */
#include "dictation/text/LanguageSwitch.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

#include "recognition/WhisperEngine.h"

namespace LanguageSwitch {

namespace {

// In seconds. One part below this keeps the whole take in one piece.
constexpr double kShortestPart = 1.5;

// Sure readings in a row that name one language.
struct Run {
    QString code;
    // Both are ends of windows, in seconds: of the first and the last reading in the run.
    double firstEnd = 0;
    double lastEnd = 0;
    int readings = 1;
};
using Runs = std::vector<Run>;

void extend(Runs& runs, const Run& next)
{
    // Also joins the neighbours of a dropped run, so two runs side by side always differ in
    // language.
    if (runs.empty() || runs.back().code != next.code)
        return runs.push_back(next);
    runs.back().lastEnd = next.lastEnd;
    runs.back().readings += next.readings;
}

Runs sureRuns(const Readings& readings)
{
    Runs runs;
    for (const Reading& reading : readings) {
        // Unsure readings are passed over and do not break a run: en, unsure, en is one run of two
        // readings.
        if (reading.isSure())
            extend(runs, { reading.code, reading.end, reading.end });
    }
    return runs;
}

bool areEnglishAndOneOther(const Runs& runs)
{
    std::set<QString> codes;
    for (const Run& run : runs)
        codes.insert(run.code);
    return codes.size() == 2 && codes.contains("en");
}

// A single reading is believed where the take opens, and at its end when that is the only change.
Runs withoutStrays(const Runs& runs)
{
    Runs kept;
    for (const Run& run : runs) {
        // The addresses tell the first and last run of the input. With en×3, ko×1, en×2 the single
        // ko goes and the rest joins into one en×5.
        if (run.readings > 1 || &run == &runs.front() || &run == &runs.back())
            extend(kept, run);
    }
    // Looks at the runs after joining: en×3, ko×4, en×1 loses its last run, while en×3, ko×1 keeps
    // it, being the only change.
    if (kept.size() > 2 && kept.back().readings == 1)
        kept.pop_back();
    return kept;
}

double energy(std::span<const float> samples)
{
    return std::accumulate(
        samples.begin(), samples.end(), 0.0, [](double sum, double sample) { return sum + sample * sample; });
}

// The quietest place between the middles of the two windows; a later one has to be clearly quieter.
size_t cutBetween(const Run& first, const Run& second, std::span<const float> samples)
{
    // Steps of a twentieth of a second; the sound weighed at each place is one step long, half on
    // either side.
    constexpr size_t kStep = WhisperEngine::kSampleRate / 20;
    const auto middle = [&samples](double end) {
        // Held within the take at both ends. Windows ending at 3.0 s and 4.0 s have their middles
        // at 2.25 s and 3.25 s, and the cut is sought between those.
        return std::min(
            size_t(std::lround(std::max(end - kWindow / 2, 0.0) * WhisperEngine::kSampleRate)), samples.size());
    };
    size_t cut = middle(first.lastEnd);
    double lowest = INFINITY;
    for (size_t at = cut; at <= middle(second.firstEnd); at += kStep) {
        const Part around { at - std::min(at, kStep / 2), std::min(at + kStep / 2, samples.size()), {} };
        // The first place is taken whatever its energy. In full silence `lowest` becomes 0, which
        // nothing can undercut, so the earliest silent place stays.
        if (const double found = energy(around.of(samples)); found < 0.9 * lowest) {
            lowest = found;
            cut = at;
        }
    }
    return cut;
}

}

std::optional<double> gridEnd(size_t samples, double after)
{
    // Rounded down to half seconds: 3.74 s of sound gives 3.5, unless `after` is already 3.5. Grid
    // ends that were missed meanwhile are skipped.
    const double end = std::floor(WhisperEngine::seconds(samples) * 2) / 2;
    return end >= kWindow && end > after ? std::optional(end) : std::nullopt;
}

Decision explain(std::span<const float> samples, const Readings& readings, const std::optional<QString>& opening)
{
    const auto whole = [](const QString& reason) { return Decision { std::nullopt, reason }; };
    Runs runs = sureRuns(readings);
    if (runs.size() < 2)
        return whole("one run");
    if (!areEnglishAndOneOther(runs))
        return whole("not en+one other");
    runs = withoutStrays(runs);
    // Dropping strays may have joined everything into one run. If two or more are left, they still
    // alternate between the two languages.
    if (runs.size() < 2)
        return whole("one reading mid-take");
    // Live text was begun in `opening`, so a split that starts in another language would
    // contradict it.
    if (opening && *opening != runs.front().code)
        return whole("opens in another language");

    Parts found;
    for (size_t index = 0; index < runs.size(); ++index) {
        // Starting at the last cut leaves neither gap nor overlap between parts.
        const size_t start = found.empty() ? 0 : found.back().end;
        const size_t end = index + 1 < runs.size() ? cutBetween(runs[index], runs[index + 1], samples) : samples.size();
        if (const double length = WhisperEngine::seconds(end - start); length < kShortestPart)
            return whole(QString::asprintf("part %.2fs < %.1fs", length, kShortestPart));
        found.push_back({ start, end, runs[index].code });
    }
    return { found, {} };
}

std::optional<Parts> parts(
    std::span<const float> samples, const Readings& readings, const std::optional<QString>& opening)
{
    return explain(samples, readings, opening).parts;
}

bool isQuietPart(const Part& part, std::span<const float> samples)
{
    const double all = energy(samples);
    // Compares mean energies, so the length of the part doesn't matter. 0.0025 of the energy is a
    // twentieth of the amplitude. A take of pure zeros, or an empty one, is caught before the
    // division.
    return all == 0 || energy(part.of(samples)) / double(part.end - part.start) < 0.0025 * all / double(samples.size());
}

QString described(const Parts& parts)
{
    QStringList languages;
    QStringList cuts;
    for (const Part& part : parts) {
        languages += part.language;
        if (&part != &parts.front())
            cuts += QString::asprintf("%.2fs", WhisperEngine::seconds(part.start));
    }
    return languages.join("→") + " at " + cuts.join(", ");
}

QString otherLanguage(const Parts& parts)
{
    const auto other = std::ranges::find_if(parts, [](const Part& part) { return part.language != "en"; });
    // Empty if the parts are all English.
    return other == parts.end() ? QString() : other->language;
}

}
