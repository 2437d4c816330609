/*
 * A line edit with a magnifying glass painted at its left end.
 */
#include "panel/controls/SearchField.h"

#include <QPainter>

#include "panel/look/Appearances.h"
#include "panel/look/Symbols.h"

static constexpr int kSymbolRoom = 20;

SearchField::SearchField(const QString& placeholder, QWidget* parent)
    : QLineEdit(parent)
{
    setPlaceholderText(placeholder);
    setAccessibleName(placeholder);
    setClearButtonEnabled(true);
    // Keeps the text clear of the symbol, whose centre is at 4 + 20 / 2 = 14.
    setTextMargins(kSymbolRoom - 2, 0, 0, 0);
}

void SearchField::paintEvent(QPaintEvent* event)
{
    // Has to come first, or the field's background would cover the symbol.
    QLineEdit::paintEvent(event);
    QPainter painter(this);
    Symbol { "magnifyingglass", 11 }.paint(
        painter, { 4 + kSymbolRoom / 2.0, height() / 2.0 }, resolved(SystemColor::kSecondaryLabel, this));
}
