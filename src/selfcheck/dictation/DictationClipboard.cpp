/*
 * Pastes short texts by way of a clipboard of the test's own and checks what that clipboard holds
 * once the delayed restoration has had its time. The steps share this clipboard and depend on
 * their order: the "new user copy" set for one check is still the text expected by a later one.
 * Each wait turns the main loop, so that the pending restoration can run meanwhile.
 */
#include <QJsonDocument>
#include <QJsonObject>

#include "dictation/DictationController.h"
#include "dictation/field/Paster.h"
#include "foundation/History.h"
#include "foundation/settings/Prefs.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

// A clipboard of its own, so that the user's is never touched.
void Suites::dictationClipboard()
{
    using UnitTests::check;
    // Has to outlast the delay after which a paste puts the old content back; with a shorter wait
    // the checks would look too early.
    constexpr double kUntilRestored = 0.6;
    platform::Clipboard clipboard;
    // The stub reports that the keys went out without sending any, so a paste takes its full
    // course and no program receives it.
    const auto paste = [&clipboard](const QString& text, bool keep = false) {
        Paster::paste(text, true, clipboard, keep, { .postEvents = [](const Paster::Keys&) { return true; } });
    };

    const platform::ClipboardContent rich { .formats = { { "text/rtf", "rich clipboard payload" } } };
    clipboard.setContent(rich);
    paste("temporary transcript");
    platform::turnFor(kUntilRestored);
    check("paste restores non-text clipboard data", clipboard.content() == rich);

    paste("first transcript");
    platform::turnFor(0.1);
    // The first paste is not yet undone here. The second has to carry the rich content forward, or
    // it would give back "first transcript" instead.
    paste("second transcript");
    platform::turnFor(kUntilRestored);
    check("two pastes 0.1 s apart give the first content back", clipboard.content() == rich);

    paste("a transcript");
    std::optional<platform::ClipboardContent> found;
    Paster::afterDelivery([&] { found = clipboard.content(); });
    // Read before the loop turns: the callback must not have run by now, and when it does run it
    // has to see the restored content.
    const bool waits = !found;
    platform::turnFor(kUntilRestored);
    check("the next take waits until the program has the last one", waits && found == rich);

    clipboard.setContent({});
    paste("temporary transcript");
    platform::turnFor(kUntilRestored);
    check("paste restores an empty clipboard", clipboard.content().formats.empty());

    clipboard.setText("previous");
    paste("retained transcript", true);
    platform::turnFor(kUntilRestored);
    check("keep setting retains a pasted transcript", clipboard.text() == "retained transcript");

    paste("temporary");
    clipboard.setText("new user copy");
    platform::turnFor(kUntilRestored);
    check("delayed restoration never overwrites a newer copy", clipboard.text() == "new user copy");

    DictationController controller;
    Prefs keeping;
    // Captured by reference, so that setting keepTranscriptOnClipboard further down reaches the
    // controller without assigning prefs again.
    controller.prefs = [&keeping] { return keeping; };
    const QString take = "Clipboard regression test";
    const auto land = [&](LiveSession::Outcome outcome) { controller.land(take, outcome, {}, {}, false, clipboard); };
    land(LiveSession::Outcome::Typed);
    check("live typing leaves clipboard alone by default", clipboard.text() == "new user copy");
    keeping.keepTranscriptOnClipboard = true;
    land(LiveSession::Outcome::Typed);
    check("keep setting also copies completed live typing", clipboard.text() == take);
    clipboard.setText("user copy");
    land(LiveSession::Outcome::Frozen);
    land(LiveSession::Outcome::LeftLive);
    check("interrupted takes preserve the clipboard even with keep enabled", clipboard.text() == "user copy");
    HistoryStore& history = HistoryStore::of(HistoryKind::Dictations);
    history.remove(QUuid(history.items().front().id));

    const auto noKeys = [](const Paster::Keys&) { return false; };
    // Keep is false here and the text still stays: after keys that failed, no restoration follows.
    const bool isPasted = Paster::paste("undelivered", true, clipboard, false, { .postEvents = noKeys });
    platform::turnFor(kUntilRestored);
    check(
        "a paste whose keys did not go out fails, and its text stays", !isPasted && clipboard.text() == "undelivered");

    const platform::ClipboardContent part { .formats = rich.formats, .isWhole = false };
    clipboard.setContent(part);
    QString typed;
    const auto type = [&typed](const QString& text) {
        typed = text;
        return true;
    };
    // The key stub returns false, so success has to come from typeText, which gets the lead joined
    // to the text: " " and "typed" give " typed".
    const bool isTyped =
        Paster::paste("typed", true, clipboard, false, { .lead = " ", .postEvents = noKeys, .typeText = type });
    check("a clipboard that cannot be kept whole is left alone",
        isTyped && typed == " typed" && clipboard.content() == part);

    const auto keeps = [](const QByteArray& settings) {
        return Prefs::fromJson(QJsonDocument::fromJson(settings).object()).keepTranscriptOnClipboard;
    };
    check("settings without the field keep no transcript on the clipboard", !keeps("{}"));
    check("clipboard retention survives prefs round trip", keeps(keeping.toJson()));
}
