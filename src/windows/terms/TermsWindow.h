#pragma once

#include <functional>

#include "panel/window/AppWindow.h"

class BrandButton;

// Shows the terms and asks for the user's word. "Quit" closes it, like its close button.
class TermsWindow final : public AppWindow {
public:
    explicit TermsWindow(const QString& markdown);

    std::function<void()> onAgree;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    BrandButton* const m_agree;
};
