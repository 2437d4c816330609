/*
 * Holds one state for the engine that reads and one for the engine that takes dictation, plus the
 * progress of a running setup, and announces changes to them. Calls that prepare or install, the
 * callbacks of TTSClient and the download notification write through change, which stores the
 * value under the lock and then posts from the main thread; prepareReading has one direct write
 * besides. Readers get copies made under the same lock, so they may be called while another thread
 * blocks in a preparation.
 */
#include "engine/Supervisor.h"

#include <utility>

#include "engine/TTSClient.h"
#include "engine/VoiceCatalog.h"
#include "foundation/text/L10n.h"
#include "platform/system/Load.h"
#include "platform/tasks/MainLoop.h"
#include "platform/tasks/Notifications.h"
#include "recognition/WhisperEngine.h"
#include "recognition/WhisperModel.h"

namespace {

QString whyThereIsNoModel()
{
    const DownloadState model = WhisperModel::state();
    if (model.isComing())
        return L("Dictation's speech model is still downloading (%d%%). Try again in a minute.", model.percent());
    return model.problem.value_or(L("Speech model not installed — run first-time setup"));
}

}

Supervisor& Supervisor::shared()
{
    // Deliberately not deleted: the callbacks set in the constructor hold a plain pointer to this
    // object until the process ends.
    static Supervisor& supervisor = *new Supervisor;
    return supervisor;
}

// m_download is declared last, so the observation starts when the mutex, states and queues that
// downloadChanged uses exist, and it is destroyed before them.
Supervisor::Supervisor()
    : m_whisper(std::make_unique<WhisperEngine>())
    , m_smallWhisper(std::make_unique<WhisperEngine>(WhisperModel::Size::Small))
    , m_work("com.quorvane.supervisor")
    , m_download(platform::observe(WhisperModel::kDownloadChanged, [this] { downloadChanged(); }))
{
    TTSClient::onStatus = [this](const EngineState& state) { change(m_reading, state); };
    TTSClient::onInstallProgress = [this](const auto& progress) { change(m_installProgress, progress); };
}

// Defined here because the header only forward-declares WhisperEngine, and unique_ptr needs the
// complete type to delete it.
Supervisor::~Supervisor() = default;

template <typename Value> void Supervisor::change(Value& field, const Value& value)
{
    {
        const std::lock_guard lock(m_mutex);
        // An equal value ends here without a post, so repeated reports of the same state or
        // progress wake no listeners.
        if (field == value)
            return;
        field = value;
    }
    // Posted after the lock is released: a listener will usually call reading() or dictation(),
    // which take this non-recursive mutex.
    platform::onMain([this] { platform::post(kEngineStateChanged, this); });
}

EngineState Supervisor::reading() const
{
    const std::lock_guard lock(m_mutex);
    return m_reading;
}

EngineState Supervisor::dictation() const
{
    const std::lock_guard lock(m_mutex);
    return m_dictation;
}

std::optional<InstallProgress> Supervisor::installProgress() const
{
    const std::lock_guard lock(m_mutex);
    return m_installProgress;
}

std::optional<QString> Supervisor::statusLine() const
{
    const EngineState reading = this->reading();
    const EngineState dictation = this->dictation();
    // Reading has precedence unless dictation alone has failed. With both failed, the reading
    // message is shown; with reading fine but without a message, whatever dictation has to say is.
    const bool dictationFirst = dictation.isFailed() && !reading.isFailed();
    return dictationFirst || !reading.message() ? dictation.message() : reading.message();
}

bool Supervisor::isInstalled() const
{
    return voices().isThere() && WhisperModel::isInstalled();
}

DownloadState Supervisor::voices() const
{
    if (TTSClient::isInstalled() && TTSClient::isSetupComplete())
        return {};
    const std::optional<InstallProgress> progress = installProgress();
    // Installing is set before the first progress arrives, so until then the voices count as
    // coming with a fraction of 0 rather than as missing.
    const bool areComing = progress || reading().kind == EngineState::Kind::Installing;
    return areComing ? DownloadState::coming(progress ? progress->fraction : 0)
                     : DownloadState::missing(TTSClient::setupProblem());
}

bool Supervisor::install()
{
    change(m_reading, EngineState::installing(L("First run — installing the engine, a few minutes…")));
    const bool installed = TTSClient::install();
    change(m_reading, EngineState::idle());     // also after a failure: the system's voices read
    // True needs more than the engine's own setup: isInstalled also asks for all engine voices and
    // the speech model.
    return installed && isInstalled();
}

bool Supervisor::prepareReading()
{
    if (!TTSClient::ensureRunning()) {
        // The reason is on its way to the main thread. Until it is there, the state tells at least of a failure.
        const std::lock_guard lock(m_mutex);
        // Written directly because the lock is held here and change would lock it again. A failure
        // already stored stays, since its message may be the more exact one.
        if (!m_reading.isFailed())
            m_reading = EngineState::failed(L("Voice engine did not start"));
        return false;
    }
    change(m_reading, EngineState::ready());
    // The catalog may only be refreshed on the main thread, while this method runs on another.
    platform::onMain([] { VoiceCatalog::shared().refreshIfMissingEngineVoices(); });
    return true;
}

bool Supervisor::hasDictationModel()
{
    // A model that is already loaded is enough, even if its file is not found.
    if (m_whisper->isWarm() || WhisperModel::isInstalled())
        return true;
    change(m_dictation, EngineState::failed(whyThereIsNoModel()));
    return false;
}

bool Supervisor::prepareDictation()
{
    if (!hasDictationModel())
        return false;
    if (!m_whisper->isWarm())
        change(m_dictation, EngineState::warming(L("Loading the speech model…")));
    // Also called when the engine is warm, so that a failure left in the state gives way to ready.
    const std::optional<WhisperEngine::Failure> failure = m_whisper->warm();
    change(m_dictation, failure ? EngineState::failed(failure->localizedDescription()) : EngineState::ready());
    return !failure;
}

// A failure may be that the model was missing. It is told anew while that is still so, and goes when the model is
// there.
void Supervisor::downloadChanged()
{
    speedUpDictation();
    if (dictation().isFailed())
        change(
            m_dictation, WhisperModel::isInstalled() ? EngineState::idle() : EngineState::failed(whyThereIsNoModel()));
}

void Supervisor::prewarmDictation()
{
    // Checked before queueing, so that a missing model does not turn a mere prewarming into a
    // visible failure.
    if (!m_whisper->isWarm() && WhisperModel::isInstalled())
        m_work.async([this] { prepareDictation(); });
}

void Supervisor::speedUpDictation()
{
    platform::expectMainThread();
    // The order matters: the flag is set only once the model is installed. Otherwise the first
    // notification of a download would use up the single try.
    if (!WhisperModel::isInstalled() || std::exchange(m_isSpedUp, true))
        return;
    m_speedingUp.async([this] {
        platform::giveWay();
        m_whisper->speedUp();
    });
}

void Supervisor::shutdown()
{
    m_whisper->unload();
    m_smallWhisper->unload();
    change(m_dictation, EngineState::idle());
}
