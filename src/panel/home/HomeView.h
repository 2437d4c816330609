#pragma once

#include <functional>

#include "panel/home/HomeState.h"
#include "panel/look/Paper.h"

class ActionTile;
class HomeHistory;
class Label;
class PopUpButton;
class QuietIconButton;
class Spinner;
class VoicePickerButton;

// What the panel shows while nothing is read: how the program does, its two actions with their shortcuts, and what was
// said and read last. It draws a `HomeState` and reports what the user does.
class HomeView : public PaperView {
public:
    enum class Permission { Accessibility, Microphone };

    explicit HomeView(QWidget* parent = nullptr);

    std::function<void()> onReadClipboard;
    std::function<void(const QString& text)> onReplay;
    std::function<void(HistoryKind kind)> onClearHistory;     // the user has confirmed it
    std::function<void(const QString& text)> onCopy;
    std::function<void()> onSettings;
    std::function<void()> onQuit;
    std::function<void(Permission permission)> onGrant;
    std::function<void()> onInstallUpdate;
    std::function<void(const QString& voice)> onVoice;
    std::function<void(double speed)> onSpeed;

    void apply(const HomeState& state);

    void setVoices(const QString& selected);
    void select(double speed);     // one that is not offered changes nothing
    VoicePickerButton& voicePicker() const { return *m_voicePicker; }
    QWidget& settingsButton() const;

    // The height at which nothing is cut and nothing is left over.
    int fittingHeight(int width) const;

    // How long ago: "now", "5m", "3h", "2d".
    static QString relative(const QDateTime& date);

private:
    void build();
    QWidget* updateRow();
    QWidget* grantRow(const QString& symbol, const QString& title, Permission permission);

    PaperView* m_statusDot;
    Label* m_statusTitle;
    Label* m_statusDetail;
    Spinner* m_spinner;
    QuietIconButton* m_settings;

    Label* m_updateTitle;
    QWidget* m_update;
    Label* m_installNote;
    QWidget* m_accessibility;
    Label* m_accessibilityReason;
    QWidget* m_microphone;
    ActionTile* m_dictate;
    ActionTile* m_readAloud;

    HomeHistory* m_dictations;
    HomeHistory* m_readings;
    VoicePickerButton* m_voicePicker;
    PopUpButton* m_speedPopup;
};
