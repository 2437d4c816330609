#pragma once

#include <QLabel>

#include "foundation/Color.h"
#include "foundation/text/AttributedText.h"

// Plain text that keeps to a number of lines and ends the last one in "…" when there is more.
class Label : public QLabel {
public:
    explicit Label(const QString& text, const TextFont& font = {}, const Color& ink = SystemColor::kLabel,
        QWidget* parent = nullptr);

    void setInk(const Color& ink);
    const Color& ink() const { return m_ink; }

    // 0: as many as the text needs at its width.
    void setMaxLines(int lines);

    // Lets the text give way down to nothing before its neighbours do.
    void setYields(bool yields);

    int naturalWidth() const;     // of the text in one line
    int linesAt(int width) const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    Color m_ink;
    int m_maxLines = 1;
    bool m_yields = false;
};

// Wraps to whatever width it is given.
class WrappingLabel : public Label {
public:
    explicit WrappingLabel(const QString& text, const TextFont& font = {}, const Color& ink = SystemColor::kLabel,
        QWidget* parent = nullptr);
};

// Stays on one line and takes a second only when one does not do.
class YieldingLabel : public Label {
public:
    explicit YieldingLabel(const QString& text, const TextFont& font = {}, const Color& ink = SystemColor::kLabel,
        QWidget* parent = nullptr);
};
