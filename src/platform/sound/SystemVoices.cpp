#include "platform/sound/SystemVoices.h"

#include <algorithm>

#include <espeak-ng/speak_lib.h>

#include <QStringList>

#include "platform/sound/Espeak.h"
#include "platform/text/Unicode.h"

namespace platform {

namespace {

struct Voice {
    SystemVoice listed;
    QByteArray nativeName;
};

// A voice names its languages one after another, each behind a byte of priority.
QStringList languages(const espeak_VOICE& voice)
{
    QStringList tags;
    for (const char* entry = voice.languages; *entry; entry += qstrlen(entry) + 1)
        tags.append(QString::fromLatin1(++entry));
    return tags;
}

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

std::vector<Voice> readVoices()
{
    std::vector<Voice> voices;
    for (const espeak_VOICE** next = espeak_ListVoices(nullptr); *next; ++next) {
        const QStringList tags = languages(**next);
        const QString identifier = "espeak." + tags.front();
        const auto isTaken = [&](const Voice& voice) { return voice.listed.identifier == identifier; };
        if (std::any_of(voices.begin(), voices.end(), isTaken))
            continue;
        SystemVoice plain { identifier, QString::fromUtf8((*next)->name).trimmed(), tagWithRegion(tags) };
        plain.gender = SystemVoice::Gender::Male;
        plain.novelty =
            !unicode::languageName(plain.language.section('-', 0, 0), "en");     // made for a film or a game
        SystemVoice female = plain;
        female.identifier += "+f2";
        female.name += " 2";
        female.gender = SystemVoice::Gender::Female;
        const QByteArray native = (*next)->identifier;
        voices.push_back({ plain, native });
        voices.push_back({ female, native + "+f2" });
    }
    return voices;
}

// Read once: new voices come with a new version of the library.
const std::vector<Voice>& voices()
{
    static const std::vector<Voice> all = [] {
        std::vector<Voice> found;
        espeak::queue().sync([&] { found = readVoices(); });
        return found;
    }();
    return all;
}

}

std::vector<SystemVoice> systemVoices()
{
    std::vector<SystemVoice> listed;
    for (const Voice& voice : voices())
        listed.push_back(voice.listed);
    return listed;
}

std::optional<QByteArray> espeak::nativeName(const QString& identifier)
{
    for (const Voice& voice : voices())
        if (voice.listed.identifier == identifier)
            return voice.nativeName;
    return std::nullopt;
}

}
