#pragma once

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include <QString>

#include "foundation/voices/VoiceModel.h"
#include "platform/sound/SystemVoices.h"

namespace ProviderRegistry {

// The system's installed voices by language tag, the best first. Read afresh at each call; any thread.
std::map<QString, std::vector<VoiceOption>> appleVoices(
    const std::vector<platform::SystemVoice>& installed = platform::systemVoices());

// The best system voice for a tag: of exactly that language and region, else of the language.
std::optional<QString> bestAppleVoice(
    const QString& tag, const std::vector<platform::SystemVoice>& installed = platform::systemVoices());

// Whether the system offers better voices for the tag to download.
bool offersAppleUpgrade(const QString& tag);

// The installed voice with exactly that identifier.
std::optional<VoiceOption> installedAppleVoice(const QString& identifier);
std::optional<QString> installedAppleVoiceLanguage(const QString& identifier);

// The engine's voice for a language as its last saved list names it: language tag and voice id.
std::optional<std::pair<QString, QString>> cachedKokoroVoice(const QString& languagePrefix);

}
