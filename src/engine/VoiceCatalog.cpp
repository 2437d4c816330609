/*
 * Keeps the last discovered languages and voices as an immutable list behind a shared pointer and
 * answers questions about them from any thread. A refresh starts a discovery; take then swaps in
 * the new list, posts the change and either discovers again or runs the waiting callbacks. Before
 * a list is stored, regions without engine voices borrow those of another region of the same
 * language. The refresh flags and the waiting callbacks have no lock and belong to the main
 * thread.
 */
#include "engine/VoiceCatalog.h"

#include <algorithm>
#include <utility>

#include "foundation/text/L10n.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

namespace {

bool isOfEngine(const VoiceOption& voice)
{
    return voice.provider != Provider::Apple;
}

bool hasEngineVoice(const LanguageCapability& language)
{
    return std::ranges::any_of(language.voices, isOfEngine);
}

// Example: if en-US has engine voices and en-GB has only system voices, en-GB gets the engine
// voices of en-US in addition to its own. A language that has engine voices itself is left alone.
std::vector<LanguageCapability> withSharedVoices(std::vector<LanguageCapability> languages)
{
    for (LanguageCapability& language : languages) {
        const auto lender = std::ranges::find_if(languages, [&](const LanguageCapability& other) {
            return ProviderRegistry::isSameLanguage(other.code, language.code) && hasEngineVoice(other);
        });
        if (hasEngineVoice(language) || lender == languages.end())
            continue;
        std::vector<VoiceOption> shared;
        std::ranges::copy_if(lender->voices, std::back_inserter(shared), isOfEngine);
        // Rebuilt rather than appended to, so that the preferred provider and the order of the
        // voices are worked out again. At this point language.voices holds system voices only,
        // which is what the fourth argument expects.
        language = ProviderRegistry::capability(language.code, language.name, shared, language.voices,
            lender->needsExtra, language.hasUpgrade, language.kokoroTimed);
    }
    return languages;
}

}

VoiceCatalog& VoiceCatalog::shared()
{
    static VoiceCatalog& catalog = *new VoiceCatalog;
    return catalog;
}

VoiceCatalog::VoiceCatalog(Discover discover)
    : m_discover(std::move(discover))
    , m_list(std::make_shared<std::vector<LanguageCapability>>())
{
}

// Only the pointer is copied under the lock. A refresh replaces the list and does not edit it, so
// a reader can go on using the one it got.
VoiceCatalog::List VoiceCatalog::list() const
{
    const std::lock_guard lock(m_mutex);
    return m_list;
}

std::vector<LanguageCapability> VoiceCatalog::capabilities() const
{
    return *list();
}

bool VoiceCatalog::hasEngineVoices() const
{
    return std::ranges::any_of(*list(), hasEngineVoice);
}

bool VoiceCatalog::listIsCached() const
{
    const std::lock_guard lock(m_mutex);
    return m_listIsCached;
}

void VoiceCatalog::refresh(std::function<void()> done)
{
    platform::expectMainThread();
    if (done)
        m_waiting.push_back(std::move(done));
    // A running discovery may have asked the engine before this call, so its result does not count
    // for it. Example: A starts a discovery and B comes in meanwhile; when the first result is in,
    // a second discovery starts, and A and B are both called after that one.
    if (m_refreshing)
        m_refreshPending = true;
    else
        discover();
}

void VoiceCatalog::refreshIfMissingEngineVoices()
{
    platform::expectMainThread();
    // During a discovery the present list says nothing about the one to come, so another round is
    // requested in any case.
    if (m_refreshing || shouldRefresh(hasEngineVoices(), listIsCached()))
        refresh();
}

bool VoiceCatalog::shouldRefresh(bool hasEngineVoices, bool usedCache)
{
    return usedCache || !hasEngineVoices;
}

void VoiceCatalog::discover()
{
    m_refreshing = true;
    m_refreshPending = false;
    m_discover(m_lifetime.guard([this](const ProviderRegistry::Discovery& found) { take(found); }));
}

