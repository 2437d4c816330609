#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/RunningProgram.h"
#include "dictation/context/ContextDecoding.h"
#include "dictation/context/ContextLog.h"
#include "dictation/take/TakeDecoding.h"
#include "foundation/text/Numbers.h"
#include "platform/desktop/AccessibilityTree.h"
#include "platform/keys/KeyPosting.h"
#include "platform/keys/Keys.h"
#include "platform/keys/Trust.h"
#include "platform/system/Programs.h"
#include "platform/tasks/MainLoop.h"
#include "platform/text/Unicode.h"

namespace accessibility = platform::accessibility;
using ContextPrompt::Capture;
using platform::FrontWindow;
using platform::turnFor;

namespace Modes {

namespace {

// Keys go to whatever is in front, so none is sent unless that is the target.
void post(const FrontWindow& target, const std::function<void()>& keys, double settle)
{
    const auto front = platform::typingWindow();
    if (!front || front->process != target.process)
        return print("no keys sent: the app is not in front");
    keys();
    turnFor(settle);
}

void pressWithControl(int64_t keyCode)
{
    platform::pressKey(keyCode, platform::kControlFlag);
}

std::optional<AXElement> find(const AXElement& element, const QString& role, int depth = 0)
{
    if (accessibility::describe(element).role == role)
        return element;
    if (depth < 40)
        for (const AXElement& child : accessibility::children(element))
            if (const auto found = find(child, role, depth + 1))
                return found;
    return std::nullopt;
}

void focusRole(const FrontWindow& target, const QString& role)
{
    const auto root = accessibility::application(target.process);
    std::vector<AXElement> windows = root ? accessibility::children(*root) : std::vector<AXElement>();
    std::stable_partition(windows.begin(), windows.end(),
        [&](const AXElement& window) { return accessibility::describe(window).name == target.title; });
    const auto element = windows.empty() ? std::nullopt : find(windows.front(), role);
    if (!element)
        return print("no " + role + " in the front window");
    print("focused " + role + ": " + truth(accessibility::focus(*element)));
    turnFor(0.3);
}

Capture drivenAndRead(const FrontWindow& target, const Arguments& arguments)
{
    const auto before = platform::frontWindow();
    if (arguments.has("--activate") && RunningProgram::bringForward(target))
        turnFor(0.8);
    if (arguments.has("--new"))
        post(
            target, [] { pressWithControl(platform::kNKey); }, 1);
    if (const auto role = arguments.value("--focus-role"))
        focusRole(target, *role);
    if (const auto text = arguments.value("--type"))
        post(
            target, [&] { platform::typeText(*text); }, 0.6);
    if (const auto element = AXField::focused(target.process);
        arguments.has("--caret-at-end") && element && AXField::read(*element)) {
        print("caret moved to end: " + truth(accessibility::moveCaretToEnd(*element)));
        turnFor(0.2);
    }

    const Capture capture = ContextPrompt::capture(target.process, platform::programs::idOf(target));

    if (arguments.has("--clear"))
        post(
            target,
            [] {
                pressWithControl(platform::kAKey);
                platform::pressKey(platform::kBackspaceKey, 0);
            },
            0.3);
    if (arguments.has("--close"))
        post(
            target, [] { pressWithControl(platform::kWKey); }, 0.3);
    if (arguments.has("--activate") && before && before->process != target.process)
        RunningProgram::bringForward(*before);
    return capture;
}

void printCapture(const Capture& capture, pid_t process, bool showsText)
{
    constexpr const char* kScripts[] = { "latin", "hangul", "kana", "han", "cyrillic", "arabic", "devanagari", "thai",
        "greek", "hebrew", "neutral" };
    print("app: " + capture.app + QString(" (pid %1), trusted: ").arg(process) + truth(platform::isTrusted()));
    if (const auto element = AXField::focused(process)) {
        const QString role = accessibility::describe(*element).role;
        print("focused: " + (role.isEmpty() ? "?" : role) + " / " + AXField::subrole(*element).value_or("-"));
    }
    print(QString::asprintf("read in %.1f ms", capture.readTime * 1000));
    if (!capture.text)
        return print("skipped: " + (capture.skip ? rawValue(*capture.skip) : "?"));
    const auto script = ContextPrompt::dominantScript(*capture.text);
    print(QString("context: %1 chars, script %2")
              .arg(platform::unicode::characterCount(*capture.text))
              .arg(script ? kScripts[size_t(*script)] : "none"));
    if (showsText)
        print("---\n" + *capture.text + "\n---");
}

QStringList positional(const Arguments& arguments)
{
    const QStringList takeValues { "--context-probe", "--mixed", "--type", "--focus-role" };
    const QStringList& all = arguments.all();
    QStringList found;
    for (qsizetype at = all.indexOf("--context-probe"); at < all.size(); ++at) {
        if (takeValues.contains(all[at]))
            ++at;
        else if (!all[at].startsWith("--"))
            found += all[at];
    }
    return found;
}

int compareDecodes(const QString& audio, const QString& language, const Capture& capture, const Prefs& prefs)
{
    const auto samples = WhisperEngine::pcm16k(audio);
    if (!samples) {
        print("cannot read " + audio);
        return 1;
    }
    std::vector<TakeDecoding::TakeText> texts;
    for (const std::optional<Capture>& context : { std::optional(capture), {} }) {
        const auto result =
            TakeDecoding::decodeTake(*samples, { .language = language, .context = context }, prefs, !context);
        if (const auto* failure = std::get_if<WhisperEngine::Failure>(&result)) {
            print("error: " + failure->localizedDescription());
            return 1;
        }
        texts.push_back(std::get<TakeDecoding::TakeText>(result));
    }
    const auto &with = texts.front(), &without = texts.back();
    print(contextLine(*with.context));
    print("with:    " + with.text);
    print("without: " + without.text);
    print("log line: " + ContextLog::entry(*with.context, ContextPrompt::changes(without.text, with.text)).toJson());
    return 0;
}

}

int contextReport(const Arguments& arguments)
{
    const QString path = arguments.value("--log").value_or(ContextLog::url());
    const std::optional<double> days = arguments.number("--days");
    const QDateTime since =
        QDateTime::currentDateTime().addSecs(-qint64(std::clamp(days.value_or(0), -1e6, 1e6) * 86400));
    print("Log: " + path);
    print(QString("Key: %1 (defaults %2 %3)\n")
              .arg(ContextPrompt::isOn() ? "on" : "off", kBundleID, ContextPrompt::defaultsKey));
    print(ContextLog::report(ContextLog::read(path), days ? std::optional(since) : std::nullopt));
    return 0;
}

int contextProbe(const Arguments& arguments)
{
    accessibility::follow();
    const QString name = *arguments.value("--context-probe");
    const std::optional<FrontWindow> target = RunningProgram::find(name);
    if (!target) {
        print("not running: " + name);
        return 1;
    }
    platform::turnUntil([&] { return AXField::focused(target->process).has_value(); }, 1);
    const Capture capture = drivenAndRead(*target, arguments);
    printCapture(capture, target->process, arguments.has("--show"));

    const QStringList take = positional(arguments);
    if (take.size() < 2)
        return 0;
    Prefs prefs;
    if (const auto codes = arguments.value("--mixed")) {
        prefs.languages.clear();
        for (const QString& code : codes->split(',', Qt::SkipEmptyParts))
            prefs.languages.push_back({ code, Provider::Apple, {} });
    }
    return compareDecodes(take[0], take[1], capture, prefs);
}

}
