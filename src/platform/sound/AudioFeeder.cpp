#include "platform/sound/AudioFeeder.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include <pthread.h>

namespace platform {

std::shared_ptr<AudioFeeder> AudioFeeder::start(int sampleRate, AudioOutput::Fill fill, Write write)
{
    constexpr int kBlocksPerSecond = 100;
    const auto feeder = std::make_shared<AudioFeeder>();
    const size_t blockSize = size_t(std::max(1, sampleRate / kBlocksPerSecond));
    std::thread([feeder, blockSize, fill = std::move(fill), write = std::move(write)] {
        pthread_setname_np(pthread_self(), "sound");
        feeder->run(fill, write, blockSize);
    }).detach();
    return feeder;
}

void AudioFeeder::want(size_t samples)
{
    const std::lock_guard lock(m_mutex);
    m_wanted = samples;
    m_changed.notify_all();
}

bool AudioFeeder::answers(double seconds)
{
    std::unique_lock lock(m_mutex);
    const unsigned question = ++m_asked;
    m_changed.notify_all();
    return m_changed.wait_for(
        lock, std::chrono::duration<double>(seconds), [&] { return m_ended || m_answered >= question; });
}

void AudioFeeder::close()
{
    const std::lock_guard lock(m_mutex);
    m_closed = true;
    m_changed.notify_all();
}

void AudioFeeder::run(const AudioOutput::Fill& fill, const Write& write, size_t blockSize)
{
    std::vector<float> block(blockSize);
    std::unique_lock lock(m_mutex);
    while (!m_ended) {
        m_changed.wait(lock, [&] { return m_closed || m_wanted > 0 || m_answered < m_asked; });
        if (m_closed)
            return;
        const unsigned question = m_asked;
        lock.unlock();
        const size_t filled = fill(block);
        write({ block.data(), filled });
        lock.lock();
        m_wanted -= std::min(m_wanted, filled);
        m_answered = question;
        m_ended = filled == 0;
        m_changed.notify_all();
    }
}

}
