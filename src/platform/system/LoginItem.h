#pragma once

#include <optional>

#include <QString>

namespace platform {

// Has the desktop start this program when the user logs in.
class LoginItem {
public:
    // `folder` is the user's autostart folder.
    LoginItem(const QString& folder, const QString& identifier, const QString& name);

    // Also false when the user has switched it off in the desktop's own settings.
    bool isEnabled() const;

    // The reason when it fails.
    [[nodiscard]] std::optional<QString> setEnabled(bool enabled) const;

    // A program's path as a desktop entry's "Exec" must hold it.
    static QString command(const QString& program);

private:
    QString m_path;
    QString m_identifier;
    QString m_name;
};

}
