#pragma once

#include <functional>
#include <memory>

#include <QStringList>

#include "foundation/keys/KeyCombo.h"
#include "platform/tasks/Lifetime.h"
#include "platform/tasks/MainLoop.h"

// Lets a check work the windows of first use. The check puts the files cmd.1, cmd.2, … into the folder that
// QUORVANE_UI_DRIVER names, each whole at once, with one command whose fields are separated by tabs:
//     state
//     shot PATH [WINDOW]
//     click TITLE [ORDINAL]
//     key read|esc
//     hold-voice SECONDS SOUND
// Each is answered in res.1, res.2, …: "ok" or "error: …", then lines of "key=value" about what is on the screen.
// QUORVANE_UI_DRIVER_BREAK, "agree" or "shot:NAME", makes that fail on purpose, to show that a check notices.
class UIDriver {
public:
    // None in a release build, or when no folder is named.
    static std::unique_ptr<UIDriver> startIfAsked();

    UIDriver(const QString& folder, const QString& breakage);

    std::function<QStringList()> appState = [] { return QStringList(); };
    std::function<void(const QString& file)> useAudio;     // in place of the microphone, from the next take on
    std::function<KeyCombo()> readShortcut = KeyCombo::defaultRead;
    std::function<KeyCombo()> voiceKey = KeyCombo::defaultVoice;

private:
    using Done = std::function<void(const QString& result)>;

    void poll();
    void run(const QStringList& fields, const Done& done);
    QString shot(const QString& path, const QString& windowName) const;
    QString key(const QString& name) const;
    void holdVoice(const QString& seconds, const QString& file, const Done& done);
    void reply(int number, const QString& result);

    const QString m_folder;
    const QString m_breakage;
    int m_next = 1;
    bool m_busy = false;
    platform::RepeatingTimer m_timer;
    platform::Lifetime m_lifetime;
};
