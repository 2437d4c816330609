/*
 * Draws the reading panel to PNG files in two ways: a single picture of a text with one word and
 * its sentence lit, and a series that shows the control bar in several states. The single picture
 * follows the saved settings, while the series uses fixed samples. In both, the panel gets its
 * content first, is then laid out, and is drawn last.
 */
#include <cstdio>

#include <QDir>
#include <QFile>
#include <QLayout>

#include "cli/Modes.h"
#include "cli/pictures/Pictures.h"
#include "engine/VoiceMenus.h"
#include "foundation/settings/PrefsStore.h"
#include "panel/controls/BarButton.h"
#include "panel/window/OverlayPanel.h"
#include "panel/window/WindowPicture.h"
#include "platform/text/Unicode.h"
#include "reading/markdown/MDStyle.h"
#include "reading/markdown/Markdown.h"
#include "selfcheck/support/Await.h"

namespace {

const QString kReadText =
    "Text to speech + speech to text, in one app. Local only. No subscription.\n\n"
    "Select, press ⌥⇧R. It reads. Nothing selected? It reads what you last copied. A panel opens over the screen; set "
    "the speed and the voice to your taste, and close it with Esc.\n\n"
    "Both directions run on your own hardware: the recogniser that hears you and the voice that reads to you. Nothing "
    "you say and nothing you read ever leaves the machine, because there is no cloud to send it to.";

// A missing argument and a file that cannot be opened both lead to the built-in text, without a
// message.
QString textToRead(const Arguments& arguments)
{
    QFile file(arguments.option("text").value_or(QString()));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : kReadText;
}

// The first place where the word stands alone.
std::optional<TextRange> placeOf(const QString& word, const QString& text)
{
    // Positions outside the text count as no letter, so a word at the very start or end can match.
    const auto isLetter = [&](qsizetype index) { return index >= 0 && index < text.size() && text[index].isLetter(); };
    // An empty word would be found everywhere, and the search below would step on by 0 and never
    // advance.
    if (word.isEmpty())
        return {};
    // A hit is refused if a letter touches it on either side. For "voice" in "voices, voice", the
    // hit at 0 is followed by "s", so the search goes on from 5 and takes the one at 8. Digits are
    // not letters, so "voice2" would match.
    for (qsizetype at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + word.size()))
        if (!isLetter(at - 1) && !isLetter(at + word.size()))
            return TextRange { at, word.size() };
    return {};
}

// Gives the first sentence that holds the whole word, or none if no single sentence does.
std::optional<TextRange> sentenceAround(const TextRange& word, const QString& text)
{
    for (const auto& [at, length] : platform::unicode::sentences(text)) {
        TextRange sentence { at, length };
        if (!sentence.contains(word))
            continue;
        // Sentence ranges can include the blanks that follow, and without this the wash would run
        // past the last visible character. The visible characters of the word inside stop the loop
        // before the length reaches 0.
        while (text[sentence.end() - 1].isSpace())
            --sentence.length;
        return sentence;
    }
    return {};
}

// "900x400" gives 900 by 400. Parts that are not numbers are skipped and fractions are cut off;
// unless exactly two numbers remain, the size is 760 by 340.
QSize wantedSize(const Arguments& arguments)
{
    std::vector<int> numbers;
    for (const QString& part : arguments.option("size").value_or(QString()).split('x', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        if (const double number = part.toDouble(&isNumber); isNumber)
            numbers.push_back(int(number));
    }
    return numbers.size() == 2 ? QSize(numbers[0], numbers[1]) : QSize(760, 340);
}

// Without languages the voice and the "Read as" menu stay as the panel made them; speed, playing
// and following are set in either case.
void fillBar(OverlayPanel& panel, const Prefs& prefs)
{
    if (!prefs.languages.empty()) {
        const LanguagePref& first = prefs.languages.front();
        const QString name = ProviderRegistry::shortName(first.code);
        panel.setVoice(first.voice, name);
        panel.setReadAs(ProviderRegistry::readAsItems(prefs.languages), name, {});
    }
    panel.selectSpeed(prefs.speed);
    panel.setPlaying(true);
    panel.setFollowing(prefs.followAlong);
}

}

// The panel while a text is read: one word lit, its sentence washed.
int Modes::readerPng(const Arguments& arguments)
{
    const QString file = *arguments.value("--reader-png");
    L10n::use(Pictures::language(arguments).value_or(AppLanguage::English));
    awaitVoices();
    const Prefs prefs = PrefsStore::load();
    // The scale is shared by the whole program, so it is set before the text is parsed and the
    // panel is made.
    MDStyle::scale = prefs.textScale;
    // Holds only while the text is parsed, since the look for drawing is set further down. With
    // "system=dark" and no "dark", the text is parsed under the dark look and drawn under the
    // light one.
    if (const auto system = arguments.option("system"))
        Appearances::useForProgram(*system == "dark" ? "dark" : "light");
    const CleanedText cleaned = Markdown::parse(textToRead(arguments), true);

    const QString wanted = arguments.option("word").value_or("voice");
    // Searched in the cleaned text and not in the Markdown source, because the highlights count
    // positions in the text that is displayed.
    const std::optional<TextRange> word = placeOf(wanted, cleaned.display.text());
    if (!word) {
        std::fputs(qUtf8Printable(QString("no word \"%1\" in the text\n").arg(wanted)), stderr);
        return 1;
    }

    const QString look = arguments.has("dark") ? "dark" : "light";
    Appearances::useForProgram(look);
    const QSize size = wantedSize(arguments);
    OverlayPanel panel;
    panel.setFrame({ QPointF(), size });
    panel.setContent(cleaned.display);
    fillBar(panel, prefs);
    WindowPicture::layOut(panel);
    // The ranges belong to the text given to setContent(), so the highlights have to come after
    // it. A colour named on the command line goes before the saved one.
    panel.setReadingHighlight(ReadingHighlight::resolve(arguments.option("highlight").value_or(prefs.highlightColor)));
    panel.highlightSentence(sentenceAround(*word, cleaned.display.text()));
    panel.highlight(word);

    if (!WindowPicture::write(WindowPicture::image(panel, arguments.has("shadow")), file)) {
        std::puts("could not render");
        return 1;
    }
    std::printf("wrote %s %d×%dpt %s, word {%lld, %lld}\n", qUtf8Printable(file), size.width(), size.height(),
        qUtf8Printable(look), word->at, word->length);
    return 0;
}

