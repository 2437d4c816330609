/*
 * Applies the settings' display language at construction, then again on the turn after the
 * languages change.
 */
#include "shell/state/InterfaceLanguage.h"

#include "engine/VoiceCatalog.h"
#include "foundation/Log.h"

InterfaceLanguage::InterfaceLanguage(const LiveSettings& settings)
    : m_settings(settings)
    , m_changes(settings.observe([this] { platform::onMain([this] { catchUp(); }); }, &Prefs::languages))
{
    L10n::use(settings->displayLanguage());
    if (settings->languagesConfirmed)
        L10n::rememberForSystem(settings->displayLanguage());
}

void InterfaceLanguage::catchUp()
{
    const AppLanguage wanted = m_settings->displayLanguage();
    // Reached when the display language stayed the same, or when a direct call has already done
    // the work of the delayed one.
    if (wanted == L10n::language())
        return;
    Log::write("app: interface language " + AppLanguages::rawValue(wanted));
    L10n::use(wanted);
    L10n::rememberForSystem(wanted);
    VoiceCatalog::shared().refresh();     // it holds the names of languages
}
