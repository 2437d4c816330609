#pragma once

#include <optional>
#include <vector>

#include "foundation/settings/Prefs.h"
#include "panel/controls/Alert.h"

// What the user is told about better voices for a language, and which one to take once they are there.
namespace BetterVoices {

using Codes = std::vector<QString>;

// The languages that can be read now.
Codes availableCodes();

// The offer after a language was added. The steps to a system voice depend on the generation of the system's settings.
inline constexpr int kOlderSettings = 15;
inline constexpr int kNewerSettings = 26;
std::optional<Alert> upgradeAlert(const VoiceUpgrade& upgrade, const QString& code, int generation = kOlderSettings,
    const Codes& among = availableCodes());
QStringList systemUpgradeSteps(const QString& code, const Codes& among, int generation);

// The question behind "Improve…", for a language that waits for a package.
Alert improveAlert(const LanguageCapability& language);

QString upgradeLanguageName(const QString& code);     // "English" for "en-AU"
QString upgradeStepName(const QString& code, const Codes& among);     // with its region where there are several

QString installingNote(const QString& code);
QString installedNote(const QString& code);

std::optional<VoiceOption> voiceAfterInstall(const LanguagePref& declared, const LanguageCapability& language);

}