void VoiceCatalog::take(const ProviderRegistry::Discovery& found)
{
    platform::expectMainThread();
    {
        const std::lock_guard lock(m_mutex);
        m_list = std::make_shared<std::vector<LanguageCapability>>(withSharedVoices(found.languages));
        m_listIsCached = found.usedCache;
    }
    // Posted outside the lock, so that listeners can read the new list.
    platform::post(kVoiceCatalogChanged);
    m_refreshing = false;
    if (m_refreshPending) {
        discover();
        return;
    }
    // The callbacks are moved out first and m_refreshing is already false, so one that calls
    // refresh starts a new discovery and does not change the vector being walked.
    for (const std::function<void()>& done : std::exchange(m_waiting, {}))
        done();
}

std::optional<LanguageCapability> VoiceCatalog::capability(const QString& code) const
{
    const List list = this->list();
    const auto found = std::ranges::find(*list, code, &LanguageCapability::code);
    return found == list->end() ? std::nullopt : std::optional(*found);
}

std::vector<VoiceOption> VoiceCatalog::voices(const QString& code, const std::set<QString>& keeping) const
{
    const std::optional<LanguageCapability> language = capability(code);
    if (!language)
        return {};
    std::vector<VoiceOption> voices = language->usableVoices();
    const auto isKokoro = [](const VoiceOption& voice) { return voice.provider == Provider::Kokoro; };
    const auto isGood = [&](const VoiceOption& voice) { return isKokoro(voice) && KokoroGrade::isGood(voice.id); };
    if (std::ranges::any_of(voices, isGood)) {
        // Example: with one good Kokoro voice and two poor ones, of which one is in `keeping`, the
        // good one and the kept one remain. Voices of other providers are untouched, and without a
        // good Kokoro voice nothing is removed.
        std::erase_if(voices,
            [&](const VoiceOption& voice) { return isKokoro(voice) && !isGood(voice) && !keeping.contains(voice.id); });
    }
    return voices;
}

std::optional<std::pair<QString, VoiceOption>> VoiceCatalog::lookup(const QString& id) const
{
    const List list = this->list();
    // A shared voice is listed under several regions; the first in the list is the one returned.
    for (const LanguageCapability& language : *list) {
        for (const VoiceOption& voice : language.usableVoices()) {
            if (voice.id == id)
                return std::pair(language.code, voice);
        }
    }
    return std::nullopt;
}

std::vector<VoiceOption> VoiceCatalog::pickerOptions(const LanguagePref& declared, bool onlyLanguage) const
{
    const bool isEnglish = declared.code == "en-US" || declared.code == "en-GB";
    if (!onlyLanguage || !isEnglish)
        return voices(declared.code, { declared.voice });

    std::vector<VoiceOption> options;
    for (const auto& [code, accent] : { std::pair("en-US", L("American")), std::pair("en-GB", L("British")) }) {
        for (VoiceOption& voice : voices(code, { declared.voice })) {
            // A voice that both regions list appears once, with the accent of the region that came
            // first.
            if (std::ranges::count(options, voice.id, &VoiceOption::id) > 0)
                continue;
            voice.accent = accent;
            options.push_back(std::move(voice));
        }
    }
    return options;
}

std::vector<LanguagePref> VoiceCatalog::withEngineVoices(std::vector<LanguagePref> declared, bool all) const
{
    for (LanguagePref& entry : declared) {
        // Japanese is special because discovery drops the system's Japanese voices as soon as the
        // engine speaks the language, which can leave a declared voice without an entry.
        const bool isGone = ProviderRegistry::isJapanese(entry.code) && !lookup(entry.voice);
        if (!isGone && !(all && entry.provider == Provider::Apple))
            continue;
        const std::vector<VoiceOption> listed = voices(entry.code);
        // Before the first refresh every lookup fails, but the list is empty as well, so the entry
        // stays as declared. It also stays when a system voice comes first.
        if (!listed.empty() && isOfEngine(listed.front()))
            entry = { entry.code, listed.front().provider, listed.front().id };
    }
    return declared;
}
