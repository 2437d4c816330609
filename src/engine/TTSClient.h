#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <variant>
#include <vector>

#include <sys/types.h>

#include <QString>

#include "engine/EngineState.h"
#include "foundation/text/TimedText.h"

// The program's client of the speech engine, a process of its own. Any thread unless it says otherwise.
namespace TTSClient {

struct Speech {
    QString audioPath;     // a WAV file; the caller removes it
    std::vector<TimedText> words;     // empty when the engine sent none
};

struct Failure {
    enum class Kind { Unreachable, NoSuchVoice, Refused, Cancelled };

    Kind kind = Kind::Refused;
    QString reason;
};

// Renders a text with an engine voice. Blocks for as long as the engine takes; one that has died or is frozen is
// replaced.
[[nodiscard]] std::variant<Speech, Failure> synthesize(
    const QString& text, const QString& voice, const std::stop_token& stop = {});

bool isUp();     // the engine answers
bool isVoiceReady();     // some engine voice can speak
bool isSetupComplete();     // all of them can
bool isInstalled();

// The process that a pid file names, when it runs.
std::optional<pid_t> livePid(const QString& file);
std::optional<pid_t> enginePid();     // of the running engine

// Both block for seconds to minutes: never on the main thread. Calls from several threads share one start and one
// installation.
bool ensureRunning();     // installs first when nothing is installed; true when the engine answers
bool install();

// Why the last installation of this run stopped, for the user; none while one runs.
std::optional<QString> setupProblem();

// Set once, by the supervisor, before the first start; called on the main thread.
extern std::function<void(const EngineState&)> onStatus;
extern std::function<void(const std::optional<InstallProgress>&)> onInstallProgress;     // none: the setup has ended

}
