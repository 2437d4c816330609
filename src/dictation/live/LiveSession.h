#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "dictation/live/LiveTyper.h"
#include "foundation/settings/Prefs.h"
#include "recognition/LiveWord.h"

class AudioRecorder;
class LiveRecognizer;

// The live typing of one take: makes the text that the field should hold of the words heard so far, in the languages
// that the take turns out to have. Main thread only, except for `end`.
class LiveSession : public std::enable_shared_from_this<LiveSession> {
public:
    // What the field holds in the end.
    enum class Outcome {
        Typed,     // the final text
        NothingTyped,     // nothing of this take: it is still to be pasted
        Frozen,     // what was typed until typing stopped
        LeftLive,     // the live text: the user went on before it was corrected
    };
    static QString caseName(Outcome outcome);

    struct Segment {
        double from = 0;     // seconds
        QString language;
    };
    using Plan = std::vector<Segment>;

    // None when this take cannot be typed live. The recorder must last until `release` or `cancel`. With
    // `confirmLanguage` nothing is typed before the first language check.
    static std::shared_ptr<LiveSession> begin(const QString& language, AudioRecorder& recorder, const Prefs& prefs,
        bool confirmLanguage, std::shared_ptr<LiveTyper::Sink> sink = {}, std::shared_ptr<InsertionMemory> memory = {});

    // For checks: one that has heard this text, and hears no more.
    static std::shared_ptr<LiveSession> model(const QString& text, std::shared_ptr<LiveTyper::Sink> sink,
        const Prefs& prefs, std::shared_ptr<InsertionMemory> memory = {});

    ~LiveSession();

    const QString& language() const { return m_language; }
    LiveTyper& typer() { return m_typer; }

    // Where the take changes its language; empty while it does not.
    void follow(const Plan& plan);
    void languageChecked(const std::optional<QString>& language, bool confident, double seconds);

    void release();
    void cancel();     // takes the live text back

    // Corrects the field to the final text; without one, `erase` takes the live text back. Blocks: not for the main thread.
    Outcome end(const std::optional<QString>& finalText, bool erase = true);

private:
    LiveSession(const QString& language, AudioRecorder* recorder, const Prefs& prefs, pid_t pid,
        std::shared_ptr<LiveTyper::Sink> sink, std::shared_ptr<InsertionMemory> memory);

    void holdForLanguage();
    void startRecognizers(const QStringList& languages);
    void stopRecognizers();
    void stopListening();
    void compose();     // with the mutex held
    void switchLanguage(const QString& language);
    Outcome frozenOutcome();

    const Prefs m_prefs;
    LiveTyper m_typer;
    AudioRecorder* m_recorder;     // while it listens
    QString m_language;
    std::optional<QString> m_disputedBy;     // what one unsure check heard instead
    bool m_confirmed = false;
    QStringList m_recognized;     // the languages that are listened for
    std::unique_ptr<LiveRecognizer> m_recognizer;

    std::mutex m_mutex;     // guards what follows, which the recogniser's thread uses too
    std::map<QString, std::vector<LiveWord>> m_heard;
    Plan m_plan;
};
