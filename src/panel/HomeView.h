#pragma once

#include <functional>

#include "panel/HomeState.h"
#include "panel/Paper.h"

class Label;
class PopUpButton;
class QuietIconButton;
class QVBoxLayout;
class Spinner;
class VoicePickerButton;

// What the panel shows while nothing is read: how the program does, its two actions with their shortcuts, and what was
// said and read last. It draws a `HomeState` and reports what the user does.
class HomeView : public PaperView {
public:
    enum class Permission { Accessibility, Microphone };

    // The name of the buttons that clear a history; their property "kind" tells which.
    static constexpr const char* kClearHistory = "clearHistory";

    explicit HomeView(QWidget* parent = nullptr);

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
    const HomeState& state() const { return m_state; }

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
    void refreshRows();
    QWidget* updateRow(const QString& title);
    QWidget* grantRow(const QString& symbol, const QString& title, Permission permission);
    void refreshHistory();
    QWidget* historyHeading(HistoryKind kind, bool isEmpty);
    void addHistory(HistoryKind kind, const std::vector<HistoryItem>& items);
    void clearHistory(HistoryKind kind);

    HomeState m_state;
    PaperView* m_statusDot;
    Label* m_statusTitle;
    Label* m_statusDetail;
    Spinner* m_spinner;
    QuietIconButton* m_settings;
    QVBoxLayout* m_rows;
    QVBoxLayout* m_recentList;
    VoicePickerButton* m_voicePicker;
    PopUpButton* m_speedPopup;
};
