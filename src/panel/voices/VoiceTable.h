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

    // Where a sample is made, and where one plays.
    void setLoading(std::optional<int> row);
    void setPlaying(std::optional<int> row);
    std::optional<int> loading() const { return m_loading; }
    std::optional<int> playing() const { return m_playing; }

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
    void refresh(std::optional<int> row);

    Rows* m_rows;
    std::optional<int> m_loading;
    std::optional<int> m_playing;
    std::optional<Target> m_pressed;
};
