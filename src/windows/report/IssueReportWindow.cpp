/*
 * Shows a single form for reporting a problem and delivers it by network, mail program or
 * clipboard. present() gathers the details, showDiagnostics() turns them into the text on view,
 * and composed() makes one draft from the form for all three ways. A non-null m_sending means that
 * a report is under way, while m_delivered decides whether the next opening starts with an empty
 * form.
 */
#include "windows/report/IssueReportWindow.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "foundation/AppPaths.h"
#include "foundation/Log.h"
#include "panel/controls/Form.h"
#include "panel/controls/PopUpButton.h"
#include "panel/controls/Spinner.h"
#include "panel/look/Fonts.h"
#include "panel/window/SpacePlacement.h"
#include "platform/desktop/Clipboard.h"
#include "platform/system/Bundle.h"
#include "platform/system/Programs.h"
#include "windows/report/ReportLog.h"

using namespace IssueReport;

namespace {

// One window is reused between openings, so a draft that was neither delivered nor cancelled is
// still there, unless relocalize() has let go of it.
IssueReportWindow* shared = nullptr;
// Kept apart from the window, so that one made later starts with the last choice.
bool isInTaskBar = true;

// A test home keeps the button, so that its failure can be seen.
bool offersSending()
{
    return endpoint() || kTestHome;
}

}

void IssueReportWindow::open()
{
    // Goes first, so that a hidden form in the former language is replaced before it would be
    // shown.
    relocalize();
    if (!shared)
        shared = new IssueReportWindow;
    shared->present();
}

QPushButton* IssueReportWindow::settingsButton()
{
    QPushButton* const button = Form::smallButton(L("Report Issue…"));
    button->setAccessibleName(button->text());
    connect(button, &QPushButton::clicked, button, open);
    return button;
}

void IssueReportWindow::showInTaskBar(bool shown)
{
    isInTaskBar = shown;
    if (shared)
        shared->setInTaskBar(shown);
}

// A form that is shown keeps its texts.
void IssueReportWindow::relocalize()
{
    // The pointer is cleared at once, so the next open() makes a new form, while the old one is
    // deleted when control is back in the event loop.
    if (shared && !shared->isVisible() && shared->m_language != L10n::language())
        std::exchange(shared, nullptr)->deleteLater();
}

IssueReportWindow::IssueReportWindow()
    : m_topic(new PopUpButton)
    , m_reply(new QLineEdit)
    , m_message(new QPlainTextEdit)
    , m_diagnostics(new QPlainTextEdit)
    , m_includesLog(new QCheckBox(L("Include recent log")))
    , m_spinner(new Spinner)
    , m_status(new WrappingLabel({}, { .size = 12 }, SystemColor::kSecondaryLabel))
    , m_email(new BarButton(offersSending() ? L("Email Instead…") : L("Email…")))
    , m_copy(new BarButton(L("Copy to Clipboard")))
    , m_send(new BarButton(L("Send Report")))
{
    std::vector<PopUpButton::Item> items;
    for (const auto& [tag, title] : topics())
        items.push_back({ title, tag });
    m_topic->setItems(std::move(items));
    m_reply->setPlaceholderText("you@example.com");
    m_message->setFont(Fonts::system(13));
    m_message->setTabChangesFocus(true);
    m_message->setMinimumHeight(70);
    m_diagnostics->setFont(Fonts::font({ TextFont::Face::Monospaced, 11 }));
    m_diagnostics->setReadOnly(true);
    m_diagnostics->setMinimumHeight(70);
    m_spinner->setTurning(false);

    connect(m_reply, &QLineEdit::textEdited, this, [this] { say({}); });
    connect(m_includesLog, &QCheckBox::toggled, this, [this] { showDiagnostics(); });
    // Clearing the text in resetForm() can set this off as well. A change wipes an old message,
    // but not the one about a running report or the advice after a copy or a handover.
    connect(m_message, &QPlainTextEdit::textChanged, this, [this] {
        updateButtons();
        if (!m_delivered && !m_sending)
            say({});
    });

    setWindowTitle(L("Report an Issue"));
    setTitleShown(false);
    setInTaskBar(isInTaskBar);
    setContentView(build());
    setMinimumSize(560, 520);
    center({ 560, 640 + kTitleBand });
    // Has to follow build(): by then the email button lies in the window, so making it visible
    // does not open it as a window of its own.
    resetForm();
}

