#pragma once

#include <functional>

#include <QPushButton>

#include "foundation/keys/KeyCombo.h"

// Shows a keyboard shortcut; a click lets the user press another one. While it waits, no key reaches anything else in
// the program.
class ShortcutRecorder : public QPushButton {
public:
    enum class Mode {
        Combination,     // a key with modifiers
        SingleKey,     // one key to hold down
    };

    explicit ShortcutRecorder(Mode mode, const KeyCombo& initial = KeyCombo::defaultRead(), QWidget* parent = nullptr);
    ~ShortcutRecorder() override;

    // From the start of a recording until its key is let go. The program's own shortcuts rest meanwhile.
    static bool hasKeyboard();
    inline static const QString kKeyboardChanged = QStringLiteral("shortcutRecorder.keyboardChanged");

    std::function<void(const KeyCombo& combo)> onCapture;     // the owner saves it

    const KeyCombo& combo() const { return m_combo; }
    void set(const KeyCombo& combo);     // shown once no recording runs
    bool isRecording() const { return m_recording; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
    void focusOutEvent(QFocusEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    void toggleRecording();
    void setRecording(bool recording);
    void holdKeyboard(bool hold);
    void take(const platform::KeyEvent& event);

    const Mode m_mode;
    KeyCombo m_combo;
    bool m_recording = false;
};
