#pragma once

#include <functional>
#include <vector>

#include <QListWidget>

// The list of a window's panes, with a gap before the last ones.
class Sidebar : public QListWidget {
public:
    struct Entry {
        QString title;
        QString symbol;
    };

    Sidebar(const std::vector<Entry>& entries, int firstAfterGap, QWidget* parent = nullptr);

    std::function<void(int entry)> onChoose;     // also the one that is selected already

    void select(int entry);

private:
    const int m_gapRow;
    bool m_isSelecting = false;
};
