#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QString>

// What an application says in its desktop entry about taking the read shortcut, and the URLs that wake it. URLs are
// plain text here: they reach the application letter for letter.
struct HotkeyDeclaration {
    std::vector<qint64> versions;
    bool hotkeyTarget = false;
    std::optional<QString> wakeURLScheme;

    static constexpr const char* kGroup = "X-QuorvaneConnect";

    // None when the entry has no declaration, or one with a value of the wrong kind.
    static std::optional<HotkeyDeclaration> parse(const QByteArray& desktopEntry);

    // From the entry's file, which is read again only when its date has changed. Main thread only.
    static std::optional<HotkeyDeclaration> load(const QString& bundleURL);

    // It takes the shortcut, speaks our protocol and can be woken.
    bool usable() const;

    static bool isValidScheme(const QString& scheme);
    static bool isValidRequestId(const QString& id);

    static std::optional<QString> wakeURL(const QString& scheme, const QString& requestId, int version = 1);
    static std::optional<QString> wakeURLFromTemplate(const QString& urlTemplate, const QString& requestId);

    // The URL with one more query item, which names one instance of the application.
    static std::optional<QString> addressing(const QString& url, const QString& name, const QString& value);

    bool operator==(const HotkeyDeclaration&) const = default;
};
