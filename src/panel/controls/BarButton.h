#pragma once

#include <QPushButton>

#include "foundation/Color.h"
#include "panel/look/Symbols.h"

// A pill with a title, a symbol, or both; the button of the reader's control bar and of all small actions. A checkable
// one stays lit while it is on.
class BarButton : public QPushButton {
public:
    enum class SymbolPlace { Leading, Trailing };

    static constexpr double cornerRadius = 6;
    static constexpr Color ink = Color::pair(Color::white(0, 0.86), Color::white(1, 0.85));

    explicit BarButton(const QString& title = {}, QWidget* parent = nullptr);

    // A button without a title shows the symbol alone; its accessible name is what tells it then.
    void setSymbol(const Symbol& symbol, SymbolPlace place = SymbolPlace::Leading);
    const std::optional<Symbol>& symbol() const { return m_symbol; }

    // A picture of the owner's own in place of a symbol; drawn in the button's ink.
    void setGlyph(const QImage& glyph, const QSize& size);

    // Lets the title give way, ended by "…".
    void setYields(bool yields);

    static QSize padded(const QSizeF& content, bool symbolOnly);
    static double fillAlpha(bool on, bool pressed, bool dark);
    bool showsOnFill() const { return isCheckable() && isChecked(); }

    QSizeF contentSize() const;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent*) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void paintPill(QPainter& painter) const;
    void paintContent(QPainter& painter) const;

    std::optional<Symbol> m_symbol;
    SymbolPlace m_place = SymbolPlace::Leading;
    QImage m_glyph;
    QSize m_glyphSize;
    bool m_yields = false;
};
