/*
 * Parses a text into a displayed and a spoken form and drives a Reader through the spoken one
 * while the panel shows the other. The reader's callbacks store word, sentence, note and silence
 * in members, and the panel is updated from these, with ranges translated from spoken to displayed
 * text. publish() brings the panel's button, its status and the program's state up to date after
 * an action. A finished reader is kept so that Play can begin again; end() drops it.
 */
#include "shell/panel/ReadingFlow.h"

#include <algorithm>
#include <utility>

#include "engine/Supervisor.h"
#include "engine/VoiceMenus.h"
#include "foundation/History.h"
#include "foundation/Log.h"
#include "foundation/Selection.h"
#include "panel/window/OverlayPanel.h"
#include "platform/desktop/Clipboard.h"
#include "platform/sound/Beep.h"
#include "reading/language/Splitter.h"
#include "reading/markdown/MDStyle.h"

ReadingFlow::ReadingFlow(OverlayPanel& panel, LiveSettings& settings, LiveState& state)
    : m_panel(panel)
    , m_settings(settings)
    , m_state(state)
{
    const Watched<Prefs>& prefs = settings.forReading();
    m_observations = {
        prefs.observe([this] { applySpeed(); }, &Prefs::speed),
        prefs.observe([this] { applyLanguages(); }, &Prefs::languages),
        prefs.observe([this] { renderAgain(); }, &Prefs::textScale),
        platform::observe(kEngineStateChanged, [this] { showStatus(); }),
    };
}

ReadingFlow::~ReadingFlow() = default;

void ReadingFlow::readSelection()
{
    if (Selection::isCapturing())
        return;     // the user asks again while the first answer is still being found
    const std::optional<QString> selected = Selection::capture();
    // No selection and an empty one are treated alike: the clipboard is read instead.
    if (selected && !selected->isEmpty())
        read(*selected);
    else
        readClipboard();
}

void ReadingFlow::readClipboard()
{
    // Text of nothing but white space counts as empty. It only beeps, and a reading that runs goes
    // on, because it is read() that ends it.
    const QString text = platform::Clipboard::general().text().value_or(QString()).trimmed();
    if (text.isEmpty())
        platform::beep();
    else
        read(text);
}

void ReadingFlow::read(const QString& text)
{
    end();
    const Prefs prefs = *m_settings.forReading();
    m_source = text;
    m_rendersMarkdown = prefs.renderMarkdown;
    // Set before parsing, as in renderAgain(), so that the displayed text is made at this size.
    MDStyle::scale = prefs.textScale;
    m_cleaned = Markdown::parse(text, m_rendersMarkdown);
    HistoryStore::of(HistoryKind::Readings).add(text);

    m_panel.setMode(OverlayPanel::Mode::Reading, m_panel.isVisible());
    m_panel.setContent(m_cleaned.display);
    m_panel.setFollowing(prefs.followAlong);
    m_panel.selectSpeed(prefs.speed);
    m_panel.showOnActiveSpace(true, false);
    startReader();
}

// Begins at the top of the text that is already parsed. Both read() and Play after the end come
// here, so whatever the last reader left in note, silence and m_heard is cleared, and voice, speed
// and languages are taken from the settings anew.
void ReadingFlow::startReader()
{
    const Prefs& prefs = *m_settings.forReading();
    m_note.reset();
    m_silence = Reader::Silence::None;
    m_heard = false;
    m_reader = std::make_unique<Reader>(
        Splitter::sentences(m_cleaned.spoken), prefs.voice, prefs.speed, prefs.languages, m_readAs);
    // Callbacks are connected before start(), so that none of its reports is lost. fillBar() needs
    // the new reader to know whether the built-in voice is used.
    connect(*m_reader);
    fillBar();
    Log::write(QString("reading: started (%1 sentences)").arg(m_reader->sentences().size()));
    m_reader->start();
    publish();
}

