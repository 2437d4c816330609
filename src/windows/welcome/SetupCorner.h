#pragma once

#include <QWidget>

#include "windows/welcome/WelcomeState.h"

// How far the download has come, in a few words and a ring, for the user who has gone on without it.
class SetupCorner : public QWidget {
public:
    explicit SetupCorner(QWidget* parent = nullptr);

    void apply(const WelcomeState& state);

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Label* m_label;
    double m_fraction = 0;
};
