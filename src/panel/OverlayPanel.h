#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "foundation/AttributedText.h"
#include "foundation/ReadingHighlight.h"
#include "panel/AppWindow.h"
#include "panel/FollowAlong.h"

class ControlBar;
class BusyBanner;
class HomeView;
class ReadingTextView;
class VoicePickerButton;

// What the user does in the panel's reading view. Unset ones do nothing.
struct ReaderActions {
    std::function<void()> onPlayToggle, onPrev, onNext, onSettings, onHome, onClose;
    std::function<void(double speed)> onSpeed;
    std::function<void(const QString& voice)> onVoice;
    std::function<void(const std::optional<QString>& code)> onReadAs;
    std::function<void(qsizetype index)> onSeekChar;        // of the displayed text
    std::function<void(double step)> onTextSize;
    std::function<void(bool on)> onFollowToggle;
};

// A language to read in: its code, its name, and whether it has a voice now.
struct ReadAsItem {
    QString code;
    QString name;
    bool speaks = true;
};

// The one floating panel: the Home card, or the text being read with its controls. It shows state and reports what the
// user does; it decides nothing about reading.
class OverlayPanel final : public AppWindow, public ReaderActions {
public:
    enum class Mode { Home, Reading };

    OverlayPanel();
    ~OverlayPanel() override;

    Mode mode() const { return m_mode; }
    void setMode(Mode mode, bool animated);
    void sizeHomeToFit();
    bool homeUnderneath() const { return m_homeUnderneath; }     // the reading was opened over a visible Home card

    HomeView& homeContent() const { return *m_home; }
    VoicePickerButton& voicePicker() const;

    // New text, from the top, with nothing lit.
    void setContent(const AttributedText& text);
    void highlight(const std::optional<TextRange>& word);
    void highlightSentence(const std::optional<TextRange>& sentence);
    void setReadingHighlight(const ReadingHighlight& highlight);
    void setFollowing(bool on);

    void setPlaying(bool playing);
    void setStatus(const std::optional<QString>& text);
    void setBusy(const std::optional<QString>& text);
    void setVoice(const QString& id, const QString& languageName);
    void selectVoice(const QString& id);
    void setReadAs(const std::vector<ReadAsItem>& languages, const QString& detected, const std::optional<QString>& selected);
    void selectSpeed(double speed);

    void showOnActiveSpace(bool makingKey, bool activating);
    void dismiss();             // as Esc does
    int settledBehavior() const;

    // The remembered frame of a mode, and where to remember the one being left.
    std::function<std::optional<QRectF>(Mode)> savedFrame;
    std::function<void(Mode, const QRectF&)> onModeFrameChange;
    std::function<void(const QRectF&)> onFrameChange;

    static bool isEnlarged(const QSizeF& size, const QSizeF& screen);
    struct Face {
        QString symbol;
        QString label;
    };
    static Face sizeButtonFace(bool enlarged);
    void toggleSize();

    // The toggle's picture; it takes the colour of the button it stands in.
    static QImage followGlyph(bool on, double side = 18);

    // What is painted now: the lit word's ground and ink, and the ground of the sentence (or at an index).
    struct Paint {
        std::optional<Color> background, ink, wash;
    };
    Paint highlightPaint(std::optional<qsizetype> washAt = {}) const;

    ReadingTextView& textView() const { return *m_text; }
    ControlBar& bar() const { return *m_bar; }
    QStringList readAsTitles() const;
    bool busyBannerVisible() const;

protected:
    void keyPressEvent(QKeyEvent*) override;

private:
    void followToggled(bool on);
    void showFollowing();
    void revealSpoken();
    void userScrolled();
    void frameChanged(const QRectF& frame);
    void updateSizeButton();
    void attach(Mode mode);
    QRectF frameFor(Mode mode, bool keepsHome) const;
    QRectF clamped(const QRectF& frame) const;

    HomeView* m_home;
    QWidget* m_reading;
    ReadingTextView* m_text;
    ControlBar* m_bar;
    BusyBanner* m_busy;

    Mode m_mode = Mode::Reading;
    bool m_homeUnderneath = false;
    std::optional<QRectF> m_compactFrame;
    FollowAlong m_follow;
    std::optional<std::pair<bool, bool>> m_shownFollowing;
};