void ReadingFlow::connect(Reader& reader)
{
    reader.onWord = [this](const std::optional<TextRange>& word) {
        m_word = word;
        lightWord();
    };
    reader.onSentence = [this](const std::optional<TextRange>& sentence) {
        m_sentence = sentence;
        lightSentence();
    };
    reader.onState = [this](bool on) { playing(on); };
    reader.onNote = [this](const QString& message) {
        m_note = message;
        showStatus();
    };
    // Copies the callback assigned just above, so it has to stay after it. Errors and notes are
    // shown alike.
    reader.onError = reader.onNote;
    reader.onSilence = [this](Reader::Silence silence) {
        m_silence = silence;
        showStatus();
    };
    reader.onFinish = [this] { finished(); };
}

void ReadingFlow::playing(bool on)
{
    // exchange() gives the old value, so the setting is written only the first time this reader
    // plays, not after each pause.
    if (on && !std::exchange(m_heard, true))
        m_settings.set(&Prefs::triedRead, true);
    publish();
}

void ReadingFlow::finished()
{
    m_reader->pause();     // a click on a word only chooses where Play begins
    // The empty case must be tested first, because all_of() is true for no sentences. An earlier
    // note is kept as the more exact one. If one of ten sentences failed, no general failure is
    // shown.
    const std::vector<Sentence>& sentences = m_reader->sentences();
    if (sentences.empty())
        platform::beep();     // the text is all markup
    else if (!m_note && std::ranges::all_of(sentences, &Sentence::failed))
        m_note = L("Speech synthesis failed.");
    Log::write("reading: finished");
    publish();
}

// Can be called without a reading. The sound is stopped before it is deleted, and the reader goes
// last. m_readAs stays for the next reading.
void ReadingFlow::end()
{
    if (m_reader) {
        m_reader->stop();
        m_reader->deleteAudio();
        m_reader.reset();
    }
    m_word.reset();
    m_sentence.reset();
    m_note.reset();
    m_silence = Reader::Silence::None;
    m_panel.highlight(std::nullopt);
    m_panel.highlightSentence(std::nullopt);
    publish();
}

// False for a finished reader too, although it still exists; readerOpen in the program's state
// stays true for that one.
bool ReadingFlow::isReading() const
{
    return m_reader && m_reader->isLive();
}

bool ReadingFlow::isPlaying() const
{
    return m_reader && m_reader->isPlaying();
}

bool ReadingFlow::pause()
{
    const bool isUnderway = isReading() && m_reader->isUnderway();
    if (isUnderway)
        togglePlaying();
    return isUnderway;
}

// The test for a live reading matters: togglePlaying() would start a finished one again from the
// top.
void ReadingFlow::resume()
{
    if (isReading() && !m_reader->isUnderway())
        togglePlaying();
}

void ReadingFlow::showNote(const QString& note)
{
    // Not stored in m_note, so the next showStatus() replaces it.
    if (m_reader)
        m_panel.setStatus(note);
}

void ReadingFlow::togglePlaying()
{
    if (!m_reader)
        return;
    if (!m_reader->isLive())
        return startReader();     // from the top, with the voices as they are now
    if (m_reader->isUnderway()) {
        m_reader->pause();
    } else {
        m_note.reset();
        m_reader->resume();
    }
    publish();
}

void ReadingFlow::skip(int sentences)
{
    if (m_reader)
        m_reader->skip(sentences);
    publish();
}

void ReadingFlow::seek(qsizetype displayedIndex)
{
    // A place in the displayed text may have no spoken counterpart, such as markup; then the
    // reading stays where it is.
    if (const auto spoken = m_cleaned.spokenIndex(displayedIndex); spoken && m_reader)
        m_reader->seek(*spoken);
    publish();
}

void ReadingFlow::readAs(const std::optional<QString>& code)
{
    m_readAs = code;
    if (m_reader)
        m_reader->setReadAs(code);
    fillBar();
    publish();
}

