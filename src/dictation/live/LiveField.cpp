/*
 * Carries out the typing of a take in one of two places. One implementation sends real keys to the
 * focused field of a program and reads it back through accessibility; the other plays a field in
 * memory, with faults that can be set. The real one notes its window when it is made, its element
 * at `capture` and the keyboard focus at the first `windowMoved`; later checks compare the present
 * state with these and object when they differ.
 */
#include "dictation/live/LiveField.h"

#include <deque>
#include <thread>

#include "dictation/live/LiveTyper.h"
#include "foundation/Log.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/tasks/MainLoop.h"

using namespace std::chrono_literals;

namespace {

class FocusedField : public LiveField {
public:
    explicit FocusedField(pid_t process)
        : m_process(process)
    {
    }

    Objection capture() override
    {
        using platform::accessibility::Kind;
        // The first element found is kept, also when `focusMoved` calls this again, so that a
        // later field cannot take its place.
        if (!m_element)
            m_element = AXField::focused(m_process);
        // An unknown kind raises no objection here; `focusMoved` asks again until it is known.
        const std::optional<Kind> kind = m_element ? platform::accessibility::kind(*m_element) : std::nullopt;
        m_isKindKnown = kind.has_value();
        if (kind == Kind::Password) {
            Log::write("live: secure input is on (password field?) — this take pastes on release");
            return "a password field";
        }
        // In a list or on a web page letters and Backspace are commands.
        if (kind == Kind::Other)
            return "the focus is in no text field";
        return std::nullopt;
    }

    // The keyboard's own focus is asked too: the window manager may be late in saying that a window has lost it.
    Objection windowMoved() override
    {
        // The focus is noted once, after the window has had a chance to get the keyboard back.
        // From then on a different focus is an objection, and so is a missing window.
        if (!m_focus && m_window) {
            takeKeyboardFromPanel();
            m_focus = platform::keyboardFocus();
        }
        const bool isInFront = m_window && m_window->process == m_process && platform::hasKeyboard(*m_window)
            && m_focus == platform::keyboardFocus();
        return isInFront ? Objection() : "focus moved to another app";
    }

    Objection focusMoved() override
    {
        const std::optional<AXElement> now = AXField::focused(m_process);
        // Both must be known: a program that does not name its focused element is not taken to
        // have moved.
        if (now && m_element && now != m_element)
            return "focus moved to another field";
        return now && !m_isKindKnown ? capture() : Objection();     // the program may have been too busy at first
    }

    InsertionMemory::Spot spot() const override { return { m_process, m_element }; }

    TakeSpacing::FieldRead readBeforeCaret() override { return TakeSpacing::read(m_process); }
    std::optional<AXField::Read> readBeforeCorrection() override { return read(false); }
    std::optional<AXField::Read> readBack() override { return read(true); }

    bool waitAfter(int reads) override
    {
        const bool isWorthIt = LiveField::waitAfter(reads);
        if (isWorthIt)
            std::this_thread::sleep_for(20ms);
        return isWorthIt;
    }

    // The listeners are called on the main thread, which may be late.
    bool awaitListeners() override
    {
        // Without new input since the last call there is nothing to wait for. Otherwise a task is
        // put on the main thread and its signal awaited, so the caller must be on another thread:
        // the main one could not run the task while it waits.
        if (const uint64_t inputs = platform::userInputs(); inputs != std::exchange(m_userInputs, inputs)) {
            platform::Signal heard;
            platform::onMain([heard]() mutable { heard.raise(); });
            return heard.wait(2);
        }
        return true;
    }

    void prepare(const QString& text) override { platform::prepareTyping(text); }
    bool type(const QString& chunk) override { return paced(platform::typeText(chunk)); }
    bool backspace() override { return paced(platform::pressBackspace()); }

    void takeOut(const QString& text) override
    {
        if (const auto element = AXField::focused(m_process))
            platform::accessibility::takeOut(*element, text);
    }

