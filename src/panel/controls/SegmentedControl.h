#pragma once

#include <functional>

#include <QWidget>

class QButtonGroup;

// A few choices side by side, one of them taken.
class SegmentedControl : public QWidget {
public:
    explicit SegmentedControl(const QStringList& labels, QWidget* parent = nullptr);

    int selected() const;
    void select(int index);

    std::function<void(int index)> onSelect;     // the user took another one

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QButtonGroup* m_segments;
};
