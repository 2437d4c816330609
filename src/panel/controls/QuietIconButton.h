#pragma once

#include <QPushButton>

#include "panel/look/Symbols.h"

// A symbol without a pill that lights up under the mouse.
class QuietIconButton : public QPushButton {
public:
    // Around the symbol, so that it is easier to hit.
    static constexpr int margin = 3;

    QuietIconButton(const Symbol& symbol, const QString& name, QWidget* parent = nullptr);

    void setFace(const Symbol& symbol, const QString& name);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Symbol m_symbol;
};
