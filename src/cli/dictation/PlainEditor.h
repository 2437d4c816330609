#pragma once

#include <QProcess>

#include "platform/desktop/FrontWindow.h"

// An empty editor window in a second process of this program, for simulations to type into. It ends with this object,
// or with this process.
class PlainEditor {
public:
    static constexpr const char* kFlag = "--plain-editor";

    PlainEditor();
    ~PlainEditor();

    // Turns the main loop until it is there; none when it does not come.
    std::optional<platform::FrontWindow> window() const;

private:
    QProcess m_process;
};
