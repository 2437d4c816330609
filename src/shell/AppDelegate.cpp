#include "shell/AppDelegate.h"

#include <algorithm>
#include <cmath>

#include <QApplication>
#include <QFileInfo>
#include <QMessageBox>
#include <QScreen>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/AppPaths.h"
#include "foundation/History.h"
#include "foundation/Log.h"
#include "foundation/PrefsStore.h"
#include "foundation/Selection.h"
#include "foundation/SystemVoices.h"
#include "panel/controls/BarButton.h"
#include "panel/home/HomeView.h"
#include "panel/voices/VoicePickerButton.h"
#include "platform/desktop/Clipboard.h"
#include "platform/keys/Trust.h"
#include "platform/system/Bundle.h"
#include "platform/system/Processes.h"
#include "platform/tasks/SerialQueue.h"
#include "platform/text/Languages.h"
#include "reading/Reader.h"
#include "shell/FrameText.h"
#include "shell/HomeCard.h"

using Mode = OverlayPanel::Mode;

namespace {

// The language and provider of any voice that can be named, also before the catalogue is there.
std::optional<LanguagePref> languageFor(const QString& voice, const std::vector<LanguagePref>& declared)
{
    if (const auto found = VoiceCatalog::shared().lookup(voice))
        return LanguagePref { found->first, found->second.provider, voice };
    if (const auto tag = ProviderRegistry::installedAppleVoiceLanguage(voice))
        return LanguagePref { *tag, Provider::Apple, voice };

    const QStringList pieces = voice.split('_');
    if (pieces.size() == 3 && pieces[0] == "st") {
        const auto same =
            std::ranges::find_if(declared, [&](const auto& entry) { return entry.code.startsWith(pieces[1]); });
        return LanguagePref { same == declared.end() ? pieces[1] : same->code, Provider::Supertonic, voice };
    }
    if (pieces.size() == 2 && pieces[0].size() == 2)
        return LanguagePref { ProviderRegistry::languageForKokoroVoice(voice), Provider::Kokoro, voice };
    return std::nullopt;
}

// The entry for the language: of the same tag, else of the same language in another region.
template <typename Languages> auto entryFor(const QString& code, Languages& languages)
{
    const auto same = std::ranges::find(languages, code, &LanguagePref::code);
    if (same != languages.end())
        return same;
    return std::ranges::find_if(
        languages, [&](const auto& entry) { return ProviderRegistry::isSameLanguage(entry.code, code); });
}

// The interface speaks the user's language from its first text on.
Prefs loadSettings()
{
    const Prefs prefs = PrefsStore::load();
    L10n::use(prefs.displayLanguage());
    if (prefs.languagesConfirmed)
        L10n::rememberForSystem(prefs.displayLanguage());
    return prefs;
}

std::optional<QString> accessibilityProblem()
{
    const auto problem = platform::trustProblem();
    return problem ? std::optional(L(*problem)) : std::nullopt;
}

// Panel frames have their origin at the bottom left of the main screen.
bool isOnSomeScreen(const QRectF& frame)
{
    const double top = QGuiApplication::primaryScreen() ? QGuiApplication::primaryScreen()->geometry().bottom() + 1 : 0;
    const QRectF flipped(frame.x(), top - frame.y() - frame.height(), frame.width(), frame.height());
    return std::ranges::any_of(QGuiApplication::screens(),
        [&](const QScreen* screen) { return QRectF(screen->availableGeometry()).intersects(flipped); });
}

}

AppDelegate::AppDelegate()
    : m_prefs(loadSettings())
    , m_reading(m_panel, [this] { return readingPrefs(); })
    , m_alert(platform::isTrusted, nullptr, [this] { accessibilityChanged(); })
    , m_statusItem([this] { return menuItems(); })
{
}

AppDelegate::~AppDelegate() = default;

void AppDelegate::launch(const StartArguments& arguments)
{
    Log::write("app: started " + platform::bundle::version() + (kIsReleaseVariant ? ", release" : ", dev"));

    const auto observe = [this](const QString& name, auto task) {
        m_observations.push_back(platform::observe(name, task));
    };
    observe(kVoiceCatalogChanged, [this] { refreshHome(); });
    observe(HistoryStore::kDidChange, [this] { refreshHome(); });
    VoiceCatalog::shared().refresh();

    m_panel.savedFrame = [this](Mode mode) { return savedFrame(mode); };
    m_panel.setMode(Mode::Home, false);     // not yet connected: the frame that it leaves is nobody's choice
    connectPanel();
    connectHome();
    Supervisor::shared().onStatus = [this](const auto&) { m_reading.showStatus(); };
    Supervisor::shared().onChange = [this] { refreshHome(); };
    Appearances::useForProgram(m_prefs.appearance);
    m_panel.setAppearance(m_prefs.appearance);
    m_panel.setInTaskBar(m_prefs.showInDock);
    m_panel.setWindowOpacity(m_prefs.panelOpacity);
    m_panel.setReadingHighlight(ReadingHighlight::resolve(m_prefs.highlightColor));

    installShortcut();
    accessibilityChanged();
    seedLanguages();
    begin(arguments);
    installEngine();
}

