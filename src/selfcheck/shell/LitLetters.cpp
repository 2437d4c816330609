/*
 * Reads short texts with markup aloud, jumps to a word and checks that the view lights that word
 * and washes its sentence. Ranges are compared as the letters they cover in the shown text, so an
 * offset counted in the source would show up as wrong letters. One panel and one flow serve all
 * cases, each reading taking over from the last, until the flow is ended.
 */
#include "panel/reader/ReadingTextView.h"
#include "panel/window/OverlayPanel.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"
#include "shell/panel/ReadingFlow.h"

// Markup makes the spoken text differ from the shown one; what is lit must be the shown letters of what is spoken.
void Suites::litLetters()
{
    struct Case {
        const char* name;
        QString source;
        QString word;     // that is clicked
        QString sentence;
    };
    const Case cases[] = {
        { "after a list", "- one\n- two\n\nThen comes more.", "comes", "Then comes more." },
        { "in bold text", "First. Rent is **due** on Friday.", "due", "Rent is due on Friday." },
        { "after bold text", "First. Rent is **due** on Friday.", "Friday", "Rent is due on Friday." },
        { "after a link", "First. See [this page](https://example.org/a) today.", "today", "See this page today." },
    };
    Prefs prefs;
    prefs.speed = 0.5;
    prefs.languages = { { "en-US", Provider::Apple, "espeak.en-us" } };
    LiveSettings settings(prefs, [](const Prefs&) {});
    LiveState state;
    OverlayPanel panel;
    ReadingFlow flow(panel, settings, state);

    const ReadingTextView& view = panel.textView();
    const auto shown = [&](const std::optional<TextRange>& range) {
        return range ? view.text().text().mid(range->at, range->length) : QString();
    };
    for (const Case& row : cases) {
        flow.read(row.source);
        // The place is counted in the shown text: "Friday" begins at 26 in its source, four
        // further than without the asterisks. The first match is taken, so the word must not occur
        // earlier in the text.
        flow.seek(view.text().text().indexOf(row.word));
        // The lit range may take in the full stop, as in "Friday.", which is not part of the word.
        const bool isLit = platform::turnUntil([&] { return shown(view.word()).remove('.') == row.word; }, 30);
        UnitTests::check(QString("the spoken word is lit %1").arg(row.name), isLit);
        UnitTests::check(QString("and its whole sentence washed %1").arg(row.name),
            shown(view.sentence()) == row.sentence, [&] { return shown(view.sentence()); });
    }
    flow.end();
}
