#pragma once

#include <functional>
#include <optional>

#include "windows/updates/UpdateFeed.h"

// The two things in a prefix that are ours alone, bin/quorvane and share/quorvane, and how an update takes their place.
// Nothing else in the prefix is touched.
class Installation {
public:
    // That of the running program; none when it is not installed, belongs to the package manager, or is not the user's to
    // replace.
    static std::optional<Installation> replaceable();

    explicit Installation(const QString& prefix);

    const QString& program() const { return m_program; }

    // Downloads the update, checks it and unpacks it beside the old files. `goOn` is told the percentage that has come.
    // Blocks: never on the main thread.
    [[nodiscard]] std::optional<UpdateFailure> prepare(
        const UpdateItem& item, const QString& key, const std::function<bool(int percent)>& goOn) const;

    // Lets what was prepared and the old files change places: both, or neither.
    [[nodiscard]] std::optional<UpdateFailure> swap() const;

    // Removes what lies beside the files in use. Blocks.
    void tidy() const;

private:
    std::optional<UpdateFailure> unpack(const QByteArray& archive, const UpdateItem& item, const QString& key) const;
    std::optional<UpdateFailure> tryOut(const UpdateItem& item) const;

    QString m_program;
    QString m_files;
};
