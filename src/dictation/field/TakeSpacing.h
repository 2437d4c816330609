#pragma once

#include <utility>

#include "dictation/field/InsertionMemory.h"
#include "dictation/field/SimulatedField.h"

// Whether a take needs a space between itself and what stands before the caret.
namespace TakeSpacing {

struct FieldRead {
    InsertionMemory::Spot spot;
    std::optional<QString> before;     // the end of what stands before the caret
};

// These ask another program: not on the main thread.
FieldRead read(pid_t pid);
FieldRead read(pid_t pid, const std::optional<AXElement>& element);

FieldRead read(const SimulatedField& field);

// None for a caret at the very beginning: terminals say so wherever it is.
std::optional<QString> beforeCaret(const AXField::Read& read);

enum class Source { Field, LastTake, Unknown };

// What the field told, else how the last take at that spot ended.
std::pair<std::optional<QString>, Source> resolve(const FieldRead& read, const InsertionMemory* memory);

bool needsSpace(const std::optional<QString>& before, const QString& take);
QString lead(const std::optional<QString>& before, const QString& take);     // " " or ""

// Whether the character belongs to a script that is written without spaces. Hangul is written with them.
bool unspaced(const QString& character);

QString logLine(const QString& lead, Source source, std::optional<double> readTime, bool atPress);

}
