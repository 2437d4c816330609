/*
 * Turns key events, stored JSON and legacy names into shortcuts, and shortcuts back into flags,
 * JSON and readable labels. One table lists the keys that may be held alone; the other ties each
 * modifier's bit to its platform flag, glyph and written name. Labels are stored with glyphs and
 * spelled out only for display, so fromEvent and spelledOut have to go through the modifiers in
 * the same order.
 */
#include "foundation/keys/KeyCombo.h"

#include <climits>
#include <cmath>

#include <QStringList>

#include "foundation/text/JsonText.h"
#include "foundation/text/L10n.h"
#include "platform/keys/KeyTap.h"

namespace {

struct HoldableKey {
    uint16_t keyCode;
    const char* label;
    uint64_t flag;
};

// A flag of 0 means that the key sets none; fromHeldKeyEvent then reads a FlagsChanged event as a
// release and needs a key-down event to accept the key.
constexpr HoldableKey kHoldableKeys[] = {
    { platform::kRightCommandKey, "Right ⌘", platform::kCommandFlag },
    { platform::kLeftCommandKey, "Left ⌘", platform::kCommandFlag },
    { platform::kLeftShiftKey, "Left ⇧", platform::kShiftFlag },
    { platform::kRightShiftKey, "Right ⇧", platform::kShiftFlag },
    { platform::kLeftOptionKey, "Left ⌥", platform::kOptionFlag },
    { platform::kRightOptionKey, "Right ⌥", platform::kOptionFlag },
    { platform::kLeftControlKey, "Left ⌃", platform::kControlFlag },
    { platform::kRightControlKey, "Right ⌃", platform::kControlFlag },
    { platform::kFunctionKey, "fn", platform::kFunctionFlag },
    { platform::kF13Key, "F13", 0 },
    { platform::kF14Key, "F14", 0 },
    { platform::kF15Key, "F15", 0 },
    { platform::kF16Key, "F16", 0 },
    { platform::kF17Key, "F17", 0 },
    { platform::kF18Key, "F18", 0 },
    { platform::kF19Key, "F19", 0 },
    { platform::kF20Key, "F20", 0 },
};

// In the order in which a label lists them.
struct Modifier {
    KeyCombo::Mods bit;
    uint64_t flag;
    char16_t glyph;
    const char* name;
};

constexpr Modifier kModifiers[] = {
    { KeyCombo::Control, platform::kControlFlag, u'⌃', "Ctrl" },
    { KeyCombo::Option, platform::kOptionFlag, u'⌥', "Alt" },
    { KeyCombo::Shift, platform::kShiftFlag, u'⇧', "Shift" },
    { KeyCombo::Command, platform::kCommandFlag, u'⌘', "Super" },
};

const HoldableKey* holdableKey(uint16_t keyCode)
{
    for (const HoldableKey& key : kHoldableKeys)
        if (key.keyCode == keyCode)
            return &key;
    return nullptr;
}

// The code must be one of kHoldableKeys, because the label is dereferenced without a test.
KeyCombo heldKey(uint16_t keyCode)
{
    return { keyCode, 0, *KeyCombo::holdableLabel(keyCode) };
}

// Flags outside the table, such as fn, are dropped, so they make no difference to matches or to a
// recorded combination.
int modsOf(uint64_t flags)
{
    int mods = 0;
    for (const Modifier& modifier : kModifiers)
        mods |= flags & modifier.flag ? modifier.bit : 0;
    return mods;
}

std::optional<int> whole(const QJsonValue& value, int lowest, int highest)
{
    // NaN stands for a value that is no number and fails every comparison below. 3.5 fails the
    // floor test, and 65536 is above the limit that fromJson sets for a key code.
    const double number = value.toDouble(std::nan(""));
    const bool fits = number >= lowest && number <= highest && number == std::floor(number);
    return fits ? std::optional(int(number)) : std::nullopt;
}

// "Alt+Shift+R" for "⌥⇧R".
QString spelledOut(const QString& label)
{
    QStringList keys;
    // Moves forward over the leading glyphs, which are recognised only in table order: "⇧⌥R" would
    // come out as "Shift+⌥R".
    qsizetype at = 0;
    for (const Modifier& modifier : kModifiers)
        if (at < label.size() && label[at] == modifier.glyph) {
            keys += modifier.name;
            ++at;
        }
    // Empty for a held modifier: "⌥" gives just "Alt", with no plus sign after it.
    const QString key = label.mid(at);
    if (!key.isEmpty())
        keys += key == " " ? L("Space") : key;
    return keys.join('+');
}

}

const KeyCombo& KeyCombo::defaultRead()
{
    static const KeyCombo combo { platform::kRKey, Option | Shift, "⌥⇧R" };
    return combo;
}

