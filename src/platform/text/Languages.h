#pragma once

#include <optional>
#include <vector>

#include <QStringList>

namespace platform {

// The languages that the user wants to be spoken to in, the most wanted first ("ko-KR"); "en" when none is set.
QStringList preferredLanguages();

// Which of the allowed languages ("ko", "kok") a text is most likely written in; none when it speaks for none of them
// or is a single word. Any thread.
std::optional<QString> dominantLanguage(const QString& text, const std::vector<QString>& allowed);

}
