#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QAbstractScrollArea>
#include <QTimer>

#include "foundation/settings/ReadingHighlight.h"
#include "foundation/text/AttributedText.h"
#include "panel/reader/ScrollMotion.h"

class TextLayout;

// Shows the text being read, as wide as the view, with one word lit and its sentence washed. Lighting a word repaints
// only what it covers.
class ReadingTextView : public QAbstractScrollArea {
public:
    explicit ReadingTextView(QWidget* parent = nullptr);
    ~ReadingTextView() override;

    // Shown from its top, with nothing lit.
    void setText(const AttributedText& text);
    const AttributedText& text() const;

    // Ranges of the text; those that reach past its end are kept but not painted.
    void setWord(const std::optional<TextRange>& word);
    void setSentence(const std::optional<TextRange>& sentence);
    void setHighlight(const ReadingHighlight& highlight);
    const std::optional<TextRange>& word() const { return m_word; }
    const std::optional<TextRange>& sentence() const { return m_sentence; }
    const ReadingHighlight& highlight() const { return m_highlight; }

    // What a character is painted with.
    std::optional<Color> ground(qsizetype index) const;
    std::optional<Color> ink(qsizetype index) const;

    // In the viewport's coordinates.
    qsizetype indexAt(const QPointF& point);
    QRect place(const TextRange& range);

    // Where the view is, or will be when it has come to rest.
    bool isOnScreen(const TextRange& range);
    void reveal(const TextRange& range);

    // The width that the lines were laid out for, and the insets beside them.
    double textWidth() const;

    std::function<void(qsizetype index)> onClickChar;
    std::function<void()> onUserScrolled;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent*) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    bool isPainted(const std::optional<TextRange>& range) const;
    void repaint(const std::optional<TextRange>& range);
    void paintWash(QPainter& painter) const;
    void paintWord(QPainter& painter) const;
    void paintSelection(QPainter& painter) const;
    QPointF textOrigin() const;
    void layOut();
    void layOutIfNeeded();
    void prepare();
    void updateRange();
    void settle();
    void scroll(double distance);     // as the user wishes

    std::unique_ptr<TextLayout> m_layout;
    ScrollMotion m_motion;
    QTimer m_settling;
    bool m_preparing = false;
    std::optional<TextRange> m_word;
    std::optional<TextRange> m_sentence;
    std::optional<TextRange> m_selection;
    ReadingHighlight m_highlight = ReadingHighlight::defaultHighlight();
};
