#pragma once

#include <functional>

#include <QWidget>

// Shows content beside a button until the user clicks elsewhere; then it is gone.
class Popover : public QWidget {
public:
    Popover(QWidget* content, QWidget* owner);

    void showBeside(const QWidget& anchor);

    std::function<void()> onClose;

protected:
    void paintEvent(QPaintEvent*) override;
    void closeEvent(QCloseEvent*) override;
};
