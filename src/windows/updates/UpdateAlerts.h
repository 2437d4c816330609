#pragma once

#include <functional>

#include <QPointer>
#include <QString>

#include "windows/updates/UpdateFailure.h"

class QMessageBox;
struct Alert;

// What the updater asks and tells. None is modal; each takes the place of the one before it, which stays unanswered.
class UpdateAlerts {
public:
    enum class Answer { Install, Skip, Later };

    // An offer that the user did not ask for leaves the keyboard where it is.
    void offer(const QString& version, bool asked, std::function<void(Answer)> onAnswer);

    void downloading(const QString& version, std::function<void()> onCancel);
    void showProgress(int percent);

    void upToDate();
    void checkFailed(const UpdateFailure& failure);
    void installFailed(const UpdateFailure& failure);

    void bringForward();

private:
    void show(const Alert& alert, std::function<void(int)> onAnswer = {});

    QPointer<QMessageBox> m_box;
};
