#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/pictures/Pictures.h"
#include "foundation/AppPaths.h"
#include "foundation/settings/PrefsStore.h"
#include "foundation/text/Numbers.h"
#include "selfcheck/support/Await.h"
#include "windows/terms/Terms.h"
#include "windows/welcome/WelcomeWindow.h"

namespace {

// The state with which the window begins on the page that the arguments name.
WelcomeState sampleState(const Arguments& arguments)
{
    const bool setup = arguments.has("setup");
    WelcomeState state;
    state.installed = state.axGranted = !setup;
    state.voiceReady = state.dictationReady = state.micGranted = true;
    state.installFraction = 0.42;
    state.installETASeconds = 300;
    state.triedDictation = arguments.has("done");
    state.triedRead = state.triedDictation || arguments.has("dictate");
    state.languagesConfirmed = state.triedRead || setup || arguments.has("read");
    state.languages = PrefsStore::load().languages;
    return state;
}

}

int Modes::welcomePng(const Arguments& arguments)
{
    const QString file = *arguments.value("--welcome-png");
    L10n::use(Pictures::language(arguments).value_or(L10n::language()));
    awaitVoices();
    const bool shadow = !kIsReleaseVariant && arguments.has("shadow");
    Pictures::Output output(file);
    if (!WelcomeWindow::snapshot(file, sampleState(arguments), arguments.has("dark"), shadow))
        output.failed();
    return output.close();
}

int Modes::termsCheck(const Arguments&)
{
    const Prefs prefs = PrefsStore::load();
    const auto orElse = [](const QString& text, const QString& missing) { return text.isEmpty() ? missing : text; };
    print(QString("bundled=%1 accepted=%2 at=%3 needsAcceptance=%4")
              .arg(Terms::version().value_or("missing"), orElse(prefs.acceptedTermsVersion, "none"),
                  orElse(prefs.acceptedTermsAt, "-"), truth(Terms::needsAcceptance(prefs))));
    return 0;
}
