/*
 * Runs the live typing of a take from its first sample to the corrected text. The recorder streams
 * samples to the recogniser, whose words are stored by language in `m_heard`; `compose` picks from
 * them by `m_plan` and submits the whole text anew to the typer. Language checks and plans from
 * outside change `m_plan` and so the text. `release` or `cancel` ends the listening, and `end`
 * settles what the field finally holds.
 */
#include "dictation/live/LiveSession.h"

#include <algorithm>
#include <cmath>

#include "dictation/live/LiveDictation.h"
#include "dictation/take/AudioRecorder.h"
#include "dictation/text/LanguageSwitch.h"
#include "dictation/text/SpeechText.h"
#include "foundation/Log.h"
#include "platform/desktop/FrontWindow.h"
#include "platform/keys/Trust.h"
#include "platform/tasks/MainLoop.h"
#include "recognition/LiveRecognizer.h"
#include "recognition/MixedSpeech.h"

namespace {

constexpr double kLongestHold = 2;     // seconds, unless the language is in dispute
constexpr double kConfirming = 2;     // seconds that a sure check must have heard

// The take's own, and those that it may change to half-way.
QStringList languagesToHear(const QString& language, const QStringList& declared)
{
    // The take's own stands first: `startRecognizers` takes the locale for its failure message
    // from the front.
    QStringList languages { language };
    if (LanguageSwitch::applies(declared))
        for (const QString& other : declared)
            if (other != language && LiveDictation::locale(other))
                languages += other;
    return languages;
}

}

QString LiveSession::caseName(Outcome outcome)
{
    constexpr const char* kNames[] = { "typed", "nothingTyped", "frozen", "leftLive" };
    return kNames[size_t(outcome)];
}

std::shared_ptr<LiveSession> LiveSession::begin(const QString& language, AudioRecorder& recorder, const Prefs& prefs,
    bool confirmLanguage, std::shared_ptr<LiveTyper::Sink> sink, std::shared_ptr<InsertionMemory> memory)
{
    if (!prefs.liveTyping || !(sink || platform::isTrusted()) || !LiveDictation::locale(language))
        return nullptr;
    const auto window = sink ? std::nullopt : platform::typingWindow();
    const std::shared_ptr<LiveSession> session(
        new LiveSession(language, &recorder, prefs, window ? window->process : 0, std::move(sink), std::move(memory)));
    // Focus and hold come before the recognisers, whose first words could otherwise be typed too
    // early.
    session->m_typer.captureFocus();
    if (confirmLanguage)
        session->holdForLanguage();
    session->startRecognizers(languagesToHear(language, prefs.dictationLanguages()));
    return session;
}

std::shared_ptr<LiveSession> LiveSession::model(const QString& text, std::shared_ptr<LiveTyper::Sink> sink,
    const Prefs& prefs, std::shared_ptr<InsertionMemory> memory)
{
    const std::shared_ptr<LiveSession> session(
        new LiveSession("en", nullptr, prefs, 0, std::move(sink), std::move(memory)));
    session->m_typer.submit(text);
    session->m_typer.flush();
    return session;
}

LiveSession::LiveSession(const QString& language, AudioRecorder* recorder, const Prefs& prefs, pid_t pid,
    std::shared_ptr<LiveTyper::Sink> sink, std::shared_ptr<InsertionMemory> memory)
    : m_prefs(prefs)
    , m_typer(pid, std::move(sink), std::move(memory))
    , m_recorder(recorder)
    , m_language(language)
    , m_plan { { 0, language } }
{
}

LiveSession::~LiveSession()
{
    stopListening();
}

void LiveSession::holdForLanguage()
{
    m_typer.hold();
    // The weak pointer lets the session go before the time is up. If an unsure check has named
    // another language by then, lifting the hold is left to later checks.
    platform::onMainAfter(kLongestHold, [weak = weak_from_this()] {
        if (const auto session = weak.lock(); session && !session->m_disputedBy)
            session->m_typer.unhold(true);
    });
}

// The recorder hands over the take from its first sample, however late they start.
void LiveSession::startRecognizers(const QStringList& languages)
{
    if (!m_recorder)
        return;
    std::vector<LiveRecognizer::Language> primed;
    for (const QString& code : languages)
        primed.push_back(
            { code, MixedSpeech::vocabulary(m_prefs.vocabularyTerms(code), m_prefs.dictationLanguages(), code) });

    const auto heard = [this](const QString& language, const std::vector<LiveWord>& words) {
        const std::lock_guard lock(m_mutex);
        m_heard[language] = words;
        compose();
    };
    // Once words have come, a failure is logged and the typer left alone; before that, the typer
    // is frozen, with the lock already released.
    const auto failed = [this, locale = LiveDictation::locale(languages.front()).value_or("")](const QString& reason) {
        if (const std::lock_guard lock(m_mutex); !m_heard.empty())
            return Log::write("live: recogniser stopped — " + reason);
        Log::write(QString("live: could not start (%1) — %2").arg(locale, reason));
        m_typer.freeze("recogniser failed to start");
    };
    m_recognized = languages;
    // Made before the stream starts, as the stream's callback uses this pointer.
    m_recognizer = std::make_unique<LiveRecognizer>(primed, heard, failed);
    m_recorder->stream([this](std::span<const float> samples) {
        if (!m_typer.isStopped())
            m_recognizer->accept(samples);
    });
}

void LiveSession::stopRecognizers()
{
    // The stream is taken off first, so that no samples are passed to a recogniser that is gone.
    // The mutex is locked last: the recogniser's callbacks take it too, and holding it during the
    // teardown could block both.
    if (m_recorder)
        m_recorder->stream({});
    m_recognizer.reset();
    m_recognized.clear();
    const std::lock_guard lock(m_mutex);
    m_heard.clear();
}

