#pragma once

#include <deque>
#include <functional>
#include <memory>

#include "dictation/keys/HotkeyMonitor.h"
#include "dictation/keys/VoiceKeyGestures.h"
#include "dictation/live/LiveTakes.h"
#include "dictation/take/AudioRecorder.h"
#include "dictation/take/LanguageWatch.h"
#include "dictation/take/TakeSettling.h"
#include "dictation/take/WritingAhead.h"
#include "platform/desktop/Clipboard.h"
#include "platform/tasks/SerialQueue.h"

// Takes dictation, from the press of the voice key to the text in the field. A take may begin while those before it are
// still settled; they land in their order. Making it touches no device. Main thread only; so are its callbacks.
class DictationController {
public:
    static constexpr float kSilenceThreshold = 0.2F;     // a take that never gets louder holds no speech

    DictationController();

    std::function<Prefs()> prefs = [] { return Prefs(); };

    std::function<void(bool)> onActive;     // whether a take is recorded
    std::function<void()> onWithdrawn;     // after `onActive(false)`, when it was a tap or a chord and no take
    std::function<void(float)> onLevel;
    std::function<void(bool)> onSettling;     // whether takes are worked on after their end
    std::function<void(const QString& text)> onInserted;
    std::function<void()> onLeftOnClipboard;     // after `onInserted`: the program in front has not taken the text
    std::function<void(const QString& message)> onError;
    std::function<void(const QString& message)> onTrouble;     // after `onError`, when more than another try is needed
    std::function<void()> onRead;     // a double tap
    std::function<void()> onCancelRead;     // after `onRead`, when the double tap became a triple tap
    std::function<void(const QString& line, const std::optional<QString>& redoneAs)> onTripleTap;
    std::function<void(const KeyCombo&)> onKeyTaken;     // another program gets the voice key as well

    // Begins to follow the voice key; false without trust. A take that runs when that ends is ended as by a release.
    bool arm();
    void disarm();

    // Begin and end a take without the voice key.
    void directPress();
    void directRelease();

    // `redo` decodes the last take again and puts it at the caret; it does nothing while a take is recorded or settled.
    QStringList redoLanguages() const;
    void redo(const QString& language);

    // The last take could not be pasted.
    bool waitingOnClipboard() const { return m_waitingOnClipboard; }
    void clearWaitingOnClipboard() { m_waitingOnClipboard = false; }

    // Puts the text into the history, in place of `replacing`, and pastes it if there is a `paste`.
    void land(const QString& text, LiveSession::Outcome outcome, const std::optional<RetainedTake::Landed>& paste,
        const std::optional<QString>& replacing, bool trusted, platform::Clipboard& clipboard);

    // A key that also reads loads no model for someone who never dictates.
    static bool prewarmsAtPress(const Prefs& prefs) { return prefs.separateShortcuts || prefs.triedDictation; }

    // For checks and simulations.
    void simulate(VoiceKeyEvent event) { keyMoved(event); }
    void simulateTypedKey(int64_t keyCode) { m_monitor.simulate({ .keyCode = keyCode, .characters = {} }); }
    void simulateClick() { m_monitor.simulate({ .type = platform::KeyEvent::Type::LeftMouseDown, .characters = {} }); }
    void setGestureLogging(bool on) { m_gestures.logs = on; }
    std::optional<QString> simulatedAudio;     // a file that takes are recorded from
    bool simulatedAudioDelivered() const { return m_recorder.simulatedDelivered(); }
    std::shared_ptr<SimulatedField> simulatedField;
    std::shared_ptr<SimulatedField> simulatedRecognisers;     // takes the live text in place of the real field
    // A field, and the text that is heard live.
    std::optional<std::pair<std::shared_ptr<SimulatedField>, QString>> simulatedLive;
    std::function<void(LiveSession::Outcome)> onOutcome;
    double testDecodeStall = 0;     // seconds

    // While it is set, takes end here and in the simulated field: no keys, no clipboard, no history.
    std::function<void(const QString& text, const QString& language, const std::optional<LanguageSwitch::Parts>&)>
        onDryRun;

private:
    using Takes = std::deque<std::shared_ptr<Take>>;

    // From the press to the release: DictationController.cpp
    void keyMoved(VoiceKeyEvent event);
    void pressMeant();
    void perform(VoiceKeyAction action);
    void beginBuffering();
    void commitTake();
    void endTake();
    void inputLost();
    bool dropTake();
    void tripleTapped();
    void redo(const QString& language, const std::optional<RetainedTake::Landed>& takesBack);
    bool isBusy() const { return m_take || !m_settling.empty(); }

    // While the key is held: DictationLive.cpp
    void readContext();
    void rememberField();
    void beginLive();
    void followLanguages(LiveSession& session);
    void takeLiveTextBack(const LiveTakes::Session& session);

    // From the release to the landing: DictationLanding.cpp
    void settle(const std::shared_ptr<Take>& take);
    void settleFirst();
    void settled(const Take& take, const TakeSettling::Settled& result);
    void watchOver(const std::shared_ptr<Take>& take);
    void leftOnClipboard();
    void stopShowing(const std::shared_ptr<Take>& take);
    void reportTrouble(const QString& message);
    void warn(const QString& message);

    HotkeyMonitor m_monitor;
    VoiceKeyGestures m_gestures;
    AudioRecorder m_recorder;
    std::optional<QString> m_refusal;     // why the recorder did not start at this press
    std::shared_ptr<Take> m_take;     // the take that is being recorded
    std::optional<LanguageWatch> m_watch;
    std::optional<WritingAhead> m_ahead;
    LiveTakes m_live;

    Takes m_settling;     // ended takes in their order; the first one is being decoded
    Takes m_shown;     // those that the user is still shown as being worked on
    std::optional<QString> m_sticky;     // the language of the last take that had a declared one
    std::optional<RetainedTake> m_retained;
    const std::shared_ptr<InsertionMemory> m_memory = std::make_shared<InsertionMemory>();
    bool m_waitingOnClipboard = false;

    platform::SerialQueue m_queue { "com.quorvane.dictation" };
    platform::Observation m_tapsDropped;
    platform::Lifetime m_lifetime;
};
