#pragma once

#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "reading/language/LanguageRouter.h"
#include "reading/language/Sentence.h"

// Which language and voice read what: `Reader` offers these decisions under its own name. Pure functions for any thread.
struct ReadingVoices {
    using Languages = std::vector<LanguagePref>;
    using Code = std::optional<QString>;

    // What one look over a whole reading decides.
    struct Hold {
        // Reads whole sentences, so that a foreign word does not change the voice.
        std::optional<LanguagePref> voice;
        Code language;     // the one the panel shows
        LanguageRouter::Weights shares;     // of each declared language, 0 to 1
        bool chosen = false;     // the user chose the language in the panel
        Code supertonic;     // the declared Supertonic language that weighs most

        std::optional<QString> logLine() const;
    };

    static Hold hold(const std::vector<QString>& texts, const Languages& over, const Code& readAs = std::nullopt);
    static std::optional<LanguagePref> sharedVoice(const std::vector<QString>& texts, const Languages& over);

    // The language that the panel shows for a text, and the one whose voices its picker offers.
    static std::optional<LanguagePref> panelLanguage(
        const QString& text, const Languages& over, const Code& readAs = std::nullopt);
    static LanguagePref pickerLanguage(const QString& text, const Languages& over);

    // The runs of one text of a reading. A text without letters takes the language of its neighbours.
    static std::vector<LanguageRun> runs(size_t index, const std::vector<QString>& texts, const Languages& over,
        const std::optional<LanguagePref>& held, const Code& readAs = std::nullopt);
    static std::vector<LanguageRun> runs(const QString& text, const Languages& over, const Code& readAs = std::nullopt);

    // The held voice as it reads this sentence: in the sentence's own language where it speaks that.
    static std::optional<LanguagePref> heldVoice(
        const LanguagePref& held, const QString& text, const std::vector<LanguageRun>& runs);
    static std::optional<LanguagePref> wholeSentenceVoice(
        const QString& text, const std::vector<LanguageRun>& runs, const std::optional<LanguagePref>& held);

    // The voice that is heard for a declared language: a system voice while those stand in for the speech engine's.
    static LanguagePref heard(const LanguagePref& declared, bool builtInVoices);
    static LanguagePref systemVoice(const QString& code);     // the best one

    static std::vector<QString> texts(const std::vector<Sentence>& sentences);
    static const LanguagePref* declared(const Languages& languages, const Code& code);
};
