#pragma once

#include <functional>
#include <optional>
#include <set>
#include <vector>

#include <QListView>

#include "panel/voices/VoicePickerRows.h"

// The rows of the voice list, drawn as they scroll by: the languages of all voices make several hundred.
class VoiceTable : public QListView {
public:
    explicit VoiceTable(QWidget* parent = nullptr);

    // Both live as long as the table; call again when they have changed.
    void setRows(const std::vector<PickerRow>& rows, const std::set<QString>& current);

    // Of a row's button; the table is to be updated when one changes.
    std::function<QString(int row)> playSymbol = [](int) { return "play.fill"; };

    void reveal(int row);

    // Points at the next or previous voice, from the keyboard: first beside the current one.
    void pointBeyond(int step);
    int pointed() const { return currentIndex().row(); }     // -1: none

    std::function<void(int row)> onRow;
    std::function<void(int row)> onPlay;

protected:
    void mousePressEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    bool viewportEvent(QEvent*) override;

private:
    class Rows;
    class Painter;

    // What a click hits: a voice, or the button that plays its sample.
    struct Target {
        int row = -1;
        bool isPlayButton = false;
        bool operator==(const Target&) const = default;
    };
    std::optional<Target> targetAt(const QPoint& point) const;

    Rows* m_rows;
    std::optional<Target> m_pressed;
};
