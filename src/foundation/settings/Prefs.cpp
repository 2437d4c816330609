/*
 * Loads, saves and interprets the user's settings. One list of fields, eachField, drives both
 * directions: fromJson starts from the defaults and runs a `read` overload on each field, toJson
 * runs a `written` overload, and the field's type picks the overload. After reading, fromJson
 * converts older settings, which needs all fields in place. The remaining methods derive values
 * from the record, such as dictation languages, vocabulary and replacement pairs, or merge an
 * edited copy into the live one.
 */
#include "foundation/settings/Prefs.h"

#include <algorithm>
#include <array>

#include <QStringList>

#include "foundation/settings/ReadingHighlight.h"
#include "foundation/text/JsonText.h"
#include "foundation/voices/VoiceModel.h"

namespace {

// The position is the integer value of HaloWorkingStyle, in both directions, so the order must
// follow the enum.
constexpr std::array kWorkingStyles { "spinner", "sweep", "off" };

// Every stored field, in the order of the file.
template <typename Record, typename Visit> void eachField(Record& prefs, const Visit& visit)
{
    // A field left out here is neither read nor written. The record's type is a template parameter
    // so that fromJson can pass a mutable record and toJson a const one.
    visit("voice", prefs.voice);
    visit("speed", prefs.speed);
    visit("languages", prefs.languages);
    visit("showInDock", prefs.showInDock);
    visit("appearance", prefs.appearance);
    visit("renderMarkdown", prefs.renderMarkdown);
    visit("textScale", prefs.textScale);
    visit("panelOpacity", prefs.panelOpacity);
    visit("panelFrame", prefs.panelFrame);
    visit("homeFrame", prefs.homeFrame);
    visit("hasSeenWelcome", prefs.hasSeenWelcome);
    visit("triedRead", prefs.triedRead);
    visit("triedDictation", prefs.triedDictation);
    visit("onboardingDone", prefs.onboardingDone);
    visit("lastRunVersion", prefs.lastRunVersion);
    visit("acceptedTermsVersion", prefs.acceptedTermsVersion);
    visit("acceptedTermsAt", prefs.acceptedTermsAt);
    visit("startedEarly", prefs.startedEarly);
    visit("naturalVoicesAdopted", prefs.naturalVoicesAdopted);
    visit("languagesConfirmed", prefs.languagesConfirmed);
    visit("dictationEnabled", prefs.dictationEnabled);
    visit("dictationHotkey", prefs.dictationHotkey);
    visit("toggleDictation", prefs.toggleDictation);
    visit("dictationLanguage", prefs.dictationLanguage);
    visit("removeFillers", prefs.removeFillers);
    visit("separateShortcuts", prefs.separateShortcuts);
    visit("readShortcut", prefs.readShortcut);
    visit("voiceKey", prefs.voiceKey);
    visit("halo", prefs.halo);
    visit("workingIndicator", prefs.workingIndicator);
    visit("liveTyping", prefs.liveTyping);
    visit("liveTypingMigrated", prefs.liveTypingMigrated);
    visit("keepTranscriptOnClipboard", prefs.keepTranscriptOnClipboard);
    visit("vocabularyEntries", prefs.vocabularyEntries);
    visit("vocabulary", prefs.vocabulary);
    visit("replacements", prefs.replacements);
    visit("followAlong", prefs.followAlong);
    visit("highlightColor", prefs.highlightColor);
}

// Reading: a value of another type leaves the field as it is.

void read(const QJsonValue& value, QString& field)
{
    field = value.toString(field);
}

void read(const QJsonValue& value, bool& field)
{
    field = value.toBool(field);
}

void read(const QJsonValue& value, double& field)
{
    field = value.toDouble(field);
}

void read(const QJsonValue& value, HaloWorkingStyle& field)
{
    // A value that is no string reads as an empty one, which matches no style and leaves the field
    // alone. "sweep" is found at position 1 and becomes Sweep.
    const auto found = std::find(kWorkingStyles.begin(), kWorkingStyles.end(), value.toString());
    if (found != kWorkingStyles.end())
        field = HaloWorkingStyle(found - kWorkingStyles.begin());
}

void read(const QJsonValue& value, KeyCombo& field)
{
    field = KeyCombo::fromJson(value).value_or(field);
}

template <typename Value> void read(const QJsonValue& value, std::vector<Value>& field)
{
    // Collected apart from the field, so that one bad element discards the new list as a whole and
    // not just its tail. A missing or non-array value reads as no elements, which equals the
    // default of an empty list.
    std::vector<Value> elements;
    for (const QJsonValue& element : value.toArray()) {
        const auto decoded = Value::fromJson(element);
        if (!decoded)
            return;
        elements.push_back(*decoded);
    }
    field = elements;
}

QByteArray written(const QJsonValue& value)
{
    return JsonText::value(value);
}

QByteArray written(HaloWorkingStyle style)
{
    return JsonText::value(kWorkingStyles[size_t(style)]);
}

QByteArray written(const KeyCombo& combo)
{
    return combo.toJson();
}

template <typename Value> QByteArray written(const std::vector<Value>& values)
{
    return JsonText::array(values);
}

}

