#pragma once

#include <functional>
#include <mutex>

#include <QJsonObject>
#include <QString>

namespace platform {

// Small typed values by key, kept in one JSON file per domain, which is replaced whole after each change.
// Callable from any thread.
class Defaults {
public:
    // A domain whose name is an absolute path is the file at that path; any other lies in `folder`.
    Defaults(const QString& domain, const QString& folder);

    QJsonValue value(const QString& key) const;
    void set(const QString& key, const QJsonValue& value);
    void remove(const QString& key);

private:
    void change(const std::function<void(QJsonObject&)>& change);

    const QString m_path;
    mutable std::mutex m_mutex;
    QJsonObject m_values;
};

}
