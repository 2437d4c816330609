#pragma once

#include <functional>
#include <future>

#include "dictation/field/AXField.h"
#include "dictation/field/SimulatedField.h"
#include "foundation/AppPaths.h"

// What the user has written before the caret tells the recogniser how names are spelled. An experiment: only a
// development build reads it, and only when it is switched on.
namespace ContextPrompt {

inline const QString defaultsKey = QStringLiteral("contextPrompting");
inline constexpr int maxChars = 300;     // UTF-16 units

bool isOn(const platform::Defaults& store = defaults(), bool release = kIsReleaseVariant);

// Why a take's context was not used.
enum class Skip { NoField, SecureField, LanguageMismatch, Empty, EchoGuard, ForeignScript, Split };
QString rawValue(Skip skip);

// A text, or why there is none.
struct Capture {
    QString app;
    std::optional<QString> text = {};
    std::optional<Skip> skip = {};
    double readTime = 0;     // seconds
};

// A read that has the whole recording to finish.
class Pending {
public:
    Pending(const QString& app, std::function<Capture()> job);

    // One that is late counts as no field.
    Capture wait(double timeout = 0.3) const;

private:
    QString m_app;
    std::shared_future<Capture> m_capture;
};

// None, without a read, unless it is on.
std::optional<Pending> atPress(const QString& app, std::function<Capture()> job,
    const platform::Defaults& store = defaults(), bool release = kIsReleaseVariant);

// How a field is reached.
struct Queries {
    std::function<std::optional<AXElement>()> element;
    std::function<std::optional<QString>(const AXElement&)> subrole;
    std::function<std::optional<AXField::Read>(const AXElement&)> read;
};

Capture capture(pid_t pid, const QString& app);     // not on the main thread
Capture capture(const SimulatedField& field);
Capture capture(const QString& app, bool trusted, const Queries& queries);

// The last sentences before the caret; none without a letter.
std::optional<QString> window(const QString& value, int caret);

// What follows the first end of a line or sentence, else the first white space; all when there is neither.
QString dropToBoundary(const QString& text);

}
