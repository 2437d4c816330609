#pragma once

#include <span>
#include <vector>

#include <QFile>

#include "recognition/DerivedFile.h"

struct whisper_context;

// The model knows speech only with the silence that fills up its window of 30 s, and computing that takes most of the
// time. So what it makes of silence is computed once and kept: a take computes its own part of the window, and the model
// attends to the whole.
class RememberedSilence {
public:
    static constexpr float kPeak = 0.6F;     // of the speech that it goes with

    // The first time it takes as long as hearing 30 s of sound. Where the file cannot be kept, memory holds the silence.
    // False when the library fails.
    bool load(whisper_context* context, const DerivedFile& file, int threads);

    // Call it before the model computes that many steps: it puts the remembered silence back behind them.
    void makeWay(int steps);

private:
    const char* m_silence = nullptr;
    QFile m_file;
    std::vector<char> m_copy;
    whisper_context* m_context = nullptr;
    int m_overwritten = 0;     // steps in which a take has replaced the silence
};
