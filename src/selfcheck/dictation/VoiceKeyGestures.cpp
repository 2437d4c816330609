/*
 * Plays short scripts of key events into the gesture handler and compares the resulting actions
 * with the expected list, in order and number. Each case builds its own settings, handler and list
 * of actions, so no half-finished gesture reaches the next one.
 */
#include "dictation/keys/VoiceKeyGestures.h"

#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

// What the settings, chords and a lost keyboard make of the machine's actions.
void Suites::voiceKeyGestures()
{
    using enum VoiceKeyAction;
    struct Case {
        const char* name;
        QString use;
        QString steps;     // press, hold elapsed, release, other key, finish
        VoiceKeyMachine::Actions expected;
    };
    // In "phor" the press starts the buffer, the elapsed hold commits the take, the other key
    // discards it, and the release adds nothing. In "porpr" the second press and release leave a
    // committed take open, as toggle use wants.
    const Case cases[] = {
        { "two quick chords are no double tap", "one key", "porpor",
            { BeginBuffering, DiscardBuffer, BeginBuffering, DiscardBuffer } },
        { "a slow chord discards its take", "separate", "phor", { BeginBuffering, CommitTake, DiscardTake } },
        { "a chord leaves no toggled take", "separate toggle", "porpr",
            { BeginBuffering, CommitTake, DiscardTake, BeginBuffering, CommitTake } },
        { "a key during a toggled take is no chord", "separate toggle", "prop",
            { BeginBuffering, CommitTake, EndTakeAndInsert } },
        { "a take ends when its release cannot be seen", "separate", "phfr",
            { BeginBuffering, CommitTake, EndTakeAndInsert } },
        { "so does a press that is no take yet", "one key", "pfhr", { BeginBuffering, DiscardTake } },
        { "with dictation off only the double tap is left", "one key off", "phrprprpr", { ToggleRead } },
        { "also after a hold in toggle use", "one key toggle off", "phrprpr", { ToggleRead } },
    };
    for (const auto& [name, use, steps, expected] : cases) {
        Prefs prefs;
        // A word missing from the use has a meaning too: one shared key, dictation by holding,
        // dictation switched on.
        prefs.separateShortcuts = use.contains("separate");
        prefs.toggleDictation = use.contains("toggle");
        prefs.dictationEnabled = !use.contains("off");
        VoiceKeyMachine::Actions found;
        VoiceKeyGestures gestures([&] { return prefs; }, [&](VoiceKeyAction action) { found.push_back(action); });
        for (const QChar step : steps) {
            if (step == 'o')
                gestures.otherInput();
            else if (step == 'f')
                gestures.finish();
            else
                gestures.handle(step == 'p' ? VoiceKeyEvent::Press
                        : step == 'r'       ? VoiceKeyEvent::Release
                                            : VoiceKeyEvent::HoldElapsed);
        }
        UnitTests::check(name, found == expected, [&] { return names(found); });
    }
}
