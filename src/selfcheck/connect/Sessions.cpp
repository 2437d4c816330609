// Sessions from their read to their end, and the router's rules between clients.
#include "foundation/Tell.h"
#include "selfcheck/connect/Groups.h"
#include "selfcheck/connect/RouterRig.h"

namespace ConnectTestsB {

namespace {

// The three fixed fields are written last, so they win over any of the same name in `fields`.
ConnectMessage command(const char* type, int id, const QString& sessionId, ConnectMessage fields = {})
{
    fields["type"] = type;
    fields["id"] = id;
    fields["sessionId"] = sessionId;
    return fields;
}

ConnectMessage read(int id, const QString& sessionId, const QString& text, ConnectMessage fields = {})
{
    fields["text"] = text;
    return command("read", id, sessionId, fields);
}

// That the only answer is this error, with the request's id and without harm to the connection.
void expectRefusal(Rig& rig, const Conn& from, const ConnectMessage& request, const QString& name, const char* expected,
    const std::optional<QString>& field = std::nullopt)
{
    const Messages answers = rig.send(from, request);
    const ConnectMessage error = last(from);
    // Without an expected field the error must not carry one either. The fatal flag has to be
    // present and false; a missing flag fails.
    check(name,
        answers.size() == 1 && code(error) == expected && error.string(u"field") == field && error.id() == request.id()
            && error.boolean(u"fatal") == false && !error["message"].toString().isEmpty(),
        [&] { return described(answers); });
}

// Looks at the last two messages, so anything sent after the ended event pushes `before` out of
// view and fails the check. With fewer than two messages the subtraction wraps to a huge number,
// sent() cuts it to the end, and the empty list fails.
void expectEnding(const QString& name, const Conn& owner, const ConnectMessage& before, const char* reason)
{
    const Messages two = sent(owner, owner->sentForTests.size() - 2);
    check(name, two.size() == 2 && has(two[0], before) && has(two[1], { { "type", "ended" }, { "reason", reason } }),
        [&] { return described(two); });
}

// One session from read to stop. The start positions given to sent() are running totals: six
// events up to the first progress, then three for the seek make nine. A new event early on shifts
// all those after it.
void oneSession()
{
    Rig rig;
    const Conn client = conn(1);
    rig.send(client, read(1, "s", kFixture));
    // Held here so that the session can still be asked whether it ended, after the router no
    // longer gives it.
    const ConnectRouter::Session session = rig.router.activeSession();
    if (!session)
        return check("session: read starts a session", false);
    FakePlayback& playback = rig.playback();
    check("session: Reader started at 0 with both sentences", playback.startedAt == 0 && playback.held.size() == 2);
    playback.play({ 0, 22 });
    tell(playback.onTimedWord, TextRange { 0, 7 }, 0, 0);
    expectTypes("session: sentence, playing, word", sent(client),
        { "ok", "state:loading", "sentence", "state:playing", "word", "progress" });
    check("session: host told it is speaking", rig.host.speaking == std::vector { true });

    // Offset 22 is the start of the second sentence. The fake is playing, so its seek reports a
    // stop and a start at once, and neither may reach the client. The word brings no progress,
    // because the session's clock stands at 0.
    rig.send(client, command("seek", 2, "s", { { "offset", 22 } }));
    tell(playback.onSentence, TextRange { 22, 25 });
    tell(playback.onTimedWord, TextRange { 22, 4 }, 1, 0);
    expectTypes("session: seek → ok, no paused, no second playing", sent(client, 6), { "ok", "sentence", "word" });
    check("session: seek reached the Reader", playback.calls.contains("seek 22"));

    rig.send(client, command("pause", 3, "s"));
    rig.send(client, command("pause", 4, "s"));
    expectTypes("session: pause → ok, paused; again → ok only", sent(client, 9), { "ok", "state:paused", "ok" });
    check("session: host told it stopped speaking", rig.host.speaking == std::vector { true, false });
    // The fake's resume() only notes the call, so the check itself sets what isPlaying() answers.
    // ownControls() leaves it false and gets loading instead.
    playback.playing = true;
    expectTypes(
        "session: resume → ok, playing", rig.send(client, command("resume", 5, "s")), { "ok", "state:playing" });
    // The command is sent while the first operand is evaluated, so it must stay in front of the
    // two that look at its effects. The asked rate of 100 comes out as 4, both to the client and
    // to the playback.
    check("session: setRate clamped and announced",
        types(rig.send(client, command("setRate", 6, "s", { { "rate", 100 } }))) == QStringList { "ok", "rate" }
            && last(client).number(u"rate") == 4 && playback.calls.contains("speed 4.0"));

    // Taken before the stop, so the copy keeps the callbacks as they were during the session,
    // whatever the stop does to the original's. expectEnding() then shows that none of the three
    // late calls added an event.
    const FakePlayback late = playback;     // a copy whose callbacks are still called after the end
    rig.send(client, command("stop", 7, "s"));
    tell(late.onTimedWord, TextRange { 27, 4 }, 1, 1);
    tell(late.onState, true);
    tell(late.onFinish);
    expectEnding(
        "session: stop → ok, ended{stopped}, then nothing", client, { { "type", "ok" }, { "id", 7 } }, "stopped");
    expectTexts("session: the Reader stopped and its audio deleted", playback.calls.last(2), { "stop", "deleteAudio" });
    check("session: no active session after stop", !rig.router.activeSession() && session->isEnded());
    expectRefusal(rig, client, command("pause", 8, "s"), "session: control after ended → noSession", "noSession");
}

// Each read follows a session that has already ended, so nothing here is preempted. Each also
// makes a new playback, and rig.playback() means the latest one, so it has to be asked for again
// after every read.
void endings()
{
    Rig rig;
    const Conn client = conn(2);
    const ConnectMessage engineError { { "type", "error" }, { "code", "engineError" } };
    rig.send(client, read(1, "f", "One. Two."));
    tell(rig.playback().onFinish);
    expect("session: finish → ended{finished}", last(client), { { "reason", "finished" } });

    rig.send(client, read(2, "g", "One."));
    tell(rig.playback().onError, "boom");
    expectEnding("session: engine error → error{engineError} then ended{error}", client, engineError, "error");

    rig.send(client, read(3, "h", "One."));
    // This comes through the same callback as "boom" above, yet the session must survive it. That
    // also leaves "h" live for the next step.
    tell(rig.playback().onError, L("Some text is in a language you have not added — skipped."));
    check("session: an undeclared-language skip does not end the session", rig.liveId() == "h");
    // The finish callback is the same as for a good ending. Only the failed marks, which must be
    // set before it, turn the result into an engine error.
    for (Sentence& sentence : rig.playback().held)
        sentence.failed = true;
    tell(rig.playback().onFinish);
    expectEnding("session: every sentence failed → engineError", client, engineError, "error");

    rig.send(client, read(4, "k", "One."));
    // "One." is four units long, so offset 4 is its very end: still accepted, hence the ok. The
    // fake then answers that there is nothing to play there, and the session finishes.
    rig.playback().seekResult = false;
    rig.send(client, command("seek", 9, "k", { { "offset", 4 } }));
    expectEnding("session: seek to the end → ok, ended{finished}", client, { { "type", "ok" } }, "finished");
}

void streaming()
{
    Rig rig;
    const Conn client = conn(3);
    rig.send(client, read(1, "w", "First chunk sentence. Second chunk sta", { { "more", true } }));
    FakePlayback& playback = rig.playback();
    // Only the first sentence is held. "Second chunk sta" has no end yet and waits for the next
    // chunk.
    check("session: the Reader expects more", playback.expectsMore && playback.held.size() == 1);
    tell(playback.onWaitingForText);
    expect("session: waiting → loading{Waiting for text…}", last(client),
        { { "detail", SessionEventMapper::kWaitingDetail } });
    const Messages answers =
        rig.send(client, command("append", 2, "w", { { "text", "rts here. Final words." }, { "more", false } }));
    // Joins what the client got with everything the playback was asked since the read, "start"
    // included. The two new sentences must be handed over before finishAppending.
    expectTexts("session: append → ok, extend 2, finishAppending", types(answers) + playback.calls,
        { "ok", "start", "extend 2", "finishAppending" });
    expectRefusal(rig, client, command("append", 3, "w", { { "text", "More." }, { "more", false } }),
        "session: append after the last chunk → invalidArgument{more}", "invalidArgument", "more");
    // Offset 35 is the start of "starts" in the second sentence, which the playback got only with
    // the append. The fake is not playing, so its seek reports no state and the ok stands alone.
    expectTypes("session: seek into the appended text is in range",
        rig.send(client, command("seek", 4, "w", { { "offset", 35 } })), { "ok" });
}

void ownControls()
{
    Rig rig;
    const Conn client = conn(4);
    rig.send(client, read(1, "p", "Hello there."));
    // The pause comes from the router's own side, so the client gets the state without an ok.
    rig.router.toggleActive();
    check("session: toggle while loading → paused",
        last(client)["state"] == "paused" && rig.playback().calls.contains("pause")
            && rig.router.activePhase() == SessionPhase::Paused);
    rig.router.toggleActive();
    expect("session: toggle while paused, no audio yet → loading", last(client), { { "state", "loading" } });
    check("session: dictation pauses the session",
        rig.router.pauseForDictation() && rig.router.activePhase() == SessionPhase::Paused);
    // The result tells whether this call did the pausing. The session was already paused, so it is
    // false.
    check("session: and knows when it was not the one that did", !rig.router.pauseForDictation());
    rig.router.connectionWillClose(*client);
    // The last message is still the paused state from the dictation check, which shows that no
    // ended event was sent to the connection that went away.
    check("session: owner gone → ends silently", !rig.router.activeSession() && last(client)["state"] == "paused");
}

// Each refusal has to leave "s1" live and owned by Alpha, since the later checks go on using it
// and the takeover ends it.
void ownership()
{
    Rig rig;
    const Conn alpha = conn(1, "Alpha"), beta = conn(2, "Beta");
    rig.send(alpha, read(1, "s1", "Preemption test one. It keeps going."));
    expect("router: read → ok first", alpha->sentForTests.at(0), { { "type", "ok" }, { "id", 1 } });
    expectRefusal(
        rig, alpha, read(2, "s1", "Again."), "router: live sessionId reused → sessionExists", "sessionExists");
    expectRefusal(rig, beta, command("pause", 3, "s1"), "router: control from a non-owner → notOwner", "notOwner");
    expectRefusal(rig, alpha, command("pause", 4, "nope"), "router: unknown session → noSession", "noSession");
    expectRefusal(rig, alpha, command("seek", 5, "s1", { { "offset", 99999 } }),
        "router: seek out of range → invalidOffset, non-fatal", "invalidOffset");
    expectRefusal(rig, alpha, command("seek", 6, "s1", { { "offset", -1 } }), "router: negative seek → invalidOffset",
        "invalidOffset");
    expectRefusal(rig, alpha, command("seek", 7, "s1", { { "offset", "x" } }),
        "router: seek without an integer → invalidArgument{offset}", "invalidArgument", "offset");
    expectRefusal(rig, alpha, command("setRate", 8, "s1", { { "rate", -1 } }),
        "router: non-positive rate → invalidArgument{rate}", "invalidArgument", "rate");

    expectRefusal(rig, beta, read(9, "s2", "Second reader.", { { "preempt", false } }),
        "router: preempt:false while busy → busy", "busy");
    // Taken after the refusals, so the list checked below starts with the takeover. The playback
    // that is then played is Beta's, and nothing of it may appear among Alpha's messages.
    const size_t before = alpha->sentForTests.size();
    expectTypes("router: the new owner gets ok + loading", rig.send(beta, read(10, "s2", "Second reader takes over.")),
        { "ok", "state:loading" });
    expect("router: preempt → ended{preempted, by:<client>} to the old owner", last(alpha),
        { { "type", "ended" }, { "reason", "preempted" }, { "by", "Beta" }, { "sessionId", "s1" } });
    rig.playback().play({ 0, 14 });
    expectTypes("router: events only to the owner", sent(alpha, before), { "ended" });
    check("router: active owner is the new connection", rig.router.activeOwnerConnectionId() == 2);
    rig.router.preemptByQuorvane();
    check("router: Quorvane preempts → ended{preempted, by:Quorvane}",
        has(last(beta), { { "reason", "preempted" }, { "by", "Quorvane" } }) && !rig.router.activeSession());

    // No session is live at this point, so the busy answer can come only from the panel's reading.
    rig.host.panelReads = true;
    expectRefusal(rig, alpha, read(11, "s3", "Busy?", { { "preempt", false } }),
        "router: preempt:false while the panel reads → busy", "busy");
    // Noted before the second read, so that a stop wrongly caused by the refused read is told
    // apart from the one that the accepted read must cause.
    const int stoppedWhenBusy = rig.host.stopped;
    rig.send(alpha, read(12, "s3", "Take over."));
    check("router: a Connect read stops the panel's read",
        stoppedWhenBusy == 0 && rig.host.stopped == 1 && rig.liveId() == "s3");
}

void badRequests()
{
    Rig rig;
    const Conn client = conn(3);
    // Another client's session is live throughout the table. If a bad read took over before it was
    // checked, the live id would no longer be "s3".
    rig.send(conn(1), read(1, "s3", "Take over."));
    struct Case {
        ConnectMessage request;
        const char* code;
        std::optional<QString> field {};
    };
    // A value of the wrong kind, such as a startOffset of 1.5, is an invalid argument and names
    // its field. A whole number outside the text, such as 4 for the three units of "abc", is an
    // invalid offset and names none.
    const Case cases[] = {
        { { { "type", "read" }, { "id", 1 }, { "text", "x" } }, "invalidArgument", "sessionId" },
        { command("read", 1, "v", { { "text", 5 } }), "invalidArgument", "text" },
        { read(1, "v", "x", { { "more", "yes" } }), "invalidArgument", "more" },
        { read(1, "v", ""), "invalidArgument", "text" },
        { read(1, "v", "x", { { "rate", 0 } }), "invalidArgument", "rate" },
        { read(1, "v", "x", { { "startOffset", 1.5 } }), "invalidArgument", "startOffset" },
        { read(1, "v", "abc", { { "startOffset", 4 } }), "invalidOffset" },
        { read(1, "v", "abc", { { "startOffset", -1 } }), "invalidOffset" },
    };
    for (const auto& [request, expected, field] : cases)
        expectRefusal(rig, client, request,
            "router: " + (expected + (field ? '{' + *field + '}' : QString())) + " for a bad read", expected, field);
    check("router: a rejected read starts nothing", rig.liveId() == "s3");

    rig.send(client, read(2, "v", "", { { "more", true } }));
    check("router: empty text is fine when more follows", rig.liveId() == "v");
    // The text may still grow, so the offset cannot be judged yet. It is handed to the playback
    // unchanged, although only three units have come.
    rig.send(client, read(3, "v2", "abc", { { "startOffset", 99 }, { "more", true } }));
    check("router: startOffset past a first chunk is fine when more follows",
        rig.liveId() == "v2" && rig.playback().startedAt == 99);

    expectRefusal(rig, client, { { "type", "frobnicate" }, { "id", 4 } }, "router: unknown type with id → unknownType",
        "unknownType");
    expectTypes("router: unknown type without id → ignored", rig.send(client, { { "type", "frobnicate" } }), {});
}

void textLimit()
{
    Rig rig;
    const Conn client = conn(3);
    // Dividing by the five bytes of "word " and adding one gives the smallest number of copies
    // that is over the limit, whatever the limit is.
    expectRefusal(rig, client, read(5, "big", QString("word ").repeated(ConnectLimits::kMaxTextBytes / 5 + 1)),
        "router: read over maxTextBytes → limitExceeded, no session", "limitExceeded");
    // A chunk is 174,762 × 5 = 873,810 bytes. The read with id 6 brings the first and id 15 the
    // tenth: nine chunks, 7,864,290 bytes, still fit, and ten, 8,738,100 bytes, do not. A changed
    // limit would change the id expected below.
    const QString chunk = QString("word ").repeated(174'762);
    rig.send(client, read(6, "chunks", chunk, { { "more", true } }));
    // Ends once the session is gone. The bound on the id keeps the loop finite if the limit is
    // never enforced.
    for (int id = 7; id < 30 && rig.liveId() == "chunks"; ++id)
        rig.send(client, command("append", id, "chunks", { { "text", chunk }, { "more", true } }));
    expectEnding("router: append crossing maxTextBytes → limitExceeded instead of ok, then ended{error}", client,
        { { "code", "limitExceeded" }, { "id", 15 } }, "error");
    check("router: nothing was synthesised from unpunctuated chunks", rig.playback().held.empty());
}

void hotkeyReads()
{
    using Outcomes = std::vector<FakeHotkey::Outcome>;
    Rig rig;
    const Conn client = conn(4);
    expectRefusal(rig, client, read(1, "hk", "Answer.", { { "requestId", "bogus" } }),
        "router: read with an unknown requestId → unknownRequest, not started", "unknownRequest");
    rig.host.panelReads = true;
    rig.hotkey.live = { "r1", "r2" };
    // With the panel reading and preempt false, this read would be busy, as ownership() checks.
    // The claimed request overrides that. The single playback also shows that the bogus request
    // before it made none.
    rig.send(client, read(2, "hk", "Answer.", { { "requestId", "r1" }, { "preempt", false } }));
    check("router: a claimed requestId starts with preempt forced",
        rig.liveId() == "hk" && rig.playbacks.size() == 1 && rig.hotkey.outcomes == Outcomes { { "r1", "hk" } });
    rig.hotkey.outcomes.clear();
    // "hk" is still live, so the read is refused after its request was claimed. The hotkey must
    // hear of it all the same, with no session id. The list was cleared so that only this outcome
    // is in it.
    rig.send(client, read(3, "hk", "Again.", { { "requestId", "r2" } }));
    check("router: a claimed read that is rejected reports no session",
        code(last(client)) == "sessionExists" && rig.hotkey.outcomes == Outcomes { { "r2", std::nullopt } });
    rig.router.toggleActive();
    check("router: toggleActive pauses the hotkey session", rig.router.activePhase() == SessionPhase::Paused);
    rig.router.endSession(*client, "revoked", std::nullopt);
    check("router: endSession → ended{revoked}", last(client)["reason"] == "revoked" && !rig.router.activeSession());
}

void chosenVoice()
{
    Rig rig;
    const LanguagePref korean { "ko-KR", Provider::Supertonic, "st_ko_F3" };
    rig.router.resolveVoice = [&](const QString& id) {
        return id == korean.voice ? std::optional(korean) : std::nullopt;
    };
    rig.send(conn(1), read(1, "s", "One.", { { "voice", korean.voice } }));
    // The chosen voice is put in front of the reader's own languages for this playback, while the
    // host's list stays as it was.
    check("router: a client's voice comes first for its session, and is not saved",
        rig.playback().declared == std::vector { korean, rig.host.languages[0] } && rig.host.savedVoices.isEmpty());
    // The second playback shows that the read was accepted, and its languages are just the host's.
    rig.send(conn(2), read(1, "s", "One.", { { "voice", "unknown" } }));
    check("router: an unknown voice is no error",
        rig.playbacks.size() == 2 && rig.playback().declared == rig.host.languages);
}

void beforeLaunch()
{
    Rig rig;
    rig.host.launched = false;
    const Messages answers = rig.send(conn(6), read(1, "e", "Hi."));
    // The types are compared first, so answers[0] is read only when both events came.
    check("router: before launch → error{internal} then ended{error}",
        types(answers) == QStringList { "error", "ended" } && code(answers[0]) == "internal");
}

void budget()
{
    Rig rig;
    const Conn client = conn(7);
    Nanoseconds clock = 5'000'000'000;
    // The router reads this variable by reference, so time stands still until the check moves it.
    // Of the 60 pauses sent at one moment, 50 are handled and answered with noSession, and the
    // last 10 are over the budget.
    rig.router.now = [&] { return clock; };
    for (int id = 0; id < 60; ++id)
        rig.send(client, command("pause", id, "none"));
    check("router: > 50 controls a second → rateLimited",
        code(last(client)) == "rateLimited" && std::ranges::count(client->sentForTests, "noSession", code) == 50);
    // The budget is still used up here. A noSession answer proves that the command was handled,
    // where a dropped one would give rateLimited.
    for (const char* type : { "append", "stop" })
        expectRefusal(
            rig, client, command(type, 98, "none"), QString("router: %1 is never dropped").arg(type), "noSession");
    clock += kNanosecondsPerSecond;
    expectRefusal(rig, client, command("pause", 99, "none"), "router: the budget refills after a second", "noSession");
}

}

void session()
{
    oneSession();
    endings();
    streaming();
    ownControls();
}

void router()
{
    ownership();
    badRequests();
    textLimit();
    hotkeyReads();
    chosenVoice();
    beforeLaunch();
    budget();
}

void voiceKey()
{
    Rig rig;
    const Conn client = conn(1);
    const ConnectMessage preempted { { "type", "ended" }, { "reason", "preempted" }, { "by", "Quorvane" } };
    // Must be asked before the first read, while there is nothing to end.
    const bool endedNothing = !rig.router.endActiveSession();
    rig.send(client, read(1, "v1", "Read by the client."));
    rig.router.toggleActive();
    check("voice key: a live session (paused too) is stopped like the panel's read",
        endedNothing && rig.router.endActiveSession() && has(last(client), preempted) && !rig.router.activeSession());

    const QDateTime before = QDateTime::currentDateTimeUtc();
    rig.send(client, read(2, "v2", "Routed by the double-tap."));
    // The session began just after `before`. Asked to end one begun at least five seconds later,
    // the router leaves it; asked with `before` itself, it ends it. The refusing call has to come
    // first, as the other leaves no session to test.
    check("voice key: the triple-tap ends a session routed within its window, not an older one",
        !rig.router.endSession(before.addSecs(5)) && rig.liveId() == "v2" && rig.router.endSession(before)
            && has(last(client), preempted) && !rig.router.activeSession());
}

void logTokens()
{
    const LogCapture log;
    Rig rig;
    const Conn first = conn(1), second = conn(2);
    // 16 units up to and including the line break, 14 for "document text " and 80 times x make
    // 110, the length that the log must show in place of the id.
    const QString secret = "SENTINEL secret\ndocument text " + QString(80, 'x');
    rig.send(first, read(1, secret, "One. Two.", { { "more", true } }));
    rig.send(first, command("append", 2, secret, { { "text", "Three." }, { "more", false } }));
    rig.send(first, command("pause", 3, secret));
    rig.send(second, read(4, "plain-id", "Takes over."));
    rig.send(second, command("stop", 5, "plain-id"));
    // By now Beta's counterpart has taken over, so this stop names a session that has ended. The
    // id must stay out of the log on that path too.
    rig.send(first, command("stop", 6, secret));
    const QString all = log.lines.join('\n');
    check("log: client session ids are logged as safe tokens only",
        !all.contains("SENTINEL") && !all.contains("secret") && all.contains("plain-id") && all.contains("<110 chars>"),
        [&] { return all; });
}

}
