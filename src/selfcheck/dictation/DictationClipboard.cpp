#include <QJsonDocument>
#include <QJsonObject>

#include "dictation/field/Paster.h"
#include "foundation/Prefs.h"
#include "platform/tasks/MainLoop.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

// A clipboard of its own, so that the user's is never touched.
void Suites::dictationClipboard()
{
    using UnitTests::check;
    constexpr double kUntilRestored = 0.6;
    platform::Clipboard clipboard;
    const auto paste = [&clipboard](const QString& text, bool keep = false) {
        Paster::paste(text, true, clipboard, keep, [](const Paster::Keys&) { return true; });
    };

    const platform::ClipboardContent rich { .formats = { { "text/rtf", "rich clipboard payload" } } };
    clipboard.setContent(rich);
    paste("temporary transcript");
    platform::turnFor(kUntilRestored);
    check("paste restores non-text clipboard data", clipboard.content() == rich);

    paste("first transcript");
    platform::turnFor(0.1);
    paste("second transcript");
    platform::turnFor(kUntilRestored);
    check("two pastes 0.1 s apart give the first content back", clipboard.content() == rich);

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

    const auto keeps = [](const QByteArray& settings) {
        return Prefs::fromJson(QJsonDocument::fromJson(settings).object()).keepTranscriptOnClipboard;
    };
    Prefs keeping;
    keeping.keepTranscriptOnClipboard = true;
    check("old settings default clipboard retention off", !keeps("{}"));
    check("clipboard retention survives prefs round trip", keeps(keeping.toJson()));
}
