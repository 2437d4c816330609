#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QString>

#include "platform/sound/AudioOutput.h"
#include "platform/sound/Sound.h"

// Plays one sound at any speed without changing its pitch, on whatever output there is. Main thread only.
class SpeechPlayer {
public:
    // None for a file that cannot be read or holds no sound.
    static std::unique_ptr<SpeechPlayer> open(const QString& path);
    explicit SpeechPlayer(platform::Sound sound);

    double duration() const { return m_sound->seconds(); }

    // Takes a file that begins like the sound and is longer, and plays on without a gap. When the sound has just run out,
    // nothing changes.
    void extend(const QString& path);

    double rate() const;
    void setRate(double rate);     // also while it plays

    double volume() const;
    void setVolume(double volume);

    // The second of the file that is being heard. Setting it goes on from there.
    double currentTime() const;
    void setCurrentTime(double seconds);

    bool isPlaying() const { return m_isPlaying; }
    std::optional<bool> isAudible() const;     // none until its output has begun
    bool play();     // false when the sound output does not answer
    void pause();
    void stop();

    std::function<void()> onFinish;     // heard to the end, or the output was lost for good

    // Called on the output's thread before each piece of sound: lets a check stall the output.
    void setBeforeRender(std::function<void()> task);

private:
    struct Controls;
    class Passage;

    void openOutput();
    void finished();
    void outputLost();

    std::shared_ptr<const platform::Sound> m_sound;
    const std::shared_ptr<Controls> m_controls;
    std::shared_ptr<Passage> m_passage;
    std::unique_ptr<platform::AudioOutput> m_output;
    double m_heldTime = 0;     // the playhead while nothing plays
    bool m_isPlaying = false;
};
