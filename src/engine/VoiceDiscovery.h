#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include <QString>

#include "foundation/voices/VoiceModel.h"
#include "platform/tasks/SerialQueue.h"

// Which languages can be read, and with which voices: those of the speech engine and those of the system.
namespace ProviderRegistry {

struct Discovery {
    std::vector<LanguageCapability> languages;     // by preferred provider, then name
    bool usedCache = false;     // the engine's part is its last saved list
};

// The system's voices read no kanji: those of Japanese are left out while the engine has one.
bool isJapanese(const QString& tag);

// Asks the engine, for at most so many seconds, else its saved list. Blocks: never on the main thread.
Discovery discover(double timeout = 5);

// The same in the background; `done` runs on the main thread.
void discoverAsync(std::function<void(const Discovery&)> done);

// One language with the voices of both kinds: in their order, with the provider that reads it best.
LanguageCapability capability(const QString& code, const QString& name, const std::vector<VoiceOption>& engine,
    const std::vector<VoiceOption>& apple, const std::optional<QString>& extra, bool hasUpgrade,
    const LanguageParts& kokoroTimed = kokoroTimedLanguages());

// The languages ("en") that the engine serves with Supertonic voices, by its last list. Any thread.
std::set<QString> supertonicLanguages();

// For checks: how many background discoveries have finished, and a gate that each then waits at before it reports.
int discoveries();
void setTestGate(const std::optional<platform::Signal>& gate);

}
