#include "panel/controls/Alert.h"

#include <QMessageBox>
#include <QPushButton>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"

// A button is known by this property: a desktop may change the titles (accelerators) and the order of the buttons.
static constexpr const char* kIndex = "alertIndex";

QMessageBox* Alert::make(QWidget* parent) const
{
    auto* box = new QMessageBox(
        isWarning ? QMessageBox::Warning : QMessageBox::NoIcon, "Quorvane", message, QMessageBox::NoButton, parent);
    box->setTextFormat(Qt::PlainText);
    box->setInformativeText(information);
    box->setWindowModality(parent ? Qt::WindowModal : Qt::NonModal);
    box->setAttribute(Qt::WA_ShowWithoutActivating, !takesKeyboard);
    if (parent)
        box->setPalette(parent->palette());

    const QStringList titles = buttons.isEmpty() ? QStringList { L("Close") } : buttons;
    for (qsizetype i = 0; i < titles.size(); i++) {
        const bool isLast = i == titles.size() - 1;
        const auto role = i == 0 ? QMessageBox::AcceptRole : isLast ? QMessageBox::RejectRole : QMessageBox::ActionRole;
        QPushButton* button = box->addButton(titles[i], role);
        button->setProperty(kIndex, int(i));
        if (i == 0)
            box->setDefaultButton(button);
        if (isLast)
            box->setEscapeButton(button);
    }
    return box;
}

QMessageBox* Alert::show(QWidget* parent, std::function<void(int)> onAnswer) const
{
    QMessageBox* box = make(parent);
    box->setAttribute(Qt::WA_DeleteOnClose);
    QObject::connect(box, &QDialog::finished, box, [box, onAnswer = std::move(onAnswer)] {
        const QAbstractButton* chosen = box->clickedButton() ? box->clickedButton() : box->escapeButton();
        tell(onAnswer, chosen->property(kIndex).toInt());
    });
    box->show();
    return box;
}
