#pragma once

#include <optional>

#include <QString>

#include "foundation/settings/Prefs.h"

// Which languages can be typed while they are spoken. The takes of all others are pasted at the release.
namespace LiveDictation {

// Whether this computer can recognise speech as it comes.
bool isSupportedOS();

// Makes the dictation languages ready if `liveTyping` is on, and downloads the model that they need. Returns at once.
// Main thread only.
void prepare(const Prefs& prefs);

// The locale that a language is heard in; none until it is ready. Any thread.
std::optional<QString> locale(const QString& language);

}
