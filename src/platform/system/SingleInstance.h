#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <QByteArray>
#include <QString>

namespace platform {

// One running program for a name. Its lock and its socket lie in the user's private runtime folder.
class SingleInstance {
public:
    // None while another process holds the name.
    static std::unique_ptr<SingleInstance> claim(const QString& name);

    // Hands a message (one line) to the process that holds the name; false when it does not take it.
    static bool send(const QString& name, const QByteArray& message);

    ~SingleInstance();

    // Receives the messages of later starts on the main thread; needs the application object. Gives the reason
    // when it cannot.
    [[nodiscard]] std::optional<QString> listen(std::function<void(const QByteArray&)> onMessage);

private:
    class Private;
    explicit SingleInstance(std::unique_ptr<Private> made);
    std::unique_ptr<Private> m_private;
};

}
