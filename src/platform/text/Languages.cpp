/*
 * Turns the system's list of interface languages into one that is never empty.
 */
#include "platform/text/Languages.h"

#include <QLocale>

namespace platform {

QStringList preferredLanguages()
{
    QStringList tags = QLocale::system().uiLanguages();
    tags.removeAll("C");     // an environment without a language
    return tags.isEmpty() ? QStringList("en") : tags;
}

}
