#pragma once

#include <mutex>

#include "dictation/field/AXField.h"

// How the last take ended and where, or else what stood before the caret at the press, for fields that cannot be read when
// a take lands. Any key or click makes it void. Any thread.
class InsertionMemory {
public:
    struct Spot {
        pid_t pid = 0;
        std::optional<AXElement> element = {};

        bool operator==(const Spot&) const = default;
    };

    static constexpr int kTail = 16;     // characters

    quint64 currentEpoch() const;     // rises with every key and click of the user
    quint64 generation() const;     // rises with every change

    void userActed();

    // `epoch` is that of the moment when the text began to land.
    void landed(const QString& text, const Spot& spot, quint64 epoch);
    void forget();

    std::optional<QString> tail(const Spot& spot) const;

private:
    mutable std::mutex m_mutex;
    quint64 m_epoch = 0;
    quint64 m_generation = 0;
    Spot m_spot;
    std::optional<QString> m_tail;
};
