#pragma once

class QAbstractButton;

// The toolkit leaves menus and popovers out of the tree that screen readers walk.
namespace PopUpAccess {

// Makes the button say that it opens a pop-up, and shows that as its content while it is open. The pop-up must be the
// button's child.
void offer(QAbstractButton& button);

}
