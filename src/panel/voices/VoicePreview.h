#pragma once

#include <functional>
#include <optional>

#include "foundation/settings/Prefs.h"
#include "platform/tasks/Lifetime.h"

// The one sample that a list of voices or languages plays: which row it belongs to, and how far it has come.
class VoicePreview {
public:
    ~VoicePreview();

    std::function<void()> onChange;
    std::function<void(const QString& text)> onNote;

    // Stops the row's sample when it plays, else starts it in place of any other.
    void toggle(int row, const LanguagePref& language);
    void stop();

    // What the row's button shows.
    QString symbol(int row) const;

private:
    void started(bool isPlaying);

    std::optional<int> m_row;
    bool m_isPlaying = false;     // else it is being loaded
    platform::Lifetime m_request;
};
