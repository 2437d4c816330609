#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "foundation/voices/VoiceModel.h"

namespace Providers {

QString pickerHeading(Provider provider);     // "Apple voices", "Advanced voices"

}

// What menus show of voices and languages. Main thread.
namespace ProviderRegistry {

struct VoiceSection {
    std::optional<QString> heading;     // none when there is only one section
    std::vector<VoiceOption> voices;
};
std::vector<VoiceSection> sections(const std::vector<VoiceOption>& voices);

struct ReadAsItem {
    QString code;
    QString name;
    bool speaks = false;     // can be read with its declared voice right now

    bool operator==(const ReadAsItem&) const = default;
};
std::vector<ReadAsItem> readAsItems(const std::vector<LanguagePref>& declared);

bool canSpeakNow(
    const LanguagePref& declared, const std::optional<LanguageCapability>& capability, bool appleVoiceInstalled);

}
