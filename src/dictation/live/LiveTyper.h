#pragma once

#include <atomic>
#include <memory>
#include <variant>
#include <vector>

#include <QStringList>

#include "dictation/field/InsertionMemory.h"
#include "dictation/field/SimulatedField.h"
#include "platform/keys/KeyPosting.h"
#include "platform/tasks/SerialQueue.h"

// Types one take into the focused field while it is spoken, and corrects it to the final text. It only ever presses
// Backspace and types at the end of its own text, and reads the field back to see that the keys landed. Whatever goes
// wrong freezes it for good and leaves the field as it is.
// Any thread. The work is done in order on a queue of its own; what waits for that queue is not for the main thread,
// which has to answer when the field is one of the program's own.
class LiveTyper {
public:
    using Sink = SimulatedField;

    struct Delete {
        int count = 0;     // characters
        bool operator==(const Delete&) const = default;
    };
    struct Insert {
        QString text;
        bool operator==(const Insert&) const = default;
    };
    using Op = std::variant<Delete, Insert>;
    using Ops = std::vector<Op>;

    // Where a take begins in its field.
    struct Anchor {
        int start = 0;
        QString beforeTail;
        bool operator==(const Anchor&) const = default;
    };

    enum class Correction { Done, Skipped, Interrupted };     // skipped: not one key went out

    static constexpr int64_t marker = platform::kOwnKey;
    static inline std::atomic<bool> verbose = false;     // logs every edit, with its words

    // Without a sink it types into the real field of the process.
    explicit LiveTyper(pid_t pid, std::shared_ptr<Sink> sink = {}, std::shared_ptr<InsertionMemory> memory = {});
    ~LiveTyper();     // does not wait: what was asked for still happens

    // These return at once.
    void captureFocus();     // when the take begins
    void hold();     // until the language is known
    void unhold(bool keep);
    bool isHolding() const { return m_isHolding; }
    void gate();     // until the take before has landed
    void ungate();
    void submit(const QString& text);     // all of the take so far; of several quick ones only the last is typed
    void markReleased();
    void freeze(const QString& reason);     // no more than one key follows
    void stopForTest();
    bool isStopped() const;
    void withdraw(const std::optional<QString>& freezeReason = {});     // `eraseAll`, and then `freeze`

    // These wait.
    void flush();
    void seal();     // no live text is typed any more, not even one that is held
    Correction reconcile(const QString& finalText);
    void eraseAll();
    bool erase(int characters);     // whoever typed them; false when it was stopped
    int spacingReads();
    int correctionKeystrokes();
    bool hasTyped();
    bool isFrozen();
    bool frozeAfterTheTake();
    std::optional<QString> frozenBecause();
    QString modelText();
    QString fieldText();     // what it has typed, with the space before it
    InsertionMemory::Spot fieldSpot();

    // Planning edits (LiveEdits.cpp).
    static QString typeable(QString text);     // a line break is never typed
    static Ops plan(const QString& from, const QString& to);
    static int commonPrefix(const QString& one, const QString& other);
    static QString simulate(const Ops& ops, QString text);
    static QStringList chunks(const QString& text);
    static int keystrokes(const Ops& ops);
    static QString describe(const Ops& ops, bool inWords = verbose);     // else with their count in place of words

    // Finding typed text in a field that may have changed its case, quotes and spaces (LiveReadBack.cpp).
    static std::optional<Anchor> anchor(const std::optional<AXField::Read>& read);
    static std::optional<QString> owned(const AXField::Read& read, const Anchor& anchor);
    static bool holds(const AXField::Read& read, const QString& typed, const std::optional<Anchor>& anchor);
    static std::optional<int> typedEnd(
        const QString& value, std::optional<int> caret, int selected, const QString& typed);
    static bool fieldHoldsTyped(const QString& value, std::optional<int> caret, int selected, const QString& typed);
    static std::optional<int> erasableEnd(const AXField::Read& read, const QString& typed);     // only at the caret
    static bool sameText(const QString& text, const QString& endsWith);

private:
    struct Work;
    template <typename Task> void later(Task task);
    template <typename Task> auto awaited(Task task);

    const std::shared_ptr<Work> m_work;
    platform::SerialQueue m_queue { "com.quorvane.dictation.live" };
    std::atomic<bool> m_isHolding = false;
};
