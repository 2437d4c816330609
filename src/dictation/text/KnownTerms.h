#pragma once

#include <QStringList>

// Names that the recogniser hears rightly but tends to write in small letters.
namespace KnownTerms {

// Gives them their own spelling, unless the language has an ordinary word like it or `own` spells it otherwise.
QString apply(const QString& text, const QString& language, const QStringList& own);

}
