/*
 * Drives the pill controller on a real router, with a fake display, fake playback and timers that
 * run on demand. Clients start reads by sending messages; the tests then press the pill's controls
 * or report progress as the playback would, and compare what the display shows, what the playback
 * was asked and what the client was sent. The model's own rules are checked first without a
 * router. Several helpers continue a session begun by their caller, so the order in which they are
 * called matters.
 */
#include <QMenu>

#include "connect_ui/pill/ConnectPillController.h"
#include "connect_ui/pill/ConnectPillView.h"
#include "foundation/Tell.h"
#include "reading/language/ReadingVoices.h"
#include "selfcheck/connect/RouterRig.h"
#include "selfcheck/connect_ui/Groups.h"

namespace ConnectTestsPill {

namespace {

using ConnectChecks::types;
using ConnectTestsB::Conn;
using ConnectTestsB::FakePlayback;
using ConnectTestsB::last;
using ConnectTestsB::sent;
using enum SessionPhase;

// The sentences start at 0, 14 and 27: the first is 13 characters and a space. The skipping checks
// rely on these offsets.
const QString kThreeSentences = "One is first. Two is next. Three is last.";
// The first two sentences have 11 characters each, so with the space between them the second
// covers 12 to 23, which the voice checks expect.
const QString kKoreanText = "첫 번째 문장입니다. 두 번째 문장입니다. 세 번째 문장입니다.";
const QString kSystemVoice = "com.apple.voice.compact.ko-KR.Yuna";
const LanguagePref kEnglish { "en-US", Provider::Kokoro, "af_heart" };
const LanguagePref kKorean { "ko-KR", Provider::Supertonic, "st_ko_F3" };

void check(const QString& name, bool held)
{
    UnitTests::check("connect pill: " + name, held);
}

// Keeps the model it was last given. Only show() adds to the count, so a test can tell a pill that
// was put up anew from one that merely changed.
struct FakeDisplay : ConnectPillDisplay {
    void show(const ConnectPillModel& model) override
    {
        ++shows;
        visible = model;
    }
    // An update does not bring up a hidden display, so a controller that updates without showing
    // first is found out.
    void update(const ConnectPillModel& model) override { visible = visible ? std::optional(model) : std::nullopt; }
    void hide() override { visible.reset(); }

    int shows = 0;
    std::optional<ConnectPillModel> visible;
};

// A real controller on a real router; its timers fire when they are told to.
struct Rig : ConnectChecks::LogCapture, ConnectTestsB::Rig {
    Rig()
    {
        pill.isEnabled = [this] { return enabled; };
        pill.makeDisplay = [this] { return display; };
        // Nothing runs by itself: the requested delay is noted and the task waits for fire(). The
        // rig keeps only a weak pointer, so a controller that drops its handle cancels the task.
        pill.schedule = [this](double seconds, platform::Task task) {
            const auto timer = std::make_shared<platform::Task>(std::move(task));
            timers.push_back(timer);
            delays.push_back(seconds);
            return timer;
        };
        // Attached last, so that the hooks are in place before the router can report anything.
        pill.attach(router);
    }

    // A new client, which reads the text.
    Conn read(const QString& text = kThreeSentences, const QString& name = "Test")
    {
        // The connection id goes up with each call, so a second read comes from a different client
        // and takes over from the first, although both use session id x.
        const Conn client = ConnectTestsB::conn(++clients, name);
        send(client, { { "type", "read" }, { "id", 1 }, { "sessionId", "x" }, { "text", text } });
        return client;
    }
    // Throws when the playback holds fewer sentences than asked for, so tests check the count or
    // the playback first.
    TextRange sentence(size_t index) const { return playback().held.at(index).range(); }
    void play(size_t index) const { playback().play(sentence(index)); }

    void fire()
    {
        // The list is emptied before the tasks run, so one that schedules another does not disturb
        // the loop, and the new task waits for the next fire(). Locking keeps a task alive while
        // it runs, even if its owner lets go of it. The noted delays are not cleared.
        for (const auto& timer : std::exchange(timers, {}))
            if (const auto task = timer.lock())
                (*task)();
    }
    void enable(bool on)
    {
        // The flag changes first, because the controller reads it back through isEnabled when told
        // that settings changed.
        enabled = on;
        pill.settingsChanged();
    }

