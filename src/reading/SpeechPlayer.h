#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QString>

#include "platform/AudioOutput.h"
#include "platform/Sound.h"

// Plays one sound file at any speed without changing its pitch. Main thread only.
class SpeechPlayer {
public:
    // None for a file that cannot be read or holds no sound.
    static std::unique_ptr<SpeechPlayer> open(const QString& path);
    ~SpeechPlayer();

    double duration() const;

    double rate() const;
    void setRate(double rate);          // also while it plays

    double volume() const;
    void setVolume(double volume);

    // The second of the file that is being heard. Setting it goes on from there.
    double currentTime() const;
    void setCurrentTime(double seconds);

    bool isPlaying() const;
    bool play();                        // false when the sound output does not answer
    void pause();
    void stop();

    std::function<void()> onFinish;     // heard to the end, or the output was lost for good

    // Called on the output's thread before each piece of sound: lets a check stall the output.
    void setBeforeRender(std::function<void()> task);

private:
    struct Source;

    explicit SpeechPlayer(platform::Sound sound);

    std::shared_ptr<Source> m_source;
    std::unique_ptr<platform::AudioOutput> m_output;
};
