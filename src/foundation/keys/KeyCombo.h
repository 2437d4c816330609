#pragma once

#include <cstdint>
#include <optional>

#include <QByteArray>
#include <QJsonValue>
#include <QString>

#include "platform/keys/Keys.h"

// A keyboard shortcut: a key with modifiers, or a single key that is held down.
struct KeyCombo {
    // Bits of `mods`, as stored.
    enum Mods : int { Command = 1, Option = 2, Shift = 4, Control = 8 };

    uint16_t keyCode = 0;
    int mods = 0;
    QString label;

    bool operator==(const KeyCombo&) const = default;

    static const KeyCombo& defaultRead();     // Alt+Shift+R
    static const KeyCombo& defaultVoice();     // the right Alt key
    static KeyCombo fromLegacyName(const QString& name);

    // The label of a key that may be held; none for other keys.
    static std::optional<QString> holdableLabel(uint16_t keyCode);

    // From a recorded key: a combination needs a modifier other than Shift, unless it is a function key; a held key must be
    // one of the holdable ones, going down.
    static std::optional<KeyCombo> fromEvent(const platform::KeyEvent& event);
    static std::optional<KeyCombo> fromHeldKeyEvent(const platform::KeyEvent& event);

    bool isModifier() const;

    // Ctrl+C or Ctrl+V, which the program itself presses in other programs.
    bool isCopyOrPaste() const;

    // The flag (platform::KeyFlag) that is set while this key is down; 0 for keys that set none.
    uint64_t heldFlag() const;

    uint64_t flags() const;     // `mods` as flags (platform::KeyFlag)

    // Exactly these modifiers, whatever Caps Lock and Num Lock do.
    bool matches(int64_t keyCode, uint64_t flags) const;

    // For display: "Alt+Shift+R", "Right Alt".
    QString displayLabel() const;

    static std::optional<KeyCombo> fromJson(const QJsonValue& value);
    QByteArray toJson() const;
};

namespace SystemShortcuts {

// Whether another program or the desktop holds the combination, or the program needs it for something else. Ask before the
// program's own shortcut is installed.
bool claims(const KeyCombo& combo);

}
