#pragma once

#include <optional>

#include <QString>

// What this copy of the program is and where its own files lie.
namespace platform::bundle {

QString identifier();
QString version();

// The program's own files: the folders "resources" and "engine" beside an installed program; in a development build
// else those of the source folder. None when they are missing.
std::optional<QString> resource(const QString& path);     // "resources/ja.lproj/Localizable.strings"

// The path of a program that works for this one: among its own files once installed, else beside it.
QString helper(const QString& name);

}
