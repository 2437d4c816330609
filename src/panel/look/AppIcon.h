#pragma once

#include <QIcon>
#include <QWidget>

// Shows the program's icon in a square.
class AppIcon : public QWidget {
public:
    static QIcon icon();

    explicit AppIcon(int side, QWidget* parent = nullptr);

protected:
    void paintEvent(QPaintEvent*) override;
};
