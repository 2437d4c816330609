#include "windows/terms/TermsWindow.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QScopedValueRollback>

#include "foundation/L10n.h"
#include "foundation/Tell.h"
#include "panel/controls/BrandButton.h"
#include "panel/reader/ReadingTextView.h"
#include "reading/MDStyle.h"
#include "reading/Markdown.h"

static constexpr QSizeF kSize(640, 670);
static constexpr double kTextScale = 0.75;     // of the reader's text

TermsWindow::TermsWindow(const QString& markdown)
{
    auto* text = new ReadingTextView;
    const QScopedValueRollback scale(MDStyle::scale, kTextScale);
    text->setText(Markdown::parse(markdown, true).display);

    auto* quit = new BrandButton(L("Quit"), false);
    auto* agree = new BrandButton(L("Agree"), true);
    connect(quit, &QPushButton::clicked, this, &AppWindow::performClose);
    connect(agree, &QPushButton::clicked, this, [this] { tell(onAgree); });

    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(8, 0, 8, 0);
    buttons->addWidget(quit);
    buttons->addStretch();
    buttons->addWidget(agree);

    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(16, 0, 16, 20);
    column->setSpacing(14);
    column->addWidget(text, 1);
    column->addLayout(buttons);

    setWindowTitle("Quorvane");
    setContentView(content);
    center(kSize);
    text->setFocus();     // the arrow keys scroll
}

// Return means Agree, unless the user has moved on to a button.
void TermsWindow::keyPressEvent(QKeyEvent* event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isReturn || event->isAutoRepeat())
        AppWindow::keyPressEvent(event);
    else if (auto* button = qobject_cast<QPushButton*>(focusWidget()))
        button->click();
    else
        tell(onAgree);
}