void LiveSession::stopListening()
{
    // May run again, from the destructor after `release`; the cleared pointer then keeps it away
    // from the recorder.
    stopRecognizers();
    m_recorder = nullptr;     // the recorder may already be recording the next take
}

void LiveSession::compose()
{
    QStringList texts;
    for (auto segment = m_plan.begin(); segment != m_plan.end(); ++segment) {
        // A word belongs to the segment it starts in. With English from 0 and German from 4
        // seconds, an English word at 3.9 is used and one at 4.0 is not; from there the German
        // words count.
        const double end = segment + 1 == m_plan.end() ? INFINITY : (segment + 1)->from;
        QString said;
        if (const auto heard = m_heard.find(segment->language); heard != m_heard.end())
            for (const LiveWord& word : heard->second)
                if (word.start >= segment->from && word.start < end)
                    said += word.text;
        texts += SpeechText::clean(said, m_prefs, segment->language, true);
    }
    texts.removeAll(QString());
    m_typer.submit(texts.join(' '));
}

void LiveSession::follow(const Plan& given)
{
    // A plan is followed only when the take's language is confirmed and the plan starts with it.
    // Otherwise one segment covers the whole take, which also undoes an earlier cut.
    const bool isUsable = m_confirmed && !given.empty() && given.front().language == m_language;
    const Plan plan = isUsable ? given : Plan { { 0, m_language } };
    // Words of a language that is not listened for would be missing from the text, so the plan in
    // force stays.
    if (!std::ranges::all_of(plan, [this](const Segment& segment) { return m_recognized.contains(segment.language); }))
        return;
    const std::lock_guard lock(m_mutex);
    if (!std::ranges::equal(plan, m_plan, {}, &Segment::language, &Segment::language)) {
        QStringList segments;
        for (const auto& [from, language] : plan)
            segments += language + QString::asprintf(" from %.2fs", from);
        Log::write("live: following " + segments.join(", "));
    }
    m_plan = plan;
    compose();
}

// Once typing has begun only a sure check changes the language, and none does once the take is cut.
void LiveSession::languageChecked(const std::optional<QString>& language, bool confident, double seconds)
{
    platform::expectMainThread();
    // A doubt lasts until the next check. In an "en" take on hold, an unsure "de" is noted and the
    // hold goes on; a second unsure "de" then switches, an unsure "fr" replaces the doubt, and
    // "en" ends the hold.
    const std::optional<QString> disputed = std::exchange(m_disputedBy, std::nullopt);
    // A sure check at 1.5 seconds can switch the language but does not confirm it; one at 2 does
    // both.
    const bool confirms = confident && seconds >= kConfirming;
    if (language && language != m_language && m_plan.size() == 1) {
        if (confident || disputed == language) {
            m_confirmed = confirms;
            return switchLanguage(*language);
        }
        if (m_typer.isHolding()) {
            m_disputedBy = language;
            return Log::write(QString::asprintf(
                "live: unsure check favours %s at %.1fs — still holding", qUtf8Printable(*language), seconds));
        }
    }
    m_confirmed = m_confirmed || (confirms && language == m_language);
    m_typer.unhold(true);
}

void LiveSession::switchLanguage(const QString& language)
{
    // If the language is listened for already, its words are in `m_heard` and a new plan is
    // enough. If not, the recognisers stop, before the lock below because stopping takes the same
    // mutex, and start again with this language alone.
    const bool isHeard = m_recognized.contains(language);
    Log::write(QString("live: language %1 → %2%3").arg(m_language, language, isHeard ? "" : ", restarting"));
    m_language = language;
    if (!isHeard)
        stopRecognizers();
    if (!isHeard && !LiveDictation::locale(language))
        m_typer.withdraw("no streaming model for " + language);
    {
        // Plan, text and hold change under one lock, so that the recogniser's words cannot be
        // submitted in between.
        const std::lock_guard lock(m_mutex);
        m_plan = { { 0, language } };
        compose();     // the new text replaces the one that was held back
        m_typer.unhold(true);
    }
    if (!isHeard && LiveDictation::locale(language))
        startRecognizers({ language });
}

void LiveSession::release()
{
    stopListening();
    m_typer.markReleased();
}

void LiveSession::cancel()
{
    // Listening ends first, or late words could still be submitted after the withdrawal.
    stopListening();
    m_typer.withdraw();
}

LiveSession::Outcome LiveSession::end(const std::optional<QString>& finalText, bool erase)
{
    m_typer.seal();
    if (!m_typer.hasTyped())
        return Outcome::NothingTyped;
    // An empty final text counts as none. Without `erase` the live text stays, which is reported
    // as frozen.
    if (!finalText || finalText->isEmpty()) {
        if (erase)
            m_typer.eraseAll();
        return erase ? Outcome::NothingTyped : Outcome::Frozen;
    }
    switch (m_typer.reconcile(*finalText)) {
    case LiveTyper::Correction::Done:
        return Outcome::Typed;
    case LiveTyper::Correction::Interrupted:
        return Outcome::Frozen;
    case LiveTyper::Correction::Skipped:
        break;
    }
    return frozenOutcome();
}

LiveSession::Outcome LiveSession::frozenOutcome()
{
    // Typing that stopped during the take leaves `Frozen`; a stop after it means that just the
    // correction was missed, which is `LeftLive`.
    if (!m_typer.frozeAfterTheTake())
        return Outcome::Frozen;
    Log::write(
        "live: correction skipped — " + m_typer.frozenBecause().value_or("frozen") + " (whisper's text in history)");
    return Outcome::LeftLive;
}
