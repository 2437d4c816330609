#pragma once

#include <QWidget>

// A curled arrow that points from an instruction to the thing that it names, on its right.
class PigtailArrow : public QWidget {
public:
    explicit PigtailArrow(QWidget* parent = nullptr);

    QSize sizeHint() const override { return { 78, 34 }; }

protected:
    void paintEvent(QPaintEvent*) override;
};
