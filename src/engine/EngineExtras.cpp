/*
 * Asks the engine to install a language's package and turns the reply into an error, or into
 * nothing on success. The blocking work runs in the background, and its outcome is then handed to
 * the main thread for `done`.
 */
#include "engine/EngineExtras.h"

#include <QJsonDocument>
#include <QUrl>

#include "engine/EngineControl.h"
#include "engine/Supervisor.h"
#include "foundation/text/L10n.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"

namespace ProviderRegistry {

namespace {

constexpr double kInstallTimeout = 900;

std::optional<EngineError> failure(const platform::HttpReply& reply)
{
    if (reply.status == 0)
        return EngineError { EngineError::Kind::Transport, reply.error };
    if (reply.status == 200)
        return std::nullopt;
    // Stays null when the body is not JSON or has no such string; the user then sees the status,
    // such as "HTTP 500".
    const QString message = QJsonDocument::fromJson(reply.body)["message"].toString();
    return EngineError { EngineError::Kind::Refused,
        message.isNull() ? QString("HTTP %1").arg(reply.status) : message };
}

std::optional<EngineError> install(const QString& code)
{
    // The error needs no text, as `localizedDescription` has its own words for this kind.
    if (!Supervisor::shared().prepareReading())
        return EngineError { EngineError::Kind::Unreachable, {} };
    // Encoded so that a slash in the code cannot split the path.
    const QString path = "/languages/" + QUrl::toPercentEncoding(code) + "/install";
    return failure(EngineControl::ask("POST", path, {}, kInstallTimeout));
}

}

QString EngineError::localizedDescription() const
{
    return kind == Kind::Unreachable ? L("The reading engine is not running.") : text;
}

void installExtra(const QString& code, std::function<void(const std::optional<EngineError>&)> done)
{
    platform::inBackground([code, done = std::move(done)] {
        const std::optional<EngineError> failed = install(code);
        platform::onMain([done, failed] { done(failed); });
    });
}

}
