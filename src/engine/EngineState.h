#pragma once

#include <optional>

#include <QString>

// How an engine fares that the user may be waiting for.
struct EngineState {
    enum class Kind { Idle, Installing, Warming, Ready, Failed };

    Kind kind = Kind::Idle;
    QString text;     // for the user; empty when idle or ready

    static EngineState idle() { return {}; }
    static EngineState ready() { return { Kind::Ready, {} }; }
    static EngineState installing(const QString& text) { return { Kind::Installing, text }; }
    static EngineState warming(const QString& text) { return { Kind::Warming, text }; }
    static EngineState failed(const QString& text) { return { Kind::Failed, text }; }

    bool isReady() const { return kind == Kind::Ready; }
    bool isFailed() const { return kind == Kind::Failed; }
    std::optional<QString> message() const { return text.isEmpty() ? std::nullopt : std::optional(text); }

    bool operator==(const EngineState&) const = default;
};

// How far the first-run setup has come.
struct InstallProgress {
    double fraction = 0;
    QString label;
    std::optional<int> etaSeconds;

    bool operator==(const InstallProgress&) const = default;
};
