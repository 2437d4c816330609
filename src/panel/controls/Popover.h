#pragma once

#include <QWidget>

// Shows content beside a button until the user clicks elsewhere; then it is gone.
class Popover : public QWidget {
public:
    Popover(QWidget* content, QWidget* owner);

    void showBeside(const QWidget& anchor);

protected:
    void paintEvent(QPaintEvent*) override;
};
