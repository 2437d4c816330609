#pragma once

#include <memory>
#include <optional>

#include "reading/Reader.h"
#include "reading/markdown/Markdown.h"
#include "shell/state/LiveSettings.h"
#include "shell/state/LiveState.h"

class OverlayPanel;

// The panel's reading: takes a text from the user's selection, the clipboard or anywhere, shows it and reads it, and
// answers the panel's controls.
class ReadingFlow {
public:
    ReadingFlow(OverlayPanel& panel, LiveSettings& settings, LiveState& state);
    ~ReadingFlow();

    void readSelection();
    void readClipboard();
    void read(const QString& text);

    // Stops and forgets the reading; its sound is deleted.
    void end();

    bool isReading() const;
    bool isPlaying() const;
    QString spokenText() const { return m_reader ? m_cleaned.spoken : QString(); }

    // For a take: `pause` says whether there was something to pause, and the note is its failure.
    bool pause();
    void resume();
    void showNote(const QString& note);

    void togglePlaying();
    void skip(int sentences);
    void seek(qsizetype displayedIndex);
    void readAs(const std::optional<QString>& code);

private:
    void startReader();
    void applySpeed();
    void applyLanguages();
    void renderAgain();
    void showStatus();
    void fillBar();
    void publish();
    void connect(Reader& reader);
    void playing(bool on);
    void finished();
    void lightWord();
    void lightSentence();

    OverlayPanel& m_panel;
    LiveSettings& m_settings;
    LiveState& m_state;
    QString m_source;
    bool m_rendersMarkdown = true;     // as when the reading began: its spoken text depends on it
    CleanedText m_cleaned;
    std::unique_ptr<Reader> m_reader;
    std::optional<QString> m_readAs;     // chosen in the panel; lasts until it is changed there
    std::optional<TextRange> m_word;     // the word that is heard; a range of the spoken text
    std::optional<TextRange> m_sentence;
    std::optional<QString> m_note;     // what went wrong
    Reader::Silence m_silence = Reader::Silence::None;
    bool m_heard = false;
    platform::Observations m_observations;
};
