#pragma once

#include <optional>

#include <QString>

// Whether what a speech recogniser heard matches a text that was read aloud, in one or several languages.
namespace HeardCheck {

// None when they agree, else one line on the first problem found. Of the language, the first two letters count.
std::optional<QString> compare(const QString& said, const QString& heard, const QString& language = {});

}
