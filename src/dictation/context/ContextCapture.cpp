/*
 * Captures the text before the caret as context for a take. `atPress` starts the read on a queue
 * of its own and returns a `Pending`, whose `wait` later fetches the result or gives up after a
 * timeout. A capture holds either text or the reason why there is none. `window` cuts the text to
 * length and `dropToBoundary` removes a sentence that was cut into.
 */
#include "dictation/context/ContextCapture.h"

#include "foundation/Stopwatch.h"
#include "platform/keys/Trust.h"
#include "platform/tasks/SerialQueue.h"
#include "platform/text/Unicode.h"
#include "reading/language/LanguageRouter.h"

namespace ContextPrompt {

namespace {

Capture captured(const QString& app, const QString& value, int caret)
{
    const std::optional<QString> text = window(value, caret);
    return { app, text, text ? std::nullopt : std::optional(Skip::Empty) };
}

}

bool isOn(const platform::Defaults& store, bool release)
{
    return !release && store.value(defaultsKey).toBool();
}

QString rawValue(Skip skip)
{
    // Indexed by the value of `Skip`, so the order must be that of the enum.
    constexpr const char* kValues[] = { "no field", "secure field", "language mismatch", "empty", "echo-guard redecode",
        "foreign-script redecode", "split take" };
    return kValues[size_t(skip)];
}

Pending::Pending(const QString& app, std::function<Capture()> job)
    : m_app(app)
{
    static platform::SerialQueue queue("com.quorvane.context-read");
    // A packaged task cannot be copied; the shared pointer lets the queued lambda be copied and
    // keeps the task alive until it has run.
    const auto read = std::make_shared<std::packaged_task<Capture()>>(std::move(job));
    m_capture = read->get_future();
    queue.async([read] { (*read)(); });
}

Capture Pending::wait(double timeout) const
{
    const bool isThere = m_capture.wait_for(std::chrono::duration<double>(timeout)) == std::future_status::ready;
    // After a timeout the read goes on in the queue, but this caller treats the field as missing.
    return isThere ? m_capture.get() : Capture { m_app, {}, Skip::NoField };
}

std::optional<Pending> atPress(
    const QString& app, std::function<Capture()> job, const platform::Defaults& store, bool release)
{
    return isOn(store, release) ? std::optional(Pending(app, std::move(job))) : std::nullopt;
}

Capture capture(pid_t pid, const QString& app)
{
    const Stopwatch watch;
    Capture found = capture(app, platform::isTrusted(),
        { [pid] { return AXField::focused(pid); }, AXField::subrole,
            [](const AXElement& element) { return AXField::read(element, true); } });
    found.readTime = watch.seconds();
    return found;
}

Capture capture(const SimulatedField& field)
{
    if (field.unreadable)
        return { "model", {}, Skip::NoField };
    return captured("model", field.value(), field.fieldCaret.value_or(int(field.value().size())));
}

Capture capture(const QString& app, bool trusted, const Queries& queries)
{
    const std::optional<AXElement> element = trusted ? queries.element() : std::nullopt;
    // Checked before the value is read, so that the content of a password field is not fetched at
    // all.
    if (element && queries.subrole(*element) == AXField::kSecureSubrole)
        return { app, {}, Skip::SecureField };
    const std::optional<AXField::Read> read = element ? queries.read(*element) : std::nullopt;
    return read && read->caret ? captured(app, read->value, *read->caret) : Capture { app, {}, Skip::NoField };
}

std::optional<QString> window(const QString& value, int caret)
{
    if (caret < 1 || caret > value.size())
        return std::nullopt;
    const QString before = platform::unicode::wholeCharacters(value, caret - maxChars, caret);
    // Only a caret beyond `maxChars` means that the start was cut off. At `maxChars` + 50 the text
    // begins about 50 characters in, perhaps in the middle of a word.
    const QString text = (caret > maxChars ? dropToBoundary(before) : before).trimmed();
    return LanguageRouter::hasLetters(text) ? std::optional(text) : std::nullopt;
}

QString dropToBoundary(const QString& text)
{
    // "nd here. Then we" becomes " Then we". The full stop in "3.14" does not count, as no space
    // follows it. Without a sentence end the first space decides, so "ello big world" becomes "big
    // world"; with neither, the text stays whole.
    static const platform::unicode::Regex sentenceEnd("\\R|[。！？]|[.!?…](?=\\s|\\z)"), space("\\s");
    auto boundary = sentenceEnd.first(text);
    if (!boundary)
        boundary = space.first(text);
    return boundary ? text.mid(boundary->front().at + boundary->front().length) : text;
}

}