    // What the display shows, which is nothing but the controller's model.
    ConnectPillModel shown() const
    {
        // When the pill is hidden, or the display has fallen behind the controller, this gives a
        // blank model with rate 0, so the caller's check fails instead of reading an empty
        // optional.
        return pill.isShown() && display->visible == pill.model() ? *display->visible : ConnectPillModel { .rate = 0 };
    }
    // Display and controller must agree; one of them still showing is not hidden.
    bool isHidden() const { return !display->visible && !pill.isShown(); }

    const std::shared_ptr<FakeDisplay> display = std::make_shared<FakeDisplay>();
    ConnectPillController pill;
    bool enabled = true;
    std::vector<std::weak_ptr<platform::Task>> timers;
    std::vector<double> delays;
    int clients = 0;
};

// What the client is sent while this is done.
ConnectChecks::Messages sentWhile(const Conn& client, const std::function<void()>& action)
{
    // Remembers how many messages had been sent, so that only those added by the action are
    // returned.
    const size_t before = client->sentForTests.size();
    action();
    return sent(client, before);
}

void whileSettingChanges()
{
    Rig rig;
    rig.enabled = false;
    rig.read();
    check("setting off → never shown", rig.display->shows == 0 && rig.isHidden());
    rig.enable(true);
    check("setting on mid-session → shown", rig.display->visible && rig.display->shows == 1);
    rig.enable(false);
    check("setting off mid-session → hidden at once", rig.isHidden());
    // The session goes on while the pill is off. Its end must not bring the pill back, nor may a
    // timer that was set for it, so the count stays at the one earlier show.
    rig.router.activeSession()->end("finished");
    rig.fire();
    check("ending while off shows nothing", rig.display->shows == 1 && rig.isHidden());
}

// Expects a session playing the first of three sentences, and leaves it on the last.
void skipping(Rig& rig, const Conn& client)
{
    const FakePlayback& playback = rig.playback();
    const auto moved = sentWhile(client, [&] {
        rig.pill.next();
        check("next → seek to sentence 2's start", playback.calls.endsWith("seek 14"));
        // The seek is checked first; the test then reports the new sentence in the playback's
        // place, and that report is what reaches the client and the pill.
        tell(playback.onSentence, rig.sentence(1));
    });
    check("next → the owner gets sentence, nothing else",
        types(moved) == QStringList { "sentence" } && last(client).integer(u"start") == 14);
    check("the pill follows the sentence", rig.shown().sentence == 1);

    rig.pill.previous();
    check("previous → seek to the first sentence", playback.calls.endsWith("seek 0"));
    // Already at the start, this must still seek, so the list holds "seek 0" twice.
    rig.pill.previous();
    check("previous at the first sentence restarts it", playback.calls.count("seek 0") == 2 && playback.current == 0);

    rig.pill.next();
    rig.pill.next();
    // A copy, because the reference follows the live list. Two steps have led from the first
    // sentence to the third; one more may neither add a call nor end the session.
    const QStringList calls = playback.calls;
    rig.pill.next();
    check("next on the last sentence does nothing", playback.calls == calls && rig.router.activeSession());
}

void speeds(Rig& rig, const Conn& client)
{
    // The limits show in the picks: 10 becomes 4, 0.01 becomes 0.25, and 1.5 stays.
    const std::vector clamped { 4.0, 0.25, 1.5 };
    std::vector<double> rates;
    // A message of another type is entered as 0, so a stray event breaks the comparison just as a
    // missing or repeated one does.
    for (const double picked : { 10.0, 0.01, 1.5 })
        for (const ConnectMessage& event : sentWhile(client, [&] { rig.pill.setRate(picked); }))
            rates.push_back(event.messageType() == "rate" ? event["rate"].toDouble() : 0);
    check("speed → rate events, clamped to limits", rates == clamped);
    check("the pill shows the new rate", rig.shown().rate == 1.5);
    check("speed: each pick is saved as the default, clamped", rig.host.savedSpeeds == clamped);
    // The client's own change to 2 shows on the pill, but the saved default stays at 1.5, which a
    // later read in the same rig depends on.
    rig.send(client, { { "type", "setRate" }, { "id", 90 }, { "sessionId", "x" }, { "rate", 2 } });
    check("speed: a client's setRate is not saved", rig.shown().rate == 2 && rig.host.savedSpeeds == clamped);
}

// Adds a small catalogue of voices, and starts the host with the given languages as its saved
// ones.
struct VoiceRig : Rig {
    explicit VoiceRig(const std::vector<LanguagePref>& languages)
    {
        host.languages = languages;
        // Host and router look voices up in the same catalogue, so they can't disagree on which
        // ids exist; an unknown id gives nothing.
        host.resolve = router.resolveVoice = [this](const QString& id) -> std::optional<LanguagePref> {
            const auto found = std::ranges::find(catalogue, id, &LanguagePref::voice);
            return found == catalogue.end() ? std::nullopt : std::optional(*found);
        };
        // With `only` set, voices of the same language under another code are let in too: en-US
        // then also offers the en-GB voice. Otherwise the code must match exactly. The catalogue's
        // order is kept, and the menu check relies on it.
        pill.voiceOptions = [this](const LanguagePref& language, bool only) {
            std::vector<VoiceOption> voices;
            for (const auto& [code, provider, id] : catalogue)
                if (code == language.code || (only && ProviderRegistry::isSameLanguage(code, language.code)))
                    voices.push_back(
                        { id, names.value(id), provider, provider == Provider::Apple, "Female", std::nullopt });
            return voices;
        };
    }

