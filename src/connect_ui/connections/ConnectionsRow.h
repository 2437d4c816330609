#pragma once

#include <functional>
#include <optional>

#include <QWidget>

#include "connect/programs/ConnectCatalog.h"

class BarButton;
class Label;
class LinkButton;
class ProgramIconView;
class SymbolView;

// One application in the list of connections: who it is, how it stands, and the one thing that can be done about it.
class ConnectionsRow : public QWidget {
public:
    struct Standing {
        ConnectionState state;
        std::optional<QString> appURL {};     // of the installed application
        bool connecting = false;
        QString hint {};     // how to finish connecting
        bool enabled = true;     // applications may connect
    };

    // For an entry of the catalogue, or without one for any other application.
    explicit ConnectionsRow(const std::optional<ConnectCatalogEntry>& entry);

    void showEntry(const Standing& standing, const QDateTime& now);
    void showOther(const AllowedApp& app, const std::optional<QString>& appURL, const QDateTime& now);

    std::function<void()> onAct;

    // "Used 5 minutes ago"
    static QString used(const QDateTime& date, const QDateTime& now);

    // Wide enough for each title that the button can have, in the current language.
    static int buttonWidth();

    const std::optional<ConnectCatalogEntry> entry;
    ProgramIconView* const icon;
    Label* const name;     // its tooltip tells the rest
    Label* const verification;
    SymbolView* const statusIcon;
    Label* const status;
    LinkButton* const helpButton;
    Label* const hint;
    BarButton* const button;

protected:
    void paintEvent(QPaintEvent*) override;

private:
    void layOut();
    QString summary() const;
    void showStatus(const QString& text, const QString& action, bool enabled);
    void showHint(const QString& text);
};
