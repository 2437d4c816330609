#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QAbstractScrollArea>

#include "foundation/AttributedText.h"
#include "foundation/ReadingHighlight.h"

class TextLayout;
class ScrollMotion;

// Shows the text being read, as wide as the view, with one word lit and its sentence washed. Lighting a word repaints
// only what it covers.
class ReadingTextView : public QAbstractScrollArea {
public:
    explicit ReadingTextView(QWidget* parent = nullptr);
    ~ReadingTextView() override;

    void setText(const AttributedText& text);
    const AttributedText& text() const;

    // Ranges of the text; those that reach past its end are kept but not painted.
    void setWord(const std::optional<TextRange>& word);
    void setSentence(const std::optional<TextRange>& sentence);
    void setHighlight(const ReadingHighlight& highlight);
    const std::optional<TextRange>& word() const { return m_word; }
    const std::optional<TextRange>& sentence() const { return m_sentence; }
    const ReadingHighlight& highlight() const { return m_highlight; }

    // What is painted at a character.
    std::optional<Color> ground(qsizetype index) const;
    std::optional<Color> ink(qsizetype index) const;

    bool isOnScreen(const TextRange& range) const;
    void reveal(const TextRange& range, bool smoothly = true);

    double textWidth() const;

    std::function<void(qsizetype index)> onClickChar;
    std::function<void()> onUserScrolled;

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void changeEvent(QEvent*) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent*) override;
    void keyPressEvent(QKeyEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;

private:
    void repaint(const std::optional<TextRange>& range);
    void layOut();

    std::unique_ptr<TextLayout> m_layout;
    std::unique_ptr<ScrollMotion> m_motion;
    std::optional<TextRange> m_word;
    std::optional<TextRange> m_sentence;
    std::optional<TextRange> m_selection;
    ReadingHighlight m_highlight = ReadingHighlight::defaultHighlight();
};
