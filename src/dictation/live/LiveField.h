#pragma once

#include <memory>

#include "dictation/field/TakeSpacing.h"

// The field that one take is typed into: the focused one of a program, or a simulated one. Used from one thread.
class LiveField {
public:
    // Why no key may go to the field; none while all is well.
    using Objection = std::optional<QString>;

    static std::unique_ptr<LiveField> focusedIn(pid_t process);
    static std::unique_ptr<LiveField> simulated(std::shared_ptr<SimulatedField> field);

    virtual ~LiveField() = default;

    // Notes which field it is.
    virtual Objection capture() { return std::nullopt; }
    virtual Objection windowMoved() { return std::nullopt; }
    virtual Objection focusMoved() { return std::nullopt; }     // within the window
    virtual InsertionMemory::Spot spot() const { return {}; }

    virtual TakeSpacing::FieldRead readBeforeCaret() = 0;
    virtual std::optional<AXField::Read> readBeforeCorrection() = 0;
    virtual std::optional<AXField::Read> readBack() = 0;

    // Gives a field that lags behind its keys a moment; false when it has had enough after so many reads.
    virtual bool waitAfter(int reads) { return reads < 15; }

    // Returns once whoever listens to the user's keys and clicks has heard of all so far; false when nobody answers.
    virtual bool awaitListeners() { return true; }

    // False when no key went out.
    virtual void prepare(const QString& /*text*/) { }
    virtual bool type(const QString& chunk) = 0;
    virtual bool backspace() = 0;

    // Takes the last such text before the caret away without a key, where the field lets itself be edited so.
    virtual void takeOut(const QString& text) = 0;

    // Returns once the field has dealt with all keys so far, the user's too.
    virtual void awaitKeys() { }
};
