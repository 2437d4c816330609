#include "shell/status/StatusItem.h"

#include <QCursor>
#include <QIcon>
#include <QMenu>
#include <QSystemTrayIcon>

#include "platform/desktop/Tray.h"

namespace {

QIcon picture(const MenuBarIcon& icon)
{
    const bool dark = platform::trayIsDark();
    QIcon picture;
    for (const int height : { 16, 18, 22, 24, 32, 36, 44, 48, 64 })
        picture.addPixmap(QPixmap::fromImage(icon.image(
            height / icon.size().height(), dark ? Qt::white : Qt::black, dark ? Appearance::Dark : Appearance::Light)));
    return picture;
}

}

StatusItem::StatusItem(std::function<std::vector<MenuItem>()> items)
    : m_menu(std::make_unique<QMenu>())
    , m_icon(std::make_unique<QSystemTrayIcon>())
{
    StatusMenu::fill(*m_menu, items());
    QObject::connect(m_menu.get(), &QMenu::aboutToShow, m_menu.get(),
        [this, items = std::move(items)] { StatusMenu::fill(*m_menu, items()); });
    QObject::connect(
        m_icon.get(), &QSystemTrayIcon::activated, m_icon.get(), [this](QSystemTrayIcon::ActivationReason how) {
            if (how == QSystemTrayIcon::Trigger)
                m_menu->popup(QCursor::pos());
        });
    m_icon->setContextMenu(m_menu.get());
}

StatusItem::~StatusItem() = default;

void StatusItem::show(const MenuBarIcon& icon, const std::optional<QString>& toolTip)
{
    m_icon->setIcon(picture(icon));
    m_icon->setToolTip(toolTip.value_or("Quorvane"));
    m_icon->show();
}