std::optional<LanguagePref> LanguagePref::fromJson(const QJsonValue& value)
{
    // An unknown provider fails the entry, and through `read` the whole list of languages with it.
    const auto provider = Providers::fromRawValue(value["provider"].toString());
    if (!provider || !value["code"].isString() || !value["voice"].isString())
        return std::nullopt;
    return LanguagePref { value["code"].toString(), *provider, value["voice"].toString() };
}

QByteArray LanguagePref::toJson() const
{
    return JsonText::object({ { "code", JsonText::value(code) },
        { "provider", JsonText::value(Providers::rawValue(provider)) }, { "voice", JsonText::value(voice) } });
}

std::optional<VocabEntry> VocabEntry::fromJson(const QJsonValue& value)
{
    // All three members must be present as strings, but each may be empty; vocabularyTerms and
    // pronunciations filter out the entries they cannot use.
    if (!value["term"].isString() || !value["say"].isString() || !value["lang"].isString())
        return std::nullopt;
    return VocabEntry { value["term"].toString(), value["say"].toString(), value["lang"].toString() };
}

QByteArray VocabEntry::toJson() const
{
    return JsonText::object(
        { { "term", JsonText::value(term) }, { "say", JsonText::value(say) }, { "lang", JsonText::value(lang) } });
}

Prefs Prefs::fromJson(const QJsonValue& json)
{
    Prefs prefs;
    // The default is true, for new settings. It is cleared before reading so that a file without
    // this key counts as not yet migrated.
    prefs.liveTypingMigrated = false;
    eachField(prefs, [&](const char* key, auto& field) { read(json[QLatin1String(key)], field); });
    prefs.highlightColor = ReadingHighlight::resolve(prefs.highlightColor).id;
    // Runs after the fields are read, because the older dictationHotkey supplies the key when
    // voiceKey is missing or malformed: "f13" gives the F13 key.
    if (!KeyCombo::fromJson(json["voiceKey"]))
        prefs.voiceKey = KeyCombo::fromLegacyName(prefs.dictationHotkey);

    // Settings of the time when live typing knew one dictation language only: with several it is switched off, once.
    if (!prefs.liveTypingMigrated && prefs.dictationLanguages().size() > 1)
        prefs.liveTyping = false;
    // Saved as true with the next toJson, so live typing that the user switches on again later
    // survives the next load.
    prefs.liveTypingMigrated = true;
    return prefs;
}

QByteArray Prefs::toJson() const
{
    JsonText::Members members;
    // The overload of `written` is chosen by the field's type; text, numbers and booleans convert
    // to QJsonValue and share one.
    eachField(*this, [&](const char* key, const auto& field) { members.emplace_back(key, written(field)); });
    return JsonText::object(members);
}

QStringList Prefs::dictationLanguages() const
{
    QStringList codes;
    for (const LanguagePref& language : languages) {
        // Regions are folded together and the first mention keeps its place: "en-US", "en-GB" and
        // "pt-BR" give "en" and "pt". For fromJson that counts as two languages.
        const QString code = ProviderRegistry::languagePart(language.code).toLower();
        if (!code.isEmpty() && std::find(codes.begin(), codes.end(), code) == codes.end())
            codes.push_back(code);
    }
    // Never returns an empty list, so callers may take the first code without a test.
    return codes.empty() ? QStringList { "en" } : codes;
}

