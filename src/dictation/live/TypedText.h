#pragma once

#include <atomic>

#include <QDeadlineTimer>

#include "dictation/live/LiveField.h"
#include "dictation/live/LiveTyper.h"

// What one take has typed into its field. Turns edits into keys, sees that they land, and types the take again when they
// do not. Used from the typer's queue, except for `stop` and `isStopped`.
class TypedText {
public:
    struct Performed {
        bool done = false;
        int posted = 0;     // keystrokes of the edits themselves
    };

    explicit TypedText(LiveField& field)
        : m_field(field)
    {
    }

    const QString& text() const { return m_text; }     // as far as its keys went out

    Performed perform(const LiveTyper::Ops& ops);

    // Whether all of the text still stands before the caret, for all that the field tells. Freezes otherwise.
    bool isUnchanged();

    // No more than one key follows.
    void stop() { m_isStopped = true; }
    bool isStopped() const { return m_isStopped; }

    // Stops for good if there is an objection, and says whether there was one. The first reason stays.
    bool freezeOn(const LiveField::Objection& objection);
    const std::optional<QString>& frozenBecause() const { return m_frozenBecause; }

    void markReleased() { m_isReleased = true; }
    bool frozeAfterRelease() const { return m_frozeAfterRelease; }

private:
    int post(const LiveTyper::Op& op);
    bool mayPress();
    bool mayErase(int characters);
    bool hasLanded(const QString& before);
    bool showsText();
    bool catchUp();
    bool rewrite();
    bool eraseRemains(const QString& kept, const QString& erased);
    std::optional<AXField::Read> look();
    std::optional<AXField::Read> readBack();
    std::optional<QString> owned();
    std::optional<QString> owned(const AXField::Read& read) const;
    bool owns(const QString& text);
    bool eventually(const std::function<bool()>& isShown, bool surelyWorks = false);

    LiveField& m_field;
    QString m_text;
    std::atomic<bool> m_isStopped = false;
    std::optional<QString> m_frozenBecause;
    bool m_isReleased = false;
    bool m_frozeAfterRelease = false;
    std::optional<bool> m_showsKeys;     // whether what is read of this field follows the keys; none until known
    std::optional<LiveTyper::Anchor> m_anchor;
    qsizetype m_following = 0;     // units behind the caret when the field last showed the text
    int m_rewrites = 0;
    QDeadlineTimer m_isDue;     // the time by which the field has to show the last edit
    QString m_seen;     // what the field held when it was last looked at
    bool m_isWorking = false;     // whether the field seemed busy with its keys when it was last looked at
};
