#pragma once

#include <optional>
#include <vector>

#include "connect/ConnectModel.h"
#include "engine/VoiceMenus.h"

class ConnectSessionController;

// What the pill shows of a session.
struct ConnectPillModel {
    SessionPhase phase = SessionPhase::Loading;
    double rate = 1;
    size_t sentence = 0;
    size_t sentenceCount = 0;     // so far
    double progress = 0;     // 0 to 1
    QString appName {};
    std::optional<QString> appPath {};     // the file of its desktop entry
    std::optional<pid_t> clientPid {};
    std::optional<QString> voiceID {};

    static ConnectPillModel of(ConnectSessionController& session);

    bool live() const { return phase != SessionPhase::Ended; }
    bool playEnabled() const { return live(); }
    bool canStop() const { return live(); }
    bool canPrevious() const { return live() && sentenceCount > 0; }     // the first sentence begins again
    bool canNext() const { return live() && sentence + 1 < sentenceCount; }
    bool canChangeVoice() const { return live() && voiceID; }

    bool showsSpinner() const { return phase == SessionPhase::Loading; }
    bool isAtRest() const { return phase == SessionPhase::Paused || !live(); }
    QString playSymbol() const { return isAtRest() ? "play.fill" : "pause.fill"; }
    QString playLabel() const;
    QString rateTitle() const;

    static const std::vector<double>& rateSteps();

    bool operator==(const ConnectPillModel&) const = default;
};

// What the pill's voice menu offers.
struct ConnectVoiceChoices {
    std::vector<ProviderRegistry::VoiceSection> sections;
    QString current;
    std::optional<QString> language;     // whose voice it changes; none when the session has only one

    QStringList ids() const;
};
