#pragma once

#include <functional>

#include <QStringList>

class QMessageBox;
class QWidget;

// A question or a message in a small window of its own.
struct Alert {
    QString message;
    QString information = {};
    QStringList buttons = {};     // Return takes the first, Esc the last; none: one that closes the alert
    bool isWarning = false;
    bool takesKeyboard = true;     // else a Return that is meant for another window cannot answer it

    // Returns at once. With a parent the alert blocks the parent's window, and ends unanswered when the parent does.
    // It deletes itself when it closes.
    QMessageBox* show(QWidget* parent, std::function<void(int button)> onAnswer = {}) const;

    // Not shown; the caller's.
    QMessageBox* make(QWidget* parent = nullptr) const;
};
