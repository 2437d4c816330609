/*
 * Plays one row's sample at a time and tells its host when the symbols or the note should change.
 * A row without a timer is loading, a row with one is playing, and no row means that nothing is
 * going on; toggle, the answer to the request and stop move between these states.
 */
#include "windows/languages/VoicePreview.h"

#include "engine/VoiceCatalog.h"
#include "foundation/Tell.h"
#include "panel/voices/VoiceSample.h"

VoicePreview::~VoicePreview()
{
    if (m_row)
        VoiceSample::stop();
}

void VoicePreview::toggle(int row, const LanguagePref& language)
{
    // Read before stop(), which clears both fields. A click on a row that is still loading
    // requests its sample again.
    const bool wasPlaying = m_row == row && m_watch;
    stop();
    if (wasPlaying)
        return;
    m_row = row;
    tell(onNote, language.provider == Provider::Apple ? QString() : L("Loading a sample…"));
    tell(onChange);
    const auto known = VoiceCatalog::shared().lookup(language.voice);
    VoiceSample::play(known ? known->second : VoiceOption { language.voice, {}, language.provider, 0, {}, {} },
        language.code, m_request.guard([this](bool isPlaying) { started(isPlaying); }));
}

void VoicePreview::started(bool isPlaying)
{
    constexpr double kLookAgain = 0.3;
    if (isPlaying) {
        m_watch = std::make_unique<platform::RepeatingTimer>(kLookAgain, [this] {
            if (!VoiceSample::isPlaying())
                stop();
        });
    } else {
        m_row.reset();
    }
    tell(onNote, isPlaying ? QString() : L("Could not play a sample."));
    tell(onChange);
}

void VoicePreview::stop()
{
    if (!m_row)
        return;
    VoiceSample::stop();
    if (!m_watch)
        tell(onNote, QString());     // nothing is being loaded any more
    // A late answer to the old request must not start the timer once the row has been let go.
    m_request.renew();
    m_row.reset();
    m_watch.reset();
    tell(onChange);
}

QString VoicePreview::symbol(int row) const
{
    return m_row != row ? "play.fill" : m_watch ? "stop.fill" : "ellipsis";
}
