#pragma once

#include <optional>
#include <vector>

#include <QWidget>

class Label;
class QGraphicsOpacityEffect;

// One step of an instruction: a round badge with its number, then its views.
class StepRow : public QWidget {
public:
    enum class Status { Pending, Active, Done };

    static Status statusOf(bool done, bool active);

    // "done,active,pending"
    static QString described(const std::vector<StepRow*>& rows);

    StepRow(int number, const std::vector<QWidget*>& views, QWidget* parent = nullptr);

    void set(Status status);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    const int m_number;
    std::optional<Status> m_status;
    std::vector<Label*> m_textLabels;
    QGraphicsOpacityEffect* m_alpha;
};
