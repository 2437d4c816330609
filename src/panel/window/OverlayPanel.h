#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "foundation/settings/ReadingHighlight.h"
#include "foundation/text/AttributedText.h"
#include "panel/reader/ControlBar.h"
#include "panel/reader/FollowAlong.h"
#include "panel/window/AppWindow.h"

class BusyBanner;
class HomeView;
class Label;
class ReadingTextView;

// The one floating panel: the Home card, or the text being read with its controls. It shows state and reports what the
// user does; it decides nothing about reading.
class OverlayPanel final : public AppWindow, public ReaderActions {
public:
    enum class Mode { Home, Reading };

    OverlayPanel();

    Mode mode() const { return m_mode; }
    void setMode(Mode mode, bool animated);
    void sizeHomeToFit();

    // Makes the three views below anew, empty and in the interface language of now. Never from one of their callbacks.
    void relocalize();

    HomeView& homeContent() const { return *m_home; }
    ReadingTextView& textView() const { return *m_text; }
    ControlBar& bar() const { return *m_bar; }

    // New text, from the top, with nothing lit.
    void setContent(const AttributedText& text);
    void highlight(const std::optional<TextRange>& word);
    void highlightSentence(const std::optional<TextRange>& sentence);
    void setReadingHighlight(const ReadingHighlight& highlight);
    void setFollowing(bool on);

    void setPlaying(bool playing) { m_bar->setPlaying(playing); }
    void setStatus(const std::optional<QString>& text);
    void setBusy(const std::optional<QString>& text);
    void setVoice(const QString& id, const QString& languageName);
    void setReadAs(const std::vector<ProviderRegistry::ReadAsItem>& languages, const QString& detected,
        const std::optional<QString>& selected)
    {
        m_bar->setReadAs(languages, detected, selected);
    }
    void selectSpeed(double speed) { m_bar->selectSpeed(speed); }

    // Brings the panel up on the desktop that the user looks at.
    void showOnActiveSpace(bool makingKey, bool activating);
    void dismiss();     // as Esc does

    // The frame remembered for a mode; told the frame of the mode being left.
    std::function<std::optional<QRectF>(Mode)> savedFrame;
    std::function<void(Mode, const QRectF&)> onModeFrameChange;
    std::function<void(const QRectF&)> onFrameChange;

    void toggleSize();
    static bool isEnlarged(const QSizeF& size, const QSizeF& screen);
    static ControlBar::Face sizeButtonFace(bool enlarged);

    // What is painted now: the lit word's ground and ink, and the ground of the sentence, or at an index.
    struct Paint {
        std::optional<Color> background, ink, wash;
    };
    Paint highlightPaint(std::optional<qsizetype> washAt = {}) const;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void buildViews();
    void buildReading();
    QRectF frameFor(Mode mode, bool returnsToCard) const;
    void followToggled(bool on);
    void showFollowing();
    void revealSpoken();
    void frameChanged(const QRectF& frame);
    void updateSizeButton();

    HomeView* m_home = nullptr;
    QWidget* m_reading = nullptr;
    ReadingTextView* m_text = nullptr;
    ControlBar* m_bar = nullptr;
    BusyBanner* m_busy = nullptr;
    Label* m_status = nullptr;

    Mode m_mode = Mode::Reading;
    bool m_homeUnderneath = false;     // the reading was opened over a visible Home card
    std::optional<QRectF> m_compactFrame;     // before it was enlarged
    FollowAlong m_follow;
    std::optional<std::pair<bool, bool>> m_shownFollowing;
};
