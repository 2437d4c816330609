#pragma once

#include <QString>

// Why an update was not found or not installed. Whatever it was, nothing has been changed.
struct UpdateFailure {
    enum class Kind { Unavailable, Download, Feed, Length, Signature, Content, DoesNotRun, Version, Writing };

    Kind kind;
    QString detail = {};     // for the log

    QString sentence() const;     // for the user
};
