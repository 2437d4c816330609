/*
 * Follows one sample through its states: no row, a row that is loading, a row that plays. toggle()
 * sets the row and starts the sample, started() hears whether it plays, and stop() returns to no
 * row. Each change is told through onChange, and texts for the user through onNote.
 */
#include "panel/voices/VoicePreview.h"

#include <utility>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/Tell.h"
#include "panel/voices/VoiceSample.h"

VoicePreview::~VoicePreview()
{
    m_request.renew();
    // The player is shared, so without a row of its own this object leaves it alone.
    if (m_row)
        VoiceSample::stop();
}

void VoicePreview::toggle(int row, const LanguagePref& language)
{
    // Read before stop() clears it. A row that is still loading does not count as playing, so its
    // sample starts anew.
    const bool wasPlaying = m_row == row && m_isPlaying;
    stop();
    if (wasPlaying)
        return;
    if (language.provider != Provider::Apple && !TTSClient::isVoiceReady()) {
        const DownloadState voices = Supervisor::shared().voices();
        return tell(onNote,
            voices.isComing() ? L("Setting up %d%%", voices.percent())
                              : voices.problem.value_or(L("Could not play a sample.")));
    }
    m_row = row;
    tell(onNote, language.provider == Provider::Apple ? QString() : L("Loading a sample…"));
    tell(onChange);
    const auto known = VoiceCatalog::shared().lookup(language.voice);
    VoiceSample::play(known ? known->second : VoiceOption { language.voice, {}, language.provider, 0, {}, {} },
        language.code, m_request.guard([this](bool isPlaying) { started(isPlaying); }),
        m_request.guard([this] { stop(); }));
}

void VoicePreview::started(bool isPlaying)
{
    m_isPlaying = isPlaying;
    if (!isPlaying)
        m_row.reset();
    tell(onNote, isPlaying ? QString() : L("Could not play a sample."));
    tell(onChange);
}

void VoicePreview::stop()
{
    if (!m_row)
        return;
    // VoiceSample::stop() calls the ended callback at once, so the request is renewed and the row
    // cleared first.
    m_request.renew();
    m_row.reset();
    VoiceSample::stop();
    if (!std::exchange(m_isPlaying, false))
        tell(onNote, QString());     // nothing is being loaded any more
    tell(onChange);
}

QString VoicePreview::symbol(int row) const
{
    return m_row != row ? "play.fill" : m_isPlaying ? "stop.fill" : "ellipsis";
}
