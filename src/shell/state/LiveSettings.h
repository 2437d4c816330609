#pragma once

#include <functional>
#include <optional>

#include "foundation/settings/Prefs.h"
#include "shell/state/Watched.h"

// The one set of settings of the running program. Every change is saved.
class LiveSettings : public Watched<Prefs> {
public:
    LiveSettings(Prefs prefs, std::function<void(const Prefs&)> save);

    // What the user picks in any voice list: it replaces the declared entry of its language. An unknown one changes nothing.
    void chooseVoice(const QString& id);
    void chooseSpeed(double speed);

    // Never saved; each counts until the user picks another.
    void useForThisRun(const std::optional<QString>& voice, const std::optional<double>& speed);

    // The settings with this run's voice and speed, as they count for the panel's readings.
    const Watched<Prefs>& forReading() const { return m_forReading; }

    // A drag reports many frames: nobody is told of them, and the last one is saved a moment later.
    void rememberFrame(QString Prefs::*field, const QString& frame);
    void saveWaitingFrame();

private:
    void save();
    void deriveForReading();
    void preferEngineVoices();

    const std::function<void(const Prefs&)> m_save;
    std::optional<LanguagePref> m_runVoice;
    std::optional<double> m_runSpeed;
    Watched<Prefs> m_forReading;
    platform::Timer m_frameTimer;
    platform::Observations m_observations;
};
