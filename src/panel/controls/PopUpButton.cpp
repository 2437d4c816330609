/*
 * Keeps a list of items and the index of the selected one, -1 for none. A click builds a fresh
 * menu from the items, and its actions lead to choose(), which selects and then tells the
 * listener. The other ways to select change the title and the description silently.
 */
#include "panel/controls/PopUpButton.h"

#include <QMenu>

#include "foundation/Tell.h"
#include "panel/controls/PopUpAccess.h"
#include "panel/look/Fonts.h"

// How much further in a menu's titles are than the button's.
static constexpr int kMenuIndent = 12;

PopUpButton::PopUpButton(QWidget* parent)
    : BarButton({}, parent)
{
    setFont(Fonts::system(11));
    setSymbol({ "chevron.up.chevron.down", 8, TextFont::Weight::Semibold }, SymbolPlace::Trailing);
    PopUpAccess::offer(*this);
    connect(this, &QPushButton::clicked, this, &PopUpButton::openMenu);
}

void PopUpButton::setItems(std::vector<Item> items)
{
    m_items = std::move(items);
    const auto first = std::find_if(
        m_items.begin(), m_items.end(), [](const Item& item) { return !item.isSeparator && item.enabled; });
    // A separator, a disabled item and an enabled one give 2; a list with nothing to choose gives
    // -1.
    select(first == m_items.end() ? -1 : int(first - m_items.begin()));
}

void PopUpButton::select(int index)
{
    // With three items, 0 to 2 are kept, while 3 becomes -1 and empties the title. Separators and
    // disabled items are not refused here.
    m_selected = index >= 0 && index < int(m_items.size()) ? index : -1;
    setText(m_selected < 0 ? QString() : m_items[size_t(m_selected)].title);
    setAccessibleDescription(text());     // the name tells what is chosen from
}

bool PopUpButton::selectValue(const QVariant& value)
{
    // A separator has an invalid value, so without the test it would match a search for an invalid
    // QVariant. Disabled items do match, and among equal values the first wins.
    const auto found = std::find_if(
        m_items.begin(), m_items.end(), [&](const Item& item) { return !item.isSeparator && item.value == value; });
    if (found == m_items.end())
        return false;
    select(int(found - m_items.begin()));
    return true;
}

QVariant PopUpButton::selectedValue() const
{
    return m_selected < 0 ? QVariant() : m_items[size_t(m_selected)].value;
}

void PopUpButton::choose(int index)
{
    select(index);
    // Called even when the item was selected before.
    tell(onSelect, index);
}

void PopUpButton::openMenu()
{
    auto* menu = new QMenu(this);
    // popup() returns while the menu is still open, so the menu has to live on the heap and delete
    // itself.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setPalette(palette());
    menu->setToolTipsVisible(true);
    QAction* selected = nullptr;
    for (int i = 0; i < int(m_items.size()); i++) {
        const Item& item = m_items[size_t(i)];
        if (item.isSeparator) {
            menu->addSeparator();
            continue;
        }
        // A single & would be taken for the mark of a shortcut letter and vanish from the title.
        QAction* action = menu->addAction(QString(item.title).replace('&', "&&"), this, [this, i] { choose(i); });
        action->setEnabled(item.enabled);
        action->setToolTip(item.toolTip);
        action->setCheckable(true);
        action->setChecked(i == m_selected);
        if (i == m_selected)
            selected = action;
    }
    // Given an action, popup() puts that action at the point; with none selected, the menu's
    // corner goes there.
    menu->popup(mapToGlobal(QPoint(-kMenuIndent, 0)), selected);     // the selected title lies over the button's
    menu->setActiveAction(selected);     // from where the arrow keys go on
}
