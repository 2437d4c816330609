/*
 * Joins the live state and settings to the status item. After start(), a change of state or
 * language runs refresh(), which sets icon and tooltip. The menu goes another way: menuItems()
 * runs when StatusItem fills it, and reads state, settings and engines at that moment.
 */
#include "shell/status/StatusWiring.h"

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/Tell.h"
#include "recognition/WhisperEngine.h"
#include "shell/status/AccessibilityAlert.h"
#include "shell/status/ChoiceMenus.h"
#include "windows/report/IssueReportWindow.h"

StatusWiring::StatusWiring(LiveSettings& settings, const LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
}

void StatusWiring::start()
{
    // StatusItem calls this once from its own constructor, when m_item is still null: that first
    // filling must not be reported as an opening. It does run menuItems(), so redoLanguages and
    // textBeingRead have to be set before start().
    m_item = std::make_unique<StatusItem>([this] {
        if (m_item)
            tell(onMenu);
        return menuItems();
    });
    // Comes after the item, because refresh() uses m_item without a test.
    m_observations = { m_state.follow([this] { refresh(); }),
        platform::observe(L10n::kLanguageChanged, [this] { refresh(); }),
        m_settings.follow([this] { IssueReportWindow::showInTaskBar(m_settings->showInDock); }, &Prefs::showInDock) };
}

void StatusWiring::refresh()
{
    const bool alert = statusAlert(m_state->accessibilityProblem.has_value(), m_state->waitingOnClipboard);
    m_item->show(MenuBarIcon(18, m_state->phase, m_state->update.badge(), alert), toolTip());
}

std::optional<QString> StatusWiring::toolTip() const
{
    // Passes false for `missing`, so that only the waiting text is asked about here. An
    // accessibility problem comes second, with its own words, and the shortcut's text last. No
    // value makes StatusItem::show() fall back to the program's name.
    if (const auto alert = statusAlertTooltip(false, m_state->waitingOnClipboard))
        return alert;
    if (m_state->accessibilityProblem)
        return L(*m_state->accessibilityProblem);
    return m_state->shortcutWorks ? std::nullopt : m_state->shortcutText();
}

QString StatusWiring::dictationWords() const
{
    // The first reason that applies wins: a model that is not there, then the engine's message,
    // then the microphone. While the model is still coming, the row therefore shows the percentage
    // even if no microphone is found.
    if (const DownloadState& model = m_state->dictationModel; !model.isThere())
        return model.isComing() ? L("Getting dictation ready… %d%%", model.percent()) : L("Dictation not installed");
    if (const std::optional<QString> message = Supervisor::shared().dictation().message())
        return *message;
    if (m_state->needsMicrophone)
        return L("No microphone found");
    return Supervisor::shared().whisper().isWarm() ? L("Dictation warm") : L("Dictation ready");
}

std::vector<MenuItem> StatusWiring::menuItems()
{
    // The general title is replaced by the actual problem; without a problem the row is hidden
    // along with its separator.
    MenuItem accessibility = StatusMenu::accessibilityItem({ "grantAccessibility", onGrantAccessibility });
    if (m_state->accessibilityProblem)
        accessibility.title = L(*m_state->accessibilityProblem);
    MenuItem separator = MenuItem::separator();
    StatusMenu::showAccessibilityRow(accessibility, separator, !m_state->accessibilityProblem);

    const QString reading =
        Supervisor::shared().reading().message().value_or(TTSClient::isUp() ? L("Reading warm") : L("Reading idle"));
    // The keys count as armed only if there is no accessibility problem and the voice key works.
    const auto rows = StatusMenu::statusRows({ dictationWords(), reading },
        !m_state->accessibilityProblem && m_state->voiceKeyWorks, m_settings->dictationEnabled, *m_settings);
    // The dictation key is named only once the model is there: before that it does nothing.
    MenuItem dictation = MenuItem::label(m_state->dictationModel.isThere() ? rows.dictation : dictationWords());
    dictation.hidden = !m_settings->dictationEnabled || !m_state->canDictate();
    // The order here is the order in the menu. The callbacks are copied into the entries as they
    // are now, so one that is set later takes effect with the next filling.
    return {
        accessibility,
        separator,
        dictation,
        MenuItem::label(rows.reading),
        MenuItem::separator(),
        { .title = L("Read Selection"), .action { { "readSelection", onReadSelection } } },
        { .title = L("Read Clipboard"), .action { { "readClipboard", onReadClipboard } } },
        StatusMenu::redoItem(redoLanguages(), StatusMenu::redoHint(*m_settings), onRedo),
        ChoiceMenus::voice(m_settings, textBeingRead()),
        ChoiceMenus::speed(m_settings),
        MenuItem::separator(),
        { .title = m_state->update.menuTitle().value_or(QString()),
            .action { { "showPendingUpdate", onShowUpdate } },
            .hidden = !m_state->update.badge() },
        { .title = L("Open Quorvane"), .action { { "showHome", onOpen } } },
        { .title = L("Settings…"), .action { { "openSettings", onSettings } } },
        { .title = L("Report Issue…"), .action { { "open", IssueReportWindow::open } } },
        { .title = L("Quit Quorvane"), .action { { "quit", onQuit } } },
    };
}
