/*
 * Turns the state of keyboard access, the microphone and the two engines into short status texts
 * with a tool tip and a colour. The constructor only builds the page with empty labels; refresh()
 * asks each source and fills them in. Nothing here watches those sources, so the owner has to call
 * refresh() whenever the pane should be up to date.
 */
#include "windows/settings/PermissionsPane.h"

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/text/L10n.h"
#include "panel/controls/Form.h"
#include "platform/keys/Trust.h"
#include "platform/sound/Microphone.h"
#include "recognition/WhisperEngine.h"
#include "recognition/WhisperModel.h"

namespace {

struct Status {
    QString text;
    QString toolTip = {};
    bool isProblem = false;
};

// Sets text, tool tip and ink each time, so a label that recovers from a problem loses its red and
// its old explanation.
void show(Label& label, const Status& status)
{
    label.setText(status.text);
    label.setToolTip(status.toolTip);
    label.setInk(status.isProblem ? SystemColor::kRed : SystemColor::kSecondaryLabel);
}

// A failed download explains itself in the tool tip; without a reported problem it points to the
// setup.
Status missing(const DownloadState& download)
{
    return { L("Not installed"), download.problem.value_or(L("Not installed — run first-time setup")), true };
}

Status readingEngine()
{
    const DownloadState voices = Supervisor::shared().voices();
    // A download under way comes before the test for missing voices, or it would show in red as
    // not installed. At 40 percent the row reads "Setting up 40%".
    if (voices.isComing())
        return { L("Setting up %d%%", voices.percent()) };
    if (!TTSClient::isVoiceReady())
        return missing(voices);
    if (TTSClient::isUp())
        return { L("Ready"), L("Running (warm)") };
    return { L("Idle"), L("Idle — starts on first use") };
}

Status dictationModel()
{
    const DownloadState model = WhisperModel::state();
    if (model.isComing())
        return { L("Getting dictation ready… %d%%", model.percent()) };
    if (!model.isThere())
        return missing(model);
    // An installed but unloaded model is no problem, so Idle stays in the secondary colour, as it
    // does for the reading engine.
    return Supervisor::shared().whisper().isWarm()
        ? Status { L("Ready"), L("Loaded (warm)") }
        : Status { L("Idle"), L("Installed — loads on your first dictation") };
}

}

PermissionsPane::PermissionsPane()
    : m_accessibility(new Label({}))
    , m_accessibilityProblem(Form::note({}))
    , m_microphone(new Label({}))
    , m_soundSettings(Form::smallButton(L("Sound Settings…")))
    , m_readingEngine(new Label({}))
    , m_dictationModel(new Label({}))
{
    m_accessibilityProblem->setInk(SystemColor::kRed);
    // If the system's settings could not be opened, the button turns itself off.
    QObject::connect(m_soundSettings, &QPushButton::clicked, m_soundSettings,
        [this] { m_soundSettings->setEnabled(platform::microphone::openSettings()); });
    m_view = Form::page(L("Permissions"),
        {
            Form::group({}, { Form::row(L("Accessibility:"), m_accessibility) },
                Form::column({ m_accessibilityProblem, Form::note(L("For shortcuts and inserting dictation.")) }, 3)),
            Form::group({}, { Form::row(L("Microphone:"), Form::line({ m_microphone, m_soundSettings }, 8)) }),
            Form::group({},
                { Form::row(L("Reading engine:"), m_readingEngine),
                    Form::row(L("Dictation model:"), m_dictationModel) }),
        });
}

void PermissionsPane::refresh()
{
    // No value means that access is granted. Otherwise the row gets a general text and the note
    // below gives the specific reason.
    const std::optional<QString> problem = platform::trustProblem();
    show(*m_accessibility,
        problem ? Status { L("Not granted"), L("Not granted — the voice key will not work"), true }
                : Status { L("Granted") });
    m_accessibilityProblem->setText(problem ? L(*problem) : QString());
    m_accessibilityProblem->setVisible(problem.has_value());

    const bool hears = platform::microphone::isPresent();
    show(*m_microphone, hears ? Status { L("Granted") } : Status { L("No microphone found"), {}, true });
    // The button is of use only when no microphone is found and there are settings to open.
    m_soundSettings->setVisible(!hears && platform::microphone::canOpenSettings());

    show(*m_readingEngine, readingEngine());
    show(*m_dictationModel, dictationModel());
}
