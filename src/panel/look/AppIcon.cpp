/*
 * Turns the bundled SVG into the program's icon, either as a `QIcon` or drawn into a fixed square,
 * and reads the file anew for each painting.
 */
#include "panel/look/AppIcon.h"

#include <QPainter>
#include <QSvgRenderer>

#include "platform/system/Bundle.h"

static QString iconFile()
{
    return platform::bundle::resource("resources/quorvane.svg").value_or(QString());
}

QIcon AppIcon::icon()
{
    return QIcon(iconFile());
}

AppIcon::AppIcon(int side, QWidget* parent)
    : QWidget(parent)
{
    setFixedSize(side, side);
}

void AppIcon::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    QSvgRenderer(iconFile()).render(&painter, rect());
}
