#pragma once

#include "dictation/take/AudioRecorder.h"
#include "dictation/take/LanguageWatch.h"
#include "dictation/take/LongTake.h"
#include "foundation/settings/Prefs.h"

// Has a long take written down while it is spoken, so that little is left to do at its end. One stretch is heard at a
// time; nothing of it shows. Main thread only.
class WritingAhead {
public:
    // `evidence` tells what is known of the take's language, `sticky` the language of the take before.
    WritingAhead(const AudioRecorder& recorder, const Prefs& prefs, std::optional<QString> sticky,
        std::function<TakeLanguage::Evidence()> evidence);

    const std::shared_ptr<LongTake>& heard() const { return m_heard; }

private:
    void tick();

    const AudioRecorder& m_recorder;
    const Prefs m_prefs;
    const std::optional<QString> m_sticky;
    const std::function<TakeLanguage::Evidence()> m_evidence;
    const std::shared_ptr<LongTake> m_heard = std::make_shared<LongTake>();
    const std::shared_ptr<std::vector<float>> m_samples = std::make_shared<std::vector<float>>();     // not while busy
    bool m_isBusy = false;
    platform::Lifetime m_lifetime;
    platform::RepeatingTimer m_timer;
};
