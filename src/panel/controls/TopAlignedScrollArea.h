#pragma once

#include <QScrollArea>

// A pane as wide as the view; one that is shorter stays at the top.
class TopAlignedScrollArea : public QScrollArea {
public:
    explicit TopAlignedScrollArea(QWidget* pane, QWidget* parent = nullptr);
};