void AppDelegate::seedLanguages()
{
    if (m_prefs.languagesConfirmed || m_prefs.onboardingDone)
        return;
    Prefs seeded = m_prefs;
    seeded.declare(
        PrefsStore::seededForMac(m_prefs.languages, platform::preferredLanguages().first(), PrefsStore::macVoice));
    push(seeded);
}

void AppDelegate::begin(const StartArguments& arguments)
{
    useForThisRun(arguments.voice, arguments.speed);
    if (arguments.text && !arguments.home)
        m_reading.read(*arguments.text);
    else
        showHome();
}

void AppDelegate::useForThisRun(const std::optional<QString>& voice, const std::optional<double>& speed)
{
    if (speed)
        m_runSpeed = speed;
    if (!voice)
        return;
    if (const auto language = languageFor(*voice, m_prefs.languages))
        m_runVoice = language;
    else
        Log::write("reading: unknown voice, using the settings");
}

Prefs AppDelegate::readingPrefs() const
{
    Prefs prefs = m_prefs;
    prefs.speed = m_runSpeed.value_or(prefs.speed);
    if (m_runVoice) {
        const auto entry = entryFor(m_runVoice->code, prefs.languages);
        if (entry != prefs.languages.end())
            *entry = *m_runVoice;
        else
            prefs.languages.insert(prefs.languages.begin(), *m_runVoice);
    }
    return prefs;
}

void AppDelegate::quit()
{
    m_reading.end();
    if (m_frameTimer)
        save();
    platform::endProcess(0);     // at once: a worker may be busy for long, and what it holds ends with the process
}

// Settings

template <typename Value> void AppDelegate::push(Value Prefs::*field, const Value& value)
{
    Prefs next = m_prefs;
    next.*field = value;
    push(next);
}

void AppDelegate::push(const Prefs& next)
{
    const Prefs old = std::exchange(m_prefs, next);
    if (m_prefs == old)
        return;
    save();
    const auto changed = [&](auto field) { return old.*field != m_prefs.*field; };

    if (changed(&Prefs::readShortcut))
        m_hotkey.setCombo(m_prefs.readShortcut);
    if (changed(&Prefs::speed)) {
        m_runSpeed.reset();
        m_reading.applySpeed();
    }
    if (changed(&Prefs::languages) || changed(&Prefs::voice)) {
        m_runVoice.reset();
        m_reading.applyLanguages();
    }
    if (changed(&Prefs::panelOpacity))
        m_panel.setWindowOpacity(m_prefs.panelOpacity);
    if (changed(&Prefs::highlightColor))
        m_panel.setReadingHighlight(ReadingHighlight::resolve(m_prefs.highlightColor));
    if (changed(&Prefs::followAlong))
        m_panel.setFollowing(m_prefs.followAlong);
    if (changed(&Prefs::appearance)) {
        Appearances::useForProgram(m_prefs.appearance);
        m_panel.setAppearance(m_prefs.appearance);
    }
    if (changed(&Prefs::showInDock))
        m_panel.setInTaskBar(m_prefs.showInDock);
    if (changed(&Prefs::textScale))
        m_reading.renderAgain();
    if (changed(&Prefs::halo))
        refreshGlow();
    refreshStatusItem();
    refreshHome();
}

void AppDelegate::save()
{
    m_frameTimer.reset();
    PrefsStore::save(m_prefs);
}

void AppDelegate::chooseVoice(const QString& id)
{
    const auto found = VoiceCatalog::shared().lookup(id);
    if (!found)
        return;
    const LanguagePref chosen { found->first, found->second.provider, id };
    std::vector<LanguagePref> languages = m_prefs.languages;
    const auto entry = entryFor(chosen.code, languages);
    if (entry != languages.end())
        *entry = chosen;
    else
        languages.push_back(chosen);
    Prefs next = m_prefs;
    next.declare(languages);
    m_runVoice.reset();
    push(next);
    m_reading.applyLanguages();     // also when only this run had another voice
}

void AppDelegate::chooseSpeed(double speed)
{
    m_runSpeed.reset();
    push(&Prefs::speed, speed);
    m_reading.applySpeed();
}

