#pragma once

#include <optional>
#include <variant>

#include <QProcessEnvironment>
#include <QString>

#include "platform/system/Defaults.h"

// What the program knows of a newer version, and what it shows of it.
struct UpdateIndicator {
    struct Pending {
        QString version;
        QString display;
        bool operator==(const Pending&) const = default;
    };

    // What the updater reports.
    struct Launched {
        QString running;
        std::optional<Pending> pending;
        std::optional<QString> skipped;
    };
    struct WillShow {
        QString version;
        std::optional<QString> display = {};
        bool userInitiated = false;
    };
    struct UserAttention { };
    struct Skipped {
        QString version;
    };
    struct SessionFinished { };
    struct NoUpdateFound {
        QString running;
        std::optional<QString> latestInFeed;
    };
    using Event = std::variant<Launched, WillShow, UserAttention, Skipped, SessionFinished, NoUpdateFound>;

    std::optional<Pending> pending;
    std::optional<QString> skipped;

    // Part by part, as numbers; a missing part counts as 0.
    static bool isNewer(const QString& version, const QString& than);

    void apply(const Event& event);

    bool badge() const { return pending.has_value(); }
    std::optional<QString> version() const;     // to show
    std::optional<QString> menuTitle() const;
    std::optional<QString> homeTitle() const;

    void save(platform::Defaults& defaults) const;
    static UpdateIndicator saved(const platform::Defaults& defaults);

    // When the offer of a newer version may open.
    enum class AlertTiming { AlreadyShown, WhenIdle, Now };
    static AlertTiming alertTiming(bool userInitiated, bool dictating, bool settling, bool reading);

    // The version that a development build pretends to have found.
    static std::optional<QString> fakeVersion(const QProcessEnvironment& environment, bool isRelease);

    bool operator==(const UpdateIndicator&) const = default;
};
