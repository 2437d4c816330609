#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QString>

#include "foundation/settings/Prefs.h"
#include "reading/language/Sentence.h"

// A reading as a connected application drives it. Main thread only; ranges and offsets count in the whole text.
class ConnectPlayback {
public:
    virtual ~ConnectPlayback() = default;

    std::function<void(bool playing)> onState;
    std::function<void(std::optional<TextRange>)> onSentence;     // none when the reading stops or ends
    std::function<void(TextRange, size_t sentence, size_t word)> onTimedWord;
    std::function<void()> onWaitingForText;     // all text so far was heard, more is expected
    std::function<void()> onFinish;
    std::function<void(const QString& message)> onError;

    bool expectsMore = false;     // further sentences may still be appended

    virtual bool isPlaying() const = 0;
    virtual const std::vector<Sentence>& sentences() const = 0;
    virtual size_t currentSentenceIndex() const = 0;
    virtual const std::vector<LanguagePref>& languages() const = 0;
    virtual const std::optional<LanguagePref>& sharedVoice() const = 0;     // held for the whole reading

    virtual void start(qsizetype offset) = 0;
    virtual void pause() = 0;
    virtual void resume() = 0;
    virtual bool seek(qsizetype offset) = 0;     // false past the last word
    virtual void skipToEnd() = 0;
    virtual void setSpeed(double speed) = 0;
    virtual void setLanguages(const std::vector<LanguagePref>& languages) = 0;
    virtual void extend(const std::vector<Sentence>& sentences) = 0;
    virtual void finishAppending() = 0;
    virtual void stop() = 0;
    virtual void deleteAudio() = 0;
};
