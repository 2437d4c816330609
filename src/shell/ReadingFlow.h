#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QDateTime>

#include "foundation/Prefs.h"
#include "reading/Markdown.h"

class OverlayPanel;
class Reader;

// The panel's reading: takes a text from the user's selection, the clipboard or anywhere, shows it and reads it, and
// answers the panel's controls.
class ReadingFlow {
public:
    // `settings` gives the settings as they count for readings now.
    ReadingFlow(OverlayPanel& panel, std::function<Prefs()> settings);
    ~ReadingFlow();

    std::function<void()> onHeard;     // sound began
    std::function<void()> onChange;     // it plays, pauses or has ended

    void readSelection();
    void readClipboard();
    void read(const QString& text);

    // Stops and forgets the reading; its sound is deleted.
    void end();

    bool isReading() const;
    bool isPlaying() const;

    void togglePlaying();
    void skip(int sentences);
    void seek(qsizetype displayedIndex);
    void readAs(const std::optional<QString>& code);

    // The settings changed.
    void applySpeed();
    void applyLanguages();
    void renderAgain();

    void showStatus();
    void fillBar();

private:
    void connect(Reader& reader);
    void playing(bool on);
    void finished();
    void lightWord();
    void lightSentence();

    OverlayPanel& m_panel;
    const std::function<Prefs()> m_settings;
    QString m_source;
    CleanedText m_cleaned;
    std::unique_ptr<Reader> m_reader;
    std::optional<QString> m_readAs;     // chosen in the panel; lasts until it is changed there
    std::optional<TextRange> m_word;     // that is heard, in the spoken text
    std::optional<TextRange> m_sentence;
    std::optional<QString> m_note;     // what went wrong
    bool m_heard = false;
    bool m_finished = false;
};
