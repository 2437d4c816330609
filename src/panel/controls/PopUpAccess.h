#pragma once

class QAbstractButton;

// The toolkit leaves menus and popovers out of the tree that screen readers walk.
namespace PopUpAccess {

// The button then says that it opens one, and holds it while it is open. The pop-up must be the button's child.
void offer(QAbstractButton& button);

}
