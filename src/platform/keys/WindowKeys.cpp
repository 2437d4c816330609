#include "platform/keys/WindowKeys.h"

#include <QKeyEvent>

#include "platform/keys/KeyTable.h"

namespace platform {

namespace {

constexpr uint32_t kX11Offset = 8;
constexpr char32_t kFirstUnprintable = 0x01000000;     // Qt::Key values from here on write nothing

uint64_t flags(Qt::KeyboardModifiers modifiers)
{
    uint64_t flags = 0;
    for (const auto& [modifier, flag] :
        { std::pair { Qt::ShiftModifier, kShiftFlag }, { Qt::ControlModifier, kControlFlag },
            { Qt::AltModifier, kOptionFlag }, { Qt::MetaModifier, kCommandFlag } })
        if (modifiers & modifier)
            flags |= flag;
    return flags;
}

}

std::optional<KeyEvent> windowKeyEvent(const QKeyEvent& event)
{
    const uint32_t code = event.nativeScanCode();
    const std::optional<int64_t> key = code < kX11Offset ? std::nullopt : virtualKey(code - kX11Offset);
    if (!key || event.isAutoRepeat())
        return std::nullopt;

    const bool pressed = event.type() == QEvent::KeyPress;
    KeyEvent told { .keyCode = *key, .flags = flags(event.modifiers()), .characters = {} };
    if (const uint64_t own = modifierFlag(*key)) {
        told.type = KeyEvent::Type::FlagsChanged;
        told.flags = pressed ? told.flags | own : told.flags & ~own;
        return told;
    }
    told.type = pressed ? KeyEvent::Type::KeyDown : KeyEvent::Type::KeyUp;
    const char32_t written = char32_t(event.key());
    if (written > 0 && written < kFirstUnprintable)
        told.characters = QString::fromUcs4(&written, 1);
    else if (written >= Qt::Key_F1 && written <= Qt::Key_F20)
        told.characters = 'F' + QString::number(written - Qt::Key_F1 + 1);
    return told;
}

}
