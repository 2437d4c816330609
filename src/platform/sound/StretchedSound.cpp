/*
 * Feeds a sound in small steps to the sonic library and hands out what comes back at the wanted
 * speed. Each `read` feeds until enough output waits or the sound is used up. While feeding, pairs
 * of output and source positions are noted, and `position` later interpolates between them. The
 * speed may therefore change from one `read` to the next without spoiling earlier positions.
 */
#include "platform/sound/StretchedSound.h"

#include <algorithm>
#include <cmath>

#include <sonic.h>

namespace platform {

void StretchedSound::Close::operator()(sonicStreamStruct* stream) const
{
    sonicDestroyStream(stream);
}

// `from` is in seconds and is held within the sound: 1.5 at 24000 Hz starts at sample 36000. A
// start at the end is allowed; the first `feed` then has nothing to write and only flushes.
StretchedSound::StretchedSound(std::shared_ptr<const Sound> sound, double from)
    : m_sound(std::move(sound))
    , m_stream(sonicCreateStream(m_sound->sampleRate, 1))
    , m_next(std::min(size_t(std::llround(std::max(0.0, from) * m_sound->sampleRate)), m_sound->samples.size()))
    , m_marks { { 0, double(m_next) } }
{
}

size_t StretchedSound::read(std::span<float> samples, double speed)
{
    while (sonicSamplesAvailable(m_stream.get()) < int(samples.size()) && !m_flushed)
        feed(speed);
    const int given = sonicReadFloatFromStream(m_stream.get(), samples.data(), int(samples.size()));
    m_given += size_t(given);
    return size_t(given);
}

bool StretchedSound::extend(std::shared_ptr<const Sound> longer)
{
    // `m_next` stays valid since the longer sound begins with the same samples. After the flush
    // the stretcher has already been told that the input is over.
    if (!m_flushed)
        m_sound = std::move(longer);
    return !m_flushed;
}

// The stretcher works on two of the longest pitch periods at a time. Fed in steps of a millisecond, it begins each piece
// as soon as it has that much: this tells where in the sound its output ends.
void StretchedSound::feed(double speed)
{
    const int window = 2 * (m_sound->sampleRate / SONIC_MIN_PITCH);
    const bool isUnchanged = std::abs(speed - 1) < 0.00001;     // passed through without delay
    // 25 samples at 24000 Hz, or the fewer that are left.
    const size_t step = std::min(size_t(m_sound->sampleRate / 1000) + 1, m_sound->samples.size() - m_next);
    const int before = sonicSamplesAvailable(m_stream.get());
    sonicSetSpeed(m_stream.get(), float(speed));
    sonicWriteFloatToStream(m_stream.get(), const_cast<float*>(m_sound->samples.data() + m_next), int(step));
    m_next += step;
    const int made = sonicSamplesAvailable(m_stream.get()) - before;
    // `made` samples of output stand for `made * speed` of the source, counted from one window
    // back. With 10000 samples fed, a window of 700, 300 made and speed 1.5, the output ends at
    // 10000 - (700 - 450) = 9750.
    if (made > 0)
        mark(double(m_next) - (isUnchanged ? 0 : window - made * speed));
    if (m_next == m_sound->samples.size()) {
        m_flushed = true;
        sonicFlushStream(m_stream.get());
        mark(double(m_next));
    }
}

void StretchedSound::mark(double source)
{
    const double output = double(m_given) + sonicSamplesAvailable(m_stream.get());
    // The clamp keeps the source positions from running backwards or past what was fed, so what
    // `position` returns never falls as `heard` grows.
    m_marks.push_back({ output, std::clamp(source, m_marks.back().source, double(m_next)) });
}

double StretchedSound::position(double heard) const
{
    const double output = heard * m_sound->sampleRate;
    // The search skips the first mark, so there is one before `next` in every case. Between the
    // marks (0, 0) and (200, 300), output 100 gives source 150; behind the last mark the position
    // stands still.
    const auto next = std::upper_bound(
        m_marks.begin() + 1, m_marks.end(), output, [](double at, const Mark& mark) { return at < mark.output; });
    const Mark& from = *std::prev(next);
    if (next == m_marks.end())
        return from.source / m_sound->sampleRate;
    const double share = std::max(0.0, (output - from.output) / (next->output - from.output));
    return std::lerp(from.source, next->source, share) / m_sound->sampleRate;
}

}
