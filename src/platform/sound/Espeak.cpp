/*
 * Talks to a helper process over a local connection. A request goes out as raw bytes, and the
 * answer comes back as frames, a head with kind and size followed by a body, until one of the kind
 * `Done`. `Helper` runs this exchange and starts the process when needed, while `listVoices` and
 * `say` build the request and collect the frames. There is one helper without a lock of its own,
 * so both have to run on `queue()`, where one exchange ends before the next begins.
 */
#include "platform/sound/Espeak.h"

#include <cstring>
#include <functional>
#include <memory>

#include "platform/system/Bundle.h"
#include "platform/system/LocalConnection.h"
#include "platform/system/Processes.h"

namespace platform::espeak {

namespace {

using wire::Frame;

constexpr int kLongestSilence = 4;     // seconds; it sends some sound every few milliseconds
constexpr uint32_t kLargestFrame = 1 << 20;
// Half an hour at 22050 samples a second, or 39,690,000 samples.
constexpr size_t kMostSamples = 22050 * 60 * 30;     // far more than any sentence takes

template <typename Value> QByteArray bytes(const Value& value)
{
    return { reinterpret_cast<const char*>(&value), sizeof value };
}

template <typename Value> Value fromBytes(const QByteArray& bytes)
{
    Value value {};
    // Bytes missing from a short body stay zero, and those beyond the value are ignored.
    std::memcpy(&value, bytes.constData(), std::min(sizeof value, size_t(bytes.size())));
    return value;
}

class Helper {
public:
    // False ends the exchange as a failure.
    using Take = std::function<bool(Frame::Kind, const QByteArray&)>;

    std::optional<Failure> ask(const QByteArray& request, const Take& take)
    {
        if (!m_process || !m_process->isRunning())
            start();
        if (!m_process)
            return Failure { "the voice helper cannot be started" };
        if (exchange(request, take))
            return std::nullopt;
        // Asked before the kill, which would make a helper that hangs look like one that ended.
        // The helper is replaced even if it was `take` that gave up, because the rest of its
        // answer would be read as the reply to the next request.
        const std::optional<int> status = m_process->waitForExit(0.2);
        m_process->kill();
        start();
        return Failure { status ? QString("the voice helper ended with status %1").arg(*status)
                                : QString("the voice helper hung") };
    }

private:
    void start()
    {
        m_process.reset();
        auto ends = LocalConnection::pair();
        if (!ends)
            return;
        ChildProcess::Options options;
        options.input = ends->second.descriptor();
        m_process = ChildProcess::start(bundle::helper("quorvane-voices"), {}, options);
        m_connection.emplace(std::move(ends->first));
        m_connection->setTimeout(kLongestSilence);
    }

    bool exchange(const QByteArray& request, const Take& take)
    {
        if (!m_connection->send(request))
            return false;
        while (const std::optional<QByteArray> head = m_connection->receive(sizeof(Frame))) {
            const auto frame = fromBytes<Frame>(*head);
            // The size is checked before the body is received, so that a wrong head cannot ask for
            // more than 1 MiB.
            const auto body = frame.size <= kLargestFrame ? m_connection->receive(frame.size) : std::nullopt;
            // `Done` goes to `take` as well, before the exchange ends, since its body may carry
            // something.
            if (!body || !take(frame.kind, *body))
                return false;
            if (frame.kind == Frame::Kind::Done)
                return true;
        }
        return false;
    }

    std::unique_ptr<ChildProcess> m_process;
    std::optional<LocalConnection> m_connection;
};

Helper& helper()
{
    static Helper& one = *new Helper;
    return one;
}

}

// Never destroyed: speech may still run when the process ends, and the helper ends with the thread that started it.
SerialQueue& queue()
{
    static SerialQueue& queue = *new SerialQueue("speech");
    return queue;
}

std::variant<std::vector<Voice>, Failure> listVoices()
{
    std::vector<Voice> voices;
    const auto failure = helper().ask(bytes(wire::Request()), [&](Frame::Kind kind, const QByteArray& body) {
        // The body is a list of texts with a null character between them: native name, name, then
        // one or more languages. With fewer than three the voice is left out.
        const QStringList fields = QString::fromUtf8(body).split(QChar::Null, Qt::SkipEmptyParts);
        if (kind == Frame::Kind::Voice && fields.size() > 2)
            voices.push_back({ fields[0].toUtf8(), fields[1].trimmed(), fields.mid(2) });
        return true;
    });
    if (failure)
        return *failure;
    return voices;
}

std::variant<Speech, Failure> say(
    const QString& text, const QByteArray& nativeName, int wordsPerMinute, bool endsWithPause)
{
    const QByteArray encoded = text.toUtf8();
    // The sizes tell where the name ends and the text begins, and count UTF-8 bytes, not
    // characters: "é" is 2.
    const wire::Request request { wire::Request::Kind::Speak, wordsPerMinute, endsWithPause,
        uint32_t(nativeName.size()), uint32_t(encoded.size()) };
    Speech speech;
    const auto failure =
        helper().ask(bytes(request) + nativeName + encoded, [&](Frame::Kind kind, const QByteArray& body) {
            if (kind == Frame::Kind::Samples) {
                const auto* samples = reinterpret_cast<const int16_t*>(body.constData());
                speech.samples.insert(speech.samples.end(), samples, samples + body.size() / 2);
            } else if (kind == Frame::Kind::Word) {
                speech.words.push_back(fromBytes<wire::Word>(body));
            } else {
                // Kinds other than samples and words end up here, `Done` among them, and their
                // body is read as the sample rate. An empty body gives 0, which is reported below
                // as a voice that cannot be loaded.
                speech.sampleRate = fromBytes<int32_t>(body);
            }
            // False makes `ask` fail and replace the helper, so a voice that never stops cannot
            // fill the memory.
            return speech.samples.size() <= kMostSamples;
        });
    if (failure)
        return *failure;
    if (speech.sampleRate <= 0)
        return Failure { "the voice cannot be loaded" };
    return speech;
}

}
