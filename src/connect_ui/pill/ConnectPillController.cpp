#include "connect_ui/pill/ConnectPillController.h"

#include <utility>

#include "connect/server/ConnectStore.h"
#include "connect_ui/pill/ConnectPillWindow.h"
#include "engine/VoiceCatalog.h"

ConnectPillController::ConnectPillController()
    : isEnabled([] { return ConnectStore::shared().settings().showControls; })
    , makeDisplay([this] { return std::make_shared<ConnectPillWindow>(*this); })
    , voiceOptions([](const LanguagePref& language, bool onlyLanguage) {
        return VoiceCatalog::shared().pickerOptions(language, onlyLanguage);
    })
{
}

void ConnectPillController::attach(ConnectRouter& router)
{
    m_router = &router;
    router.onSessionStart = m_lifetime.guard([this](ConnectSessionController& session) { track(session); });
    m_settingsObservation = platform::observe(ConnectStore::kDidChangeSettings, [this] { settingsChanged(); });
}

void ConnectPillController::track(ConnectSessionController& session)
{
    m_session = session.weak_from_this();
    session.onChange = m_lifetime.guard([this](ConnectSessionController& changed) { sessionChanged(changed); });
    sessionChanged(session);
}

void ConnectPillController::sessionChanged(ConnectSessionController& session)
{
    if (&session != m_session.lock().get())
        return;
    const std::optional<ConnectPillModel> before = std::exchange(m_model, ConnectPillModel::of(session));
    if (m_model->live() && !isEnabled())
        return hideNow();
    if (m_isShown && m_model != before)
        m_display->update(*m_model);
    if (!m_model->live()) {
        if (m_isShown && !m_hideTimer)
            m_hideTimer = schedule(hideDelay, [this] { hideNow(); });
        return;
    }
    m_hideTimer.reset();
    if (std::exchange(m_isShown, true))
        return;
    if (!m_display)
        m_display = makeDisplay();
    m_display->show(*m_model);
}

void ConnectPillController::hideNow()
{
    m_hideTimer.reset();
    if (std::exchange(m_isShown, false))
        m_display->hide();
}

void ConnectPillController::settingsChanged()
{
    if (const ConnectRouter::Session session = liveSession())
        sessionChanged(*session);
    else
        hideNow();
}

ConnectRouter::Session ConnectPillController::liveSession() const
{
    const ConnectRouter::Session session = m_session.lock();
    return session && session == m_router->activeSession() ? session : nullptr;
}

void ConnectPillController::playPause()
{
    if (liveSession())
        m_router->toggleActive();
}

void ConnectPillController::previous()
{
    if (liveSession())
        m_router->skipActiveSentence(-1);
}

void ConnectPillController::next()
{
    if (liveSession())
        m_router->skipActiveSentence(1);
}

void ConnectPillController::setRate(double rate)
{
    if (liveSession())
        m_router->setActiveRate(rate);
}

void ConnectPillController::setVoice(const QString& id)
{
    if (liveSession())
        m_router->setActiveVoice(id);
}

void ConnectPillController::stop()
{
    if (liveSession())
        m_router->stopActive();
}

std::optional<ConnectVoiceChoices> ConnectPillController::voiceChoices() const
{
    const ConnectRouter::Session session = liveSession();
    const std::optional<LanguagePref> language = session ? session->voiceLanguage() : std::nullopt;
    if (!language)
        return std::nullopt;
    const bool isOnly = session->languages().size() == 1;
    const std::vector<VoiceOption> voices = voiceOptions(*language, isOnly);
    if (voices.empty())
        return std::nullopt;
    return ConnectVoiceChoices { ProviderRegistry::sections(voices), language->voice,
        isOnly ? std::nullopt : std::optional(ProviderRegistry::shortName(language->code)) };
}
