#pragma once

#include <memory>

#include "recognition/SpeechStream.h"

// Recognises one take while it is spoken, in several languages at once, with the small speech model. It works on a
// thread that all recognisers share, and calls back there.
class LiveRecognizer {
public:
    struct Language {
        QString code;     // one that the model knows
        QStringList vocabulary;
    };

    // After `onFailure` it hears nothing more.
    LiveRecognizer(const std::vector<Language>& languages, SpeechStream::Report onWords,
        std::function<void(const QString& reason)> onFailure);

    // Does not wait for the model, and nothing is called back afterwards.
    ~LiveRecognizer();

    // The next samples of the take. Any thread; never waits for the model.
    void accept(std::span<const float> samples);

private:
    class Work;
    const std::shared_ptr<Work> m_work;
};
