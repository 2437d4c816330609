#pragma once

#include <QVariantAnimation>

#include "connect_ui/pill/ConnectPillController.h"
#include "connect_ui/pill/ConnectPillPanel.h"

// Brings the pill on screen and takes it away, keeps it where the user left it, and hands its controls to the controller,
// which outlives it.
class ConnectPillWindow : public ConnectPillDisplay {
public:
    explicit ConnectPillWindow(ConnectPillController& controller);

    void show(const ConnectPillModel& model) override;
    void update(const ConnectPillModel& model) override;
    void hide() override;

private:
    void makePanel();
    void appear();
    void place();
    void keepOnScreen();
    void fadeTo(double opacity, int milliseconds);
    void faded();

    ConnectPillController& m_controller;
    ConnectPillModel m_model;
    platform::Timer m_appearing;
    std::unique_ptr<ConnectPillPanel> m_panel;
    AppLanguage m_language {};     // of the panel's texts
    QVariantAnimation m_fade;
    bool m_fadingOut = false;
};
