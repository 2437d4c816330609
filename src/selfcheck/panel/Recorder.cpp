/*
 * Feeds a shortcut recorder with synthetic clicks and key events and compares the label it
 * captures and whether it still records afterwards. A table drives a fresh recorder per case
 * through click, press and release; a last recorder is given a shortcut from outside while it is
 * recording.
 */
#include <QApplication>
#include <QKeyEvent>

#include <linux/input-event-codes.h>

#include "panel/controls/ShortcutRecorder.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

using Mode = ShortcutRecorder::Mode;

// A key as X11 reports it, 8 above the input event code.
struct Press {
    uint32_t inputCode;
    int key;
    Qt::KeyboardModifiers modifiers = Qt::NoModifier;
};

void send(QObject& receiver, QEvent::Type type, const Press& press)
{
    // The scan code is set beside the Qt key, as a Qt key does not always tell the left from the
    // right key of a pair: the label "Right ⌥" names a side.
    QKeyEvent event(type, press.key, press.modifiers, press.inputCode + 8, 0, 0);
    QApplication::sendEvent(&receiver, &event);
}

}

// What a recorder makes of a click and one key, pressed and let go.
void Suites::shortcutRecorder()
{
    struct Case {
        const char* name;
        Mode mode;
        Press press;
        const char* captured;
        bool goesOn;
    };
    const Case cases[] = {
        { "a combination is recorded with its modifiers", Mode::Combination,
            { KEY_K, Qt::Key_K, Qt::AltModifier | Qt::ShiftModifier }, "⌥⇧K", false },
        { "a function key makes a combination, too", Mode::Combination, { KEY_F5, Qt::Key_F5, Qt::MetaModifier }, "⌘F5",
            false },
        { "and needs no modifier", Mode::Combination, { KEY_F5, Qt::Key_F5 }, "F5", false },
        { "a letter with Shift is none: it is typed", Mode::Combination, { KEY_K, Qt::Key_K, Qt::ShiftModifier }, "",
            true },
        { "a letter alone is no combination, and the recording goes on", Mode::Combination, { KEY_K, Qt::Key_K }, "",
            true },
        { "a modifier is recorded as it goes down", Mode::SingleKey, { KEY_RIGHTALT, Qt::Key_AltGr }, "Right ⌥",
            false },
        { "a letter cannot be held to talk", Mode::SingleKey, { KEY_K, Qt::Key_K }, "", true },
        { "Esc ends a recording without a shortcut", Mode::Combination, { KEY_ESC, Qt::Key_Escape }, "", false },
    };
    for (const auto& [name, mode, press, expected, goesOn] : cases) {
        // Labels are appended, not assigned, so a key captured both on its press and on its
        // release would show up as "F5F5" and fail.
        QString captured;
        ShortcutRecorder recorder(mode);
        recorder.onCapture = [&](const KeyCombo& combo) { captured += combo.label; };
        recorder.click();
        send(recorder, QEvent::KeyPress, press);
        send(recorder, QEvent::KeyRelease, press);
        check(name, captured == QString(expected) && recorder.isRecording() == goesOn,
            [&] { return captured + (recorder.isRecording() ? ", recording" : ", idle"); });
    }

    ShortcutRecorder recorder(Mode::Combination);
    recorder.click();
    recorder.set(KeyCombo::defaultVoice());
    // set must not replace the recording prompt, so the text may not yet be the new shortcut's
    // label. Only after the second click ends the recording is that label expected.
    const bool promptStays = recorder.text() != KeyCombo::defaultVoice().displayLabel();
    recorder.click();
    check("a shortcut set during a recording shows when a second click ends it",
        promptStays && !recorder.isRecording() && recorder.text() == KeyCombo::defaultVoice().displayLabel());
}
