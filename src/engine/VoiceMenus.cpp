#include "engine/VoiceMenus.h"

#include <algorithm>

#include <QComboBox>
#include <QStandardItemModel>

#include "engine/VoiceCatalog.h"
#include "foundation/L10n.h"
#include "foundation/SystemVoices.h"

QString Providers::pickerHeading(Provider provider)
{
    return provider == Provider::Apple ? L("Apple voices") : L("Advanced voices");
}

namespace ProviderRegistry {

namespace {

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

void fill(QComboBox& popUp, const std::vector<VoiceOption>& voices, const QString& selecting)
{
    popUp.clear();
    const auto* items = qobject_cast<QStandardItemModel*>(popUp.model());
    for (const VoiceSection& section : sections(voices)) {
        if (section.heading) {
            popUp.addItem(*section.heading);
            items->item(popUp.count() - 1)->setEnabled(false);
        }
        for (const VoiceOption& voice : section.voices)
            popUp.addItem("  " + voice.label(), voice.id);
    }
    if (const int index = popUp.findData(selecting); index >= 0)
        popUp.setCurrentIndex(index);
}

std::optional<QString> selectedVoiceID(const QComboBox& popUp)
{
    const QVariant id = popUp.currentData();
    return id.isValid() ? std::optional(id.toString()) : std::nullopt;
}

std::vector<ReadAsItem> readAsItems(const std::vector<LanguagePref>& declared)
{
    std::vector<ReadAsItem> items;
    for (const LanguagePref& language : declared) {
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
        return !capability || !capability->needsExtra;
    case Provider::Apple:
        return appleVoiceInstalled;
    case Provider::Supertonic:
        return true;
    }
    return false;
}

}