void AppDelegate::changeTextSize(double step)
{
    push(&Prefs::textScale, std::clamp(std::round((m_prefs.textScale + step) * 10) / 10, 0.7, 2.0));
}

// The panel and its Home card

void AppDelegate::connectPanel()
{
    m_reading.onHeard = [this] { push(&Prefs::triedRead, true); };
    m_reading.onChange = [this] { refreshGlow(); };

    m_panel.onPlayToggle = [this] { m_reading.togglePlaying(); };
    m_panel.onPrev = [this] { m_reading.skip(-1); };
    m_panel.onNext = [this] { m_reading.skip(1); };
    m_panel.onSeekChar = [this](qsizetype index) { m_reading.seek(index); };
    m_panel.onReadAs = [this](const std::optional<QString>& code) { m_reading.readAs(code); };
    m_panel.onSpeed = [this](double speed) { chooseSpeed(speed); };
    m_panel.onVoice = [this](const QString& voice) { chooseVoice(voice); };
    m_panel.onTextSize = [this](double step) { changeTextSize(step); };
    m_panel.onFollowToggle = [this](bool on) { push(&Prefs::followAlong, on); };
    m_panel.onHome = [this] { showHome(); };
    m_panel.onClose = [this] { closeReading(); };
    m_panel.onModeFrameChange = [this](Mode mode, const QRectF& frame) { rememberFrame(mode, frame); };
    m_panel.onFrameChange = [this](const QRectF& frame) { rememberFrame(m_panel.mode(), frame); };
}

void AppDelegate::connectHome()
{
    HomeView& home = m_panel.homeContent();
    home.onReplay = [this](const QString& text) { m_reading.read(text); };
    home.onCopy = [](const QString& text) { platform::Clipboard::general().setText(text); };
    home.onClearHistory = [](HistoryKind kind) { HistoryStore::of(kind).clear(); };
    home.onGrant = [this](HomeView::Permission) { grantAccessibility(); };
    home.onQuit = [this] { quit(); };
    home.onVoice = [this](const QString& voice) { chooseVoice(voice); };
    home.onSpeed = [this](double speed) { chooseSpeed(speed); };

    // There is no settings window yet.
    home.settingsButton().hide();
    m_panel.bar().settingsButton().hide();

    for (VoicePickerButton* picker : { &m_panel.bar().voicePicker(), &home.voicePicker() }) {
        const auto declared = [this](QString LanguagePref::*field) {
            VoicePickerButton::Codes values;
            std::ranges::transform(m_prefs.languages, std::back_inserter(values), field);
            return values;
        };
        picker->declared = [=] { return declared(&LanguagePref::code); };
        picker->currentVoices = [=] { return declared(&LanguagePref::voice); };
    }
}

void AppDelegate::showHome()
{
    m_reading.end();     // on the card nothing could stop it
    m_panel.setMode(Mode::Home, m_panel.isVisible());
    refreshHome();
    m_panel.showOnActiveSpace(true, true);
}

void AppDelegate::closeReading()
{
    m_reading.end();
    m_panel.setMode(Mode::Home, false);
    refreshHome();
}

void AppDelegate::refreshHome()
{
    if (m_panel.mode() != Mode::Home)
        return;
    const Supervisor& supervisor = Supervisor::shared();
    HomeView& home = m_panel.homeContent();
    home.apply(HomeCard::state({ .reading = supervisor.reading(),
                                   .dictation = supervisor.dictation(),
                                   .installProgress = supervisor.installProgress(),
                                   .statusLine = supervisor.statusLine(),
                                   .accessibilityProblem = accessibilityProblem(),
                                   .shortcutNote = m_shortcutNote,
                                   .shortcutWorks = m_shortcutWorks },
        m_prefs));
    home.setVoices(m_prefs.languages.front().voice);
    home.select(m_prefs.speed);
    m_panel.sizeHomeToFit();
}

std::optional<QRectF> AppDelegate::savedFrame(Mode mode) const
{
    constexpr double kLeastWidth = 200, kLeastHeight = 120;
    const auto frame = FrameText::frame(mode == Mode::Home ? m_prefs.homeFrame : m_prefs.panelFrame);
    const bool isUsable =
        frame && frame->width() > kLeastWidth && frame->height() > kLeastHeight && isOnSomeScreen(*frame);
    return isUsable ? frame : std::nullopt;
}

void AppDelegate::rememberFrame(Mode mode, const QRectF& frame)
{
    constexpr double kQuiet = 0.5;     // a drag reports many frames; the last one is saved
    (mode == Mode::Home ? m_prefs.homeFrame : m_prefs.panelFrame) = FrameText::text(frame);
    m_frameTimer = std::make_unique<platform::RepeatingTimer>(kQuiet, [this] { save(); });
}

