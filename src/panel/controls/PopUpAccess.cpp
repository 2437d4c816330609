/*
 * Gives chosen buttons an accessibility interface that announces a pop-up and has the open one as
 * its child. offer() installs a factory once for the whole process and marks the button with a
 * property; the factory answers for marked buttons only. Whether a pop-up is open is looked up at
 * each query, so nothing has to be kept in step as it opens and closes.
 */
#include "panel/controls/PopUpAccess.h"

#include <mutex>

#include <QAbstractButton>
#include <QAccessibleWidget>

namespace {

constexpr const char* kOpensPopUp = "opensPopUp";

class OpeningButton final : public QAccessibleWidget {
public:
    explicit OpeningButton(QAbstractButton* button)
        : QAccessibleWidget(button, QAccessible::Button)
    {
    }

    QString text(QAccessible::Text kind) const override
    {
        // A name that was set explicitly wins; the button's title only fills in for an empty one.
        const QString given = QAccessibleWidget::text(kind);
        return given.isEmpty() && kind == QAccessible::Name && button() ? button()->text() : given;
    }

    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.hasPopup = true;
        state.expandable = true;
        state.expanded = popUp() != nullptr;
        return state;
    }

    int childCount() const override { return popUp() ? 1 : 0; }

    QAccessibleInterface* child(int index) const override
    {
        return index == 0 ? QAccessible::queryAccessibleInterface(popUp()) : nullptr;
    }

    int indexOfChild(const QAccessibleInterface* wanted) const override
    {
        // While nothing is open, child(0) is null, so a null `wanted` has to be ruled out first or
        // it would be found at 0.
        return wanted && wanted == child(0) ? 0 : -1;
    }

    QStringList actionNames() const override { return QStringList(pressAction()) + QAccessibleWidget::actionNames(); }

    void doAction(const QString& name) override
    {
        if (name == pressAction() && button())
            button()->animateClick();
        else
            QAccessibleWidget::doAction(name);
    }

private:
    // None while it is being destroyed.
    QAbstractButton* button() const { return qobject_cast<QAbstractButton*>(object()); }

    // Menus and popovers both have the window type Popup. The visibility counts too, since a
    // closed one that deletes itself remains a child until the event loop gets to it.
    QWidget* popUp() const
    {
        for (QWidget* view : object()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (view->windowType() == Qt::Popup && view->isVisible())
                return view;
        return nullptr;
    }
};

QAccessibleInterface* makeAccess(const QString&, QObject* object)
{
    auto* button = qobject_cast<QAbstractButton*>(object);
    // With null, Qt goes on to its other factories and its own interfaces.
    return button && button->property(kOpensPopUp).toBool() ? new OpeningButton(button) : nullptr;
}

}

void PopUpAccess::offer(QAbstractButton& button)
{
    static std::once_flag installed;
    std::call_once(installed, QAccessible::installFactory, makeAccess);
    // While a screen reader runs, Qt has already described a button with a title as a plain one: it is to do so anew.
    if (QAccessible::isActive())
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&button)));
    button.setProperty(kOpensPopUp, true);
}