void ReadingFlow::applySpeed()
{
    const double speed = m_settings.forReading()->speed;
    if (m_reader)
        m_reader->setSpeed(speed);
    m_panel.selectSpeed(speed);
}

void ReadingFlow::applyLanguages()
{
    if (m_reader)
        m_reader->setLanguages(m_settings.forReading()->languages);
    fillBar();
    publish();
}

void ReadingFlow::renderAgain()
{
    MDStyle::scale = m_settings.forReading()->textScale;
    // The reader's ranges point into the spoken text, so it must come out as before. That is why
    // the markdown choice kept from the start is used and not the present setting.
    m_cleaned = Markdown::parse(m_source, m_rendersMarkdown);
    m_panel.setContent(m_cleaned.display);
    lightSentence();
    lightWord();     // also brings a paused reading's place back into view
}

void ReadingFlow::lightWord()
{
    m_panel.highlight(m_word ? m_cleaned.displayRange(*m_word) : std::nullopt);
}

void ReadingFlow::lightSentence()
{
    m_panel.highlightSentence(m_sentence ? m_cleaned.displaySpan(*m_sentence) : std::nullopt);
}

void ReadingFlow::publish()
{
    // The button follows isUnderway(), the same test by which togglePlaying() chooses between
    // pause and resume.
    m_panel.setPlaying(m_reader && m_reader->isUnderway());
    showStatus();
    m_state.change([this](ProgramState& state) {
        state.isReading = isReading();
        state.isPlaying = isPlaying();
        state.readerOpen = m_reader != nullptr;
    });
}

void ReadingFlow::showStatus()
{
    const bool isLate = m_silence == Reader::Silence::VoiceIsLate;
    // Waiting means that a live reading has not been heard yet or its voice is late, while the
    // engine has not failed. The engine's own message is preferred as the busy text; the general
    // one is used only for a late voice when the engine says nothing.
    const bool waiting = isReading() && (!m_heard || isLate) && !Supervisor::shared().reading().isFailed();
    const std::optional<QString> engine = Supervisor::shared().reading().message();
    if (waiting && !engine && isLate)
        m_panel.setBusy(L("Waiting for the voice…"));
    else
        m_panel.setBusy(waiting ? engine : std::nullopt);

    // The first that applies is shown: missing output, then the note, then the engine's message
    // unless it already stands as the busy text, then the word about the built-in voice. With none
    // of them the line is cleared.
    if (m_silence == Reader::Silence::NoOutput)
        m_panel.setStatus(L("No sound output found. Nothing can be heard."));
    else if (m_note)
        m_panel.setStatus(m_note);
    else if (engine && !waiting)
        m_panel.setStatus(engine);
    else if (m_reader && m_reader->usingBuiltInVoice())
        m_panel.setStatus(Supervisor::shared().voices().problem
                ? L("System voice for now. The natural voice is not installed yet.")
                : L("Apple voice for now. The natural voice is still downloading."));
    else
        m_panel.setStatus(std::nullopt);
}

void ReadingFlow::fillBar()
{
    const std::vector<LanguagePref> languages = m_settings.forReading()->languages;
    const auto shown = Reader::panelLanguage(m_cleaned.spoken, languages, m_readAs);
    // The language found without the user's choice, which the bar shows beside it. If an English
    // text is to be read as German, `shown` is German and `detected` English; without a choice
    // both are the same. If either is missing, the bar keeps what it had.
    const auto detected = m_readAs ? Reader::panelLanguage(m_cleaned.spoken, languages) : shown;
    if (!shown || !detected)
        return;
    const bool builtIn = m_reader && m_reader->usingBuiltInVoice();
    m_panel.setVoice(Reader::heard(*shown, builtIn).voice, ProviderRegistry::shortName(shown->code));
    m_panel.setReadAs(ProviderRegistry::readAsItems(languages), ProviderRegistry::shortName(detected->code), m_readAs);
}
