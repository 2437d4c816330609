/*
 * Runs one panel through its life on screen. A show stores the model and leaves the work to
 * appear() on the next turn, which builds or reuses the panel, places it and fades it in. A hide
 * starts the opposite fade, at whose end faded() hides the panel. Both directions share m_fade, so
 * m_fadingOut tells which end was reached.
 */
#include "connect_ui/pill/ConnectPillWindow.h"

#include <utility>

#include <QGuiApplication>
#include <QJsonArray>
#include <QMenu>
#include <QScreen>

#include "connect_ui/pill/ConnectPillPlacement.h"
#include "foundation/AppPaths.h"
#include "platform/desktop/Desktop.h"

namespace Placement = ConnectPillPlacement;

ConnectPillWindow::ConnectPillWindow(ConnectPillController& controller)
    : m_controller(controller)
{
    QObject::connect(&m_fade, &QVariantAnimation::valueChanged,
        [this](const QVariant& opacity) { m_panel->setWindowOpacity(opacity.toDouble()); });
    QObject::connect(&m_fade, &QVariantAnimation::finished, [this] { faded(); });

    // m_fade is the context object of these connections, so they end with this window, which is no
    // QObject itself.
    const auto keep = [this] { keepOnScreen(); };
    const auto watch = [this, keep](const QScreen* screen) {
        QObject::connect(screen, &QScreen::availableGeometryChanged, &m_fade, keep);
    };
    std::ranges::for_each(QGuiApplication::screens(), watch);
    QObject::connect(qApp, &QGuiApplication::screenAdded, &m_fade, watch);
    // Queued, so the clamp runs after the handlers of the removal have returned.
    QObject::connect(qApp, &QGuiApplication::screenRemoved, &m_fade, keep, Qt::QueuedConnection);
}

void ConnectPillWindow::makePanel()
{
    m_panel = std::make_unique<ConnectPillPanel>();
    m_language = L10n::language();

    ConnectPillView& view = *m_panel->pillView;
    view.onPlayPause = [this] { m_controller.playPause(); };
    view.onPrevious = [this] { m_controller.previous(); };
    view.onNext = [this] { m_controller.next(); };
    view.onStop = [this] { m_controller.stop(); };
    view.onRate = [this](double rate) { m_controller.setRate(rate); };
    view.onVoice = [this](const QString& voice) { m_controller.setVoice(voice); };
    view.voiceChoices = [this] { return m_controller.voiceChoices(); };
    view.onDragged = [this](const QPoint& corner) { m_panel->move(corner); };
    // Clamped first and saved after, so the remembered corner is the corrected one.
    view.onMoved = [this] {
        keepOnScreen();
        const QRectF frame = m_panel->frame();
        defaults().set(Placement::defaultsKey, QJsonArray { frame.x(), frame.y() });
    };
}

// On the next turn: the reading does not wait for its window.
void ConnectPillWindow::show(const ConnectPillModel& model)
{
    m_model = model;
    m_appearing = platform::after(0, [this] { appear(); });
}

void ConnectPillWindow::appear()
{
    if (!m_panel || m_language != L10n::language())
        makePanel();
    m_panel->pillView->apply(m_model);
    m_panel->fitToView();
    // The exchange stands first so that it runs in either case: a flag left set would make the end
    // of the fade-in hide the panel. A panel that is fully shown keeps its place.
    if (std::exchange(m_fadingOut, false) || !m_panel->isVisible())
        place();
    if (!m_panel->isVisible())
        m_panel->setWindowOpacity(0);
    fadeTo(1, 180);
    m_panel->show();
    m_panel->raise();
}

void ConnectPillWindow::update(const ConnectPillModel& model)
{
    // Stored without a panel too, so that a pending appear() shows the newest state.
    m_model = model;
    if (m_panel)
        m_panel->pillView->apply(model);
}

void ConnectPillWindow::hide()
{
    m_appearing.reset();
    if (!m_panel || !m_panel->isVisible())
        return;
    for (QMenu* menu : m_panel->findChildren<QMenu*>())
        menu->close();
    // Set before the fade, because fadeTo() may call faded() before it returns.
    m_fadingOut = true;
    fadeTo(0, 300);
}

// With neither a remembered corner nor a client screen the panel stays where it is.
void ConnectPillWindow::place()
{
    if (const std::optional<QPointF> remembered = Placement::origin(defaults().value(Placement::defaultsKey)))
        m_panel->setOrigin(Placement::clampToScreens({ *remembered, m_panel->size() }, Placement::screens()));
    else if (const std::optional<QRectF> screen = Placement::clientScreen(m_model.clientPid))
        m_panel->setOrigin(Placement::defaultOrigin(m_panel->size(), *screen));
}

void ConnectPillWindow::keepOnScreen()
{
    if (m_panel && m_panel->isVisible())
        m_panel->setOrigin(Placement::clampToScreens(m_panel->frame(), Placement::screens()));
}

void ConnectPillWindow::fadeTo(double opacity, int milliseconds)
{
    m_fade.stop();
    if (!platform::desktop::hasCompositor() || platform::desktop::prefersStillness()) {
        m_panel->setWindowOpacity(opacity);
        return faded();
    }
    // Starts from the present opacity, so a fade that turns round halfway does not jump.
    m_fade.setKeyValues({ { 0, m_panel->windowOpacity() }, { 1, opacity } });
    m_fade.setDuration(milliseconds);
    m_fade.start();
}

void ConnectPillWindow::faded()
{
    if (std::exchange(m_fadingOut, false))
        m_panel->hide();
}
