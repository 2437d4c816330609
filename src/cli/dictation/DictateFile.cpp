#include <QFileInfo>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "dictation/DictationController.h"
#include "dictation/live/LiveDictation.h"
#include "engine/Supervisor.h"
#include "foundation/Stopwatch.h"

using enum VoiceKeyEvent;
using platform::turnFor;
using platform::turnUntil;

namespace {

constexpr double kPatience = 60;     // seconds

Prefs scriptedPrefs(const QStringList& codes, const Arguments& arguments)
{
    Prefs prefs;
    prefs.languages.clear();
    for (const QString& code : codes)
        prefs.languages.push_back({ code, Provider::Apple, {} });
    prefs.toggleDictation = arguments.has("--toggle");
    prefs.liveTyping = arguments.has("--live-recognisers");
    prefs.separateShortcuts = !arguments.has("--unified");
    return prefs;
}

QString fieldLine(const SimulatedField& field)
{
    return "field: " + QString(field.text).replace('\n', "\\n");
}

// Plays the user to a real controller: files for the microphone, scripted keys, and a simulated field.
class Script {
public:
    Script(const Arguments& arguments, const QStringList& codes);

    bool take(const QString& file, bool isFirst);     // false when the run cannot go on
    void redoFromMenu(const QString& language);
    void tripleTap(bool isFirst);

private:
    struct Result {
        QString text;
        QString language;
        std::optional<LanguageSwitch::Parts> parts;
    };
    struct TripleTap {
        QString line;
        std::optional<QString> language;
    };

    // What the controller has said since the take, redo or triple tap began.
    struct Heard {
        std::optional<Result> result;
        std::optional<QString> error;
        std::optional<TripleTap> tripleTap;
        std::optional<LiveSession::Outcome> outcome;
        QStringList events;
        std::optional<Stopwatch> sinceRelease;
    };

    void listen();
    void event(const QString& name);
    void awaitAnswer(double seconds = kPatience);
    void cancel(const QString& name, double after);
    void release();
    void typeKey(const QString& flag);
    void editFieldBeforeRedo();
    void report(const QString& label) const;
    void printEvents() const { print("events: " + m_heard.events.join(' ')); }
    void printField() const;
    void printLiveField();

