#pragma once

#include <optional>

#include <QString>

// What this copy of the program is and where its own files lie.
namespace platform::bundle {

QString identifier();
QString version();

// Set when the build is configured, and empty by default. In a development build the variables QUORVANE_UPDATE_KEY and
// QUORVANE_FEED_URL take the place of the first two.
QString updateKey();
QString updateFeed();
QString updateChannel();

// The folder in which this copy is installed as bin/quorvane and share/quorvane; none in a build folder.
std::optional<QString> prefix();

// The program's own files: the folders "resources" and "engine" beside an installed program; in a development build
// else those of the source folder. None when they are missing.
std::optional<QString> resource(const QString& path);     // "resources/ja.lproj/Localizable.strings"

// The path of a program that works for this one: among its own files once installed, else beside it.
QString helper(const QString& name);

}
