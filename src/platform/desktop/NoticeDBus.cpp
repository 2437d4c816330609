/*
 * Shows and closes desktop notifications through calls on the session bus that do not block. The
 * number that the service returns is kept in `lastNotice`, which makes the next notice replace the
 * last and tells `withdrawNotice` what to close.
 */
#include "platform/desktop/Notice.h"

#include <utility>

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>

#include "platform/tasks/MainLoop.h"

namespace platform {

namespace {

uint lastNotice = 0;     // the desktop's number for it

QDBusPendingCall call(const QString& method, const QVariantList& arguments)
{
    constexpr auto kService = "org.freedesktop.Notifications";
    constexpr int kPatience = 3000;     // milliseconds; the desktop may have to start its service
    QDBusMessage message = QDBusMessage::createMethodCall(kService, "/org/freedesktop/Notifications", kService, method);
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message, kPatience);
}

}

void showNotice(const QString& title, const QString& text, std::function<void()> unseen)
{
    expectMainThread();
    constexpr int kUsualTime = -1;
    const QString entry = QGuiApplication::desktopFileName();     // also the name of the icon
    // A `lastNotice` of 0 asks for a new notification, any other number for a replacement. The
    // text is escaped because the service may read markup in it: "a < b" goes out as "a &lt; b".
    auto* answer = new QDBusPendingCallWatcher(call("Notify",
        { QGuiApplication::applicationName(), lastNotice, entry, title, text.toHtmlEscaped(), QStringList(),
            QVariantMap { { "desktop-entry", entry } }, kUsualTime }));
    const auto answered = [answer, unseen = std::move(unseen)] {
        answer->deleteLater();
        if (const QDBusPendingReply<uint> reply = *answer; reply.isValid())
            lastNotice = reply.value();
        else
            unseen();
    };
    // A watcher that is finished from the start would not emit `finished`. Queueing the call keeps
    // `unseen` from running inside `showNotice`.
    if (answer->isFinished())     // without a bus it never says so
        QMetaObject::invokeMethod(answer, answered, Qt::QueuedConnection);
    else
        QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, answered);
}

void withdrawNotice()
{
    // Zeroing the number makes a second withdrawal do nothing, and the next notice a new one.
    if (lastNotice != 0)
        call("CloseNotification", { std::exchange(lastNotice, 0) });
}

}
