/*
 * Builds the voice and speed submenus as plain MenuItem values from the settings as they are now.
 * The ticks are worked out while building, so they hold only for a menu that is made anew. A
 * chosen entry writes back through the LiveSettings it holds by reference, which must outlive the
 * menu.
 */
#include "shell/status/ChoiceMenus.h"

#include "engine/VoiceCatalog.h"
#include "engine/VoiceMenus.h"
#include "foundation/settings/Speeds.h"
#include "reading/language/ReadingVoices.h"

MenuItem ChoiceMenus::voice(LiveSettings& settings, const QString& text)
{
    const std::vector<LanguagePref>& languages = settings.forReading()->languages;
    const LanguagePref language = ReadingVoices::pickerLanguage(text, languages);
    const auto voices = VoiceCatalog::shared().pickerOptions(language, languages.size() == 1);

    MenuItem menu { .title = L("Voice") };
    for (const ProviderRegistry::VoiceSection& section : ProviderRegistry::sections(voices)) {
        if (section.heading)
            menu.submenu.push_back(MenuItem::label(*section.heading));
        for (const VoiceOption& voice : section.voices) {
            // The id is copied into the action, because `voices` is gone by the time the entry is
            // clicked.
            menu.submenu.push_back({ .title = voice.label(),
                .action { { "chooseVoice", [&settings, id = voice.id] { settings.chooseVoice(id); } } },
                .checked = voice.id == language.voice });
        }
    }
    // StatusMenu::fill() draws an item with an empty submenu as a plain entry, so one disabled
    // line keeps this a submenu.
    if (menu.submenu.empty())
        menu.submenu.push_back(MenuItem::label(L("Still finding this Mac's voices…")));
    return menu;
}

MenuItem ChoiceMenus::speed(LiveSettings& settings)
{
    MenuItem menu { .title = L("Speed") };
    for (const double speed : kSpeeds) {
        // The tick needs an exact match: a stored speed that is not in kSpeeds leaves all entries
        // unticked.
        menu.submenu.push_back({ .title = speedTitle(speed),
            .action { { "chooseSpeed", [&settings, speed] { settings.chooseSpeed(speed); } } },
            .checked = speed == settings.forReading()->speed });
    }
    return menu;
}
