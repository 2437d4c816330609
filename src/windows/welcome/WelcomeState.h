#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "panel/home/HomeView.h"

// All that the Welcome window shows, in one value. Texts are in the interface language.
struct WelcomeState {
    bool installed = false;     // the natural voices and the dictation model
    bool voiceReady = false;
    bool startedEarly = false;     // with the system's voices
    bool dictationReady = false;
    std::optional<double> dictationFraction;
    std::optional<double> installFraction;
    std::optional<double> installETASeconds;
    std::optional<QString> voicesProblem;     // why their download has stopped
    std::optional<QString> modelProblem;

    bool axGranted = false;
    bool micGranted = false;
    std::optional<QString> axProblem;     // why it cannot be had
    std::optional<QString> micProblem;
    bool hasSoundSettings = false;
    bool hasTray = true;

    bool triedRead = false;
    bool triedDictation = false;
    bool readerOpen = false;
    bool dictating = false;
    bool dictationEnabled = true;
    std::optional<QString> takeFailure;     // of the last take

    KeyCombo readShortcut = KeyCombo::defaultRead();
    KeyCombo voiceKey = KeyCombo::defaultVoice();
    std::optional<QString> shortcutNote;
    std::vector<LanguagePref> languages;
    bool languagesConfirmed = false;

    // A permission that cannot be had holds nobody up.
    bool permissionsSettled() const { return (axGranted || axProblem) && (micGranted || micProblem); }
    std::optional<QString> downloadProblem() const { return voicesProblem ? voicesProblem : modelProblem; }
};

// The steps of the try-it pages that only the window knows of. They last as long as it does.
struct WelcomeSteps {
    bool readCopied = false;
    bool sawReaderOpen = false;
    bool readerPutAway = false;
    bool heldVoiceKey = false;
};

// What the user can do in the Welcome window.
struct WelcomeActions {
    std::function<void(HomeView::Permission permission)> onGrant;
    std::function<void()> onStartEarly;
    std::function<void()> onRetryDownloads;
    std::function<void(const KeyCombo& key)> onRebindVoiceKey;
    std::function<void(const KeyCombo& shortcut)> onRebindRead;
    std::function<void(const std::vector<LanguagePref>& languages)> onLanguagesChange;
    std::function<void()> onLanguagesConfirmed;
    std::function<void()> onDone;     // the window does not close itself
    std::function<void()> onClose;     // whoever closes it
};
