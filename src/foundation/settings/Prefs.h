#pragma once

#include <optional>
#include <utility>
#include <vector>

#include <QByteArray>
#include <QJsonValue>
#include <QStringList>

#include "foundation/keys/KeyCombo.h"
#include "foundation/text/L10n.h"
#include "foundation/voices/VoiceModel.h"

// One declared reading language with its voice.
struct LanguagePref {
    QString code;
    Provider provider = Provider::Kokoro;
    QString voice;

    static std::optional<LanguagePref> fromJson(const QJsonValue& value);
    QByteArray toJson() const;

    bool operator==(const LanguagePref&) const = default;
};

// The list with the voice in place of its language's entry: of the same tag, else of the same language in another region.
// A new language comes last.
std::vector<LanguagePref> withVoice(std::vector<LanguagePref> languages, const LanguagePref& chosen);

// A word of the user's own: how it is written, how it is said, and in which language (empty: all).
struct VocabEntry {
    QString term;
    QString say;
    QString lang;

    static std::optional<VocabEntry> fromJson(const QJsonValue& value);
    QByteArray toJson() const;

    bool operator==(const VocabEntry&) const = default;
};

// How the glow at the screen's edge shows that a take is being worked on.
enum class HaloWorkingStyle { Spinner, Sweep, Off };

// All settings of the user in one value. Its JSON keys are its field names.
struct Prefs {
    QString voice = "bf_emma";
    double speed = 1.0;
    std::vector<LanguagePref> languages;
    bool showInDock = true;
    QString appearance = "system";
    bool renderMarkdown = true;
    double textScale = 1.0;
    bool followAlong = true;
    double panelOpacity = 1.0;
    QString highlightColor = "green";
    QString panelFrame;
    QString homeFrame;
    bool hasSeenWelcome = false;
    bool triedRead = false;
    bool triedDictation = false;
    bool onboardingDone = false;
    bool startedEarly = false;
    QString lastRunVersion;
    QString acceptedTermsVersion;
    QString acceptedTermsAt;
    bool naturalVoicesAdopted = false;
    bool languagesConfirmed = false;
    bool dictationEnabled = true;
    QString dictationHotkey = "rightOption";
    bool toggleDictation = false;
    QString dictationLanguage = "en";
    bool removeFillers = true;
    bool keepTranscriptOnClipboard = false;
    bool separateShortcuts = true;
    KeyCombo readShortcut = KeyCombo::defaultRead();
    bool halo = true;
    HaloWorkingStyle workingIndicator = HaloWorkingStyle::Spinner;
    bool liveTyping = false;
    bool liveTypingMigrated = true;
    std::vector<VocabEntry> vocabularyEntries;
    QString vocabulary;
    QString replacements;
    KeyCombo voiceKey = KeyCombo::defaultVoice();

    bool operator==(const Prefs&) const = default;

    // Never fails: what a key does not hold rightly keeps its default.
    static Prefs fromJson(const QJsonValue& json);
    QByteArray toJson() const;

    QStringList dictationLanguages() const;
    QStringList vocabularyTerms() const;
    QStringList vocabularyTerms(const QString& language) const;
    std::vector<VocabEntry> pronunciations() const;
    std::vector<std::pair<QString, QString>> replacementPairs() const;

    // The interface language that the settings imply.
    AppLanguage displayLanguage() const;

    // The live record with those fields of this edited copy that the Settings window has controls for.
    Prefs fromSettings(const Prefs& live) const;

    // Takes the list of reading languages as the user left it; the first one's engine voice becomes the voice.
    void declare(const std::vector<LanguagePref>& declared);
};
