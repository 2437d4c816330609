#pragma once

#include <functional>

#include <QWidget>

#include "connect/programs/ConnectCatalog.h"

class Label;
class QPushButton;

// The two steps for an application that connects through a plug-in: install it, then connect.
class PluginSetupPage : public QWidget {
public:
    struct State {
        bool connected = false;
        bool connecting = false;
        bool enabled = true;     // applications may connect
        QString hint;     // how to finish connecting
        bool needsApproval = true;     // the user will be asked
    };

    explicit PluginSetupPage(const ConnectCatalogEntry& entry);

    void apply(const State& state);

    std::function<void(const QString& url)> onOpenPlugin;
    std::function<void()> onConnect;
    std::function<void()> onDone;

    const ConnectCatalogEntry entry;
    QPushButton* const installButton;
    Label* const status;
    Label* const note;
    QPushButton* const connectButton;

private:
    QString whatIsNext() const;

    State m_state;
};
