#include "connect_ui/pill/ConnectPillModel.h"

#include <algorithm>
#include <cmath>

#include "connect/sessions/ConnectSessionController.h"
#include "connect_ui/ShownText.h"
#include "foundation/settings/Speeds.h"
#include "foundation/text/L10n.h"

ConnectPillModel ConnectPillModel::of(ConnectSessionController& session)
{
    const ConnectConnection& client = session.owner();
    const auto length = double(session.assembler().utf16Length());
    const std::optional<LanguagePref> language = session.voiceLanguage();
    return { .phase = session.phase(),
        .rate = session.rate(),
        .sentence = session.currentSentence(),
        .sentenceCount = session.sentenceCount(),
        .progress = length > 0 ? std::clamp(double(session.position()) / length, 0.0, 1.0) : 0,
        .appName = ShownText::name(client.clientName, client.clientId),
        .appPath = client.identity ? client.identity->bundlePath : std::nullopt,
        .clientPid = client.peerPid(),
        .voiceID = language ? std::optional(language->voice) : std::nullopt };
}

QString ConnectPillModel::playLabel() const
{
    return isAtRest() ? L("Play") : L("Pause");
}

QString ConnectPillModel::rateTitle() const
{
    return speedTitle(std::round(rate * 100) / 100);
}

const std::vector<double>& ConnectPillModel::rateSteps()
{
    static const std::vector<double> steps = [] {
        std::vector<double> allowed;
        std::ranges::copy_if(kSpeeds, std::back_inserter(allowed),
            [](double speed) { return speed >= ConnectLimits::kMinRate && speed <= ConnectLimits::kMaxRate; });
        return allowed;
    }();
    return steps;
}

QStringList ConnectVoiceChoices::ids() const
{
    QStringList ids;
    for (const auto& section : sections)
        for (const VoiceOption& voice : section.voices)
            ids += voice.id;
    return ids;
}
