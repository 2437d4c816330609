#pragma once

#include <QStringList>

namespace platform {

// The languages that the user wants to be spoken to in, the most wanted first ("ko-KR"); "en" when none is set.
QStringList preferredLanguages();

}
