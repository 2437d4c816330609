/*
 * Runs a task at once, or after the user has agreed to the terms. pass() gives the task to the
 * window's onAgree; closing the window without agreeing leads to onDecline instead, and the task
 * does not run.
 */
#include "shell/windows/TermsGate.h"

#include <QDateTime>

#include "foundation/Log.h"
#include "foundation/Tell.h"
#include "platform/desktop/Desktop.h"
#include "windows/terms/Terms.h"
#include "windows/terms/TermsWindow.h"

TermsGate::TermsGate(LiveSettings& settings)
    : m_settings(settings)
{
}

void TermsGate::pass(platform::Task task)
{
    const std::optional<QString> version = Terms::version();
    if (!version || !Terms::needsAcceptance(*m_settings) || !platform::desktop::isPresent())
        return task();

    Log::write("terms: asking for version " + *version);
    // The window deletes itself when it closes; m_window is a QPointer and then becomes null, so
    // bringForward() does nothing.
    m_window = new TermsWindow(Terms::document(L10n::language()).value_or(QString()));
    m_window->setAttribute(Qt::WA_DeleteOnClose);
    // Version and task are copied, as pass() has returned long before the click.
    m_window->onAgree = [this, version, task] {
        accept(*version);
        task();
    };
    m_window->onClosed = [this] {
        Log::write("terms: declined");
        tell(onDecline);
    };
    bringForward();
}

void TermsGate::bringForward()
{
    if (m_window)
        m_window->orderFront(true);
}

void TermsGate::accept(const QString& version)
{
    Log::write("terms: accepted version " + version);
    m_settings.change([&](Prefs& prefs) {
        prefs.acceptedTermsVersion = version;
        prefs.acceptedTermsAt = QDateTime::currentDateTimeUtc().toString(Qt::ISODate);
    });
    // Cleared before the close, or this closing too would be reported as declined.
    m_window->onClosed = nullptr;
    m_window->performClose();
}
