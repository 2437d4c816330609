#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "foundation/settings/Prefs.h"

// The settings file. Callable from any thread: loading with its repairs and saving exclude each other.
namespace PrefsStore {

const QString& dir();
const QString& path();

void save(const Prefs& prefs, const QString& file = path());

// The user's settings, repaired; with at least one language. Writes the file only when a repair must last.
Prefs load(const QString& file = path());

// Proposes a voice for a locale tag.
using VoiceFinder = std::function<std::optional<LanguagePref>(const QString& tag)>;

// Puts the system's language before an untouched English.
std::vector<LanguagePref> seededForMac(
    const std::vector<LanguagePref>& languages, const QString& systemLanguage, const VoiceFinder& voiceFor);

// Puts the interface language first, adding it when it is not declared.
std::vector<LanguagePref> promoting(
    const std::vector<LanguagePref>& languages, AppLanguage language, const VoiceFinder& voiceFor);

std::optional<LanguagePref> macVoice(const QString& tag);

}
