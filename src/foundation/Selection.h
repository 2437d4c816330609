#pragma once

#include <functional>
#include <optional>

#include <QString>

namespace Selection {

// Begins to follow where the user works. Call it once when the program starts.
void follow();

// The text selected in the program in front, trimmed; none when there is no way to it, or while another capture runs.
// Turns the main loop while it waits, 0.4 s at most, and leaves the clipboard as it was.
std::optional<QString> capture();
bool isCapturing();

// Runs the task now or, during a capture, after it: a capture takes every change of the clipboard for its answer.
void outsideCapture(const std::function<void()>& task);

}
