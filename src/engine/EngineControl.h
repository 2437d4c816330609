#pragma once

#include <QByteArray>
#include <QString>

#include "platform/system/Http.h"

// What the speech engine is asked besides speaking. All of it blocks: never on the main thread.
namespace EngineControl {

// At the engine's port. Where another user holds that, the request goes to the engine's socket instead.
platform::HttpReply ask(const QByteArray& method, const QString& path, const QByteArray& json, double seconds);

// Ends an engine that runs but answers nothing for some seconds, as a busy one still does. True when it was frozen.
bool endIfFrozen();

}
