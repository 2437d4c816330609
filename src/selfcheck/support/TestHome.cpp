/*
 * Decides whether a suite can run here. A suite calls one of the two functions first and returns
 * if the answer is false; its name comes from the default argument. The stricter one also waits
 * for a starting engine to settle, ends it, and records as a check that it no longer answers.
 */
#include "selfcheck/support/TestHome.h"

#include <csignal>
#include <cstdio>

#include "engine/Supervisor.h"
#include "engine/TTSClient.h"
#include "foundation/AppPaths.h"
#include "platform/system/Processes.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/support/UnitTests.h"

namespace TestHome {

bool isThere(const char* suite)
{
    if (!kTestHome)
        std::printf("SKIP  %s needs a test home\n", suite);
    return kTestHome.has_value();
}

bool isThereWithoutEngine(const char* suite)
{
    constexpr double kPatience = 60;
    if (!isThere(suite))
        return false;
    platform::turnFor(0.2);     // a start that the suite before has set off is told on a later turn
    platform::turnUntil([] { return Supervisor::shared().reading().kind != EngineState::Kind::Warming; }, kPatience);
    if (const auto engine = TTSClient::enginePid()) {
        kill(*engine, SIGTERM);
        // The signal only asks the process to end, so wait until it has gone.
        platform::turnUntil([&] { return !platform::processExists(*engine); }, kPatience);
    }
    const bool isGone = !TTSClient::isUp();
    UnitTests::check(QString("%1 begins without a speech engine").arg(suite), isGone);
    return isGone;
}

}
