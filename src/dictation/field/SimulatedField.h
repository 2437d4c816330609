#pragma once

#include <optional>

#include <QString>

// Stands in for the focused field in checks and simulations: keys edit its text, and it can misbehave as real ones do.
struct SimulatedField {
    QString text = {};
    std::optional<QString> fieldSuffix = {};     // what a read finds in place of the text
    std::optional<int> fieldCaret = {};
    bool unreadable = false;
    bool checksDelivery = false;     // it can be read back after each edit
    QString behindCaret = {};     // what such a read finds after the text
    int dropDeletes = 0;     // so many Backspace keys will have no effect
    bool deletesSlowly = false;     // the first read after a Backspace gets no answer
    int keysARead = 0;     // it works through so many keys between two reads; 0: through all at once

    QString value() const { return fieldSuffix.value_or(text); }
};
