#pragma once

#include <QPushButton>

// The push button of windows that guide the user: prominent for the step that leads on, plain for the others.
class BrandButton : public QPushButton {
public:
    BrandButton(const QString& title, bool prominent, QWidget* parent = nullptr);

    bool prominent() const { return m_prominent; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent*) override;

private:
    const bool m_prominent;
};
