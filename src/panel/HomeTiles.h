#pragma once

#include <functional>
#include <optional>

#include <QPushButton>

#include "foundation/History.h"
#include "panel/Label.h"
#include "panel/Paper.h"
#include "panel/Symbols.h"

// What the program can do, with the shortcut that does it, or a note why it cannot now.
class ActionTile : public PaperView {
public:
    ActionTile(const Symbol& symbol, const QString& title, const QString& key, const std::optional<QString>& note,
        QWidget* parent = nullptr);
};

// A symbol without a pill that lights up under the mouse.
class QuietIconButton : public QPushButton {
public:
    // Around the symbol, so that it is easier to hit.
    static constexpr int margin = 3;

    QuietIconButton(const Symbol& symbol, const QString& name, QWidget* parent = nullptr);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Symbol m_symbol;
};

// One text of a history: a click copies a dictation, or reads a reading again.
class RecentRow : public QPushButton {
public:
    RecentRow(const HistoryItem& item, HistoryKind kind, std::function<void()> action, QWidget* parent = nullptr);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;

private:
    void activate();
    void setHover(bool on);

    std::function<void()> m_run;
    HistoryKind m_kind;
    Label* m_preview;
    Label* m_ago;
    SymbolView* m_glyph;
    bool m_hover = false;
};
