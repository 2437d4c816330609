/*
 * Keeps the tray icon and its menu. The menu exists from the constructor on, the icon only once
 * makeIcon() has run; a show() before that just stores icon and tooltip, and makeIcon() shows them
 * later. The menu's entries come from the `items` callback, which is asked again before each
 * opening.
 */
#include "shell/status/StatusItem.h"

#include <algorithm>
#include <utility>

#include <QCursor>
#include <QGuiApplication>
#include <QIcon>
#include <QMenu>
#include <QPainter>
#include <QScreen>
#include <QSystemTrayIcon>

#include "platform/desktop/Tray.h"
#include "shell/status/MenuBarOverflow.h"

namespace {

// No tray tells its colour for certain: a thin edge in the other ink keeps the icon visible on any.
QImage withEdge(const QImage& icon, const QColor& edge)
{
    // SourceIn keeps the icon's transparency and replaces its colours, which leaves a silhouette
    // in the edge's ink.
    QImage shade = icon;
    QPainter tinting(&shade);
    tinting.setCompositionMode(QPainter::CompositionMode_SourceIn);
    tinting.fillRect(shade.rect(), edge);
    tinting.end();

    QImage edged(icon.size(), icon.format());
    edged.fill(Qt::transparent);
    QPainter painter(&edged);
    // Whole pixels: heights up to 48 give 1, and 64 gives 2.
    const int width = std::max(1, icon.height() / 32);
    painter.setOpacity(0.6);
    for (const QPoint side : { QPoint(-1, 0), QPoint(1, 0), QPoint(0, -1), QPoint(0, 1) })
        painter.drawImage(side * width, shade);
    painter.setOpacity(1);
    // Drawn last and at full opacity, so that the shifted silhouettes stay under the icon and show
    // around it.
    painter.drawImage(0, 0, icon);
    return edged;
}

QIcon picture(const MenuBarIcon& icon)
{
    const bool dark = platform::trayIsDark();
    QIcon picture;
    // Several sizes let the tray take a near one instead of scaling a single picture.
    for (const int height : { 16, 22, 24, 32, 48, 64 }) {
        const QImage drawn = icon.image(
            height / icon.size().height(), dark ? Qt::white : Qt::black, dark ? Appearance::Dark : Appearance::Light);
        picture.addPixmap(QPixmap::fromImage(withEdge(drawn, dark ? Qt::black : Qt::white)));
    }
    return picture;
}

}

StatusItem::StatusItem(std::function<std::vector<MenuItem>()> items)
    : m_menu(std::make_unique<QMenu>())
{
    // `items` runs here while the constructor is still at work, so it must not count on its owner
    // holding this object yet. It is moved into the connection only afterwards.
    StatusMenu::fill(*m_menu, items());
    QObject::connect(m_menu.get(), &QMenu::aboutToShow, m_menu.get(),
        [this, items = std::move(items)] { StatusMenu::fill(*m_menu, items()); });
    m_tray = platform::whenThereIsATray([this] { makeIcon(); });
}

StatusItem::~StatusItem() = default;

void StatusItem::makeIcon()
{
    m_icon = std::make_unique<QSystemTrayIcon>();
    QObject::connect(
        m_icon.get(), &QSystemTrayIcon::activated, m_icon.get(), [this](QSystemTrayIcon::ActivationReason how) {
            if (how == QSystemTrayIcon::Trigger)
                m_menu->popup(QCursor::pos());
        });
    m_icon->setContextMenu(m_menu.get());
    // The exchange empties m_shown, so show() takes the stored icon for a new one and sets its
    // picture. Had it stayed, isNew would be false and the tray icon would have no picture.
    if (const std::optional<MenuBarIcon> icon = std::exchange(m_shown, {}))
        show(*icon, m_toolTip);
}

void StatusItem::show(const MenuBarIcon& icon, const std::optional<QString>& toolTip)
{
    // picture() draws six sizes, so it runs only for an icon that differs from the last.
    const bool isNew = std::exchange(m_shown, icon) != icon;
    m_toolTip = toolTip.value_or("Quorvane");
    if (!m_icon)
        return;
    if (isNew)
        m_icon->setIcon(picture(icon));
    m_icon->setToolTip(m_toolTip);
    m_icon->show();
}

bool StatusItem::looksHidden() const
{
    const bool isInTray = m_icon && platform::hasTray() && m_icon->isVisible();
    const QRect place = m_icon ? m_icon->geometry() : QRect();     // most trays do not tell
    // An empty rectangle means that the place is unknown. It counts as on a screen, which leaves
    // the decision to isInTray.
    const bool isOnAScreen = place.isEmpty()
        || std::ranges::any_of(
            QGuiApplication::screens(), [&](const QScreen* screen) { return screen->geometry().contains(place); });
    return MenuBarOverflow::looksHidden(isInTray, isInTray, isOnAScreen);
}
