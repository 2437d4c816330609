#pragma once

#include <cstdint>

// What the program and its voice helper say to each other on the helper's standard input, a socket: one request, then
// frames up to one of the kind `Done`.
namespace platform::espeak::wire {

// Followed by the voice's name and the text, in UTF-8.
struct Request {
    enum class Kind : int32_t { ListVoices, Speak };

    Kind kind = Kind::ListVoices;
    int32_t wordsPerMinute = 0;
    int32_t endsWithPause = 0;
    uint32_t voiceSize = 0;
    uint32_t textSize = 0;
};

// Followed by that many bytes.
struct Frame {
    enum class Kind : int32_t {
        Voice,     // identifier, name and languages, each ended by a zero
        Word,     // one `Word`
        Samples,     // of 16 bits
        Done,     // the sample rate as 32 bits; 0 when the voice cannot speak
    };

    Kind kind = Kind::Done;
    uint32_t size = 0;
};

struct Word {
    int32_t position = 0;     // in code points, from 1
    int32_t length = 0;
    int32_t sample = 0;     // at which it begins
};

}
