#pragma once

#include <memory>
#include <span>
#include <vector>

#include "platform/sound/Sound.h"

struct sonicStreamStruct;

namespace platform {

// Reads a sound from some place on, at any speed and with its own pitch, and knows which part was read when.
class StretchedSound {
public:
    StretchedSound(std::shared_ptr<const Sound> sound, double from);

    // Writes the next samples and says how many; 0 at the end of the sound.
    size_t read(std::span<float> samples, double speed);

    // Goes on with a sound that begins like this one and is longer; false once the end of this one was read.
    bool extend(std::shared_ptr<const Sound> longer);

    // The second of the sound that is heard that many seconds after the first sample read.
    double position(double heard) const;

private:
    void feed(double speed);
    void mark(double source);

    struct Close {
        void operator()(sonicStreamStruct* stream) const;
    };

    // The first `output` samples were made from the first `source` samples of the sound.
    struct Mark {
        double output;
        double source;
    };

    std::shared_ptr<const Sound> m_sound;
    const std::unique_ptr<sonicStreamStruct, Close> m_stream;
    size_t m_next;     // to be fed
    size_t m_given = 0;     // read by the caller
    bool m_flushed = false;
    std::vector<Mark> m_marks;
};

}
