#pragma once

#include "dictation/take/AudioRecorder.h"
#include "dictation/text/TakeLanguage.h"

// Finds out with the small model, while a take is recorded, which language it is in and where that changes. One job runs
// at a time and none waits, so a slow machine only learns less. What still runs when this ends is dropped.
// Main thread only.
class LanguageWatch {
public:
    // Whether there is anything to find out, and the model for it.
    static bool isOfUse(const QStringList& declared);

    LanguageWatch(const AudioRecorder& recorder, QStringList declared);

    std::function<void(const TakeLanguage::Pass& pass, double seconds)> onPass;
    std::function<void()> onReading;

    const TakeLanguage::Evidence& evidence() const { return m_evidence; }

private:
    void tick();
    bool isPassDue(size_t samples) const;
    void pass(size_t samples);
    void read(double end);
    void detect(std::vector<float> samples, bool quiet, std::function<void(const TakeLanguage::Pass&)> found);

    const AudioRecorder& m_recorder;
    const QStringList m_declared;
    TakeLanguage::Evidence m_evidence;
    size_t m_passedUpTo = 0;     // samples, whatever came of it
    double m_readUpTo = 0;     // seconds
    bool m_isBusy = false;
    platform::Lifetime m_lifetime;
    platform::RepeatingTimer m_timer;
};
