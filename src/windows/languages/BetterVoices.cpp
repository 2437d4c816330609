/*
 * Words the offers that lead a user from a plain voice to a better one, and picks the voice to
 * take after a download. It shows nothing and keeps no state: callers get alerts, notes or a voice
 * back and act on them. The in-app way runs from an offer through the two download notes to
 * voiceAfterInstall, while the system way ends in numbered steps that the user follows by hand.
 */
#include "windows/languages/BetterVoices.h"

#include <algorithm>

#include "engine/VoiceCatalog.h"

namespace BetterVoices {

Codes availableCodes()
{
    Codes codes;
    for (const LanguageCapability& language : VoiceCatalog::shared().capabilities())
        if (language.isAvailable())
            codes.push_back(language.code);
    return codes;
}

// InApp and System each yield an alert, None yields nothing, so callers rule out None before they
// dereference the result.
std::optional<Alert> upgradeAlert(const VoiceUpgrade& upgrade, const QString& code, int generation, const Codes& among)
{
    const QString name = upgradeLanguageName(code);
    switch (upgrade.kind) {
    case VoiceUpgrade::Kind::InApp:
        // Buttons are answered by position: callers take 0 as consent, so the accepting one has to
        // stay first.
        return Alert { L("Quorvane can download a better %@ voice", name),
            L("Quorvane's own %@ voices sound more natural than the one this language uses now, and Quorvane switches "
              "to one once they are downloaded. This may take a few minutes.",
                name),
            { L("Download"), L("Not Now") } };
    case VoiceUpgrade::Kind::System:
        return Alert { L("A better %@ voice is available", name),
            L("macOS has a higher-quality %@ voice as a free download. To get it:", name) + "\n\n"
                + systemUpgradeSteps(code, among, generation).join('\n'),
            { L("Open System Settings…"), L("Not Now") } };
    case VoiceUpgrade::Kind::None:
        break;
    }
    return std::nullopt;
}

QStringList systemUpgradeSteps(const QString& code, const Codes& among, int generation)
{
    QStringList steps;
    if (generation < kNewerSettings) {
        steps = { L("In Spoken Content, open the menu next to System voice"), L("Choose Manage Voices…"),
            L("Find %@ and download a voice marked Enhanced or Premium", upgradeStepName(code, among)) };
    } else {
        steps = { L("In Read & Speak, click ⓘ next to System voice"),
            L("Choose %@ on the left, or search for it", upgradeLanguageName(code)),
            L("In the %@ section, click the download icon next to a voice marked Enhanced or Premium",
                ProviderRegistry::displayName(code)) };
    }
    steps += L("Then pick it in Quorvane's voice menu");
    // Numbering comes last so that the closing step is counted too: for generation 15 as for 26,
    // four steps get "1. " to "4. ".
    for (qsizetype i = 0; i < steps.size(); i++)
        steps[i].prepend(QString::number(i + 1) + ". ");
    return steps;
}

Alert improveAlert(const LanguageCapability& language)
{
    return { L("Install better %@ voices?", language.name),
        L("%1$@ currently uses a macOS voice. Downloading %2$@ enables %3$d higher-quality voices. This may take a few "
          "minutes.",
            language.name, language.needsExtra.value_or(QString()),
            std::ranges::count(language.voices, Provider::Kokoro, &VoiceOption::provider)),
        { L("Install"), L("Cancel") } };
}

QString upgradeLanguageName(const QString& code)
{
    return ProviderRegistry::shortName(code);
}

QString upgradeStepName(const QString& code, const Codes& among)
{
    // The list may hold the code itself, which is no sibling. With "en-AU" and "en-US" both listed
    // as one language, the region is named; with "en-AU" alone, the short name is enough.
    const bool hasSiblings = std::ranges::any_of(
        among, [&](const QString& other) { return other != code && ProviderRegistry::isSameLanguage(other, code); });
    return hasSiblings ? ProviderRegistry::displayName(code) : upgradeLanguageName(code);
}

QString installingNote(const QString& code)
{
    return L("Downloading %@ voices…", upgradeLanguageName(code));
}

QString installedNote(const QString& code)
{
    return L("%@ voices installed.", upgradeLanguageName(code));
}

std::optional<VoiceOption> voiceAfterInstall(const LanguagePref& declared, const LanguageCapability& language)
{
    // Nothing changes if the language already uses Kokoro, still waits for its package, or has a
    // lower timing with Kokoro than with its present provider. Equal timing does not block the
    // switch.
    if (declared.provider == Provider::Kokoro || language.needsExtra
        || language.timing(Provider::Kokoro) < language.timing(declared.provider))
        return std::nullopt;
    const std::vector<VoiceOption> voices = language.usableVoices();
    const auto first = std::ranges::find(voices, Provider::Kokoro, &VoiceOption::provider);
    return first == voices.end() ? std::nullopt : std::optional(*first);
}

}
