#pragma once

#include "panel/look/Paper.h"

class Label;
class Spinner;

// Says, over the text, what the reading waits for.
class BusyBanner : public PaperView {
public:
    explicit BusyBanner(QWidget* parent);

    void setText(const std::optional<QString>& text);     // none hides it

private:
    Label* m_label;
    Spinner* m_spinner;
};