    const Arguments& m_arguments;
    Prefs m_prefs;
    DictationController m_controller;
    std::shared_ptr<SimulatedField> m_field;
    Heard m_heard;
};

Script::Script(const Arguments& arguments, const QStringList& codes)
    : m_arguments(arguments)
    , m_prefs(scriptedPrefs(codes, arguments))
{
    m_controller.prefs = [this] { return m_prefs; };
    m_controller.testDecodeStall = arguments.number("--stall-decode").value_or(0);
    listen();
    if (arguments.value("--field") || arguments.has("--field-unreadable") || arguments.has("--triple-tap")) {
        m_field =
            std::make_shared<SimulatedField>(SimulatedField { .text = arguments.value("--field").value_or(QString()),
                .unreadable = arguments.has("--field-unreadable") });
    }
    m_controller.simulatedField = m_field;
    if (m_prefs.liveTyping) {
        LiveTyper::verbose = true;
        LiveDictation::prepare(m_prefs);
        turnUntil([] { return !WhisperModel::isDownloading(WhisperModel::Size::Small); }, kPatience);
        m_controller.simulatedRecognisers = std::make_shared<SimulatedField>();
    }
}

void Script::listen()
{
    m_controller.onDryRun = [this](const QString& text, const QString& language, const auto& parts) {
        m_heard.result = { text, language, parts };
        event("result");
    };
    m_controller.onError = [this](const QString& message) {
        m_heard.error = message;
        event("error");
    };
    m_controller.onActive = [this](bool on) { event(on ? "active+" : "active-"); };
    m_controller.onSettling = [this](bool on) { event(on ? "settling+" : "settling-"); };
    m_controller.onOutcome = [this](LiveSession::Outcome outcome) { m_heard.outcome = outcome; };
    m_controller.onRead = [this] { event("read"); };
    m_controller.onCancelRead = [this] { event("read-cancelled"); };
    m_controller.onTripleTap = [this](const QString& line, const auto& language) {
        m_heard.tripleTap = { line, language };
    };
}

bool Script::take(const QString& file, bool isFirst)
{
    if (!WhisperEngine::pcm16k(file)) {
        print("error: cannot read " + file);
        return false;
    }
    const QString name = QFileInfo(file).fileName();
    m_heard = {};
    if (!isFirst)
        typeKey("--key-between");
    if (const std::optional<QString> text = m_arguments.value("--live-text"))
        m_controller.simulatedLive = { m_field ? m_field : std::make_shared<SimulatedField>(), *text };
    m_controller.simulatedAudio = file;
    m_controller.simulate(Press);
    if (const std::optional<double> after = m_arguments.number("--cancel-at")) {
        cancel(name, *after);
        return true;
    }
    if (!turnUntil([this] { return m_controller.simulatedAudioDelivered(); }, kPatience)) {
        print("take: " + name + "\nerror: audio not fully delivered in 60 s");
        return false;
    }
    turnFor(0.4);
    release();
    awaitAnswer();
    report(name);
    turnFor(0.5);
    printEvents();
    if (m_controller.simulatedRecognisers || m_controller.simulatedLive)
        printLiveField();
    else
        printField();
    return true;
}

void Script::cancel(const QString& name, double after)
{
    turnFor(after);
    m_controller.simulate(Escape);
    m_controller.simulate(Release);
    awaitAnswer(10);
    print("take: " + name);
    const std::optional<QString> produced = m_heard.result ? m_heard.result->text : m_heard.error;
    print(produced ? "error: cancelled take still produced " + *produced : "cancelled");
    turnFor(0.5);
}

void Script::release()
{
    m_heard.sinceRelease.emplace();
    m_controller.simulate(Release);
    if (m_prefs.toggleDictation) {
        m_controller.simulate(Press);
        m_controller.simulate(Release);
    }
    typeKey("--key-after-release");
    if (m_arguments.has("--click-after-release"))
        m_controller.simulateClick();
}

void Script::redoFromMenu(const QString& language)
{
    m_heard = {};
    editFieldBeforeRedo();
    m_controller.redo(language);
    awaitAnswer();
    report("redo as " + language);
    printField();
}

void Script::tripleTap(bool isFirst)
{
    m_heard = {};
    m_controller.simulatedLive.reset();
    turnFor(isFirst ? m_arguments.number("--triple-tap-after").value_or(0) : 0.5);
    if (isFirst) {
        m_field->text = m_arguments.value("--field-changes-to").value_or(m_field->text);
        if (!m_arguments.has("--redo"))
            editFieldBeforeRedo();
    }
    for (const double pause : { 0.0, 0.12, 0.12 }) {
        turnFor(pause);
        m_controller.simulate(Press);
        turnFor(0.08);
        m_controller.simulate(Release);
    }
    const TripleTap answer = m_heard.tripleTap.value_or(TripleTap { "no triple-tap", {} });
    if (answer.language) {
        if (m_arguments.has("--click-during-redo"))
            m_controller.simulateClick();
        awaitAnswer();
    }
    turnFor(0.3);
    if (answer.language)
        report("triple-tap → " + *answer.language);
    else
        print("take: triple-tap\ndeclined: " + answer.line);
    printEvents();
    printField();
    m_controller.simulate(Escape);
}

void Script::event(const QString& name)
{
    m_heard.events += m_heard.sinceRelease ? name + QString::asprintf("@%.2f", m_heard.sinceRelease->seconds()) : name;
}

void Script::awaitAnswer(double seconds)
{
    turnUntil([this] { return m_heard.result || m_heard.error; }, seconds);
}

void Script::typeKey(const QString& flag)
{
    bool isCode = false;
    if (const uint16_t code = m_arguments.value(flag).value_or(QString()).toUShort(&isCode); isCode)
        m_controller.simulateTypedKey(code);
}

void Script::editFieldBeforeRedo()
{
    constexpr int64_t kBackspace = 51;
    if (const std::optional<QString> text = m_arguments.value("--field-before-redo"); text && m_field) {
        m_field->text = *text;
        m_controller.simulateTypedKey(kBackspace);
    }
}

void Script::report(const QString& label) const
{
    print("take: " + label);
    if (m_heard.error || !m_heard.result)
        return print("error: " + m_heard.error.value_or("no result"));
    const auto& [text, language, parts] = *m_heard.result;
    print("language: " + language);
    print("split: " + (parts ? LanguageSwitch::described(*parts) : "no"));
    print("text: " + text);
}

void Script::printField() const
{
    if (m_field)
        print(fieldLine(*m_field));
}

void Script::printLiveField()
{
    const std::shared_ptr<SimulatedField>& recognised = m_controller.simulatedRecognisers;
    print("outcome: " + (m_heard.outcome ? LiveSession::caseName(*m_heard.outcome) : "none"));
    print(fieldLine(recognised ? *recognised : *m_controller.simulatedLive->first));
    if (recognised)
        recognised->text.clear();
}

}

int Modes::dictateFile(const Arguments& arguments)
{
    const std::optional<QString> codes = arguments.value("--dictate-file", 2);
    if (!codes)
        return complain("usage: --dictate-file <audio>[,<audio>…] <codes> [--redo code]", kUsage);

    Script script(arguments, codes->split(',', Qt::SkipEmptyParts));
    const QStringList files = arguments.value("--dictate-file")->split(',', Qt::SkipEmptyParts);
    for (qsizetype index = 0; index < files.size(); ++index) {
        if (!script.take(files[index], index == 0))
            return 1;
    }
    if (const std::optional<QString> language = arguments.value("--redo"))
        script.redoFromMenu(*language);
    for (qsizetype turn = 0; turn < arguments.all().count("--triple-tap"); ++turn)
        script.tripleTap(turn == 0);
    Supervisor::shared().shutdown();
    return 0;
}
