#pragma once

#include <optional>
#include <vector>

#include <QJsonArray>
#include <QString>

#include "foundation/voices/VoiceModel.h"

// The languages that the speech engine speaks, as it lists them: one entry for each language and provider. The last
// good list is kept in a file, for the times when the engine does not run.
struct EngineLanguage {
    QString code;     // "en-US", as the system's voices name it
    Provider provider = Provider::Kokoro;
    std::optional<QString> needsExtra;     // the package that Kokoro's voices of the language still wait for
    std::vector<VoiceOption> voices;

    bool operator==(const EngineLanguage&) const = default;
};

namespace LanguageList {

// The entries that name a language; a voice without an identifier is left out.
std::vector<EngineLanguage> parse(const QJsonArray& list);

// The file of the last good list. Any thread.
const QString& cachePath();

// None when the file is missing or holds anything but a list of objects.
std::optional<QJsonArray> cached();
void keep(const QJsonArray& list);

// Whether a value is a list of objects, as every list of the engine must be.
bool isList(const QJsonValue& value);

}
