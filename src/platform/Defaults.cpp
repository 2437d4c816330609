/*
 * Keeps a JSON object of settings in memory, backed by a file. Lookups are answered from memory,
 * while set() and remove() go through change(), which rereads the file, edits the object and
 * writes it back whole, all under the mutex.
 */
#include "platform/Defaults.h"

#include <QDir>
#include <QFile>
#include <QJsonDocument>

#include "platform/SavedFiles.h"

namespace platform {

namespace {

QJsonObject read(const QString& path)
{
    // A file that is missing or holds no JSON object reads as an empty object.
    return QJsonDocument::fromJson(savedFiles::read(path).value_or(QByteArray())).object();
}

}

Defaults::Defaults(const QString& domain, const QString& folder)
    : m_path(QDir::isAbsolutePath(domain) ? domain : folder + '/' + domain + ".json")
    , m_values(read(m_path))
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
    // Without a file, the values in memory stay and are written out again.
    if (QFile::exists(m_path))
        m_values = read(m_path);        // another process of the program may have written since
    change(m_values);
    savedFiles::write(m_path, QJsonDocument(m_values).toJson(QJsonDocument::Compact));
}

}
