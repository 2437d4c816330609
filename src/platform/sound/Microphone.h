#pragma once

#include <QString>

// Whether there is something to record from. No permission is needed for it here.
namespace platform::microphone {

// Posted (platform/tasks/Notifications.h) on the main thread when the first one comes, the last one goes or the user
// chooses another; from the first call of `prepare` or `isPresent` on.
inline const QString kChanged = QStringLiteral("microphone.changed");

// Begins to look in the background, so that `isPresent` need not wait.
void prepare();

// Whether the sound server has an input. Only the first answer may be waited for, a moment at most. Any thread.
bool isPresent();

// The desktop's sound settings, where a program for them is installed. False when it could not be started.
bool canOpenSettings();
bool openSettings();

}
