/*
 * Runs the groups of each suite one after the other in the order listed, while a LogCapture keeps
 * Connect's log lines to itself.
 */
#include "selfcheck/Suites.h"
#include "selfcheck/connect/ConnectChecks.h"
#include "selfcheck/connect/Groups.h"

void Suites::connectTestsA()
{
    using namespace ConnectTestsA;
    // Has to outlive the loop. logPrivacy puts its own capture over this one and gives the tap
    // back when it ends.
    const ConnectChecks::LogCapture unlogged;
    for (const auto group : { wire, paths, serverFiles, staleSocket, secondInstance, longDirectory, beforeHello, frames,
             consent, tokens, identities, revocation, rateLimit, disabled, disabledLive, consentCaps, quiet, messaging,
             pendingPhase, hotkeyHooks, coalescing, slowConsumer, welcomeLimits, silentCrowd, leavingClient,
             costlyRequests, storeHashOnly, storeFile, logPrivacy, debugTrigger })
        group();
}

void Suites::connectTestsB()
{
    using namespace ConnectTestsB;
    const ConnectChecks::LogCapture unlogged;
    for (const auto group : { offsets, chunking, mapper, session, router, voiceKey, logTokens, reader, audio })
        group();
}
