/*
 * Plays one sound from a chosen place, while the output's thread fetches its samples. That thread
 * calls `fill` on a `Passage`, which holds the stretched sound; the main thread reaches it through
 * the locks and atomics of `Passage` and `Controls`. A passage has a fixed beginning, so a seek
 * drops the output, and the next `play` opens a new one at `m_heldTime`. That time is the position
 * whenever nothing plays, and is out of date during play.
 */
#include "reading/speech/SpeechPlayer.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/sound/StretchedSound.h"
#include "platform/tasks/MainLoop.h"

// What the output's thread reads while the main thread may change it.
struct SpeechPlayer::Controls {
    // Read once for each block of samples, so a change is heard from the next block on, without a
    // new passage.
    std::atomic<double> rate = 1;
    std::atomic<double> volume = 1;
    std::mutex mutex;
    std::function<void()> beforeRender;

    void runBeforeRender()
    {
        // The task is copied under the lock and run without it: it may then call `setBeforeRender`
        // itself without a deadlock, and a slow one does not hold up the main thread. A task that
        // was just replaced may therefore still be running.
        std::unique_lock lock(mutex);
        const std::function<void()> task = beforeRender;
        lock.unlock();
        if (task)
            task();
    }
};

// The sound from one place on until it ends or a seek takes another place.
class SpeechPlayer::Passage {
public:
    Passage(std::shared_ptr<const platform::Sound> sound, std::shared_ptr<Controls> controls, double from)
        : m_controls(std::move(controls))
        , m_sound(std::move(sound), from)
    {
    }

    size_t fill(std::span<float> samples)
    {
        // Runs before the passage is locked, so that the main thread can ask for the position
        // meanwhile.
        m_controls->runBeforeRender();
        const std::lock_guard lock(m_mutex);
        const size_t count = m_sound.read(samples, m_controls->rate);
        if (const auto volume = float(m_controls->volume); volume != 1)
            for (float& sample : samples.first(count))
                sample *= volume;
        return count;
    }

    bool extend(std::shared_ptr<const platform::Sound> longer)
    {
        const std::lock_guard lock(m_mutex);
        return m_sound.extend(std::move(longer));
    }

    double position(double heard)
    {
        const std::lock_guard lock(m_mutex);
        return m_sound.position(heard);
    }

private:
    const std::shared_ptr<Controls> m_controls;
    std::mutex m_mutex;
    platform::StretchedSound m_sound;
};

std::unique_ptr<SpeechPlayer> SpeechPlayer::open(const QString& path)
{
    std::optional<platform::Sound> sound = platform::readSound(path);
    if (!sound || sound->samples.empty())
        return nullptr;
    return std::make_unique<SpeechPlayer>(std::move(*sound));
}

SpeechPlayer::SpeechPlayer(platform::Sound sound)
    : m_sound(std::make_shared<const platform::Sound>(std::move(sound)))
    , m_controls(std::make_shared<Controls>())
{
}

void SpeechPlayer::extend(const QString& path)
{
    std::optional<platform::Sound> read = platform::readSound(path);
    if (!read)
        return;
    const auto longer = std::make_shared<const platform::Sound>(std::move(*read));
    // Without an output, the next passage simply starts with the longer sound. With one, the
    // passage has to accept it first; otherwise `m_sound` stays the one that is playing.
    if (!m_output || m_passage->extend(longer))
        m_sound = longer;
}

double SpeechPlayer::rate() const
{
    return m_controls->rate;
}

void SpeechPlayer::setRate(double rate)
{
    // Keeps the stretching away from zero and negative rates: 0 becomes 1/32.
    m_controls->rate = std::clamp(rate, 1.0 / 32, 32.0);
}

double SpeechPlayer::volume() const
{
    return m_controls->volume;
}

void SpeechPlayer::setVolume(double volume)
{
    m_controls->volume = volume;
}

void SpeechPlayer::setBeforeRender(std::function<void()> task)
{
    const std::lock_guard lock(m_controls->mutex);
    m_controls->beforeRender = std::move(task);
}

double SpeechPlayer::currentTime() const
{
    // While `m_isPlaying` is true, the output and the passage both exist.
    return m_isPlaying ? m_passage->position(m_output->heard()) : m_heldTime;
}

void SpeechPlayer::setCurrentTime(double seconds)
{
    // Noted first, because `stop` clears it. A paused player stays silent and begins at the new
    // place on the next `play`.
    const bool wasPlaying = m_isPlaying;
    stop();
    m_heldTime = std::clamp(seconds, 0.0, duration());
    if (wasPlaying)
        play();
}

std::optional<bool> SpeechPlayer::isAudible() const
{
    return m_output && m_output->heard() > 0 ? std::optional(m_output->isAudible()) : std::nullopt;
}

bool SpeechPlayer::play()
{
    if (m_isPlaying)
        return true;
    // After a pause the output is still there and goes on in its passage; after `stop` a new one
    // begins at `m_heldTime`.
    if (!m_output)
        openOutput();
    if (const auto failure = m_output->play()) {
        Log::write("reader: audio player failed to start: " + *failure);
        // Drops the output that would not start, so that another `play` opens a fresh one at the
        // same place.
        stop();
        return false;
    }
    m_isPlaying = true;
    return true;
}

void SpeechPlayer::pause()
{
    if (!m_isPlaying)
        return;
    m_output->pause();
    // Read after the output has paused but before `m_isPlaying` is cleared, since `currentTime`
    // would otherwise return the old held time.
    m_heldTime = currentTime();
    m_isPlaying = false;
}

void SpeechPlayer::stop()
{
    // The position is lost with the output: whoever needs it takes it before.
    m_output.reset();
    m_isPlaying = false;
}

void SpeechPlayer::openOutput()
{
    m_passage = std::make_shared<Passage>(m_sound, m_controls, m_heldTime);
    // The callback shares the passage and leaves the player itself alone, as it runs on the
    // output's thread.
    m_output = platform::AudioOutput::open(
        m_sound->sampleRate, [passage = m_passage](std::span<float> samples) { return passage->fill(samples); });
    m_output->onFinish = [this] { finished(); };
    m_output->onLost = [this] { outputLost(); };
}

void SpeechPlayer::finished()
{
    platform::expectMainThread();
    stop();
    m_heldTime = duration();
    // Told last, so that a handler finds the player stopped with its position at the end.
    tell(onFinish);
}

void SpeechPlayer::outputLost()
{
    platform::expectMainThread();
    const bool wasPlaying = m_isPlaying;
    // Has to come before `stop`, which takes away the output that the position is reckoned from.
    m_heldTime = currentTime();
    Log::write(QString("reader: output changed, resuming at %1s").arg(m_heldTime, 0, 'f', 2));
    stop();
    // A paused player just keeps its place. One that was playing and cannot go on reports the end,
    // so that whoever waits for it is not left waiting.
    if (wasPlaying && !play())
        tell(onFinish);
}
