#pragma once

#include <optional>
#include <set>
#include <variant>
#include <vector>

#include <QString>

#include "foundation/voices/VoiceModel.h"

class VoiceCatalog;

// A row of the voice list: the name of a language, or a voice under it.
struct PickerRow {
    QString heading;     // empty for a voice
    std::optional<VoiceOption> voice;
    QString code;     // of the language that the voice is listed under
};

// What the voice list shows: which languages, filtered how, and which voices are marked as in use.
struct VoicePickerRows {
    struct YourLanguages { };
    struct AllLanguages { };
    using Scope = std::variant<YourLanguages, AllLanguages, QString>;     // or one language

    const VoiceCatalog* catalog = nullptr;
    std::vector<QString> declared;
    std::set<QString> current;
    Scope scope;
    QString search;
    QString gender;     // "Female", "Male", or empty for all

    // The declared languages, with both accents in place of any English.
    std::vector<QString> yourCodes() const;
    std::vector<QString> languages(const Scope& scope) const;
    QString languageName(const QString& code) const;

    std::vector<PickerRow> rows() const;

    // Marks the picked voice in place of the other one of its language. True when the language was not declared; it is
    // from then on.
    bool pick(const PickerRow& row);
};
