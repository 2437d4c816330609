/*
 * Maps Return and keypad Enter to a click; a focus widget that is no button, or none at all,
 * leaves it to the default.
 */
#include "panel/window/ReturnKey.h"

#include <QAbstractButton>
#include <QKeyEvent>

bool pressButtonOnReturn(const QKeyEvent& event, const QWidget& window, QAbstractButton& defaultButton)
{
    if ((event.key() != Qt::Key_Return && event.key() != Qt::Key_Enter) || event.isAutoRepeat())
        return false;
    auto* const focused = qobject_cast<QAbstractButton*>(window.focusWidget());
    (focused ? *focused : defaultButton).click();
    return true;
}
