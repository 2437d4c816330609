/*
 * Shows a floating card with the sentence that platform::trustProblem gives, or nothing when it
 * gives none. show builds a card through makeCard unless one is visible, then brings it to the
 * front. A closed card deletes itself and m_panel turns null, so the next call builds a new one.
 */
#include "windows/welcome/AccessibilityHelper.h"

#include <QBoxLayout>
#include <QShortcut>

#include "foundation/text/L10n.h"
#include "panel/controls/Label.h"
#include "panel/look/AppIcon.h"
#include "panel/window/AppWindow.h"
#include "platform/keys/Trust.h"

namespace {

constexpr int kWidth = 400;

AppWindow* makeCard(const QString& sentence)
{
    auto* content = new QWidget;
    auto* row = new QHBoxLayout(content);
    row->setContentsMargins(18, 18, 40, 18);     // clear of the close button
    row->setSpacing(14);
    row->addWidget(new AppIcon(48));
    row->addWidget(new WrappingLabel(sentence, { .weight = TextFont::Weight::Medium }), 1);

    auto* card = new AppWindow;
    card->setAttribute(Qt::WA_DeleteOnClose);
    card->setWindowTitle("Quorvane");
    card->setTitleShown(false);
    card->setResizable(false);
    card->setLevel(AppWindow::Level::Floating);
    card->setContentView(content, true);
    // The sentence wraps, so the height depends on the width; the row must hold both widgets
    // before it is asked.
    card->center(QSizeF(kWidth, row->totalHeightForWidth(kWidth)));
    new QShortcut(QKeySequence::Cancel, card, card, &AppWindow::performClose);
    return card;
}

}

AccessibilityHelper& AccessibilityHelper::shared()
{
    static AccessibilityHelper helper;
    return helper;
}

void AccessibilityHelper::show()
{
    const std::optional<QString> problem = platform::trustProblem();
    if (!problem)
        return;
    // A card already visible keeps its sentence, even if the problem has changed since.
    if (!panel())
        m_panel = makeCard(L(*problem));
    m_panel->orderFront(true);
}

AppWindow* AccessibilityHelper::panel() const
{
    return m_panel && m_panel->isVisible() ? m_panel.data() : nullptr;
}
