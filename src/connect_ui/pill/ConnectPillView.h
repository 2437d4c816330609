#pragma once

#include <array>
#include <functional>
#include <optional>

#include <QWidget>

#include "connect_ui/pill/ConnectPillButton.h"
#include "connect_ui/pill/ConnectPillModel.h"

class ProgramIconView;
class QMenu;
class Spinner;

// The bar that shows another program's reading: its icon, the controls and the progress. Everything that is no control
// drags it.
class ConnectPillView : public QWidget {
public:
    static constexpr int kHeight = 36;

    explicit ConnectPillView(QWidget* parent = nullptr);

    void apply(const ConnectPillModel& model);

    std::function<void()> onPlayPause, onPrevious, onNext, onStop;
    std::function<void(double rate)> onRate;
    std::function<void(const QString& voice)> onVoice;
    std::function<std::optional<ConnectVoiceChoices>()> voiceChoices;     // asked each time the menu opens
    std::function<void(const QPoint& corner)> onDragged;     // where the window's top left corner should go
    std::function<void()> onMoved;     // at the end of a drag

    static QString shortVoiceName(const QString& name);

    // An item that can be chosen carries its rate or voice as its data.
    static QMenu* speedMenu(double rate, QWidget* parent);
    static QMenu* voiceMenu(const ConnectVoiceChoices& choices, QWidget* parent);

    ProgramIconView* const iconView;
    ConnectPillButton* const previousButton;
    ConnectPillButton* const playButton;
    ConnectPillButton* const nextButton;
    ConnectPillButton* const speedButton;
    ConnectPillButton* const voiceButton;
    ConnectPillButton* const stopButton;

    std::array<ConnectPillButton*, 6> allButtons() const
    {
        return { previousButton, playButton, nextButton, speedButton, voiceButton, stopButton };
    }

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    void dressButtons();
    void layOut();
    void showPhase(const ConnectPillModel& model);
    void showVoice(const std::optional<QString>& voice);
    void openSpeedMenu();
    void openVoiceMenu();

    Spinner* const m_spinner;
    std::optional<ConnectPillModel> m_model;
    std::optional<QPoint> m_grip;     // where the pointer holds the window
    bool m_dragged = false;
};