    // No choices become empty ones, so a missing menu fails a comparison and does not crash.
    ConnectVoiceChoices choices() const { return pill.voiceChoices().value_or(ConnectVoiceChoices()); }
    bool uses(const QString& voice) const { return shown().voiceID == voice && choices().current == voice; }

    const std::vector<LanguagePref> catalogue { kEnglish, { "en-US", Provider::Kokoro, "af_bella" },
        { "en-GB", Provider::Kokoro, "bf_emma" }, { "ko-KR", Provider::Supertonic, "st_ko_F1" }, kKorean,
        { "ko-KR", Provider::Apple, kSystemVoice } };
    const QHash<QString, QString> names { { "af_heart", "Heart" }, { "af_bella", "Bella" }, { "bf_emma", "Emma" },
        { "st_ko_F1", "Aria" }, { "st_ko_F3", "Mira" }, { kSystemVoice, "Yuna" } };
};

void voiceMenu(const VoiceRig& rig)
{
    const ConnectVoiceChoices choices = rig.choices();
    const QString korean = ProviderRegistry::shortName("ko-KR");
    // English is listed first, but the text is Korean, so the Korean entry's voice is the one to
    // show.
    check("voice: the pill names the voice reading the session's language", rig.shown().voiceID == "st_ko_F3");
    check("voice: the menu lists the session language's voices",
        choices.ids() == QStringList { "st_ko_F1", "st_ko_F3", kSystemVoice });
    check("voice: the current voice is marked, the language named",
        choices.current == "st_ko_F3" && choices.language == korean);

    // The menu is made without a parent, so the pointer here has to own it.
    const std::unique_ptr<QMenu> menu(ConnectPillView::voiceMenu(choices, nullptr));
    QStringList checked, unchoosable;
    bool headingsAreOff = true;
    for (const QAction* item : menu->actions()) {
        if (item->isChecked())
            checked += item->data().toString();
        if (!item->isEnabled())
            unchoosable += item->text();
        // Apart from separators, an item must be enabled exactly when it carries a voice id; a
        // heading that could be chosen, or a voice that could not, clears the flag.
        headingsAreOff &= item->isSeparator() || item->isEnabled() == item->data().isValid();
    }
    check("voice: one item checked, the current voice", checked == QStringList { "st_ko_F3" });
    check("voice: the menu says which language it changes; headings are not choosable",
        unchoosable.startsWith(L("Voice for %@", korean)) && headingsAreOff);
}

// Expects the session to be untouched since the menu was checked, still with st_ko_F3, and leaves
// st_ko_F1 saved for the read that follows.
void voicePick(VoiceRig& rig, const Conn& client)
{
    const FakePlayback& playback = rig.playback();
    rig.play(0);
    // Moves to the second sentence first, so that the pick has to resume there and not at the
    // start of the text.
    rig.pill.next();
    tell(playback.onSentence, rig.sentence(1));
    const auto picking = sentWhile(client, [&] { rig.pill.setVoice("st_ko_F1"); });
    // The playback gets the whole list again: the English entry is as before, and only the Korean
    // voice has gone from st_ko_F3 to st_ko_F1.
    const QStringList revoiced { "languages en-US=af_heart,ko-KR=st_ko_F1" };
    check("voice: a pick re-voices the read (the language's voice replaced, the others kept)",
        playback.calls.endsWith(revoiced[0]));
    check("voice: nothing is sent for the pick itself", picking.empty());
    check("voice: the pill and the menu follow the pick", rig.uses("st_ko_F1"));

    auto heard = sentWhile(client, [&] {
        rig.play(playback.current);
        tell(playback.onTimedWord, TextRange { 12, 2 }, size_t(1), size_t(0));
    });
    // Progress events are set aside, because the check is about which sentence and word are
    // announced after the change.
    std::erase_if(heard, [](const ConnectMessage& event) { return event.messageType() == "progress"; });
    check("voice: the owner then gets sentence and word for the same sentence, nothing else",
        types(heard) == QStringList { "sentence", "word" }
            && ConnectChecks::has(heard[0], { { "start", 12 }, { "end", 23 } }));

    const auto again = sentWhile(client, [&] {
        rig.pill.setVoice("st_ko_F1");
        rig.pill.setVoice("no_such_voice");
    });
    // The filter gathers the re-voicing calls made so far; there must still be just the one from
    // the first pick.
    check("voice: the same voice again, or an unknown one, does nothing",
        again.empty() && playback.calls.filter("languages") == revoiced);
    check("voice: a pick is saved as the default, once (not for a repeat or an unknown voice)",
        rig.host.savedVoices == QStringList { "st_ko_F1" });
}

}

void model()
{
    const auto at = [](SessionPhase phase, size_t sentence = 0, size_t count = 3) {
        return ConnectPillModel { .phase = phase, .sentence = sentence, .sentenceCount = count };
    };
    // Counts how many of the four controls are on, so 4 means that all are and 0 that none is.
    const auto controls = [](const ConnectPillModel& model) {
        return int(model.playEnabled()) + model.canPrevious() + model.canNext() + model.canStop();
    };
    const ConnectPillModel loading = at(Loading), playing = at(Playing), paused = at(Paused);
    const std::vector<double>& steps = ConnectPillModel::rateSteps();

    check("loading: spinner, pause glyph, controls on",
        loading.showsSpinner() && loading.playSymbol() == "pause.fill" && controls(loading) == 4);
    check("playing: pause glyph, no spinner",
        !playing.showsSpinner() && playing.playSymbol() == "pause.fill" && playing.playEnabled()
            && playing.playLabel() == L("Pause"));
    check("paused: play glyph",
        !paused.showsSpinner() && paused.playSymbol() == "play.fill" && paused.playLabel() == L("Play"));
    check("ended: every control off", !at(Ended).showsSpinner() && controls(at(Ended)) == 0);
    // Sentences are counted from 0, so 2 is the last of three.
    check(
        "next off on the last sentence, previous still on", !at(Playing, 2).canNext() && at(Playing, 2).canPrevious());
    check("previous on at the first sentence (it restarts it)", playing.canPrevious());
    check("nothing to skip with no sentences yet", !at(Loading, 0, 0).canPrevious() && !at(Loading, 0, 0).canNext());
    // A whole rate has no decimals, and 1.2501 is shortened to 1.25.
    check("rate title", playing.rateTitle() == "1x" && ConnectPillModel { .rate = 1.2501 }.rateTitle() == "1.25x");
    check("rate steps stay within limits.rate",
        std::ranges::count(steps, 1.0) == 1 && std::ranges::min(steps) >= ConnectLimits::kMinRate
            && std::ranges::max(steps) <= ConnectLimits::kMaxRate);
}

void visibility()
{
    Rig rig;
    rig.read(kThreeSentences, "Alpha");
    check("shown when a session starts, in loading", rig.display->shows == 1 && rig.shown().showsSpinner());
    check("the client's name is the pill's label", rig.shown().appName == "Alpha");
    // Playing a sentence needs a playback to play it on, so without one the test stops here with a
    // failed check.
    if (rig.playbacks.empty())
        return check("a playback was made", false);
    rig.play(0);
    check("tracks playing", rig.shown().phase == Playing);
    rig.router.activeSession()->pause();
    check("tracks paused", rig.shown().phase == Paused);
    rig.router.activeSession()->end("finished");
    // The list holds every delay asked for so far, so this also shows that nothing was scheduled
    // before the session ended.
    check("ended: still shown until the delay runs", rig.shown().phase == Ended && rig.delays == std::vector { 1.0 });
    rig.fire();
    check("hidden after the delay", rig.isHidden());

    rig.read("Hello there.", "Alpha");
    rig.read("Taking over.", "Beta");
    // Runs whatever the end of the first client's session may have scheduled; a hide meant for
    // that session must not take down the pill of the one that replaced it.
    rig.fire();
    check("a preempting session keeps the pill, now for the new client",
        rig.shown().appName == "Beta" && rig.shown().phase == Loading);

    rig.router.preemptByQuorvane();
    rig.fire();
    check("a panel read ends the session and the pill goes", rig.isHidden());
    // Two shows so far: one for the first read and one for the second. The takeover by Beta
    // changed the pill without a new show, and the panel's read added none.
    check("nothing shows for the panel's own read", rig.display->shows == 2);

    rig.router.connectionWillClose(*rig.read("Bye."));
    rig.fire();
    check("owner disconnect hides the pill", rig.display->shows == 3 && rig.isHidden());
    whileSettingChanges();
}

void actions()
{
    Rig rig;
    const Conn client = rig.read();
    if (rig.shown().sentenceCount != 3)
        return check("three sentences to read", false);
    const auto playPause = [&] { return types(sentWhile(client, [&] { rig.pill.playPause(); })); };
    rig.play(0);
    check("pause → state{paused}, no ok",
        playPause() == QStringList { "state:paused" } && rig.playback().calls.endsWith("pause"));
    // Set by hand before resuming, so that the session is expected to report playing and not
    // loading.
    rig.playback().playing = true;
    check("play → state{playing}", playPause() == QStringList { "state:playing" });
    // The order counts: skipping needs the session on its first sentence, and the speeds leave 1.5
    // saved for the last checks below.
    skipping(rig, client);
    speeds(rig, client);

    const auto stop = [&](const Conn& owner) { return types(sentWhile(owner, [&] { rig.pill.stop(); })); };
    check("stop → ended{stopped}",
        stop(client) == QStringList { "ended" } && last(client).string(u"reason") == "stopped");
    check("stop → no active session", !rig.router.activeSession());
    // The session is over but the pill is still up until its delay runs, so a user could press
    // these; nothing may reach the client.
    const auto late = sentWhile(client, [&] {
        rig.pill.playPause();
        rig.pill.next();
        rig.pill.setRate(2);
        rig.pill.stop();
    });
    check("controls after the end send nothing", late.empty());
    rig.fire();
    check("stop → the pill goes", rig.isHidden());

    const Conn next = rig.read("Hello again.");
    // Neither the client's own 2 nor the 2 picked after the end has replaced the saved 1.5.
    check("speed: the next read, with no rate of its own, starts at the pill's saved speed", rig.shown().rate == 1.5);
    check("a fresh session is stoppable from its own pill", stop(next) == QStringList { "ended" });
}

void voice()
{
    VoiceRig rig({ kEnglish, kKorean });
    const Conn client = rig.read(kKoreanText);
    if (rig.shown().sentenceCount != 3)
        return check("voice: three Korean sentences", false);
    // The menu comes first because it expects the voice that the session started with, and the
    // pick then changes it.
    voiceMenu(rig);
    voicePick(rig, client);
    rig.pill.stop();
    check("voice: nothing to offer once the session is over", !rig.pill.voiceChoices());
    rig.read(kKoreanText);
    // The pick outlives its session: the Korean entry now holds st_ko_F1, both in what the new
    // playback is given and in the host's languages.
    const std::vector<LanguagePref> saved { kEnglish, { "ko-KR", Provider::Supertonic, "st_ko_F1" } };
    check("voice: the next read starts in the saved voice",
        rig.playback().declared == saved && rig.uses("st_ko_F1") && rig.host.languages == saved);

    VoiceRig english({ kEnglish });
    english.read();
    QStringList offered = english.choices().ids();
    // Sorted, because only the set of voices matters here, not their order.
    offered.sort();
    check("voice: English alone lists both accents, no language named",
        offered == QStringList { "af_bella", "af_heart", "bf_emma" } && !english.choices().language);
    english.pill.setVoice("bf_emma");
    // The whole entry is replaced, language code included, so the list still has one English entry
    // and does not gain a second.
    check("voice: a British pick replaces the American entry",
        english.playback().declared == std::vector<LanguagePref> { { "en-GB", Provider::Kokoro, "bf_emma" } }
            && english.uses("bf_emma"));

    const LanguagePref japanese { "ja-JP", Provider::Kokoro, "jf_alpha" };
    // With a single declared language the text has no say: Korean text still gives English.
    check("voice: picker language — one declared is it",
        ReadingVoices::pickerLanguage(kKoreanText, { kEnglish }) == kEnglish);
    check("voice: picker language — Korean text over English and Korean is Korean",
        ReadingVoices::pickerLanguage(kKoreanText, { kEnglish, kKorean }) == kKorean);
    check("voice: picker language — English text is English",
        ReadingVoices::pickerLanguage(kThreeSentences, { kEnglish, japanese }) == kEnglish);
}

// Whether there is a pill is nothing that a client learns.
void noControlsFlag()
{
    check("no controls: not a server capability",
        std::ranges::count(ConnectLimits::kServerCapabilities, QString("controls")) == 0);
    // Counts the states that lack the field. One that carried it would lower the number, so the
    // exact totals below catch it.
    const auto plainStates = [](const Conn& client) {
        return std::ranges::count_if(client->sentForTests,
            [](const ConnectMessage& event) { return event.messageType() == "state" && !event.contains("controls"); });
    };
    Rig on;
    const Conn client = on.read();
    if (on.playbacks.empty())
        return check("no controls: a playback", false);
    on.play(0);
    on.router.toggleActive();
    check(
        "no controls: ok then state{loading}", types(sent(client)).mid(0, 2) == QStringList { "ok", "state:loading" });
    // The three are loading from the read, playing from the first sentence and paused from the
    // toggle.
    check("no controls: setting on → no state carries controls", plainStates(client) == 3);
    check("no controls: setting off mid-session → pill hidden, nothing sent",
        sentWhile(client, [&] { on.enable(false); }).empty() && on.isHidden());
    on.playback().playing = true;
    on.router.toggleActive();
    check("no controls: setting on mid-session → pill shown, nothing sent",
        sentWhile(client, [&] { on.enable(true); }).empty() && on.shown().phase == Playing);

    // The same start with the pill off and no pause gives two states, loading and playing, in the
    // same plain form.
    Rig off;
    off.enabled = false;
    const Conn unseen = off.read();
    off.play(0);
    check("no controls: setting off → no state carries controls", plainStates(unseen) == 2);
}

}