namespace {

const QString kBarText = "Welcome to Quorvane. Every word you hear lights up as it is spoken, so you can follow along. "
                         "Click any word to jump there.";

// Whether there is a voice tells two kinds of row apart. A row with one fills the "Read as" menu
// and is drawn at its measured least width; a row without one is drawn 760 wide and told apart by
// its name.
struct BarState {
    const char* name;
    // The "Read as" states alone:
    const char* voice = nullptr;
    const char* language = nullptr;
    std::vector<QString> codes = {};
    std::optional<QString> selected = {};
};

const std::vector<BarState>& barStates()
{
    static const std::vector<QString> three { "en-US", "ko-KR", "ja-JP" };
    static const std::vector<BarState> states {
        { "follow-on" },
        { "follow-off" },
        { "states" },
        { "clicked" },
        { "read-as-min", "af_bella", "English", three },
        { "read-as-ko", "st_ko_F2", "Korean", three, "ko-KR" },
        { "read-as-one", "af_bella", "English", { "en-US" } },
    };
    return states;
}

// Compares with the text on the button, so a translated title must be looked up in the language in
// force. Gives null when no button matches.
BarButton* button(const OverlayPanel& panel, const QString& title)
{
    for (BarButton* button : panel.bar().buttons())
        if (button->text() == title)
            return button;
    return nullptr;
}

int narrowest(OverlayPanel& panel)
{
    // Laid out anew for each measurement, because the hint depends on what has just been put into
    // the panel.
    WindowPicture::layOut(panel);
    return panel.contentView()->minimumSizeHint().width();
}

// Fills the "Read as" menu; gives the least width at which everything fits.
int showReadAs(OverlayPanel& panel, const BarState& state, bool tells)
{
    std::vector<ProviderRegistry::ReadAsItem> languages;
    for (const QString& code : state.codes)
        languages.push_back({ code, ProviderRegistry::menuName(code), true });
    panel.setVoice(state.voice, state.language);
    panel.setReadAs(languages, ProviderRegistry::shortName("en-US"), state.selected);

    // Taken before the status is set, for the printed comparison only. The width returned is the
    // second one, so the picture has room for the status.
    const int without = narrowest(panel);
    panel.setStatus(L("Apple voice for now. The natural voice is still downloading."));
    const int width = narrowest(panel);
    if (tells)
        std::printf("%s: narrowest %dpt with the status, %dpt without; read as: %s\n", state.name, width, without,
            qUtf8Printable(panel.bar().readAsTitles().join(" | ")));
    return width;
}

void measure(const ControlBar& bar)
{
    for (const BarButton* button : bar.buttons()) {
        // A button without text goes by its accessible name, and by "?" if that is empty too.
        const QString label = button->text().isEmpty() ? button->accessibleName() : button->text();
        std::printf(
            "bar: %s  %d×%d\n", label.isEmpty() ? "?" : qUtf8Printable(label), button->width(), button->height());
    }
    std::printf("bar: height %d, spacing %d\n", bar.height(), bar.layout()->spacing());
}

void drawBar(const BarState& state, const QString& look, const QString& folder, Pictures::Output& output)
{
    // The measures are printed in the light pass alone; otherwise each line would appear twice.
    const bool tells = look == "light";
    const std::string_view name = state.name;
    OverlayPanel panel;
    panel.setAppearance(look);
    // Following is on in all the states but "follow-off", the "Read as" ones included.
    panel.setFollowing(name != "follow-off");
    panel.setContent({ kBarText, { .font = { .size = 19 }, .foreground = SystemColor::kLabel } });
    const int width = state.voice ? showReadAs(panel, state, tells) : 760;
    panel.setFrame({ 0, 0, double(width), 300 });
    WindowPicture::layOut(panel);

    if (name == "clicked") {
        // Each button is looked up again just before its click, because an earlier click may have
        // changed the bar. A title that is not found is passed over.
        for (const QString& title : { L("Play"), QString("A+"), QString("A+"), QString("A−") })
            if (BarButton* pressed = button(panel, title))
                pressed->click();
    } else if (name == "states") {
        // Held down without a click, so the pressed look is drawn but no action runs.
        button(panel, L("Play"))->setDown(true);
    } else if (name == "follow-on" && tells) {
        measure(panel.bar());
    }
    output.write(WindowPicture::image(static_cast<QWidget&>(panel)),
        QDir(folder).filePath(QString("reader-%1-%2.png").arg(look, state.name)));
}

}

// The panel with its control bar in several states, and the bar's measures.
int Modes::readerBarPng(const Arguments& arguments)
{
    const QString folder = *arguments.value("--reader-bar-png");
    // A code that names no language leaves the current one in force, unlike Pictures::language(),
    // which turns it into English.
    if (const auto code = arguments.option("lang"))
        if (const auto language = AppLanguages::fromRawValue(*code))
            L10n::use(*language);
    awaitVoices();

    Pictures::Output output(folder);
    for (const QString look : { "light", "dark" })
        for (const BarState& state : barStates())
            drawBar(state, look, folder, output);
    return output.close();
}