const KeyCombo& KeyCombo::defaultVoice()
{
    static const KeyCombo combo = heldKey(platform::kRightOptionKey);
    return combo;
}

KeyCombo KeyCombo::fromLegacyName(const QString& name)
{
    if (name == "rightCommand")
        return heldKey(platform::kRightCommandKey);
    if (name == "rightControl")
        return heldKey(platform::kRightControlKey);
    if (name == "f13")
        return heldKey(platform::kF13Key);
    // Any other name, "rightOption" included, means the default.
    return defaultVoice();
}

std::optional<QString> KeyCombo::holdableLabel(uint16_t keyCode)
{
    const HoldableKey* const key = holdableKey(keyCode);
    return key ? std::optional(QString::fromUtf8(key->label)) : std::nullopt;
}

std::optional<KeyCombo> KeyCombo::fromEvent(const platform::KeyEvent& event)
{
    const int mods = modsOf(event.flags);
    const QString key = event.characters.toUpper();
    const bool isFunctionKey = key.size() > 1 && key.startsWith('F');
    // Shift+R has mods 4, and 4 & ~4 leaves 0, so it is refused; Alt+Shift+R has 6, which leaves
    // 2. The length test keeps the plain letter F from passing as a function key.
    if (key.isEmpty() || !(isFunctionKey || mods & ~Shift))
        return std::nullopt;
    QString label;
    for (const Modifier& modifier : kModifiers)
        if (mods & modifier.bit)
            label += modifier.glyph;
    return KeyCombo { uint16_t(event.keyCode), mods, label + key };
}

std::optional<KeyCombo> KeyCombo::fromHeldKeyEvent(const platform::KeyEvent& event)
{
    const HoldableKey* const key = holdableKey(uint16_t(event.keyCode));
    if (!key || event.type == platform::KeyEvent::Type::KeyUp)
        return std::nullopt;
    // Modifier keys report press and release alike as FlagsChanged; the key's own flag, when no
    // longer set, marks the release.
    const bool isRelease = event.type == platform::KeyEvent::Type::FlagsChanged && !(event.flags & key->flag);
    return isRelease ? std::nullopt : std::optional(heldKey(key->keyCode));
}

bool KeyCombo::isModifier() const
{
    // A range test, not a table lookup: it relies on the platform's modifier codes lying between
    // these two, with the codes of F13 to F20 outside.
    return keyCode >= platform::kRightCommandKey && keyCode <= platform::kFunctionKey;
}

bool KeyCombo::isCopyOrPaste() const
{
    // The modifiers must be exactly Control: Ctrl+Shift+C has mods 12 and does not count.
    return mods == Control && (keyCode == platform::kCKey || keyCode == platform::kVKey);
}

uint64_t KeyCombo::heldFlag() const
{
    const HoldableKey* const key = holdableKey(keyCode);
    return key ? key->flag : 0;
}

uint64_t KeyCombo::flags() const
{
    uint64_t flags = 0;
    for (const Modifier& modifier : kModifiers)
        flags |= mods & modifier.bit ? modifier.flag : 0;
    return flags;
}

bool KeyCombo::matches(int64_t pressed, uint64_t flags) const
{
    return pressed == keyCode && modsOf(flags) == mods;
}

QString KeyCombo::displayLabel() const
{
    // The side is cut off first, since spelledOut expects a glyph at the start: "Right ⌥" leaves
    // "⌥" after 6 characters.
    if (label.startsWith("Right "))
        return L("Right %@", spelledOut(label.mid(6)));
    if (label.startsWith("Left "))
        return L("Left %@", spelledOut(label.mid(5)));
    return spelledOut(label);
}

std::optional<KeyCombo> KeyCombo::fromJson(const QJsonValue& value)
{
    // A value that is no object has no members, so it is refused here as well.
    const auto keyCode = whole(value["keyCode"], 0, UINT16_MAX);
    const auto mods = whole(value["mods"], INT_MIN, INT_MAX);
    const QJsonValue label = value["label"];
    if (!keyCode || !mods || !label.isString())
        return std::nullopt;
    return KeyCombo { uint16_t(*keyCode), *mods, label.toString() };
}

QByteArray KeyCombo::toJson() const
{
    return JsonText::object({ { "keyCode", JsonText::value(keyCode) }, { "mods", JsonText::value(mods) },
        { "label", JsonText::value(label) } });
}

bool SystemShortcuts::claims(const KeyCombo& combo)
{
    // Hotkey::install refuses copy and paste too, so a combination let through here would still
    // fail there.
    return combo.isCopyOrPaste() || !platform::KeyTap::canTake({ combo.keyCode, combo.flags() });
}
