#pragma once

#include <memory>
#include <optional>

#include "panel/window/AppWindow.h"
#include "platform/tasks/Lifetime.h"
#include "windows/report/ReportRequest.h"

class Label;
class PopUpButton;
class QCheckBox;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class Spinner;

// The form on which the user describes a problem and sees all that is sent with it. There is one, made when first opened.
class IssueReportWindow final : public AppWindow {
public:
    static void open();
    static QPushButton* settingsButton();     // that opens it; the caller's
    static void showInTaskBar(bool shown);     // also the one that is opened later

private:
    IssueReportWindow();
    static void relocalize();

    QWidget* build();
    QWidget* buttonRow();
    void present();
    void resetForm();
    void showDiagnostics();
    void updateButtons();
    void say(const QString& text, bool isProblem = false);

    // None, with the reason shown, while it cannot be handed over.
    std::optional<IssueReport::Draft> composed();
    void copy(const IssueReport::Draft& draft);
    void copyTapped();
    void emailTapped();
    void sendTapped();
    void cancelTapped();
    void finish(const IssueReport::Outcome& outcome);

    const AppLanguage m_language = L10n::language();
    PopUpButton* m_topic;
    QLineEdit* m_reply;
    QPlainTextEdit* m_message;
    QPlainTextEdit* m_diagnostics;
    QCheckBox* m_includesLog;
    Spinner* m_spinner;
    Label* m_status;
    QPushButton* m_email;
    QPushButton* m_copy;
    QPushButton* m_send;

    IssueReport::Fields m_fields;
    std::optional<QString> m_log;
    bool m_delivered = false;     // or given up: the form starts afresh when it is next opened
    std::shared_ptr<void> m_sending;
    platform::Lifetime m_lifetime;
};
