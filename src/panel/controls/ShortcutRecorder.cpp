/*
 * A button that records a key or a combination. A click starts the recording and takes the
 * keyboard, with an event filter on the whole application and a grab. eventFilter() passes key
 * presses to take(), which stores the combination and tells the listener. The recording ends
 * before the hold on the keyboard does: that lasts until a key is released, so that the rest of
 * the keystroke reaches nobody else.
 */
#include "panel/controls/ShortcutRecorder.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"
#include "platform/keys/WindowKeys.h"
#include "platform/sound/Beep.h"
#include "platform/tasks/Notifications.h"

static constexpr int kLeastWidth = 136;
static constexpr int kHeight = 26;

static const ShortcutRecorder* holder = nullptr;     // of the keyboard

ShortcutRecorder::ShortcutRecorder(Mode mode, const KeyCombo& initial, QWidget* parent)
    : QPushButton(parent)
    , m_mode(mode)
    , m_combo(initial)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setFocusPolicy(Qt::StrongFocus);
    connect(this, &QPushButton::clicked, this, &ShortcutRecorder::toggleRecording);
    setRecording(false);
}

ShortcutRecorder::~ShortcutRecorder()
{
    // Else `holder` would go on pointing to a destroyed recorder, and hasKeyboard() would stay
    // true.
    holdKeyboard(false);
}

bool ShortcutRecorder::hasKeyboard()
{
    return holder != nullptr;
}

void ShortcutRecorder::holdKeyboard(bool hold)
{
    if (hold)
        qApp->installEventFilter(this);     // ahead of every other receiver
    else
        qApp->removeEventFilter(this);
    // Nothing changes hands. This also keeps a recorder that is not the holder from ending
    // another's grab: for it, both sides are false.
    if (hold == (holder == this))
        return;
    holder = hold ? this : nullptr;
    // Else a combination that another program holds would go there, and the user would never learn why it is not taken.
    if (hold && isVisible())
        grabKeyboard();
    else
        releaseKeyboard();
    // Comes after `holder` is set, so that whoever reacts finds the new state in hasKeyboard().
    platform::post(kKeyboardChanged);
}

QSize ShortcutRecorder::sizeHint() const
{
    return { std::max(kLeastWidth, fontMetrics().horizontalAdvance(text()) + 20), kHeight };
}

void ShortcutRecorder::set(const KeyCombo& combo)
{
    m_combo = combo;
    // Shows the new combination at once, or, during a recording, leaves the prompt in place.
    setRecording(m_recording);
}

void ShortcutRecorder::toggleRecording()
{
    // The recorder needs the focus because losing it is what ends an abandoned recording.
    setFocus();
    setRecording(!m_recording);
    holdKeyboard(m_recording);
}

// Changes the state and the face only. The keyboard is left to the callers, since take() ends the
// recording while the key is still down.
void ShortcutRecorder::setRecording(bool recording)
{
    m_recording = recording;
    if (recording) {
        setText(m_mode == Mode::SingleKey ? L("Press a key…") : L("Press keys…"));
        setFont(Fonts::system(12));
    } else {
        setText(m_combo.displayLabel());
        setFont(Fonts::font({ TextFont::Face::Monospaced, 12, TextFont::Weight::Medium, false }));
    }
    setAccessibleDescription(text());     // the name tells what the shortcut is for
}

bool ShortcutRecorder::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    // ShortcutOverride comes before the key press; unless it is caught as well, the combination
    // could set off one of the program's own shortcuts.
    if (type != QEvent::KeyPress && type != QEvent::KeyRelease && type != QEvent::ShortcutOverride)
        return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    // A held key sends repeated presses and releases, which keep the hold; the first real release
    // ends it. That release is still swallowed below.
    if (!m_recording)
        holdKeyboard(type != QEvent::KeyRelease || key.isAutoRepeat());     // the recorded key is still down
    else if (type == QEvent::KeyPress && key.key() == Qt::Key_Escape)
        setRecording(false);
    else if (const auto pressed = platform::windowKeyEvent(key); pressed && type == QEvent::KeyPress)
        take(*pressed);
    event->accept();
    return true;
}

void ShortcutRecorder::take(const platform::KeyEvent& event)
{
    const bool single = m_mode == Mode::SingleKey;
    const std::optional<KeyCombo> combo = single ? KeyCombo::fromHeldKeyEvent(event) : KeyCombo::fromEvent(event);
    // The recording goes on, so the user can try another key.
    if (!combo) {
        if (event.type == platform::KeyEvent::Type::KeyDown)
            platform::beep();
        return;
    }
    // Stored first because setRecording() shows it; the listener comes last and finds the recorder
    // finished.
    m_combo = *combo;
    setRecording(false);
    tell(onCapture, m_combo);
}

void ShortcutRecorder::focusOutEvent(QFocusEvent* event)
{
    setRecording(false);
    // The release that would end the hold may now go to another window, so it ends here.
    holdKeyboard(false);
    QPushButton::focusOutEvent(event);
}

void ShortcutRecorder::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.45);
    constexpr Color kField = Color::pair(Color::white(1), Color::white(1, 0.08));
    constexpr Color kEdge = Color::pair(Color::white(0, 0.18), Color::white(1, 0.18));
    const double width = m_recording || hasFocus() ? 2 : 1;
    const Color edge = m_recording ? SystemColor::kAccent : hasFocus() ? Paper::keyFill : kEdge;
    painter.setPen(QPen(resolved(edge, this), width));
    painter.setBrush(resolved(kField, this));
    // Inset by half the pen, so that the thicker edge grows inwards and is not cut off.
    painter.drawRoundedRect(QRectF(rect()).adjusted(width / 2, width / 2, -width / 2, -width / 2), 6, 6);
    painter.setPen(resolved(m_recording ? SystemColor::kAccent : SystemColor::kLabel, this));
    painter.drawText(rect(), Qt::AlignCenter, text());
}
