#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include <QString>

#include "engine/TTSClient.h"
#include "platform/SerialQueue.h"

class WhisperEngine;

// Posted on the main thread, with the supervisor as sender, whenever one of its states changes.
inline const QString kEngineStateChanged = QStringLiteral("QuorvaneEngineStateChanged");

struct EngineState {
    enum class Kind { Idle, Installing, Warming, Ready, Failed };

    Kind kind = Kind::Idle;
    QString text;           // for the user; empty when idle or ready

    static EngineState idle() { return {}; }
    static EngineState ready() { return { Kind::Ready, {} }; }
    static EngineState installing(const QString& text) { return { Kind::Installing, text }; }
    static EngineState warming(const QString& text) { return { Kind::Warming, text }; }
    static EngineState failed(const QString& text) { return { Kind::Failed, text }; }

    bool isReady() const { return kind == Kind::Ready; }
    std::optional<QString> message() const;

    bool operator==(const EngineState&) const = default;
};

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

    EngineState reading() const;
    EngineState dictation() const;
    std::optional<TTSClient::InstallProgress> installProgress() const;

    // The one text to show about both engines.
    std::optional<QString> statusLine() const;

    bool isInstalled() const;

    // These block for as long as it takes: never on the main thread. The reason of a failure is in the state.
    bool install();
    bool prepareReading();
    bool prepareDictation();

    // Loads the dictation model in the background when it is needed and there.
    void prewarmDictation();

    // Frees the dictation model. The speech engine keeps running and ends by itself.
    void shutdown();

    // Called on the main thread at every change, where they are also set.
    std::function<void(const std::optional<QString>& statusLine)> onStatus;
    std::function<void()> onChange;

private:
    template <typename Value> void change(Value& field, const Value& value);
    void publish();

    const std::unique_ptr<WhisperEngine> m_whisper;
    mutable std::mutex m_mutex;
    EngineState m_reading;
    EngineState m_dictation;
    std::optional<TTSClient::InstallProgress> m_installProgress;
    platform::SerialQueue m_work;
};
