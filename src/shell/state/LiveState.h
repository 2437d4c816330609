#pragma once

#include <optional>

#include <QString>

#include "foundation/DownloadState.h"
#include "panel/look/MenuBarIcon.h"
#include "shell/state/ShortcutNote.h"
#include "shell/state/Watched.h"
#include "windows/updates/UpdateIndicator.h"

// What the program is doing and what it lacks. Each field has one writer, named above it; Home, the status item, the glow
// and the windows show it.
struct ProgramState {
    // AppDelegate
    bool isLaunched = false;

    // Permissions
    std::optional<QString> accessibilityProblem;     // why the program cannot see the keyboard, as a key for `L`

    // ReadShortcut
    bool shortcutWorks = true;
    std::optional<ShortcutNote> shortcutNote;

    // ReadingFlow
    bool isReading = false;     // the panel's reading has not ended; it may be paused
    bool isPlaying = false;
    bool readerOpen = false;     // the panel shows a reading, also one that has ended

    // DictationWiring
    MenuBarState phase = MenuBarState::Idle;
    bool needsMicrophone = false;
    bool voiceKeyWorks = true;
    bool waitingOnClipboard = false;     // the last take could not be pasted
    std::optional<QString> dictationFailure;     // of the last take
    DownloadState dictationModel;

    // WelcomeWiring
    bool welcomeOpen = false;

    // ConnectHost
    bool clientIsSpeaking = false;

    // UpdateWiring
    UpdateIndicator update;

    std::optional<QString> shortcutText() const
    {
        return shortcutNote ? std::optional(shortcutNote->text()) : std::nullopt;
    }

    // Whether dictation can work in this session at all, with or without its model.
    bool canDictate() const { return !accessibilityProblem; }

    bool operator==(const ProgramState&) const = default;
};

using LiveState = Watched<ProgramState>;
