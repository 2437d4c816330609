/*
 * Implements HotkeyEnvironment on the running system, so that code written against the interface
 * gets real timers and processes.
 */
#pragma once

#include "connect/ConnectInterfaces.h"

// The real clock, processes and installed programs.
class SystemHotkeyEnvironment final : public HotkeyEnvironment {
public:
    Nanoseconds now() const override { return uptime(); }
    Timer after(int milliseconds, std::function<void()> action) override;

    bool resolves(pid_t peerPid, const Frontmost& frontmost) override;
    std::optional<HotkeyDeclaration> declaration(const QString& bundleURL) override;
    std::optional<QString> handler(const QString& url) override;
    // `completion` gets true when no failure was reported, and false otherwise.
    void open(
        const QString& url, const QString& bundleURL, bool activates, std::function<void(bool)> completion) override;
};
