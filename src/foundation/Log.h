#pragma once

#include <functional>

#include <QString>

// The program's one log: each text becomes a line with the local time, on standard error and at the end of the file.
// Texts begin with their area: "engine: ", "reader: ". Any thread; never fails.
namespace Log {

void write(const QString& text);

// The channel of the connections to other applications; never carries what a client sent.
void connect(const QString& text);

// Takes the lines of `connect` in place of the log while it is set.
extern std::function<void(const QString&)> connectTap;

const QString& url();

}
