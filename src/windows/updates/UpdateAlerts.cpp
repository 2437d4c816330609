/*
 * Shows the steps of an update as alerts, one at a time: `show` takes away the one that is there
 * and keeps its successor in `m_box`. Answers come back through the callback given with the alert.
 * `showProgress` writes into whichever box is current, so it belongs between `downloading` and the
 * next alert.
 */
#include "windows/updates/UpdateAlerts.h"

#include <QMessageBox>

#include "foundation/text/L10n.h"
#include "panel/controls/Alert.h"
#include "platform/system/Bundle.h"

namespace {

QString percentText(int percent)
{
    return QString::number(percent) + '%';
}

}

void UpdateAlerts::offer(const QString& version, bool asked, std::function<void(Answer)> onAnswer)
{
    // The number of the button is cast to `Answer`, so the buttons must stand in the order of its
    // values.
    show({ .message = L("Update available: Quorvane %@", version),
             .information =
                 L("You have version %@. Quorvane restarts once the update is installed.", platform::bundle::version()),
             .buttons = { L("Install Update"), L("Skip This Version"), L("Remind Me Later") },
             .takesKeyboard = asked },
        [onAnswer = std::move(onAnswer)](int button) { onAnswer(Answer(button)); });
}

void UpdateAlerts::downloading(const QString& version, std::function<void()> onCancel)
{
    // Cancel is the only button, so its number does not matter.
    show({ L("Downloading Quorvane %@…", version), percentText(0), { L("Cancel") } },
        [onCancel = std::move(onCancel)](int) { onCancel(); });
}

void UpdateAlerts::showProgress(int percent)
{
    if (m_box)
        m_box->setInformativeText(percentText(percent));
}

void UpdateAlerts::upToDate()
{
    show({ L("Quorvane is up to date.") });
}

void UpdateAlerts::checkFailed(const UpdateFailure& failure)
{
    show({ .message = L("Could not check for updates."), .information = failure.sentence(), .isWarning = true });
}

void UpdateAlerts::installFailed(const UpdateFailure& failure)
{
    show({ .message = L("The update was not installed. Nothing has been changed."),
        .information = failure.sentence(),
        .isWarning = true });
}

void UpdateAlerts::bringForward()
{
    if (!m_box)
        return;
    m_box->raise();
    m_box->activateWindow();
}

void UpdateAlerts::show(const Alert& alert, std::function<void(int)> onAnswer)
{
    // The old box is hidden at once, so that two are not seen together. It is deleted later
    // because this call may come from its own answer, while its code is still running.
    if (m_box) {
        m_box->hide();
        m_box->deleteLater();
    }
    m_box = alert.show(nullptr, std::move(onAnswer));
}
