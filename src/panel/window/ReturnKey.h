#pragma once

class QAbstractButton;
class QKeyEvent;
class QWidget;

// Return presses the button of the window that has the keyboard, else the default one. False for any other key, and for
// a Return that is still held from the window before.
bool pressButtonOnReturn(const QKeyEvent& event, const QWidget& window, QAbstractButton& defaultButton);
