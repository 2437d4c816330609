#pragma once

#include <functional>

#include <QString>

namespace platform {

// Shows the text as a notification of the desktop, in place of the program's last one. Returns at once; `unseen` runs
// later where the desktop shows none. Main thread only.
void showNotice(const QString& title, const QString& text, std::function<void()> unseen);

// Takes that notification away if it is still there.
void withdrawNotice();

}
