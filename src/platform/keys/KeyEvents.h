#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include <QString>

#include "platform/keys/KeyReceiver.h"
#include "platform/keys/KeyTap.h"
#include "platform/tasks/LoopThread.h"

namespace platform {

// A key to press and release in the program in front.
struct KeyStroke {
    Shortcut shortcut;
    int64_t userData = 0;
};

// Where keys come from, are taken and go to. Every event passes the listeners first, then the one who took its shortcut;
// only what nobody took reaches the program in front.
class KeyEvents {
public:
    // The desktop's keyboard; without any display a bus inside the program.
    static KeyEvents& shared();

    virtual ~KeyEvents() = default;

    LoopThread& thread() { return m_thread; }

    // Why there is no trust, if so. Any thread.
    virtual std::optional<QString> problem() const { return std::nullopt; }

    // The program in front.
    virtual std::unique_ptr<KeyReceiver> openReceiver(KeyTap::Handler handler) = 0;

    // As KeyPosting.h tells. Any thread but that of the taps.
    virtual bool type(const QString&) { return false; }
    virtual void prepareTyping(const QString&) { }
    virtual void awaitTyping() { }
    uint64_t userInputs() const { return m_userInputs; }
    bool voiceKeyIsAltGr() const { return m_voiceKeyIsAltGr; }
    bool hasLetters() const { return m_hasLetters; }

    // The rest runs on the thread of the taps.
    void add(KeyTap* tap);     // valid afterwards, unless another program holds its shortcut
    void remove(KeyTap* tap);
    bool isTaken(const Shortcut& shortcut) const { return taker(shortcut) != nullptr; }

    // Takes a shortcut from all other programs; false when one of them holds it.
    virtual bool grab(const Shortcut&) { return true; }
    virtual void ungrab(const Shortcut&) { }

    // False when this system has no such key.
    virtual bool post(const KeyStroke& stroke) = 0;
    virtual bool moveForUser(int64_t keyCode, bool down) = 0;
    virtual bool backspace() { return false; }

    virtual bool setVoiceKey(std::optional<int64_t>) { return true; }
    virtual void liftVoiceKey() { }

protected:
    void tellListeners(const KeyEvent& event);
    bool tellTaker(const KeyEvent& event);

    std::atomic<bool> m_voiceKeyIsAltGr = false;
    std::atomic<bool> m_hasLetters = true;

private:
    KeyTap* taker(const Shortcut& shortcut) const;

    LoopThread m_thread { "event-taps" };
    std::vector<KeyTap*> m_taps;
    std::atomic<uint64_t> m_userInputs = 0;
};

// None when no display answers.
std::unique_ptr<KeyEvents> openKeyEventsX11();
std::unique_ptr<KeyEvents> openKeyEventsInProcess();

// A window of its own that has the keyboard.
std::unique_ptr<KeyReceiver> openKeyReceiverX11(KeyTap::Handler handler);

}
