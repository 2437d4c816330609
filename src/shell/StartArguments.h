#pragma once

#include <optional>

#include <QByteArray>
#include <QString>
#include <QStringList>

// What a normal start was asked to do. Voice and speed count for this run only.
struct StartArguments {
    std::optional<QString> text;
    std::optional<QString> voice;
    std::optional<double> speed;
    std::optional<QString> url;     // a link of the program's own scheme
    bool settings = false;
    bool home = false;     // show Home even when there is a text
    bool gestureLog = false;     // this and the next only for the first start
    double stallDecode = 0;     // seconds that each take waits for its text, as on a slow computer

    // Ignores what it does not know. Reads standard input when it is asked to.
    static StartArguments read(const QStringList& arguments);

    // One line, for the program that runs already.
    QByteArray toMessage() const;
    static StartArguments fromMessage(const QByteArray& message);

    bool operator==(const StartArguments&) const = default;
};
