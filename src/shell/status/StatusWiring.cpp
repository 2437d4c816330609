#include "shell/status/StatusWiring.h"

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "shell/status/AccessibilityAlert.h"

StatusWiring::StatusWiring(LiveSettings& settings, const LiveState& state)
    : m_settings(settings)
    , m_state(state)
{
}

void StatusWiring::start()
{
    m_item = std::make_unique<StatusItem>([this] { return menuItems(); });
    m_observations = { m_state.follow([this] { refresh(); }) };
}

void StatusWiring::refresh()
{
    const bool alert = statusAlert(m_state->accessibilityProblem.has_value(), false);
    m_item->show(MenuBarIcon(18, m_state->phase, false, alert), toolTip());
}

std::optional<QString> StatusWiring::toolTip() const
{
    if (const auto alert = statusAlertTooltip(false, false))
        return alert;
    if (m_state->accessibilityProblem)
        return L(*m_state->accessibilityProblem);
    return m_state->shortcutWorks ? std::nullopt : m_state->shortcutNote;
}

std::vector<MenuItem> StatusWiring::menuItems()
{
    MenuItem accessibility = StatusMenu::accessibilityItem({ "grantAccessibility", onGrantAccessibility });
    if (m_state->accessibilityProblem)
        accessibility.title = L(*m_state->accessibilityProblem);
    MenuItem separator = MenuItem::separator();
    StatusMenu::showAccessibilityRow(accessibility, separator, !m_state->accessibilityProblem);

    const QString reading =
        Supervisor::shared().reading().message().value_or(TTSClient::isUp() ? L("Reading warm") : L("Reading idle"));
    const auto rows =
        StatusMenu::statusRows({ {}, reading }, m_state->shortcutWorks, m_settings->dictationEnabled, *m_settings);
    return {
        accessibility,
        separator,
        MenuItem::label(rows.reading),
        MenuItem::separator(),
        { .title = L("Read Selection"), .action { { "readSelection", onReadSelection } } },
        { .title = L("Read Clipboard"), .action { { "readClipboard", onReadClipboard } } },
        MenuItem::separator(),
        { .title = L("Open Quorvane"), .action { { "showHome", onOpen } } },
        { .title = L("Quit Quorvane"), .action { { "quit", onQuit } } },
    };
}
