#pragma once

#include <optional>

#include <QPushButton>

#include "panel/look/Symbols.h"

// One control of the pill: a symbol, a title or both, on a plate that shows under the pointer.
class ConnectPillButton : public QPushButton {
public:
    static constexpr int diameter = 26;

    ConnectPillButton(const QString& label, const Color& tint, QWidget* parent);

    void setSymbol(const std::optional<Symbol>& symbol);     // stands behind the title
    void setLabel(const QString& label);     // the tooltip, and its name for those who cannot see it

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return minimumSize(); }

    const Color& tint;
    bool prominent = false;     // its plate is the accent, and always there
    std::optional<int> capsuleWidth;
    bool capsuleFills = false;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void paintPlate(QPainter& painter) const;
    void paintContent(QPainter& painter) const;

    std::optional<Symbol> m_symbol;
};
