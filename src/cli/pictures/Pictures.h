#pragma once

#include <optional>

#include <QImage>
#include <QString>

#include "cli/Arguments.h"
#include "foundation/text/L10n.h"

// What the modes that draw pictures have in common.
namespace Pictures {

// The language of "lang=…", if there is such an argument; English when it names none.
std::optional<AppLanguage> language(const Arguments& arguments);

// Writes pictures until one fails, and says at the end how it went.
class Output {
public:
    explicit Output(const QString& target)
        : m_target(target)
    {
    }

    void write(const QImage& picture, const QString& path);
    void failed() { m_written = false; }

    // Prints the closing line; the exit status.
    int close() const;

private:
    const QString m_target;
    bool m_written = true;
};

}