QWidget* IssueReportWindow::build()
{
    auto* const form = new QWidget;
    auto* const column = new QVBoxLayout(form);
    column->setContentsMargins(24, 0, 24, 20);
    column->setSpacing(8);
    const auto titled = [column](const QString& title, QWidget* field, int stretch = 0) {
        column->addSpacing(6);
        column->addWidget(new Label(title, { .size = 13, .weight = TextFont::Weight::Medium }));
        column->addWidget(field, stretch);
        field->setAccessibleName(title);
    };

    column->addWidget(new Label(L("Report an Issue"), { .size = 20, .weight = TextFont::Weight::Semibold }));
    column->addWidget(new WrappingLabel(
        L("Tell us what went wrong. The details below help us find the cause. Nothing you dictated or had read aloud is included."),
        {}, SystemColor::kSecondaryLabel));
    column->addSpacing(6);
    m_topic->setAccessibleName(L("Topic:"));
    column->addWidget(Form::line({ new Label(L("Topic:")), m_topic, nullptr }, 8));
    titled(L("Your email (optional):"), m_reply);
    titled(L("What happened, and what did you expect?"), m_message, 4);
    titled(L("Sent with your report:"), m_diagnostics, 5);
    column->addWidget(m_includesLog);
    column->addWidget(Form::note(L(
        "The log records what the app did, not what you said or read. Names, email addresses and keys are removed before it is attached.")));
    column->addWidget(Form::line({ m_spinner, m_status }, 6));
    column->addWidget(buttonRow());
    return form;
}

QWidget* IssueReportWindow::buttonRow()
{
    auto* const cancel = new BarButton(L("Cancel"));
    connect(cancel, &QPushButton::clicked, this, [this] { cancelTapped(); });
    connect(m_email, &QPushButton::clicked, this, [this] { emailTapped(); });
    connect(m_copy, &QPushButton::clicked, this, [this] { copyTapped(); });
    connect(m_send, &QPushButton::clicked, this, [this] { sendTapped(); });
    cancel->setShortcut(Qt::Key_Escape);
    m_send->setShortcut(Qt::CTRL | Qt::Key_Return);
    QWidget* const row = Form::line({ nullptr, cancel, m_email, m_copy, m_send }, 10);
    m_send->setVisible(offersSending());
    return row;
}

void IssueReportWindow::present()
{
    // A delivered or cancelled report gives way to an empty form; another draft is kept. A report
    // still under way keeps its status. The details are collected anew at each opening, before the
    // text is made from them.
    if (m_delivered)
        resetForm();
    if (!m_sending)
        say({});
    m_fields = fields(collect());
    showDiagnostics();
    SpacePlacement::show(*this, true, {}, [this] { orderFront(true); });
    m_message->setFocus();
}

void IssueReportWindow::resetForm()
{
    m_message->clear();
    m_reply->clear();
    m_topic->select(0);
    // Unchecking a checked box fires toggled, which drops the log through showDiagnostics().
    m_includesLog->setChecked(false);
    m_email->setVisible(!offersSending());
    m_delivered = false;
    updateButtons();
}

// What stands here is what is sent.
void IssueReportWindow::showDiagnostics()
{
    // The log is read here and kept, so later entries do not slip into the report unseen. If the
    // box is on but no log is found, an empty text stands for it; off means no log at all.
    m_log = m_includesLog->isChecked() ? std::optional(recentLog().value_or(QString())) : std::nullopt;
    m_diagnostics->setPlainText(diagnosticsText(m_fields, m_log));
}

void IssueReportWindow::updateButtons()
{
    // Blank space alone does not count as a message. Only Send waits for a running report; copying
    // and mailing stay possible meanwhile.
    const bool hasMessage = !m_message->toPlainText().trimmed().isEmpty();
    m_send->setEnabled(hasMessage && !m_sending);
    m_copy->setEnabled(hasMessage);
    m_email->setEnabled(hasMessage);
    m_spinner->setTurning(m_sending != nullptr);
}

