#include "platform/sound/Microphone.h"

#include <optional>

#include <QDeadlineTimer>

#include "platform/sound/PulseServer.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"

namespace platform::microphone {

namespace {

constexpr int kPatience = 250;     // milliseconds, for the first answer of a connection

// Follows the sound server's inputs. All of it is guarded by the server's lock.
class Watch {
public:
    static Watch& shared()
    {
        static Watch& watch = *new Watch;
        return watch;
    }

    bool isPresent()
    {
        std::optional<PulseServer::Lock> lock(std::in_place);
        if (!m_isFollowing && PulseServer::shared().readyContext())
            follow();
        const Signal answered = m_answered;
        const double patience = double(m_answerIsDue.remainingTime()) / 1000;
        lock.reset();
        answered.wait(patience);
        lock.emplace();
        return m_known && m_known->isPresent;
    }

private:
    struct Inputs {
        bool isPresent = false;
        QByteArray chosen;

        bool operator==(const Inputs&) const = default;
    };

    Watch()
    {
        const auto lookAtServer = [this] {
            const PulseServer::Lock lock;
            follow();
        };
        m_server = observe(kSoundServerChanged, lookAtServer);
        inBackground([lookAtServer] {
            PulseServer::shared().connect();
            lookAtServer();
        });
    }

    static Watch& watch(void* self) { return *static_cast<Watch*>(self); }

    static void forget(pa_operation* operation)
    {
        if (operation)
            pa_operation_unref(operation);
    }

    void follow()
    {
        pa_context* context = PulseServer::shared().readyContext();
        m_isFollowing = context != nullptr;
        if (!context)
            return found({});
        // That there is no input was said by another server, or there was no server: the answer of this one is awaited.
        if (m_known && !m_known->isPresent && m_answered.wait(0)) {
            m_answered = Signal();
            m_answerIsDue.setRemainingTime(kPatience);
        }
        pa_context_set_subscribe_callback(
            context,
            [](pa_context* from, pa_subscription_event_type_t, uint32_t, void* self) { watch(self).ask(from); }, this);
        forget(pa_context_subscribe(context,
            pa_subscription_mask_t(PA_SUBSCRIPTION_MASK_SOURCE | PA_SUBSCRIPTION_MASK_SERVER), nullptr, nullptr));
        ask(context);
    }

    // Answers come in the order of the questions. What the speakers play is listed as an input too, and is left out.
    void ask(pa_context* context)
    {
        const auto onServer = [](pa_context*, const pa_server_info* server, void* self) {
            watch(self).m_listed = { false, server ? server->default_source_name : nullptr };
        };
        const auto onSource = [](pa_context*, const pa_source_info* source, int, void* self) {
            if (source)
                watch(self).m_listed.isPresent |= source->monitor_of_sink == PA_INVALID_INDEX;
            else
                watch(self).found(watch(self).m_listed);
        };
        forget(pa_context_get_server_info(context, onServer, this));
        forget(pa_context_get_source_info_list(context, onSource, this));
    }

    void found(const Inputs& inputs)
    {
        // The first answer is no change for those who still wait for it.
        const bool wasWaitedFor = !m_known && !m_answerIsDue.hasExpired();
        if (std::exchange(m_known, inputs) != inputs && !wasWaitedFor)
            onMain([] { post(kChanged); });
        m_answered.raise();
    }

    std::optional<Inputs> m_known;
    Inputs m_listed;
    Signal m_answered;
    QDeadlineTimer m_answerIsDue { kPatience };
    bool m_isFollowing = false;
    Observation m_server;
};

}

void prepare()
{
    Watch::shared();
}

bool isPresent()
{
    return Watch::shared().isPresent();
}

}
