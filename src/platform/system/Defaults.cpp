#include "platform/system/Defaults.h"

#include <QDir>
#include <QJsonDocument>

#include "platform/system/SavedFiles.h"

namespace platform {

namespace {

// None when there is no file, or one that cannot be read.
std::optional<QJsonObject> read(const QString& path)
{
    const QByteArray content = savedFiles::read(path).value_or(QByteArray());
    const QJsonDocument stored = QJsonDocument::fromJson(content);
    if (stored.isObject())
        return stored.object();
    savedFiles::keepDamaged(path, content);
    return std::nullopt;
}

}

Defaults::Defaults(const QString& domain, const QString& folder)
    : m_path(QDir::isAbsolutePath(domain) ? domain : folder + '/' + domain + ".json")
    , m_values(read(m_path).value_or(QJsonObject()))
{
}

QJsonValue Defaults::value(const QString& key) const
{
    const std::lock_guard lock(m_mutex);
    return m_values.value(key);
}

void Defaults::set(const QString& key, const QJsonValue& value)
{
    change([&](QJsonObject& values) { values.insert(key, value); });
}

void Defaults::remove(const QString& key)
{
    change([&](QJsonObject& values) { values.remove(key); });
}

void Defaults::change(const std::function<void(QJsonObject&)>& change)
{
    const std::lock_guard lock(m_mutex);
    if (const auto stored = read(m_path))
        m_values = *stored;     // another process of the program may have written since
    change(m_values);
    savedFiles::write(m_path, QJsonDocument(m_values).toJson(QJsonDocument::Compact));
}

}
