#pragma once

#include <cstdint>
#include <optional>

#include <QString>

// Keys for the program in front. Keys that the user holds meanwhile do not count for them. Any thread.
namespace platform {

// The `userData` of every key that the program presses for its user.
inline constexpr int64_t kOwnKey = 0x51564B59;

// Presses and releases a key with exactly these modifiers (KeyFlag). `userData` reaches the program's own taps with the
// events. False without trust.
bool pressKey(int64_t keyCode, uint64_t flags, int64_t userData = 0);

// Presses or releases a key in the user's place: it counts as held by the user in between.
bool moveKey(int64_t keyCode, bool down);

// Types exactly this text, whatever the layout, Caps Lock or input method. False when no key went out. It may wait for
// the program in front, so the main thread cannot type into a window of its own without a delay.
bool typeText(const QString& text);
bool pressBackspace();

// Typing characters for the first time is slow, however many they are: this gets those of a text ready in one go.
void prepareTyping(const QString& text);

// Returns once the program in front has read all keys so far, or after 0.3 s.
void awaitTyping();

// The key that the user holds while the program types. It then opens no menu, does not repeat and modifies nothing that
// is typed. False when another program or the desktop has taken that key.
bool setVoiceKey(std::optional<int64_t> keyCode);

// From now until it is pressed again the voice key counts as up for all other programs. Its release is heard all the same.
void liftVoiceKey();

// Whether the voice key, when it was last pressed, was the one that the layout types third characters with.
bool voiceKeyIsAltGr();

// Whether any layout of the user has the Latin letters. Without them most programs know no Ctrl+V.
bool keyboardHasLetters();

// How many keys and clicks of the user the taps have been told of.
uint64_t userInputs();

}
