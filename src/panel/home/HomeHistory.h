#pragma once

#include <functional>
#include <vector>

#include "foundation/History.h"
#include "panel/home/HomeTiles.h"

// One of the histories on the Home card: its newest texts under a heading, and the button that clears it.
class HomeHistory : public QWidget {
public:
    explicit HomeHistory(HistoryKind kind, QWidget* parent = nullptr);

    std::function<void(const QString& text)> onChoose;
    std::function<void()> onClear;     // the user has confirmed it

    void setItems(const std::vector<HistoryItem>& items);

    QuietIconButton& clearButton() const { return *m_clear; }

    // `clear` runs when the user confirms it, unless the asker has ended.
    static void askToClear(HistoryKind kind, QWidget* asker, std::function<void()> clear);

private:
    HistoryKind m_kind;
    QuietIconButton* m_clear;
    std::vector<RecentRow*> m_rows;
    Label* m_hint;     // in place of the texts, while there are none
};
