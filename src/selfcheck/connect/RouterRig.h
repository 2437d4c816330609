#pragma once

#include "connect/sessions/ConnectRouter.h"
#include "foundation/text/TimedText.h"
#include "selfcheck/connect/ConnectChecks.h"

// The checks of sessions: a real router without a socket, an engine or sound. Everything happens inside the call.
namespace ConnectTestsB {

using namespace ConnectChecks;

// Its sentences, trimmed, are (0, 20) and (22, 25).
inline const QString kFixture = QStringLiteral("Revenue reached $5B.\n\nNext year looks brighter.");
inline const std::set<QString> kAllCaps { "word-events", "sentence-events", "progress" };

// Notes what it is asked to do, and plays only when a check says so.
struct FakePlayback final : ConnectPlayback {
    std::vector<Sentence> held;
    std::vector<LanguagePref> declared;
    std::optional<LanguagePref> heldVoice;
    size_t current = 0;
    bool playing = false;
    bool seekResult = true;
    std::optional<qsizetype> startedAt;
    QStringList calls;

    // The moment at which a sentence's sound begins.
    void play(TextRange sentence);

    bool isPlaying() const override { return playing; }
    const std::vector<Sentence>& sentences() const override { return held; }
    size_t currentSentenceIndex() const override { return current; }
    const std::vector<LanguagePref>& languages() const override { return declared; }
    const std::optional<LanguagePref>& sharedVoice() const override { return heldVoice; }

    void start(qsizetype offset) override;
    void pause() override;
    void resume() override { calls += "resume"; }
    bool seek(qsizetype offset) override;
    void skipToEnd() override { calls += "skipToEnd"; }
    void setSpeed(double speed) override;
    void setLanguages(const std::vector<LanguagePref>& languages) override;
    void extend(const std::vector<Sentence>& sentences) override;
    void finishAppending() override { calls += "finishAppending"; }
    void stop() override;
    void deleteAudio() override { calls += "deleteAudio"; }
};

struct FakeHost final : ConnectReadingHost {
    bool launched = true;
    bool panelReads = false;
    int stopped = 0;     // times that the panel's reading was
    std::vector<bool> speaking;
    std::vector<LanguagePref> languages { { "en-US", Provider::Kokoro, "af_heart" } };
    double speed = 1;
    QStringList savedVoices;
    std::vector<double> savedSpeeds;
    std::function<std::optional<LanguagePref>(const QString&)> resolve;     // what a saved voice changes

    bool isLaunched() const override { return launched; }
    bool panelIsReading() const override { return panelReads; }
    void stopPanelReading() override;
    void connectSpeaking(bool on) override { speaking.push_back(on); }
    ReaderPrefs readerPrefs() const override { return { "af_heart", speed, languages }; }
    void fallbackRead() override { }
    void saveVoice(const QString& id) override;
    void saveSpeed(double chosen) override { savedSpeeds.push_back(speed = chosen); }
};

using Conn = std::shared_ptr<ConnectConnection>;

struct Rig {
    Rig();

    FakeHost host;
    FakeHotkey hotkey;
    ConnectRouter router;
    std::vector<std::shared_ptr<FakePlayback>> playbacks;     // all that the router made

    // As the server hands it over; gives what that connection was sent meanwhile.
    Messages send(const Conn& connection, const ConnectMessage& message);

    FakePlayback& playback() const { return *playbacks.at(playbacks.size() - 1); }     // the latest
    QString liveId() const;     // empty without a live session
};

// An admitted client without a socket.
Conn conn(int id, const QString& name = "Test", const std::set<QString>& capabilities = kAllCaps);

Messages sent(const Conn& connection, size_t from = 0);
ConnectMessage last(const Conn& connection);     // empty when it was sent nothing

// Words as the speech engine times them, 0.3 s apart.
std::vector<TimedText> tokens(const QStringList& words);

}
