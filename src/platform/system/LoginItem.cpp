#include "platform/system/LoginItem.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>

namespace platform {

LoginItem::LoginItem(const QString& folder, const QString& identifier, const QString& name)
    : m_path(folder + '/' + identifier + ".desktop")
    , m_identifier(identifier)
    , m_name(name)
{
}

bool LoginItem::isEnabled() const
{
    QFile file(m_path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return false;
    const QList<QByteArray> lines = file.readAll().replace(' ', "").split('\n');
    return !lines.contains("Hidden=true") && !lines.contains("X-GNOME-Autostart-enabled=false");
}

std::optional<QString> LoginItem::setEnabled(bool enabled) const
{
    const auto failure = [this](const QFileDevice& file) { return m_path + ": " + file.errorString(); };
    if (!enabled) {
        QFile file(m_path);
        return !file.exists() || file.remove() ? std::nullopt : std::optional(failure(file));
    }
    const QString entry = "[Desktop Entry]\nType=Application\nName=" + m_name
        + "\nExec=" + command(QCoreApplication::applicationFilePath()) + "\nIcon=" + m_identifier + '\n';
    QDir().mkpath(QFileInfo(m_path).path());     // a failure shows when the file is opened
    QSaveFile file(m_path);
    const bool isWritten = file.open(QIODevice::WriteOnly) && file.write(entry.toUtf8()) >= 0 && file.commit();
    return isWritten ? std::nullopt : std::optional(failure(file));
}

// Quoted as an argument first, then escaped once more as the value of a key.
QString LoginItem::command(const QString& program)
{
    QString quoted;
    for (const QChar character : program) {
        if (QStringView(u"\"`$\\").contains(character))
            quoted += '\\';
        quoted += character;
    }
    return '"' + quoted.replace('\\', "\\\\").replace('\n', "\\n").replace('%', "%%") + '"';
}

}