QStringList Prefs::vocabularyTerms() const
{
    QStringList terms;
    for (const VocabEntry& entry : vocabularyEntries)
        if (!entry.term.isEmpty())
            terms.push_back(entry.term);
    return terms;
}

QStringList Prefs::vocabularyTerms(const QString& language) const
{
    QStringList terms;
    // The language is compared exactly, so the caller must pass it in the form in which the
    // entries store it.
    for (const VocabEntry& entry : vocabularyEntries)
        if (!entry.term.isEmpty() && (entry.lang.isEmpty() || entry.lang == language))
            terms.push_back(entry.term);
    return terms;
}

std::vector<VocabEntry> Prefs::pronunciations() const
{
    std::vector<VocabEntry> entries = vocabularyEntries;
    // An entry without `say` still counts as a vocabulary term, but has no pronunciation to offer.
    std::erase_if(entries, [](const VocabEntry& entry) { return entry.term.isEmpty() || entry.say.isEmpty(); });
    return entries;
}

std::vector<std::pair<QString, QString>> Prefs::replacementPairs() const
{
    std::vector<std::pair<QString, QString>> pairs;
    for (const QString& line : replacements.split('\n')) {
        // Exactly one arrow is accepted: "a -> b" gives the pair "a" and "b", while "a" and
        // "a->b->c" are skipped. The right side may be empty, as in "a ->", and the pair then
        // holds an empty text.
        const QStringList sides = line.split("->");
        if (sides.size() == 2 && !sides[0].trimmed().isEmpty())
            pairs.emplace_back(sides[0].trimmed(), sides[1].trimmed());
    }
    return pairs;
}

AppLanguage Prefs::displayLanguage() const
{
    // English alone is the default, and says nothing about what the user speaks until the user has confirmed it.
    const bool isUntouched =
        languages.size() == 1 && languages.front().code.startsWith("en") && !onboardingDone && !languagesConfirmed;
    // The empty list is tested first, since front() may not be called on it. Otherwise the first
    // language decides, so the order of the list matters.
    return languages.empty() || isUntouched ? AppLanguages::system() : AppLanguages::resolve(languages.front().code);
}

Prefs Prefs::fromSettings(const Prefs& live) const
{
    // Starts from the live record so that fields changed elsewhere while the copy was being
    // edited, such as panelFrame or triedRead, keep their live values. A setting with a new
    // control must be added to the lists below, or its edit is lost here.
    Prefs prefs = live;
    const auto take = [&](auto Prefs::*... fields) { ((prefs.*fields = this->*fields), ...); };
    take(&Prefs::showInDock, &Prefs::appearance, &Prefs::languages, &Prefs::voice, &Prefs::vocabularyEntries);
    take(&Prefs::dictationEnabled, &Prefs::voiceKey, &Prefs::toggleDictation, &Prefs::removeFillers,
        &Prefs::keepTranscriptOnClipboard, &Prefs::liveTyping, &Prefs::halo, &Prefs::workingIndicator);
    take(&Prefs::speed, &Prefs::separateShortcuts, &Prefs::readShortcut, &Prefs::renderMarkdown, &Prefs::panelOpacity,
        &Prefs::highlightColor);
    return prefs;
}

void Prefs::declare(const std::vector<LanguagePref>& declared)
{
    languages = declared;
    // With another provider in first place, or an empty list, `voice` keeps its earlier value.
    if (!languages.empty() && languages.front().provider == Provider::Kokoro)
        voice = languages.front().voice;
}

std::vector<LanguagePref> withVoice(std::vector<LanguagePref> languages, const LanguagePref& chosen)
{
    // The exact tag goes first: with "en-US" and "en-GB" listed, choosing "en-GB" must replace the
    // second entry, although a search by language alone could stop at the first. The whole entry
    // is replaced, so its tag and provider change along with the voice.
    auto entry = std::ranges::find(languages, chosen.code, &LanguagePref::code);
    if (entry == languages.end())
        entry = std::ranges::find_if(
            languages, [&](const auto& other) { return ProviderRegistry::isSameLanguage(other.code, chosen.code); });
    if (entry != languages.end())
        *entry = chosen;
    else
        languages.push_back(chosen);
    return languages;
}
