/*
 * Declares the test groups as functions without arguments or result, so that one list can hold
 * them and a loop can call them in turn. A group that is declared but not entered in its suite's
 * list does not run.
 */
#pragma once

// The groups of the two suites; Order.cpp runs them.

namespace ConnectTestsA {

void wire();
void paths();
void serverFiles();
void staleSocket();
void secondInstance();
void longDirectory();
void beforeHello();
void frames();
void consent();
void tokens();
void identities();
void revocation();
void rateLimit();
void disabled();
void disabledLive();
void consentCaps();
void quiet();
void messaging();
void pendingPhase();
void hotkeyHooks();
void coalescing();
void slowConsumer();
void welcomeLimits();
void silentCrowd();
void leavingClient();
void costlyRequests();
void storeHashOnly();
void storeFile();
void logPrivacy();
void debugTrigger();

}

namespace ConnectTestsB {

void offsets();
void chunking();
void mapper();
void session();
void router();
void voiceKey();
void logTokens();
void reader();
void audio();

}
