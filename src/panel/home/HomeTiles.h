#pragma once

#include <functional>
#include <optional>

#include <QPushButton>

#include "foundation/History.h"
#include "panel/controls/Label.h"
#include "panel/controls/QuietIconButton.h"
#include "panel/look/Paper.h"
#include "panel/look/Symbols.h"

class QGraphicsOpacityEffect;

// What the program can do, with the shortcut that does it, or a note why it cannot now. Where no shortcut can do it, the
// tile is a button.
class ActionTile : public PaperView {
public:
    ActionTile(const Symbol& symbol, const QString& title, QWidget* parent = nullptr);

    std::function<void()> onPress;

    void setHint(const QString& key, const std::optional<QString>& note);
    void setPressable(bool pressable);

protected:
    void resizeEvent(QResizeEvent*) override;

private:
    QAbstractButton* m_button;
    PaperView* m_keyCap;
    Label* m_key;
    Label* m_note;
    QGraphicsOpacityEffect* m_faded;
};

// One text of a history: a click copies a dictation, or reads a reading again.
class RecentRow : public QPushButton {
public:
    explicit RecentRow(HistoryKind kind, QWidget* parent = nullptr);

    std::function<void(const QString& text)> onChoose;

    void setItem(const HistoryItem& item);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;

private:
    void activate();
    void showCopied(bool copied);
    void setHover(bool on);

    HistoryItem m_item;
    HistoryKind m_kind;
    Label* m_preview;
    Label* m_ago;
    SymbolView* m_glyph;
    bool m_hover = false;
};
