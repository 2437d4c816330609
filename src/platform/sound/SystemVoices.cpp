#include "platform/sound/SystemVoices.h"

#include <algorithm>

#include <QStringList>

#include "platform/sound/Espeak.h"
#include "platform/text/Unicode.h"

namespace platform {

namespace {

struct KnownVoice {
    SystemVoice listed;
    QByteArray nativeName;
};

QString region(const QString& tag)
{
    for (const QString& part : tag.split('-').mid(1)) {
        if (part == "x")
            break;
        const bool isNumber = part.size() == 3 && part[0].isDigit();
        if (part.size() == 2 || isNumber)
            return part.toUpper();
    }
    return {};
}

// "en-us" -> "en-US", "pt" and "pt-pt" -> "pt-PT", "cmn" -> "zh-CN"
QString tagWithRegion(const QStringList& tags)
{
    const QString language = tags.front().section('-', 0, 0);
    for (const QString& tag : tags)
        if (const QString named = region(tag); !named.isEmpty() && tag.startsWith(language + '-'))
            return language + '-' + named;
    return unicode::withLikelyRegion(language);
}

// The plain voice of Mandarin says characters as English syllables and digits. The other one reads them.
void dropFalseMandarin(std::vector<espeak::Voice>& voices)
{
    const auto speaks = [](const char* tag) {
        return [tag](const espeak::Voice& voice) { return voice.languages.front() == tag; };
    };
    if (std::ranges::any_of(voices, speaks("cmn-latn-pinyin")))
        std::erase_if(voices, speaks("cmn"));
}

std::vector<KnownVoice> readVoices()
{
    auto listed = espeak::listVoices();
    if (const auto* failure = std::get_if<espeak::Failure>(&listed)) {
        if (onVoiceTrouble)
            onVoiceTrouble(failure->reason);
        return {};
    }
    dropFalseMandarin(std::get<0>(listed));
    std::vector<KnownVoice> voices;
    for (const auto& [native, name, tags] : std::get<0>(listed)) {
        const QString identifier = "espeak." + tags.front();
        const auto isTaken = [&](const KnownVoice& voice) { return voice.listed.identifier == identifier; };
        if (std::any_of(voices.begin(), voices.end(), isTaken))
            continue;
        SystemVoice plain { identifier, name, tagWithRegion(tags) };
        plain.gender = SystemVoice::Gender::Male;
        plain.novelty =
            !unicode::languageName(plain.language.section('-', 0, 0), "en");     // made for a film or a game
        SystemVoice female = plain;
        female.identifier += "+f2";
        female.name += " 2";
        female.gender = SystemVoice::Gender::Female;
        voices.push_back({ plain, native });
        voices.push_back({ female, native + "+f2" });
    }
    return voices;
}

// Read once, which starts the helper ahead of the first text: new voices come with a new version of the library.
const std::vector<KnownVoice>& voices()
{
    static const std::vector<KnownVoice> all = [] {
        std::vector<KnownVoice> found;
        // A helper that failed was replaced; without a second try there would be no voices until the next start.
        for (int attempt = 0; attempt < 2 && found.empty(); ++attempt)
            espeak::queue().sync([&] { found = readVoices(); });
        return found;
    }();
    return all;
}

}

std::vector<SystemVoice> systemVoices()
{
    std::vector<SystemVoice> listed;
    for (const KnownVoice& voice : voices())
        listed.push_back(voice.listed);
    return listed;
}

std::optional<QByteArray> espeak::nativeName(const QString& identifier)
{
    for (const KnownVoice& voice : voices())
        if (voice.listed.identifier == identifier)
            return voice.nativeName;
    return std::nullopt;
}

}
