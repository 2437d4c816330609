/*
 * Plays one sound file through the dictation controller into the focused field of a real program
 * and judges the text that ends up there. run() prepares the models, brings an empty target field
 * to the front, holds the voice key while the audio is delivered, reads the field, releases the
 * key and waits for the result. Controller callbacks and timed disturbances set m_inserted,
 * m_escPressed and m_hasFailed, which the waits poll while the main loop turns. judge() then picks
 * the rule that fits the disturbance, and the destructor puts back the clipboard and input method
 * and writes the report.
 */
#include <QFileInfo>
#include <QUrl>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/Quoted.h"
#include "cli/RunningProgram.h"
#include "cli/dictation/PlainEditor.h"
#include "dictation/DictationController.h"
#include "dictation/live/LiveDictation.h"
#include "engine/Supervisor.h"
#include "foundation/History.h"
#include "foundation/Log.h"
#include "foundation/settings/PrefsStore.h"
#include "platform/desktop/AccessibilityTree.h"
#include "platform/keys/InputMethod.h"
#include "platform/keys/Trust.h"
#include "platform/system/Programs.h"
#include "platform/system/SavedFiles.h"
#include "platform/text/Unicode.h"

using platform::turnFor;
using platform::turnUntil;
using platform::unicode::characterCount;

namespace Modes {

namespace {

constexpr int64_t kSpace = 49, kBackspace = 51, kRightControl = 62, kF13 = 105;
// liveSim() returns these as its exit code, so the order counts: 0 passed, 1 failed, 2 cannot run,
// 3 no target.
enum Status { Passed, Failed, CannotRun, NoTarget };

// One take from a sound file into the real field of another program, with the disturbances that are asked for.
class LiveSimulation {
public:
    explicit LiveSimulation(const Arguments& arguments)
        : m_arguments(arguments)
    {
    }
    ~LiveSimulation();

    Status run(const QString& audio);

private:
    using Field = std::optional<QString>;     // none: it cannot be read

    bool has(const QString& flag) const { return m_arguments.has(flag); }
    bool isDisturbedAfterRelease() const { return has("--space-after-release") || has("--edit-after-release"); }
    void say(const QString& line);
    bool verdict(bool passed, const QString& pass, const QString& failure);

    void awaitModels();
    bool findTarget();
    std::optional<platform::FrontWindow> openInBrowser(const QString& app) const;
    void chooseKoreanInput();
    Field readField() const;
    bool connectController(const QString& audio);
    void at(const QString& flag, const QString& line, const platform::Task& task);
    void moveVoiceKey(bool down);
    bool record(const QString& audio);
    Field disturbAfterRelease();
    bool judge(const Field& before, const Field& after, const Field& expected);
    void cleanUp(const QString& text);

    // Only a reference, and the destructor still reads it for --out, so the arguments must outlive
    // this object.
    const Arguments& m_arguments;
    QStringList m_lines;
    // A working copy: awaitModels() overwrites liveTyping and languages in it, and the controller
    // asks for it through its prefs callback.
    Prefs m_prefs = PrefsStore::load();
    std::optional<PlainEditor> m_editor, m_otherEditor;
    std::optional<platform::FrontWindow> m_target;
    std::optional<QString> m_inputMethod;     // this and the next are put back at the end
    std::optional<platform::ClipboardContent> m_clipboard;
    int64_t m_clipboardCount = 0;