    // LibreOffice says that it has read a Backspace before it has erased, and would let text overtake it.
    void awaitKeys() override
    {
        platform::awaitTyping();
        std::this_thread::sleep_for(10ms);
    }

private:
    void takeKeyboardFromPanel() const
    {
        // Acts only when the same window is still the one typed into but lacks the keyboard.
        const auto now = platform::typingWindow();
        if (now && now->id == m_window->id && !platform::hasKeyboard(*now) && platform::awaitKeyboard(*now))
            platform::awaitTyping();
    }

    static bool paced(bool wentOut)
    {
        std::this_thread::sleep_for(1500us);
        return wentOut;
    }

    std::optional<AXField::Read> read(bool includingEmpty) const
    {
        // Once an element is captured only that one is read, so that another field's text is not
        // mistaken for this one's. Without one, whatever is focused will do.
        const std::optional<AXElement> now = AXField::focused(m_process);
        return now && (!m_element || now == m_element) ? AXField::read(*now, includingEmpty) : std::nullopt;
    }

    const pid_t m_process;
    const std::optional<platform::FrontWindow> m_window = platform::typingWindow();
    std::optional<unsigned long> m_focus;     // at the first key
    std::optional<AXElement> m_element;
    bool m_isKindKnown = false;
    uint64_t m_userInputs = platform::userInputs();
};

// Keys go into a queue. With `keysARead` at 0 each takes effect at once; otherwise each `readBack`
// lets up to that many through, so 5 keys at 2 a read need 3 reads. This plays a field that lags
// behind.
class Simulation : public LiveField {
public:
    explicit Simulation(std::shared_ptr<SimulatedField> field)
        : m_field(std::move(field))
    {
    }

    TakeSpacing::FieldRead readBeforeCaret() override { return TakeSpacing::read(*m_field); }

    std::optional<AXField::Read> readBeforeCorrection() override
    {
        if (m_field->unreadable)
            return std::nullopt;
        return AXField::Read { m_field->value(), m_field->fieldCaret, 0 };
    }

    std::optional<AXField::Read> readBack() override
    {
        for (int keys = m_field->keysARead; keys > 0 && !m_waiting.empty(); --keys)
            takeNextKey();
        // After a slow Backspace one read finds nothing and clears the flag; the next one answers.
        if (!m_field->checksDelivery || std::exchange(m_isBusy, false))
            return std::nullopt;
        return AXField::Read { m_field->text + m_field->behindCaret, int(m_field->text.size()), 0 };
    }

    bool type(const QString& chunk) override { return press(chunk); }

    bool backspace() override
    {
        m_isBusy = m_field->deletesSlowly;
        return press(kBackspace);
    }

    void takeOut(const QString& text) override
    {
        if (const qsizetype at = m_field->text.lastIndexOf(text); at >= 0)
            m_field->text.remove(at, text.size());
    }

private:
    inline static const QString kBackspace = "\b";

    bool press(const QString& key)
    {
        m_waiting.push_back(key);
        if (m_field->keysARead == 0)
            takeNextKey();
        return true;
    }

    void takeNextKey()
    {
        const QString key = m_waiting.front();
        m_waiting.pop_front();
        // While `dropDeletes` is above 0 a Backspace is swallowed and uses up one of them; after
        // that it removes a whole character.
        if (key != kBackspace)
            m_field->text += key;
        else if (m_field->dropDeletes > 0)
            --m_field->dropDeletes;
        else
            m_field->text = LiveTyper::simulate({ LiveTyper::Delete { 1 } }, m_field->text);
    }

    const std::shared_ptr<SimulatedField> m_field;
    std::deque<QString> m_waiting;     // keys
    bool m_isBusy = false;
};

}

std::unique_ptr<LiveField> LiveField::focusedIn(pid_t process)
{
    return std::make_unique<FocusedField>(process);
}

std::unique_ptr<LiveField> LiveField::simulated(std::shared_ptr<SimulatedField> field)
{
    return std::make_unique<Simulation>(std::move(field));
}
