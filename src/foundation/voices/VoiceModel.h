#pragma once

#include <optional>
#include <set>
#include <vector>

#include <QHash>
#include <QString>

// Who speaks: voices of the speech engine (Kokoro, Supertonic) or of the system.
enum class Provider { Kokoro, Apple, Supertonic };

// How finely a provider times the words it speaks; ordered.
enum class WordTiming { None, Block, Words };

namespace Providers {

QString rawValue(Provider provider);     // "kokoro", "apple", "supertonic"
std::optional<Provider> fromRawValue(const QString& value);
int rank(Provider provider);     // lower ranks are listed first
bool wordTimings(Provider provider, const QString& tag);

}

// One voice that can be chosen.
struct VoiceOption {
    QString id;
    QString name;
    Provider provider = Provider::Kokoro;
    int quality = 0;     // 1 to 3 for system voices, 0 for the engine's
    QString gender;     // "Female", "Male", another word, or empty
    std::optional<QString> accent;     // only in the merged English list

    QString genderLabel() const;
    QString label() const;     // "Emma · Female"

    bool operator==(const VoiceOption&) const = default;
};

using LanguageParts = std::set<QString>;

// The better voice that can be offered for a chosen one.
struct VoiceUpgrade {
    enum class Kind { None, InApp, System };
    Kind kind = Kind::None;
    QString extra;     // InApp: the engine package to install

    bool operator==(const VoiceUpgrade&) const = default;
};

namespace ProviderRegistry {

const LanguageParts& kokoroTimedLanguages();
QString languagePart(const QString& tag);     // "en" of "en-US"
bool isSameLanguage(const QString& tag, const QString& other);     // whatever their regions
WordTiming wordTiming(
    Provider provider, const QString& code, const LanguageParts& kokoroTimed = kokoroTimedLanguages());

const QHash<QChar, QString>& kokoroPrefixes();
QString languageForKokoroVoice(const QString& voice);

// A tag's name in the interface language: with its region, its language alone, and that in the locale's own case.
QString displayName(const QString& tag);
QString menuName(const QString& tag);
QString shortName(const QString& tag);

}

// What one language can be read with.
struct LanguageCapability {
    QString code;
    QString name;
    std::vector<VoiceOption> voices;     // engine voices first
    Provider preferred = Provider::Kokoro;
    std::optional<QString> needsExtra;     // the engine package that its Kokoro voices still wait for
    bool hasUpgrade = false;
    LanguageParts kokoroTimed = ProviderRegistry::kokoroTimedLanguages();

    std::vector<VoiceOption> usableVoices() const;
    bool isAvailable() const;
    int bestQuality() const;
    bool offersMacOSUpgrade(const VoiceOption& chosen) const;
    std::optional<VoiceOption> defaultVoice() const;
    VoiceUpgrade upgrade(const VoiceOption& chosen) const;
    WordTiming timing(Provider provider) const;

    bool operator==(const LanguageCapability&) const = default;
};

namespace KokoroGrade {

int rank(const QString& voice);
bool isGood(const QString& voice);

}
