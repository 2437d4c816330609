/*
 * Stacks the views and rows of a page in one column without margins, with a gap after each that
 * the caller can set.
 */
#include "windows/welcome/WelcomePage.h"

#include "panel/controls/Label.h"

WelcomePage::WelcomePage()
    : m_column(new QVBoxLayout(this))
{
    m_column->setContentsMargins(0, 0, 0, 0);
    m_column->setSpacing(kSpacing);
}

void WelcomePage::add(QWidget* view, int spaceAfter)
{
    m_column->addWidget(view);
    // The column already puts 12 between its items, so a `spaceAfter` of 18 adds 6.
    m_column->addSpacing(spaceAfter - kSpacing);
}

void WelcomePage::add(QLayout* row, int spaceAfter)
{
    m_column->addLayout(row);
    m_column->addSpacing(spaceAfter - kSpacing);
}

Label* WelcomePage::addHeading(const QString& title, const QString& intro, int spaceAfter)
{
    auto* label = new WrappingLabel(intro, {}, SystemColor::kSecondaryLabel);
    add(new Label(title, { .size = 18, .weight = TextFont::Weight::Semibold }));
    add(label, spaceAfter);
    return label;
}
