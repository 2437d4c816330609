/*
 * Runs a timed series of looks at the status item and shows a notice when the series ends in
 * Hidden. The constructor subscribes begin() to welcomeOpen; begin() schedules look() for each
 * sample time under the guard of m_looks. The version kept in the defaults prevents a second
 * notice.
 */
#include "shell/status/MenuBarCheck.h"

#include <QMessageBox>

#include "foundation/AppPaths.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Alert.h"
#include "platform/desktop/Desktop.h"
#include "platform/system/Bundle.h"
#include "shell/status/StatusItem.h"

static constexpr const char* kToldVersion = "menuBarHiddenNoticeVersion";

MenuBarCheck::MenuBarCheck(const StatusItem& item, const LiveState& state)
    : m_item(item)
    , m_state(state)
    , m_welcome(state.follow([this] { begin(); }, &ProgramState::welcomeOpen))
{
}

void MenuBarCheck::begin()
{
    // Drops what is left of an earlier series, whose looks would otherwise be counted into the new
    // one.
    m_looks.renew();
    if (!platform::desktop::isPresent())
        return;
    if (m_state->welcomeOpen)
        return Log::write("menu bar: not checked while the welcome window is open");
    if (defaults().value(kToldVersion) == platform::bundle::version())
        return Log::write("menu bar: not checked, the user was told for this version");
    m_overflow = {};
    for (const double seconds : MenuBarOverflow::kSampleTimes)
        platform::onMainAfter(seconds, m_looks.guard([this] { look(); }));
}

void MenuBarCheck::look()
{
    const MenuBarOverflow::Verdict verdict = m_overflow.look(m_item.looksHidden());
    // Visible and Hidden both settle the matter: an icon seen at 1 s makes the looks at 3 s and 6
    // s needless.
    if (verdict != MenuBarOverflow::Verdict::KeepLooking)
        m_looks.renew();
    if (verdict != MenuBarOverflow::Verdict::Hidden)
        return;
    // From here on begin() returns early for this version.
    defaults().set(kToldVersion, platform::bundle::version());
    Log::write("menu bar: status item not visible, told the user");
    QMessageBox* notice =
        Alert { L("Quorvane is running, but its icon is hidden."), L("Start Quorvane again to open it.") }.make();
    notice->setAttribute(Qt::WA_DeleteOnClose);
    platform::desktop::bringForward(*notice, false);     // the user may be typing
}
