#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QWidget>

#include "engine/VoiceMenus.h"

class BarButton;
class PopUpButton;
class VoicePickerButton;

// What the user does in the reading view. Unset ones do nothing.
struct ReaderActions {
    std::function<void()> onPlayToggle, onPrev, onNext, onSettings, onHome, onClose;
    std::function<void(double speed)> onSpeed;
    std::function<void(const QString& voice)> onVoice;
    std::function<void(const std::optional<QString>& code)> onReadAs;
    std::function<void(qsizetype index)> onSeekChar;     // of the displayed text
    std::function<void(double step)> onTextSize;
    std::function<void(bool on)> onFollowToggle;
};

// The row of controls under the text that is read. Reports to the actions of its owner.
class ControlBar : public QWidget {
public:
    struct Face {
        QString symbol;
        QString label;
    };

    ControlBar(const ReaderActions& actions, QWidget* parent);

    std::function<void(bool on)> onFollow;
    std::function<void()> onSize;

    void setPlaying(bool playing);
    void setReadAs(const std::vector<ProviderRegistry::ReadAsItem>& languages, const QString& detected,
        const std::optional<QString>& selected);
    void selectSpeed(double speed);
    void showFollowing(bool on, bool enabled);
    void showSize(const Face& face);

    VoicePickerButton& voicePicker() const { return *m_voice; }
    BarButton& settingsButton() const { return *m_settings; }

    // From left to right.
    std::vector<BarButton*> buttons() const;

    // The "Read as" menu as text: "✓ " marks what is chosen, "—" stands for a line.
    QStringList readAsTitles() const;

    // The toggle's picture; it takes the colour of the button it stands in.
    static QImage followGlyph(bool on, double side = 18);

private:
    void fill(const ReaderActions& actions);

    BarButton* m_play;
    PopUpButton* m_speed;
    PopUpButton* m_readAs;
    VoicePickerButton* m_voice;
    BarButton* m_follow;
    BarButton* m_size;
    BarButton* m_settings = nullptr;
};