    DictationController m_controller;
    std::optional<QString> m_inserted;
    bool m_sawActive = false, m_escPressed = false, m_hasFailed = false;
    // Declared last and so destroyed first, before the members that the delayed tasks from at()
    // reach through this.
    platform::Lifetime m_lifetime;
};

// Does the restoring here so that it happens on each way out of run(), the early returns included.
LiveSimulation::~LiveSimulation()
{
    platform::Clipboard& clipboard = platform::Clipboard::general();
    // Nothing is written back if the take never began, if the saved copy is not whole, or if the
    // change count shows that the clipboard was left alone.
    if (m_clipboard && m_clipboard->isWhole && clipboard.changeCount() != m_clipboardCount)
        clipboard.setContent(*m_clipboard);
    if (m_inputMethod)
        platform::inputMethod::select(*m_inputMethod);
    if (const auto path = m_arguments.value("--out"))
        platform::savedFiles::write(*path, m_lines.join('\n').toUtf8());
    Supervisor::shared().shutdown();
}

void LiveSimulation::say(const QString& line)
{
    Log::write("live-sim: " + line);
    m_lines += line;
}

bool LiveSimulation::verdict(bool passed, const QString& pass, const QString& failure)
{
    say(passed ? pass : failure);
    return passed;
}

Status LiveSimulation::run(const QString& audio)
{
    if (!platform::isTrusted()) {
        say("Accessibility not granted to this build");
        return CannotRun;
    }
    platform::accessibility::follow();
    awaitModels();
    if (!findTarget())
        return NoTarget;
    if (has("--korean-input"))
        chooseKoreanInput();
    if (!connectController(audio))
        return Failed;

    const bool isDelivered = record(audio);
    // Must come before the release: this is the text typed live, and after the key goes up the
    // final text may change the field.
    const Field before = readField();
    moveVoiceKey(false);
    // Checked only after the key is up, so a failed take does not leave it held down.
    if (!isDelivered) {
        say("FAIL — the audio was not delivered to its end");
        return Failed;
    }
    const Field expected = isDisturbedAfterRelease() ? disturbAfterRelease() : std::nullopt;
    // Inserted text, Esc or an error ends the wait early. Running out of time is not reported
    // here; m_inserted is then still empty and judge() decides.
    turnUntil([this] { return m_inserted || m_escPressed || m_hasFailed; }, 60);
    turnFor(1);

    const Field after = readField();
    say("whisper:   " + m_inserted.value_or("(nothing)"));
    say("field:     " + after.value_or("?"));
    if (const platform::Clipboard& clipboard = platform::Clipboard::general();
        m_inserted && clipboard.changeCount() != m_clipboardCount && clipboard.text() == m_inserted)
        say("clipboard: the full text");
    const bool passed = judge(before, after, expected);
    // The field's own text is preferred because it also counts what the disturbances added. If
    // neither text is known there is no length to delete, so nothing is.
    if (has("--cleanup") && (after || m_inserted))
        cleanUp(after ? *after : *m_inserted);
    return passed ? Passed : Failed;
}

void LiveSimulation::awaitModels()
{
    m_prefs.liveTyping = !has("--live-off");
    m_prefs.languages = { { "en-US", Provider::Kokoro, "af_bella" }, { "ko-KR", Provider::Apple, "" } };
    LiveDictation::prepare(m_prefs);
    // A download that outlasts the minute does not stop the run; the next line reports a model as
    // missing if it has no locale.
    turnUntil([] { return !WhisperModel::isDownloading(WhisperModel::Size::Small); }, 60);
    say("models: en " + LiveDictation::locale("en").value_or("missing") + ", ko "
        + LiveDictation::locale("ko").value_or("missing"));
}

bool LiveSimulation::findTarget()
{
    // Opened before the target, which has to end up in front.
    if (has("--switch-at"))
        m_otherEditor.emplace().window();
    const std::optional<QString> app = m_arguments.value("--app");
    const QString name = app.value_or("the plain editor");
    m_target = app ? openInBrowser(*app) : m_editor.emplace().window();
    if (app && !m_target)
        m_target = RunningProgram::find(*app);
    if (!m_target || !RunningProgram::bringForward(*m_target)) {
        const auto front = platform::frontWindow();
        say(name + " did not come to the front (front: " + (front ? front->windowClass : "?") + ") — nothing typed");
        return false;
    }
    turnFor(1.5);
    // Only the plain editor is waited for until it can be read. Another program may never allow
    // that, so with --app the wait ends at once.
    turnUntil([&] { return app || readField(); }, 10);
    const Field field = readField();
    const QString shown = quoted(field.value_or("?"));
    // A field that holds text is refused, since the take would mix with it and --cleanup would
    // delete it. An unreadable field is accepted only with --app.
    return verdict(field ? field->isEmpty() : app.has_value(), "target: " + name + ", field before: " + shown,
        "the focused field in " + name + " is not empty (" + shown + ") — nothing typed");
}

// None for a program that is no browser.
std::optional<platform::FrontWindow> LiveSimulation::openInBrowser(const QString& app) const
{
    // Also the mark by which the new window is recognised: one that the browser already had open
    // does not carry this title.
    const QString title = "Quorvane live typing test";
    const auto program = platform::programs::withId(app);
    const auto isBrowser = [&](const char* name) { return app.contains(name, Qt::CaseInsensitive); };
    // Matches parts of the id in any case, so "chrom" covers both Chrome and Chromium.
    if (!program || !std::ranges::any_of(std::array { "chrom", "firefox", "vivaldi", "brave" }, isBrowser))
        return std::nullopt;
    const QString page =
        "<title>" + title + "</title><textarea autofocus style='width:95vw;height:85vh;font-size:22px'></textarea>";
    platform::programs::open(
        "data:text/html," + QUrl::toPercentEncoding(page), program->file, true, [](const auto&) {});
    std::optional<platform::FrontWindow> window;
    turnUntil([&] { return (window = RunningProgram::find(app)) && window->title.contains(title); }, 30);
    return window;
}

void LiveSimulation::chooseKoreanInput()
{
    // Remembered before the switch so that the destructor can select it again. If the switch
    // fails, that is only reported and the take goes on.
    m_inputMethod = platform::inputMethod::current();
    verdict(platform::inputMethod::select("hangul"), "input source: 2-Set Korean",
        "input source: 한국어 2-Set is not enabled on this computer");
    turnFor(0.3);
}

// An empty string means a field that was read and is empty, none a field that gave no answer in
// half a second. Callers treat the two differently, so don't merge them.
LiveSimulation::Field LiveSimulation::readField() const
{
    // Asked more than once, because a busy program may not answer in time.
    Field field;
    turnUntil(
        [&] {
            const auto element = AXField::focused(m_target->process);
            if (const auto read = element ? AXField::read(*element, true) : std::nullopt)
                field = read->value;
            return field.has_value();
        },
        0.5);
    return field;
}

bool LiveSimulation::connectController(const QString& audio)
{
    LiveTyper::verbose = true;
    m_controller.prefs = [this] { return m_prefs; };
    m_controller.simulatedAudio = audio;
    m_controller.testDecodeStall = isDisturbedAfterRelease() ? 1 : 0;     // else the text may come first
    m_controller.onInserted = [this](const QString& text) { m_inserted = text; };
    // Latches: once the controller has been active this stays true, so judge() can tell a
    // cancelled take from one that never began.
    m_controller.onActive = [this](bool isActive) { m_sawActive = m_sawActive || isActive; };
    m_controller.onError = [this](const QString& message) {
        say("error: " + message);
        m_hasFailed = true;
    };
    const bool needsKeys = has("--arm") || has("--poke-at") || has("--esc-at") || has("--space-after-release");
    // Without one of these flags the listener is not armed and the result is true straight away.
    return !needsKeys || verdict(m_controller.arm(), "hotkey listener armed", "FAIL — the hotkey listener did not arm");
}

// Does nothing when the flag is absent. The seconds run from this call, which record() makes just
// before the voice key goes down. Line and task are captured by value because the caller's
// arguments are gone by the time the timer fires.
void LiveSimulation::at(const QString& flag, const QString& line, const platform::Task& task)
{
    if (const std::optional<double> seconds = m_arguments.number(flag))
        platform::onMainAfter(*seconds, m_lifetime.guard([this, line, task] {
            say(line);
            task();
        }));
}

// Control goes down before the voice key and comes up after it, so it is held for the whole take.
// With --arm real key events are posted for the listener to catch; otherwise the controller is
// called directly.
void LiveSimulation::moveVoiceKey(bool down)
{
    if (down && has("--hold-control"))
        platform::moveKey(kRightControl, true);
    if (has("--arm"))
        platform::moveKey(m_prefs.voiceKey.keyCode, down);
    else if (down)
        m_controller.directPress();
    else
        m_controller.directRelease();
    if (!down && has("--hold-control"))
        platform::moveKey(kRightControl, false);
}

// Leaves the voice key down.
bool LiveSimulation::record(const QString& audio)
{
    // Used for the report and the time limit below: a 12 s file gets 42 s. A file that cannot be
    // decoded counts as no samples, which leaves 30 s.
    const double seconds = WhisperEngine::seconds(WhisperEngine::pcm16k(audio).value_or(std::vector<float>()).size());
    say("take: " + QFileInfo(audio).fileName() + QString::asprintf(", %.1fs", seconds));
    at("--poke-at", "user presses F13", [] { platform::pressKey(kF13, 0); });
    at("--esc-at", "user presses Esc", [this] { m_escPressed = platform::pressKey(platform::kEscapeKey, 0); });
    // m_otherEditor is set whenever this runs, because findTarget() creates it under the same
    // flag.
    at("--switch-at", "user switches to another window", [this] {
        if (const auto other = m_otherEditor->window())
            platform::awaitKeyboard(*other);
    });
    // Taken before the key goes down, so that a change made by the dictation shows up as a
    // different count and the earlier content can be put back.
    m_clipboardCount = platform::Clipboard::general().changeCount();
    m_clipboard = platform::Clipboard::general().content();
    moveVoiceKey(true);
    // Esc ends the wait as well and counts as delivered, otherwise run() would report a cancelled
    // take as a failure of the audio.
    const bool isDelivered =
        turnUntil([this] { return m_controller.simulatedAudioDelivered() || m_escPressed; }, seconds + 30);
    turnFor(0.4);
    return isDelivered;
}

// What the field should hold from then on.
LiveSimulation::Field LiveSimulation::disturbAfterRelease()
{
    turnFor(0.15);
    QString now = readField().value_or("?");
    if (has("--space-after-release")) {
        say("user types a Space 0.15 s after release");
        platform::pressKey(kSpace, 0);
        return now + ' ';
    }
    const auto element = AXField::focused(m_target->process);
    // Doubles the first space: "one two three" becomes "one  two three". If there is no space, the
    // contains() test below keeps this text from being set.
    const QString edited = QString(now).insert(now.indexOf(' '), ' ');
    // The order matters: the text is set only if there is a field and a space in it, and the caret
    // moves only once the text is in. A failed step returns none, which judge() counts as a
    // failure.
    const bool isEdited = verdict(element && now.contains(' ') && platform::accessibility::setText(*element, edited)
            && platform::accessibility::moveCaretToEnd(*element),
        "the field changed under the live text (a space doubled)", "could not change the field (" + quoted(now) + ')');
    return isEdited ? Field(edited) : std::nullopt;
}

// The first case that fits decides: Esc, then a change after release, then a key press or window
// switch during the take, and last the undisturbed take.
bool LiveSimulation::judge(const Field& before, const Field& after, const Field& expected)
{
    const bool typedLive = before && !before->isEmpty();
    // An unreadable field is none and does not equal the empty string, so it cannot pass as
    // cleared. m_sawActive keeps a take that never started from passing just because the field is
    // empty.
    if (m_escPressed)
        return verdict(after == QString() && !m_inserted && m_sawActive, "PASS — cancelled, field empty",
            "FAIL — cancelled but text was left behind");
    if (isDisturbedAfterRelease())
        return verdict(m_inserted && expected && after == expected && typedLive,
            "PASS — the field was left as it was after release", "FAIL — expected " + quoted(expected.value_or("?")));
    // Typing should have stopped part way, so the field must differ from the full text while the
    // front entry of the history equals it.
    if (m_arguments.value("--poke-at") || m_arguments.value("--switch-at")) {
        const auto& history = HistoryStore::of(HistoryKind::Dictations).items();
        return verdict(!history.empty() && history.front().text == m_inserted && after != m_inserted && typedLive,
            "PASS — typing stopped, full text in the history", "FAIL — expected a stop and the history");
    }

    say(before ? QString("before release: %1 chars typed live").arg(characterCount(*before))
               : "before release: unreadable");
    if (!before || !after)
        return verdict(false, {}, "UNREADABLE — check the screen");
    // Compares with the setting in both directions: with --live-off any text before release is a
    // failure, without it an empty field is.
    if (typedLive != m_prefs.liveTyping)
        return verdict(false, {},
            typedLive ? "FAIL — typed live with the setting off" : "FAIL — nothing was typed before release");
    // The comparison is exact, so one extra space is a mismatch. If nothing was inserted,
    // m_inserted is none and cannot match.
    return verdict(after == m_inserted, "MATCH", "MISMATCH");
}

void LiveSimulation::cleanUp(const QString& text)
{
    qsizetype deleted = 0;
    if (RunningProgram::bringForward(*m_target))
        turnFor(0.5);
    // One Backspace per character. The keyboard is checked again before each press, so if another
    // window takes it the deleting stops there instead of eating that window's text, and the
    // report gives the number really sent.
    for (const qsizetype count = characterCount(text); deleted < count && platform::hasKeyboard(*m_target); ++deleted) {
        platform::pressKey(kBackspace, 0);
        turnFor(0.0015);
    }
    say(QString("cleanup: deleted %1 characters").arg(deleted));
}

}

int liveSim(const Arguments& arguments)
{
    // The temporary object is destroyed before this function returns, so the restoring and the
    // report are done by the time the caller has the exit code.
    if (const std::optional<QString> audio = arguments.text("--live-sim"))
        return LiveSimulation(arguments).run(*audio);
    return complain("usage: --live-sim <audio> [options]", kUsage);
}

}
