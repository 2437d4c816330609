/*
 * Builds the General page of the settings and keeps its controls in step with what they stand for.
 * Choices kept in the preferences go through PrefsForm. The login item and the updater have their
 * own state, which refresh() reads anew and the update indicator's notice renews in part. Setting
 * a switch from code fires the same signal as a click, so the handlers compare with the present
 * state before they act.
 */
#include "windows/settings/GeneralPane.h"

#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/Tell.h"
#include "foundation/settings/PrefsStore.h"
#include "panel/controls/Alert.h"
#include "panel/controls/Form.h"
#include "platform/system/Bundle.h"
#include "windows/report/IssueReportWindow.h"
#include "windows/updates/Updater.h"

namespace {

// Takes the catalog's default voice for the language, and turns to PrefsStore::macVoice() if the
// catalog does not know the language or names no default. languageChoice() hands this to
// promoting() as the way to find a voice for a language.
std::optional<LanguagePref> defaultVoice(const QString& code)
{
    const auto language = VoiceCatalog::shared().capability(code);
    const auto voice = language ? language->defaultVoice() : std::nullopt;
    return voice ? LanguagePref { code, voice->provider, voice->id } : PrefsStore::macVoice(code);
}

// The interface speaks the first of the user's languages: choosing another one puts that first.
PopUpButton* languageChoice(PrefsForm& form)
{
    // The names are in the order of kAll, so an index in the button is an index in kAll. Both the
    // handler and the follower below rely on that.
    QStringList names;
    for (const AppLanguage language : AppLanguages::kAll)
        names += AppLanguages::nativeName(language);
    PopUpButton* button = PrefsForm::popUp(names);
    button->onSelect = [&form](int index) {
        const auto languages =
            PrefsStore::promoting(form.prefs().languages, AppLanguages::kAll[size_t(index)], defaultVoice);
        // An unchanged list means that the language was already first or could not be put there.
        // Only a changed list is saved.
        if (languages != form.prefs().languages)
            return form.edit([&](Prefs& prefs) { prefs.declare(languages); });
        // The list did not change and the interface still speaks another language, so the choice
        // could not be met and the user is told why.
        if (AppLanguages::kAll[size_t(index)] != form.prefs().displayLanguage())
            Alert { L("This language's voice isn't ready on this Mac yet.") }.show(nullptr);
        // The button already shows the new choice. Showing the unchanged preferences again sets it
        // back to the language in use.
        form.show(form.prefs());
    };
    form.follow([button](const Prefs& prefs) {
        button->select(
            int(std::ranges::find(AppLanguages::kAll, prefs.displayLanguage()) - AppLanguages::kAll.begin()));
    });
    return button;
}

}

GeneralPane::GeneralPane(PrefsForm& form)
    : m_login(new SettingsSwitch(L("Launch at login")))
    , m_updates(new SettingsSwitch(L("Check for updates automatically")))
    , m_checkNow(Form::smallButton({}))
    , m_checkStatus(Form::note({}))
    , m_indicator(platform::observe(kUpdateIndicatorChanged, [this] { refreshUpdateRow(); }))
{
    // syncLoginState() fires this too. The comparison lets through only a change that the login
    // item does not have yet.
    QObject::connect(m_login, &QCheckBox::toggled, m_login, [this](bool on) {
        if (on != loginItem().isEnabled())
            tell(onLoginToggle, on);
    });
    PopUpButton* appearance =
        form.choice(&Prefs::appearance, { { L("System"), "system" }, { L("Light"), "light" }, { L("Dark"), "dark" } });
    m_view = Form::page(L("General"),
        {
            Form::group({}, { Form::row(m_login), Form::row(form.toggle(L("Show icon in Dock"), &Prefs::showInDock)) }),
            Form::group(
                {}, { Form::row(L("Language:"), languageChoice(form)), Form::row(L("Appearance:"), appearance) }),
            updatesGroup(),
            Form::row(L("Support:"), IssueReportWindow::settingsButton()),
        });
    // Fills in only the button and the pending version. The login and automatic check switches get
    // their state in refresh().
    refreshUpdateRow();
}

QWidget* GeneralPane::updatesGroup()
{
    // refresh() unchecks this switch when the updater is not available. Without the first test
    // here, that would be taken for the user's wish and turn automatic checks off.
    QObject::connect(m_updates, &QCheckBox::toggled, m_updates, [](bool on) {
        if (Updater::shared().isAvailable() && on != Updater::shared().automaticallyChecks())
            Updater::shared().setAutomaticallyChecks(on);
    });
    QObject::connect(m_checkNow, &QPushButton::clicked, m_checkNow, [this] { checkNow(); });
    auto* version = new Label(platform::bundle::version(), {}, SystemColor::kSecondaryLabel);
    return Form::group(
        {}, { Form::row(L("Version:"), version), Form::row(m_updates), Form::row(m_checkStatus, m_checkNow) });
}

// Brings the page up to date with the login item and the updater. A missing key is named before
// the general reason, as it is the more exact one. With an available updater `whyNot` stays empty,
// which clears the tooltip and any old result in the status.
void GeneralPane::refresh()
{
    syncLoginState();
    Updater& updater = Updater::shared();
    QString whyNot;
    if (!updater.hasKey())
        whyNot = L("This build carries no update key, so it cannot update itself.");
    else if (!updater.isAvailable())
        whyNot = L("This copy of Quorvane cannot update itself.");
    m_updates->setChecked(updater.isAvailable() && updater.automaticallyChecks());
    m_updates->setEnabled(updater.isAvailable());
    m_updates->setToolTip(whyNot);
    m_checkStatus->setText(whyNot);
    // There is one such callback, so setting it replaces the one before. It holds `this`, hence
    // the guard tied to m_lifetime.
    updater.onCheckResult = m_lifetime.guard([this](const QString& text) { m_checkStatus->setText(text); });
    // Has to follow the status text set above, because a pending version is written over it.
    refreshUpdateRow();
}

void GeneralPane::syncLoginState()
{
    m_login->setChecked(loginItem().isEnabled());
}

void GeneralPane::refreshUpdateRow()
{
    const std::optional<QString> pending = Updater::shared().indicator().version();
    m_checkNow->setText(pending ? L("Install…") : L("Check Now…"));
    // A pending update can be opened even if the updater is not available. With none pending, the
    // status is left alone, so a check result or the reason stays readable.
    m_checkNow->setEnabled(pending || Updater::shared().isAvailable());
    if (pending)
        m_checkStatus->setText(L("Version %@ available", *pending));
}

void GeneralPane::checkNow()
{
    // Asks the same question as refreshUpdateRow() does for the label, so "Install…" opens the
    // pending update and "Check Now…" looks for one.
    if (Updater::shared().indicator().version())
        return Updater::shared().showPendingUpdate();
    // Written before the check starts, so that it cannot cover the result. The result arrives
    // through onCheckResult, which refresh() must have set by then, or "Checking…" would stay.
    m_checkStatus->setText(L("Checking…"));
    Updater::shared().checkForUpdatesQuietly();
}
