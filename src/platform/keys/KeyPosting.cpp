/*
 * Passes requests on to the shared KeyEvents. Single keys and the voice key go through
 * `onTapThread`, which waits for the result; typing is called directly, and the last three
 * questions read atomics, so they need neither that thread nor trust.
 */
#include "platform/keys/KeyPosting.h"

#include "platform/keys/KeyEvents.h"
#include "platform/keys/Trust.h"

namespace platform {

namespace {

bool onTapThread(const std::function<bool(KeyEvents&)>& task)
{
    // Stays false without trust, since the task then does not run.
    bool isDone = false;
    if (isTrusted())
        KeyEvents::shared().thread().runAndWait([&] { isDone = task(KeyEvents::shared()); });
    return isDone;
}

}

bool pressKey(int64_t keyCode, uint64_t flags, int64_t userData)
{
    return onTapThread([&](KeyEvents& events) { return events.post({ { keyCode, flags }, userData }); });
}

bool moveKey(int64_t keyCode, bool down)
{
    return onTapThread([&](KeyEvents& events) { return events.moveForUser(keyCode, down); });
}

bool typeText(const QString& text)
{
    // Stays on the caller's thread, because typing on X11 itself hands its presses to the thread
    // of the taps and waits for them.
    return isTrusted() && KeyEvents::shared().type(text);
}

bool pressBackspace()
{
    return onTapThread(&KeyEvents::backspace);
}

void prepareTyping(const QString& text)
{
    if (isTrusted())
        KeyEvents::shared().prepareTyping(text);
}

void awaitTyping()
{
    if (isTrusted())
        KeyEvents::shared().awaitTyping();
}

bool setVoiceKey(std::optional<int64_t> keyCode)
{
    return onTapThread([&](KeyEvents& events) { return events.setVoiceKey(keyCode); });
}

void liftVoiceKey()
{
    onTapThread([](KeyEvents& events) {
        events.liftVoiceKey();
        return true;
    });
}

bool voiceKeyIsAltGr()
{
    return KeyEvents::shared().voiceKeyIsAltGr();
}

bool keyboardHasLetters()
{
    return KeyEvents::shared().hasLetters();
}

uint64_t userInputs()
{
    return KeyEvents::shared().userInputs();
}

}
