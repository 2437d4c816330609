/*
 * Works out which languages and voices the list shows. rows() gets the ordered codes from
 * languages(), asks the catalog for the voices of each and drops those that the search or the
 * gender rules out. Nothing is cached, so a result reflects the fields at the time of the call and
 * goes stale when they change. pick() alone changes them. The catalog must be set before rows() or
 * pick() is called.
 */
#include "panel/voices/VoicePickerRows.h"

#include <algorithm>

#include "engine/VoiceCatalog.h"
#include "foundation/text/L10n.h"

namespace {

template <typename Value> bool contains(const std::vector<Value>& values, const Value& value)
{
    return std::find(values.begin(), values.end(), value) != values.end();
}

// Whether a word of the language's name begins with what the user typed.
bool names(const QString& query, const QString& languageName)
{
    // An empty query would be found at position 0 of every name.
    if (query.isEmpty())
        return false;
    const QString name = languageName.toLower();
    // Expects the query in lower case. "en" matches "british english", where it follows a space,
    // but not "french", where it follows a letter.
    for (qsizetype at = name.indexOf(query); at >= 0; at = name.indexOf(query, at + 1))
        if (at == 0 || !name[at - 1].isLetter())
            return true;
    return false;
}

}

std::vector<QString> VoicePickerRows::yourCodes() const
{
    std::vector<QString> codes;
    const auto add = [&](const QString& code) {
        if (!contains(codes, code))
            codes.push_back(code);
    };
    // Keeps the declared order and drops repeats: fr, en-AU, de gives fr, en-US, en-GB, de.
    for (const QString& code : declared) {
        if (code.startsWith("en")) {
            add("en-US");
            add("en-GB");
        } else {
            add(code);
        }
    }
    return codes;
}

std::vector<QString> VoicePickerRows::languages(const Scope& scope) const
{
    // A single language is returned without asking whether it is available; rows() leaves it out
    // if it has no voices.
    if (const QString* one = std::get_if<QString>(&scope))
        return { *one };

    std::vector<QString> available;
    for (const LanguageCapability& capability : catalog->capabilities())
        if (capability.isAvailable())
            available.push_back(capability.code);

    std::vector<QString> codes = yourCodes();
    std::erase_if(codes, [&](const QString& code) { return !contains(available, code); });
    if (std::holds_alternative<YourLanguages>(scope))
        return codes;

    std::vector<std::pair<QString, QString>> others;     // name, code
    // Names are normalized so that the same letters compare equal however they are composed. Equal
    // names keep the catalog's order.
    for (const QString& code : available)
        if (!contains(codes, code))
            others.emplace_back(languageName(code).normalized(QString::NormalizationForm_C), code);
    std::stable_sort(others.begin(), others.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [name, code] : others)
        codes.push_back(code);
    return codes;
}

QString VoicePickerRows::languageName(const QString& code) const
{
    if (code == QLatin1String("en-US"))
        return L("American English");
    if (code == QLatin1String("en-GB"))
        return L("British English");
    const std::optional<LanguageCapability> capability = catalog->capability(code);
    // The catalog's name counts only if its answer is for exactly this code.
    return capability && capability->code == code ? capability->name : ProviderRegistry::displayName(code);
}

std::vector<PickerRow> VoicePickerRows::rows() const
{
    const QString query = search.trimmed().toLower();
    const std::vector<QString> yours = yourCodes();
    std::vector<PickerRow> rows;
    for (const QString& code : languages(scope)) {
        const QString name = languageName(code);
        // A match on the language keeps all its voices; otherwise each voice must match by its own
        // name. Under "Korean", "kor" keeps everything and "una" only voices such as Yuna.
        const bool whole = query.isEmpty() || names(query, name);
        std::vector<VoiceOption> voices = catalog->voices(code, current);
        // Voices that regions share stand with the region that the user has declared, else only with their own.
        const auto isElsewhere = [&](const VoiceOption& voice) {
            // Apple voices are never elsewhere. For the others this relies on lookup() knowing
            // each voice that voices() returns.
            return voice.provider != Provider::Apple && !contains(yours, code)
                && catalog->lookup(voice.id)->first != code;
        };
        std::erase_if(voices, [&](const VoiceOption& voice) {
            return isElsewhere(voice) || (!gender.isEmpty() && voice.gender != gender)
                || (!whole && !voice.name.toLower().contains(query));
        });
        // A heading is thus added only when at least one voice follows it.
        if (voices.empty())
            continue;
        rows.push_back({ name, std::nullopt, code });
        for (const VoiceOption& voice : voices)
            rows.push_back({ {}, voice, code });
    }
    return rows;
}

bool VoicePickerRows::pick(const PickerRow& row)
{
    // The row must hold a voice. Ids that the catalog does not know have no language to compare
    // and stay marked. The new id is inserted after this step, which would otherwise remove it
    // again.
    std::erase_if(current, [&](const QString& id) {
        const auto known = catalog->lookup(id);
        return known && ProviderRegistry::isSameLanguage(known->first, row.code);
    });
    current.insert(row.voice->id);
    const auto isRowsLanguage = [&](const QString& code) { return ProviderRegistry::isSameLanguage(code, row.code); };
    if (std::any_of(declared.begin(), declared.end(), isRowsLanguage))
        return false;
    declared.push_back(row.code);
    return true;
}
