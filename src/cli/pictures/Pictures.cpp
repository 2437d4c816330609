/*
 * Reads the language argument and keeps the running verdict on a series of pictures, from which
 * the closing line and the exit status follow.
 */
#include "cli/pictures/Pictures.h"

#include <cstdio>

#include "panel/window/WindowPicture.h"

std::optional<AppLanguage> Pictures::language(const Arguments& arguments)
{
    const std::optional<QString> code = arguments.option("lang");
    return code ? std::optional(AppLanguages::fromRawValue(*code).value_or(AppLanguage::English)) : std::nullopt;
}

void Pictures::Output::write(const QImage& picture, const QString& path)
{
    // The && stops at the first failure: no later picture is written, and no later success can
    // hide it.
    m_written = m_written && WindowPicture::write(picture, path);
}

int Pictures::Output::close() const
{
    std::puts(m_written ? qUtf8Printable("wrote " + m_target) : "could not render");
    return m_written ? 0 : 1;
}
