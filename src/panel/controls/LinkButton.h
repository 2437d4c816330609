#pragma once

#include <QPushButton>

// A button that is only its title, in the colour of links.
class LinkButton : public QPushButton {
public:
    explicit LinkButton(const QString& title, double fontSize = 12, QWidget* parent = nullptr);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent*) override;
};