void IssueReportWindow::say(const QString& text, bool isProblem)
{
    m_status->setInk(isProblem ? SystemColor::kRed : SystemColor::kSecondaryLabel);
    m_status->setText(text);
}

std::optional<Draft> IssueReportWindow::composed()
{
    // Takes the stored details and log rather than collecting them again. A rejected address
    // yields nothing, and callers then leave before they set m_delivered, so the draft stays.
    if (isPlausibleEmail(m_reply->text()))
        return Draft { m_message->toPlainText(), m_topic->selectedValue().toString(), m_reply->text(), m_fields,
            m_log };
    say(L("That email address doesn't look right."), true);
    m_reply->setFocus();
    return std::nullopt;
}

void IssueReportWindow::copy(const Draft& draft)
{
    platform::Clipboard::general().setText(
        clipboardText(supportAddress(), subject(draft, platform::bundle::version()), body(draft)));
}

void IssueReportWindow::copyTapped()
{
    const auto draft = composed();
    if (!draft)
        return;
    copy(*draft);
    m_delivered = true;
    say(supportAddress().isEmpty() ? L("Copied. Paste it into an email.")
                                   : L("Copied. Paste it into an email to %@.", supportAddress()));
}

void IssueReportWindow::emailTapped()
{
    const auto draft = composed();
    if (!draft)
        return;
    m_delivered = true;
    // The draft is captured by value, since the answer may come after the form has changed. On
    // failure that same draft goes to the clipboard; where no program handles mail links, the
    // callback is run directly to get there.
    const auto handedOver = [this, draft](const std::optional<QString>& failure) {
        if (!failure)
            return say(L("Your email app has the report. Press Send there to deliver it."));
        Log::write("report: copied in place of a mail: " + *failure);
        copy(*draft);
        say(supportAddress().isEmpty()
                ? L("No email app is set up on this Mac. The report was copied instead: paste it into an email.")
                : L("No email app is set up on this Mac. The report was copied instead: paste it into an email to %@.",
                    supportAddress()));
    };
    const QString link = mailtoURL(supportAddress(), subject(*draft, platform::bundle::version()), body(*draft));
    if (const auto mailer = platform::programs::handler("mailto:"))
        platform::programs::open(link, mailer->file, true, m_lifetime.guard(handedOver));
    else
        handedOver("no program opens such links");
}

void IssueReportWindow::sendTapped()
{
    const auto draft = composed();
    if (!draft)
        return;
    const auto to = endpoint();
    // With no endpoint, as a test home allows, a default outcome takes the same way as a real
    // answer.
    if (!to)
        return finish({});
    const QString version = platform::bundle::version();
    const auto made = request(payload(*draft, version), *to, userAgent(version));
    // Has to be ruled out before std::get, which throws on the wrong alternative.
    if (std::holds_alternative<TooLong>(made))
        return say(L("The description is too long to send. Please shorten it."), true);
    say(L("Sending…"));
    // The handle is stored before updateButtons(), which reads it to turn the spinner and to block
    // a second Send.
    m_sending = send(std::get<Request>(made), [this](const Outcome& outcome) { finish(outcome); });
    updateButtons();
}

void IssueReportWindow::finish(const Outcome& outcome)
{
    // Cleared first, or updateButtons() would keep Send off and the spinner turning. The email
    // button then appears as another way after a failure; once a report is sent, resetForm() hides
    // it again where sending is offered.
    m_sending.reset();
    m_email->show();
    updateButtons();
    switch (outcome.kind) {
    case Outcome::Kind::Sent:
        // The reset comes before the message, because clearing the text can wipe the status line.
        resetForm();
        return say(L("Sent. We'll reply by email if you left an address."));
    case Outcome::Kind::Refused:
        return say(L("The report could not be accepted. Please email it instead."), true);
    case Outcome::Kind::RateLimited:
        return say(L("Too many reports from this network just now. Try again in a minute, or email it instead."), true);
    case Outcome::Kind::Failed:
        return say(L("Couldn't send the report. Check your connection and try again, or email it instead."), true);
    }
}

void IssueReportWindow::cancelTapped()
{
    // Lets go of the running report, if there is one. Marked as delivered, the form is emptied at
    // the next present(), which also brings the buttons and the spinner up to date.
    m_sending.reset();
    m_delivered = true;
    close();
}
