/*
 * Gives a check a field in memory: text goes through a real typer into a sink, may then be
 * corrected, and the sink's text is compared with what is expected.
 */
#pragma once

#include "dictation/live/LiveTyper.h"
#include "selfcheck/support/UnitTests.h"

// A simulated field with a typer of its own.
struct TypedField {
    explicit TypedField(const LiveTyper::Sink& begins = {})
        : sink(std::make_shared<LiveTyper::Sink>(begins))
    {
    }

    TypedField& types(const QString& text)
    {
        typer.submit(text);
        typer.flush();
        return *this;
    }

    bool corrects(const QString& text) { return typer.reconcile(text) == LiveTyper::Correction::Done; }

    void check(const QString& name, const QString& text, bool alsoHeld = true) const
    {
        UnitTests::check(name, sink->text == text && alsoHeld, [this] { return '"' + sink->text + '"'; });
    }

    const std::shared_ptr<LiveTyper::Sink> sink;
    const std::shared_ptr<InsertionMemory> memory = std::make_shared<InsertionMemory>();
    // Must stay below the sink and the memory: members are initialised in the order of
    // declaration, and the typer is built from both.
    LiveTyper typer { 0, sink, memory };
};
