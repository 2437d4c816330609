#include "panel/controls/Form.h"

#include <QBoxLayout>
#include <QEvent>

#include "panel/controls/TopAlignedScrollArea.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"

namespace {

constexpr Color kCard = Color::pair(Color::white(1), Color::white(0.118));

// The line above a row: there as long as the row is.
class Divider : public PaperView {
public:
    explicit Divider(QWidget& row)
    {
        setFill(SystemColor::kSeparator);
        setFixedHeight(1);
        row.installEventFilter(this);
        if (row.isHidden() && row.testAttribute(Qt::WA_WState_ExplicitShowHide))
            hide();
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)
            setVisible(event->type() == QEvent::ShowToParent);
        return false;
    }
};

QBoxLayout* stack(QWidget* holder, QBoxLayout::Direction direction, const Form::Views& views, int spacing)
{
    auto* layout = new QBoxLayout(direction, holder);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(spacing);
    for (QWidget* view : views) {
        if (view)
            layout->addWidget(view);
        else
            layout->addStretch(1);
    }
    return layout;
}

Form::Views present(Form::Views views)
{
    std::erase(views, nullptr);
    return views;
}

QString withoutColon(QString title)
{
    while (title.endsWith(':') || title.endsWith(u'：'))
        title.chop(1);
    return title;
}

}

QWidget* Form::page(const QString& title, const Views& blocks, QWidget* accessory, QWidget* navigation)
{
    auto* heading = new Label(title, { .size = 22, .weight = TextFont::Weight::Semibold });
    QWidget* header = line(accessory ? Views { heading, nullptr, accessory } : Views { heading }, 16);
    Views views = present({ navigation, header });
    views.insert(views.end(), blocks.begin(), blocks.end());
    QWidget* content = column(views, 20);
    content->layout()->setContentsMargins(38, 16, 38, 24);

    auto* page = new TopAlignedScrollArea(content);
    page->setFocusPolicy(Qt::NoFocus);     // it follows the keyboard from control to control
    page->setAccessibleName(title);
    return page;
}

QWidget* Form::group(const QString& title, const Views& rows, QWidget* footer)
{
    Views divided;
    for (QWidget* row : rows) {
        if (!divided.empty())
            divided.push_back(new Divider(*row));
        divided.push_back(row);
    }
    auto* card = new PaperView;
    card->setFill(kCard);
    card->setEdge(SystemColor::kSeparator);
    card->setEdgeWidth(0.5);
    card->setRadius(10);
    stack(card, QBoxLayout::TopToBottom, divided, 0);

    const TextFont font { .size = 12, .weight = TextFont::Weight::Semibold };
    Label* heading = title.isEmpty() ? nullptr : new Label(title, font, SystemColor::kSecondaryLabel);
    return column(present({ heading, card, footer }), 8);
}

QWidget* Form::row(const QString& title, QWidget* control, const QString& detail)
{
    auto* label = new WrappingLabel(withoutColon(title));
    if (control->accessibleName().isEmpty() && !qobject_cast<QLabel*>(control))
        control->setAccessibleName(label->text());
    return row(detail.isEmpty() ? label : column({ label, note(detail) }, 3), control);
}

QWidget* Form::row(SettingsSwitch* control, const QString& detail)
{
    return row(control->title(), control, detail);
}

QWidget* Form::row(QWidget* left, QWidget* control)
{
    auto* row = new QWidget;
    QBoxLayout* layout = stack(row, QBoxLayout::LeftToRight, {}, 16);
    layout->setContentsMargins(14, 10, 14, 10);
    layout->addWidget(left, 1);
    layout->addWidget(control);
    return row;
}

QWidget* Form::column(const Views& views, int spacing)
{
    auto* column = new QWidget;
    stack(column, QBoxLayout::TopToBottom, views, spacing);
    return column;
}

QWidget* Form::line(const Views& views, int spacing)
{
    auto* line = new QWidget;
    stack(line, QBoxLayout::LeftToRight, views, spacing);
    return line;
}

Label* Form::note(const QString& text)
{
    return new WrappingLabel(text, { .size = 11 }, SystemColor::kSecondaryLabel);
}

BarButton* Form::smallButton(const QString& title, const QString& name)
{
    auto* button = new BarButton(title);
    button->setFont(Fonts::system(11));
    button->setAccessibleName(name);
    button->setToolTip(name);
    return button;
}
