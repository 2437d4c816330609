#pragma once

#include <QString>

// How text that another program chose is put before the user.
namespace ShownText {

// One line of at most 64 characters, without anything that could break it or turn its direction.
QString name(const QString& text, const QString& whenBlank = {});

// For `setToolTip`, which would take some texts for markup.
QString toolTip(const QString& plain);

}
