/*
 * Sorts voices into headed sections for a picker and says which declared languages can be read at
 * this moment. The sections come from the voices passed in alone, while the language rows also ask
 * the shared catalog and the installed system voices. The decision itself sits in canSpeakNow,
 * which gets both answers as arguments and looks nothing up.
 */
#include "engine/VoiceMenus.h"

#include <algorithm>

#include "engine/VoiceCatalog.h"
#include "foundation/text/L10n.h"
#include "foundation/voices/SystemVoices.h"

QString Providers::pickerHeading(Provider provider)
{
    return provider == Provider::Apple ? L("Apple voices") : L("Advanced voices");
}

namespace ProviderRegistry {

namespace {

// An accent "British" gives "British" for an advanced voice but "Apple · British" for a system
// one, so the two kinds never share a section.
QString heading(const VoiceOption& voice)
{
    if (!voice.accent)
        return Providers::pickerHeading(voice.provider);
    return voice.provider == Provider::Apple ? L("Apple · %@", *voice.accent) : *voice.accent;
}

}

std::vector<VoiceSection> sections(const std::vector<VoiceOption>& voices)
{
    std::vector<VoiceOption> sorted = voices;
    // The sort must be stable: voices of one provider keep the order in which the caller gave
    // them.
    std::ranges::stable_sort(sorted, {}, [](const VoiceOption& voice) { return Providers::rank(voice.provider); });

    std::vector<VoiceSection> sections;
    for (const VoiceOption& voice : sorted) {
        auto section = std::ranges::find(sections, heading(voice), &VoiceSection::heading);
        if (section == sections.end())
            section = sections.insert(section, { heading(voice), {} });
        section->voices.push_back(voice);
    }
    if (sections.size() == 1)
        sections.front().heading.reset();
    return sections;
}

std::vector<ReadAsItem> readAsItems(const std::vector<LanguagePref>& declared)
{
    std::vector<ReadAsItem> items;
    for (const LanguagePref& language : declared) {
        // The voice is looked up for Apple languages alone; canSpeakNow ignores the flag for the
        // others.
        const bool installed = language.provider == Provider::Apple && installedAppleVoice(language.voice);
        const bool speaks = canSpeakNow(language, VoiceCatalog::shared().capability(language.code), installed);
        items.push_back({ language.code, menuName(language.code), speaks });
    }
    return items;
}

bool canSpeakNow(
    const LanguagePref& declared, const std::optional<LanguageCapability>& capability, bool appleVoiceInstalled)
{
    switch (declared.provider) {
    case Provider::Kokoro:
        // A language without a known capability counts as readable; only a known need for the
        // extra part rules it out.
        return !capability || !capability->needsExtra;
    case Provider::Apple:
        return appleVoiceInstalled;
    case Provider::Supertonic:
        return true;
    }
    return false;
}

}
