#pragma once

#include <QImage>
#include <QString>
#include <QWidget>

#include "foundation/Color.h"
#include "foundation/text/AttributedText.h"

class QPainter;

// One of the program's own line drawings, as heavy as text of its size and weight.
struct Symbol {
    QString name;     // of a file in resources/symbols: "gearshape"
    double size = 13;     // of the text that it goes with
    TextFont::Weight weight = TextFont::Weight::Regular;

    bool exists() const;
    int side() const;     // of the square that it takes
    int leftMargin() const;     // of what is drawn in the square
    void paint(QPainter& painter, const QPointF& center, const QColor& ink) const;
    QImage image(const QColor& ink, double scale = 2) const;

    bool operator==(const Symbol&) const = default;
};

// Shows a symbol, centred unless told otherwise.
class SymbolView : public QWidget {
public:
    explicit SymbolView(const Symbol& symbol, const Color& ink, int width = 0, QWidget* parent = nullptr);

    void setSymbol(const Symbol& symbol);
    void setInk(const Color& ink);
    void setFlushLeft(bool flush);     // the drawing begins at the left edge, in line with text
    const Symbol& symbol() const { return m_symbol; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Symbol m_symbol;
    Color m_ink;
    int m_width;
    bool m_flushLeft = false;
};