// The status item

void AppDelegate::refreshStatusItem()
{
    std::optional<QString> toolTip = statusAlertTooltip(m_alert.missing(), false);
    if (!toolTip && !m_shortcutWorks)
        toolTip = m_shortcutNote;
    m_statusItem.show(MenuBarIcon(18, MenuBarState::Idle, false, statusAlert(m_alert.missing(), false)), toolTip);
}

std::vector<MenuItem> AppDelegate::menuItems()
{
    MenuItem accessibility = StatusMenu::accessibilityItem({ "grantAccessibility", [this] { grantAccessibility(); } });
    MenuItem separator = MenuItem::separator();
    StatusMenu::showAccessibilityRow(accessibility, separator, !m_alert.missing());

    const QString reading =
        Supervisor::shared().reading().message().value_or(TTSClient::isUp() ? L("Reading warm") : L("Reading idle"));
    const auto rows = StatusMenu::statusRows({ {}, reading }, m_hotkey.isActive(), m_prefs.dictationEnabled, m_prefs);
    return {
        accessibility,
        separator,
        MenuItem::label(rows.reading),
        MenuItem::separator(),
        { .title = L("Read Selection"), .action { { "readSelection", [this] { m_reading.readSelection(); } } } },
        { .title = L("Read Clipboard"), .action { { "readClipboard", [this] { m_reading.readClipboard(); } } } },
        MenuItem::separator(),
        { .title = L("Open Quorvane"), .action { { "showHome", [this] { showHome(); } } } },
        { .title = L("Quit Quorvane"), .action { { "quit", [this] { quit(); } } } },
    };
}

// The read shortcut and its permission

void AppDelegate::installShortcut()
{
    if (!m_prefs.onboardingDone)
        replaceClaimedShortcut();
    Selection::follow();
    m_hotkey.setCombo(m_prefs.readShortcut);
    m_hotkey.onFire = [this] { m_reading.readSelection(); };
    m_shortcutWorks = m_hotkey.install();
    if (!m_shortcutWorks && !m_alert.missing())
        m_shortcutNote = L("%@ is used by the system. Choose another shortcut.", m_prefs.readShortcut.displayLabel());
}

void AppDelegate::replaceClaimedShortcut()
{
    if (!SystemShortcuts::claims(m_prefs.readShortcut))
        return;
    const KeyCombo candidates[] = {
        KeyCombo::defaultRead(),
        { 15, KeyCombo::Control | KeyCombo::Option, "⌃⌥R" },
        { 1, KeyCombo::Option | KeyCombo::Shift, "⌥⇧S" },
    };
    const auto free = std::ranges::find_if_not(candidates, SystemShortcuts::claims);
    if (free == std::end(candidates))
        return;
    m_shortcutNote = L("%1$@ is used by the system. Reading aloud now uses %2$@.", m_prefs.readShortcut.displayLabel(),
        free->displayLabel());
    push(&Prefs::readShortcut, *free);
}

void AppDelegate::accessibilityChanged()
{
    constexpr double kLookAgain = 1.5;
    refreshStatusItem();
    refreshHome();
    if (m_alert.missing() && !m_trustTimer)
        m_trustTimer = std::make_unique<platform::RepeatingTimer>(kLookAgain, [this] {
            if (platform::isTrusted())
                trustReturned();
        });
}

void AppDelegate::trustReturned()
{
    m_trustTimer.reset();
    installShortcut();
    m_alert.refresh();
}

// Nobody can grant it here: the user is told what it takes.
void AppDelegate::grantAccessibility()
{
    const auto problem = accessibilityProblem();
    if (!problem)
        return;
    auto* alert =
        new QMessageBox(QMessageBox::Information, {}, L("Accessibility permission missing"), QMessageBox::Ok, &m_panel);
    alert->setAttribute(Qt::WA_DeleteOnClose);
    alert->setInformativeText(*problem);
    alert->show();
}

void AppDelegate::refreshGlow()
{
    const bool reading = m_prefs.halo && m_reading.isPlaying();
    m_glow.show(reading ? GlowDriver::State::Reading : GlowDriver::State::Off);
}

void AppDelegate::installEngine()
{
    const bool isComplete = TTSClient::isInstalled() && QFileInfo::exists(kSupportDir + "/.engine-ready");
    if (isComplete || kTestHome)
        return;
    platform::inBackground([this] {
        Supervisor::shared().install();
        platform::onMain([this] {
            VoiceCatalog::shared().refresh();
            refreshHome();
        });
    });
}
