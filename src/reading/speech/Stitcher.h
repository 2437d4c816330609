#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "platform/sound/Sound.h"
#include "reading/language/Sentence.h"

// One rendered language run of a sentence; its words' times count from its own beginning.
struct AudioRun {
    platform::Sound sound;
    std::vector<Word> words;
};

// Joins the runs of a sentence into one sound with all words on one clock.
namespace Stitcher {

// The highest sample rate among the runs; none without runs.
std::optional<int> commonFormat(const std::vector<AudioRun>& runs);

// None for a sound that has no sample rate.
std::optional<platform::Sound> convert(platform::Sound sound, int sampleRate);

// Leaves out a run that cannot be converted; none when nothing is left.
std::optional<AudioRun> stitch(std::vector<AudioRun> runs, int sampleRate);

}
