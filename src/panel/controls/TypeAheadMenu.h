#pragma once

#include <QDeadlineTimer>
#include <QMenu>

// A long menu in which typing the beginning of a title goes to its item.
class TypeAheadMenu : public QMenu {
public:
    using QMenu::QMenu;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString m_typed;
    QDeadlineTimer m_forgotten;
};
