/*
 * Lays out the parsed terms above two buttons, Quit on the left and Agree on the right. Agree only
 * calls `onAgree`, so what follows, closing included, is up to the owner.
 */
#include "windows/terms/TermsWindow.h"

#include <QBoxLayout>
#include <QScopedValueRollback>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/controls/BrandButton.h"
#include "panel/reader/ReadingTextView.h"
#include "panel/window/ReturnKey.h"
#include "reading/markdown/MDStyle.h"
#include "reading/markdown/Markdown.h"

static constexpr QSizeF kSize(640, 670);
static constexpr double kTextScale = 0.75;     // of the reader's text

TermsWindow::TermsWindow(const QString& markdown)
    : m_agree(new BrandButton(L("Agree"), true))
{
    auto* text = new ReadingTextView;
    // The scale is a shared variable. It is lowered before the text is parsed and set, and gets
    // its old value back when the constructor returns, so text made later is not affected.
    const QScopedValueRollback scale(MDStyle::scale, kTextScale);
    text->setText(Markdown::parse(markdown, true).display);

    auto* quit = new BrandButton(L("Quit"), false);
    connect(quit, &QPushButton::clicked, this, &AppWindow::performClose);
    connect(m_agree, &QPushButton::clicked, this, [this] { tell(onAgree); });

    auto* buttons = new QHBoxLayout;
    buttons->setContentsMargins(8, 0, 8, 0);
    buttons->addWidget(quit);
    buttons->addStretch();
    buttons->addWidget(m_agree);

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

void TermsWindow::keyPressEvent(QKeyEvent* event)
{
    // A key that has been used to press the button must not reach the base class as well.
    if (!pressButtonOnReturn(*event, *this, *m_agree))
        AppWindow::keyPressEvent(event);
}
