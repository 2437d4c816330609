#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include <QString>

#include "engine/VoiceDiscovery.h"
#include "foundation/settings/Prefs.h"
#include "foundation/voices/VoiceModel.h"
#include "platform/tasks/Lifetime.h"

// Posted on the main thread after each refresh.
inline const QString kVoiceCatalogChanged = QStringLiteral("quorvane.voiceCatalogChanged");

// What every language can be read with, as the last discovery found it. Empty until the first refresh. A region that the
// engine has no voices of is read with those of the language's first region, which stands before it in the list.
// Refreshing is for the main thread, everything else for any.
class VoiceCatalog {
public:
    using Discover = std::function<void(std::function<void(const ProviderRegistry::Discovery&)> done)>;

    static VoiceCatalog& shared();

    explicit VoiceCatalog(Discover discover = ProviderRegistry::discoverAsync);

    std::vector<LanguageCapability> capabilities() const;
    bool hasEngineVoices() const;
    bool listIsCached() const;     // the engine's voices are those of its last saved list

    // Discovers the voices anew. `done` runs on the main thread once a discovery that began after this call is in.
    void refresh(std::function<void()> done = {});
    void refreshIfMissingEngineVoices();
    static bool shouldRefresh(bool hasEngineVoices, bool usedCache);

    std::optional<LanguageCapability> capability(const QString& code) const;

    // The voices to offer for a language: without the poor ones when there are good ones, except those to keep.
    std::vector<VoiceOption> voices(const QString& code, const std::set<QString>& keeping = {}) const;

    // The language that a usable voice belongs to, and the voice.
    std::optional<std::pair<QString, VoiceOption>> lookup(const QString& voice) const;

    // The voices that a picker offers for a declared language. English as the only language is offered with both its
    // accents.
    std::vector<VoiceOption> pickerOptions(const LanguagePref& declared, bool onlyLanguage) const;

    // The same languages, those that a system voice reads with the engine's first voice when it has one. Without `all` only
    // Japanese, once its declared voice is no longer listed.
    std::vector<LanguagePref> withEngineVoices(std::vector<LanguagePref> declared, bool all) const;

private:
    using List = std::shared_ptr<const std::vector<LanguageCapability>>;

    List list() const;
    void discover();
    void take(const ProviderRegistry::Discovery& found);

    const Discover m_discover;
    mutable std::mutex m_mutex;     // guards the next two
    List m_list;
    bool m_listIsCached = false;
    bool m_refreshing = false;
    bool m_refreshPending = false;
    std::vector<std::function<void()>> m_waiting;
    platform::Lifetime m_lifetime;
};
