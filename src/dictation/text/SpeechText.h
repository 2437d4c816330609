#pragma once

#include <QString>

#include "foundation/settings/Prefs.h"

namespace SpeechText {

// Whether the recogniser heard anyone speak: for a noise it writes marks, or says in brackets what it was.
bool holdsWords(const QString& text);

// What the recogniser wrote, as it goes into the field: one line without fillers, with numbers, known terms and the
// user's replacements in their written form. Empty when nothing was said; a quiet call does not log why. Any thread.
QString clean(const QString& text, const Prefs& prefs, const QString& language = "en", bool quiet = false);

}
