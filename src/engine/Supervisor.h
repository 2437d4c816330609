#pragma once

#include <memory>
#include <mutex>
#include <optional>

#include <QString>

#include "engine/EngineState.h"
#include "foundation/DownloadState.h"
#include "platform/tasks/Notifications.h"
#include "platform/tasks/SerialQueue.h"

class WhisperEngine;

// Posted on the main thread, with the supervisor as sender, whenever one of its states changes.
inline const QString kEngineStateChanged = QStringLiteral("QuorvaneEngineStateChanged");

// Knows how the two engines fare that the user may wait for: the one that reads and the one that takes dictation.
// Any thread unless it says otherwise.
class Supervisor {
public:
    static Supervisor& shared();

    Supervisor();
    ~Supervisor();

    // Keeps the settings that the speech engine holds and the program's own in step: EngineSettings.h.
    class EngineSettings;

    WhisperEngine& whisper() const { return *m_whisper; }
    WhisperEngine& smallWhisper() const { return *m_smallWhisper; }     // tells languages while a take is recorded

    EngineState reading() const;
    EngineState dictation() const;
    std::optional<InstallProgress> installProgress() const;

    // The one text to show about both engines.
    std::optional<QString> statusLine() const;

    bool isInstalled() const;

    // The speech engine with all of its voices.
    DownloadState voices() const;

    // These block for as long as it takes: never on the main thread. The reason of a failure is in the state, or
    // in `voices`.
    bool install();
    bool prepareReading();
    bool prepareDictation();

    // Returns at once. Without the model the state tells why.
    bool hasDictationModel();

    // Loads the dictation model in the background when it is needed and there.
    void prewarmDictation();

    // Has the dictation engine make, in the background, what it gets faster by. After a download that happens by itself.
    // Main thread only.
    void speedUpDictation();

    // Frees the dictation models. The speech engine keeps running and ends by itself.
    void shutdown();

private:
    template <typename Value> void change(Value& field, const Value& value);
    void downloadChanged();

    const std::unique_ptr<WhisperEngine> m_whisper;
    const std::unique_ptr<WhisperEngine> m_smallWhisper;
    mutable std::mutex m_mutex;
    EngineState m_reading;
    EngineState m_dictation;
    std::optional<InstallProgress> m_installProgress;
    platform::SerialQueue m_work;
    platform::SerialQueue m_speedingUp { "com.quorvane.whisper.speedup" };
    bool m_isSpedUp = false;     // also true when it was tried in vain
    platform::Observation m_download;
};
