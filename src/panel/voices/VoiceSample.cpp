/*
 * Synthesizes a spoken introduction in the background and plays it on the main thread. play() ends
 * the earlier sample, hands copies of its arguments and a stop token to the queue, and gets the
 * audio back on the main thread, where the player is made. The player, the ended callback and the
 * stop source are shared by all callers, which is why one sample at a time is the limit.
 */
#include "panel/voices/VoiceSample.h"

#include <memory>
#include <stop_token>
#include <utility>

#include <QHash>

#include "engine/Supervisor.h"
#include "foundation/Tell.h"
#include "platform/sound/AudioOutput.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/SerialQueue.h"
#include "platform/text/Unicode.h"
#include "reading/speech/RunSynthesizer.h"
#include "reading/speech/SpeechPlayer.h"

namespace {

struct Sentence {
    const char* language;
    const char* before;
    const char* after;
};
// Found by the language part of a code, so regions share a sentence. The name goes between the two
// halves; only the Hindi one has a %1, which text() fills in.
constexpr Sentence kSentences[] = {
    { "en", "Hi, I am ", ". I can read anything you want, right here on your computer." },
    { "ko", "안녕하세요, 저는 ", ". 원하는 글은 뭐든지, 바로 이 컴퓨터에서 읽어 드릴게요." },
    { "ja", "こんにちは、", "です。読みたいものは何でも、このコンピュータで読み上げます。" },
    { "zh", "你好，我是", "。你想听什么，我都能在这台电脑上为你朗读。" },
    { "es", "Hola, soy ", ". Puedo leer lo que quieras, aquí mismo en tu computadora." },
    { "fr", "Bonjour, je suis ", ". Je peux lire tout ce que vous voulez, directement sur votre ordinateur." },
    { "de", "Hallo, ich bin ", ". Ich lese dir alles vor, was du willst, direkt auf deinem Computer." },
    { "it", "Ciao, sono ", ". Posso leggere tutto quello che vuoi, qui sul tuo computer." },
    { "pt", "Olá, eu sou ", ". Posso ler o que você quiser, aqui mesmo no seu computador." },
    { "hi", "नमस्ते, मैं ", " हूँ। आप जो चाहें, मैं इसी कंप्यूटर पर पढ़कर सुना %1 हूँ।" },
    { "ru", "Привет, я ", ". Я прочитаю всё, что захотите, прямо на вашем компьютере." },
};

const QHash<QString, QString>& koreanNames()
{
    static const QHash<QString, QString> names {
        { "Aria", "아리아" },
        { "Luna", "루나" },
        { "Mira", "미라" },
        { "Iris", "아이리스" },
        { "Wren", "렌" },
        { "Yuna", "유나" },
        { "Kai", "카이" },
        { "Milo", "마일로" },
        { "Theo", "테오" },
        { "Rune", "룬" },
        { "Bram", "브람" },
    };
    return names;
}

// The name with "is": its form depends on whether the last syllable ends in a consonant.
QString koreanIntroduction(const QString& name)
{
    const QString korean = koreanNames().value(name, name);
    const char16_t last = korean.isEmpty() ? u' ' : korean.back().unicode();
    // Hangul syllables stand in groups of 28, the first of each without a final consonant. 나 is
    // 1176 past the start, remainder 0, so 유나 gets "예요"; 렌 is 3084 past it, remainder 4, and gets
    // "이에요". A name that ends in another script gets "예요".
    const bool endsInConsonant = last >= 0xAC00 && last <= 0xD7A3 && (last - 0xAC00) % 28 != 0;
    return korean + (endsInConsonant ? "이에요" : "예요");
}

std::unique_ptr<SpeechPlayer> player;
std::function<void()> onEnded;
std::stop_source loading;

bool start(platform::Sound sound, const std::function<void()>& ended)
{
    player = std::make_unique<SpeechPlayer>(std::move(sound));
    // A sample heard to its end takes the same way as a stopped one, so `ended` is told in both
    // cases.
    player->onFinish = VoiceSample::stop;
    if (!player->play())
        return false;
    // Set only once the sound plays, so a failed start is reported by `done` alone.
    onEnded = ended;
    return true;
}

}

QString VoiceSample::text(const QString& code, const QString& name, const QString& gender)
{
    const QString spoken = ProviderRegistry::languagePart(code);
    for (const auto& [language, before, after] : kSentences) {
        if (spoken != QLatin1String(language))
            continue;
        const QString who = spoken == "ko" ? koreanIntroduction(name) : name;
        QString rest = after;
        // The verb agrees with the speaker's gender; an empty gender gets the feminine form.
        if (spoken == "hi")
            rest = rest.arg(gender == "Male" ? "सकता" : "सकती");
        return before + who + rest;
    }
    return platform::unicode::localeName(code, code).value_or(ProviderRegistry::displayName(code));     // in itself
}

void VoiceSample::play(
    const VoiceOption& voice, const QString& code, std::function<void(bool playing)> done, std::function<void()> ended)
{
    platform::expectMainThread();
    // Also puts a fresh stop source in place, so the token taken below is not already stopped.
    stop();
    platform::inBackground([voice, code, done = std::move(done), ended = std::move(ended), stop = loading.get_token()] {
        if (voice.provider != Provider::Apple)
            Supervisor::shared().prepareReading();     // a failure shows when nothing can be rendered
        const LanguagePref language { code, voice.provider, voice.id };
        std::optional<AudioRun> run =
            RunSynthesizer::synthesize(text(code, voice.name, voice.gender), 0, language, false, stop);
        platform::AudioOutput::prepare();
        platform::onMain([run = std::move(run), done, ended, stop]() mutable {
            // stop() runs on this thread too, so it cannot come between the check and the start.
            // The audio is moved only when both checks before it hold.
            done(run && !stop.stop_requested() && start(std::move(run->sound), ended));
        });
    });
}

void VoiceSample::stop()
{
    platform::expectMainThread();
    // A sample that is still loading sees the request through its token and later reports false to
    // `done`.
    std::exchange(loading, {}).request_stop();
    player.reset();
    // Taken out before the call, so it is told once, and a callback that calls stop() or play()
    // again finds the state already cleared.
    tell(std::exchange(onEnded, nullptr));
}

bool VoiceSample::isPlaying()
{
    return player && player->isPlaying();
}
