/*
 * Draws the program's controls in the colours of `Paper` over Qt's Fusion style. Qt asks the style
 * for sizes, for the places of parts and for the drawing; the overrides answer for the controls
 * handled here and pass the rest on to the base. The drawing goes through free functions that
 * share `box` for shapes and `Brushes` for colours. Measures used for a size have to fit those
 * used in drawing, as with the columns of a menu item. `install` puts the style in force and keeps
 * the font and the toolkit's texts in step with the language.
 */
#include "panel/look/ControlStyle.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QLibraryInfo>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPointer>
#include <QStyleOption>
#include <QTranslator>

#include "foundation/text/L10n.h"
#include "panel/look/Appearances.h"
#include "panel/look/Fonts.h"
#include "panel/look/Paper.h"
#include "panel/look/Symbols.h"
#include "platform/desktop/Desktop.h"
#include "platform/tasks/Notifications.h"

namespace {

constexpr double kButtonRadius = 7;
constexpr double kFieldRadius = 6;
constexpr double kMenuRadius = 8;
constexpr int kButtonHeight = 28;
constexpr int kFieldHeight = 26;
constexpr int kMenuItemHeight = 24;
constexpr int kMenuMargin = 5;
constexpr int kMenuCheckWidth = 22;
constexpr int kMenuEndWidth = 18;
constexpr int kScrollBar = 9;
constexpr int kIndicator = 15;
constexpr int kAlertTextWidth = 300;

constexpr Color kRest = Color::pair(Color::white(0, 0.072), Color::white(1, 0.09));
constexpr Color kPressed = Color::pair(Color::white(0, 0.166), Color::white(1, 0.17));
constexpr Color kEdge = Color::pair(Color::white(0, 0.18), Color::white(1, 0.18));
constexpr Color kThumb = Color::pair(Color::white(0, 0.28), Color::white(1, 0.3));

// What a control looks like while it is drawn.
struct Brushes {
    // The palette comes from the option, so this works without a widget too.
    explicit Brushes(const QStyleOption* option)
        : appearance(Appearances::of(option->palette))
        , enabled(option->state & QStyle::State_Enabled)
    {
    }

    QColor operator()(const Color& color) const
    {
        QColor resolved = color.resolved(appearance);
        // Multiplied and not set, so that a translucent colour fades in proportion: a disabled
        // edge goes from 0.18 to 0.081.
        resolved.setAlphaF(resolved.alphaF() * (enabled ? 1 : 0.45F));
        return resolved;
    }

    Appearance appearance;
    bool enabled;
};

void box(QPainter* painter, const QRectF& place, double radius, const QBrush& fill, const QPen& edge = Qt::NoPen)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(edge);
    painter->setBrush(fill);
    // An edge is drawn along the middle of its line. Moved in by half its width it stays within
    // `place`, and the radius shrinks alike to keep the outer corner: with a 1 wide edge, 7
    // becomes 6.5.
    const double inset = edge.style() == Qt::NoPen ? 0 : edge.widthF() / 2;
    painter->drawRoundedRect(place.adjusted(inset, inset, -inset, -inset), radius - inset, radius - inset);
    painter->restore();
}

// Call it after the fill, which would cover the ring.
void focusRing(QPainter* painter, const QStyleOption* option, double radius)
{
    if (option->state & QStyle::State_HasFocus)
        box(painter, option->rect, radius, Qt::NoBrush, QPen(Brushes(option)(Paper::keyFill), 2));
}

void drawField(const QStyleOption* option, QPainter* painter)
{
    const Brushes color(option);
    box(painter, option->rect, kFieldRadius, option->palette.base(), QPen(color(kEdge), 1));
    focusRing(painter, option, kFieldRadius);
}

// Such a field is drawn without a frame and margins of its own: the spin box around it has them.
bool isInSpinBox(const QWidget* field)
{
    return field && qobject_cast<const QAbstractSpinBox*>(field->parentWidget());
}

void drawIndicator(const QStyleOption* option, QPainter* painter, bool round)
{
    const Brushes color(option);
    // A partly checked box is filled like a checked one; only its mark differs.
    const bool on = option->state & (QStyle::State_On | QStyle::State_NoChange);
    const double radius = round ? option->rect.width() / 2.0 : 4;
    box(painter, option->rect, radius, on ? QBrush(color(Paper::acid)) : option->palette.base(),
        QPen(color(on ? Paper::tileEdge : kEdge), 1));
    focusRing(painter, option, radius);
    if (!on)
        return;
    const char* mark = round ? "circle.fill" : option->state & QStyle::State_NoChange ? "minus" : "checkmark";
    Symbol { mark, round ? 6.0 : 9.0, TextFont::Weight::Bold }.paint(
        *painter, QRectF(option->rect).center(), color(Paper::ink));
}

void drawMenuPanel(const QStyleOption* option, QPainter* painter, const QWidget* widget)
{
    // Round corners need a window that can be seen through. Without that the space outside them
    // would be filled, so the panel is square.
    const bool rounded = widget && widget->testAttribute(Qt::WA_TranslucentBackground);
    box(painter, option->rect, rounded ? kMenuRadius : 0, option->palette.toolTipBase(),
        QPen(Brushes(option)(kEdge), 1));
}

void drawMenuItem(const QStyleOptionMenuItem* item, QPainter* painter)
{
    const Brushes color(item);
    if (item->menuItemType == QStyleOptionMenuItem::Separator) {
        painter->fillRect(QRect(item->rect.left() + 8, item->rect.center().y(), item->rect.width() - 16, 1),
            color(SystemColor::kSeparator));
        return;
    }
    // A disabled item gets no highlight, even when it is the selected one.
    const bool chosen = item->state & QStyle::State_Selected && color.enabled;
    if (chosen)
        box(painter, item->rect, 5, color(Paper::acid));
    const QColor ink = color(chosen ? Paper::ink : SystemColor::kLabel);
    const QPointF middle = QRectF(item->rect).center();
    if (item->checked)
        Symbol { "checkmark", 10, TextFont::Weight::Semibold }.paint(
            *painter, { item->rect.left() + 12.0, middle.y() }, ink);
    if (item->menuItemType == QStyleOptionMenuItem::SubMenu)
        Symbol { "chevron.right", 9, TextFont::Weight::Semibold }.paint(
            *painter, { item->rect.right() - 9.0, middle.y() }, ink);

    // The left column is kept for the check mark and the right one for the arrow of a submenu, so
    // that the texts line up. From a left edge of 0 the text starts at 22, or with an icon at 44:
    // the icon ends at pixel 37 and 7 are added.
    QRect place = item->rect.adjusted(kMenuCheckWidth, 0, -kMenuEndWidth, 0);
    if (!item->icon.isNull()) {
        const QRect icon(place.left(), int(middle.y()) - 8, 16, 16);
        item->icon.paint(painter, icon, Qt::AlignCenter, color.enabled ? QIcon::Normal : QIcon::Disabled);
        place.setLeft(icon.right() + 7);
    }
    painter->setPen(ink);
    painter->setFont(item->font);
    // A text without a tab gives one part, so `parts[0]` exists even for an empty text.
    const QStringList parts = item->text.split('\t');     // title, shortcut
    constexpr int kLine = Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextHideMnemonic;
    painter->drawText(place, kLine | Qt::AlignLeft, parts[0]);
    if (parts.size() < 2)
        return;
    painter->setPen(color(chosen ? Paper::ink : SystemColor::kSecondaryLabel));
    painter->drawText(place, kLine | Qt::AlignRight, parts[1]);
}

void drawMenuScroller(const QStyleOption* option, QPainter* painter)
{
    painter->fillRect(option->rect.adjusted(1, 0, -1, 0), option->palette.toolTipBase());
    Symbol { "ellipsis", 10 }.paint(*painter, QRectF(option->rect).center(), Brushes(option)(SystemColor::kLabel));
}

bool isProminent(const QStyleOptionButton* button)
{
    return button->features & QStyleOptionButton::DefaultButton;
}

void drawButtonBevel(const QStyleOptionButton* button, QPainter* painter)
{
    const Brushes color(button);
    // `State_On` is a checkable button that is switched on: it looks held down.
    const bool pressed = button->state & (QStyle::State_Sunken | QStyle::State_On);
    if (isProminent(button)) {
        box(painter, button->rect, kButtonRadius, color(Paper::acid), QPen(color(Paper::ink.withAlpha(0.9)), 1));
        // The pressed look is a thin layer of ink over the fill, edge included.
        if (pressed)
            box(painter, button->rect, kButtonRadius, color(Paper::ink.withAlpha(0.12)));
    } else {
        box(painter, button->rect, kButtonRadius, color(pressed ? kPressed : kRest));
    }
    focusRing(painter, button, kButtonRadius);
}

void drawPopUp(const QStyleOptionComboBox* popUp, QPainter* painter)
{
    const Brushes color(popUp);
    box(painter, popUp->rect, kFieldRadius, color(popUp->state & QStyle::State_On ? kPressed : kRest));
    focusRing(painter, popUp, kFieldRadius);
    Symbol { "chevron.up.chevron.down", 8, TextFont::Weight::Semibold }.paint(
        *painter, { popUp->rect.right() - 11.0, QRectF(popUp->rect).center().y() }, color(SystemColor::kLabel));
}

void drawScrollBar(const QRect& thumb, const QStyleOptionSlider* bar, QPainter* painter)
{
    if (bar->minimum == bar->maximum)
        return;
    // Of the 9 wide bar 4 are seen at rest and 6 under the pointer.
    const double inset = bar->state & QStyle::State_MouseOver ? 1.5 : 2.5;
    const QRectF place = QRectF(thumb).adjusted(inset, inset, -inset, -inset);
    box(painter, place, std::min(place.width(), place.height()) / 2, Brushes(bar)(kThumb));
}

void drawSlider(const QRect& handle, const QStyleOptionSlider* slider, QPainter* painter)
{
    const Brushes color(slider);
    constexpr double kThickness = 5;
    const QPointF middle(QRectF(handle).center().x(), QRectF(slider->rect).center().y());
    QRectF track(slider->rect.left(), middle.y() - kThickness / 2, slider->rect.width(), kThickness);
    box(painter, track, kThickness / 2, color(kPressed));
    track.setRight(middle.x());
    box(painter, track, kThickness / 2, color(Paper::acid), QPen(color(Paper::tileEdge), 0.75));
    // The knob is as high as it is wide, whatever the height of the handle's rectangle. Its edge
    // shows the focus, in place of a ring around the whole slider.
    QRectF knob(0, 0, handle.width(), handle.width());
    knob.moveCenter(middle);
    const bool focused = slider->state & QStyle::State_HasFocus;
    box(painter, knob, knob.width() / 2, color(SystemColor::kWhite),
        QPen(color(focused ? Paper::keyFill : kThumb), focused ? 2 : 1));
}

void drawProgress(const QStyleOptionProgressBar* bar, QPainter* painter)
{
    const Brushes color(bar);
    constexpr double kThickness = 6;
    QRectF place(bar->rect.left(), QRectF(bar->rect).center().y() - kThickness / 2, bar->rect.width(), kThickness);
    box(painter, place, kThickness / 2, color(kPressed));
    // A bar without a range, as for work of unknown length, is drawn full. Progress below the
    // minimum, such as the -1 of a bar not yet started, gives a negative share and leaves the
    // track empty.
    const double share =
        bar->maximum > bar->minimum ? double(bar->progress - bar->minimum) / (bar->maximum - bar->minimum) : 1;
    if (share <= 0)
        return;
    // At least as wide as thick, so that the ends stay round: 1% of 200 would be 2 and becomes 6.
    place.setWidth(std::max(kThickness, place.width() * share));
    box(painter, place, kThickness / 2, color(Paper::acid), QPen(color(Paper::tileEdge), 0.75));
}

// The typeface, and the toolkit's own texts: those of its colour dialog and of the menus of fields.
void followLanguage()
{
    QApplication::setFont(Fonts::system(13));
    static QPointer<QTranslator> texts;
    // Deleting a translator also takes it out of the application. The guarded pointer is null the
    // first time, and again if the application has deleted its child.
    delete texts;
    if (L10n::language() == AppLanguage::English)
        return;
    texts = new QTranslator(qApp);
    const QLocale locale(AppLanguages::readingLocale(L10n::language()));
    // If no translation is found nothing is installed, and the toolkit's texts stay English.
    if (texts->load(locale, "qtbase", "_", QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(texts);
}

}

void ControlStyle::install()
{
    QApplication::setStyle(new ControlStyle);
    // Static, so that it lasts as long as the program and is set up once. `followLanguage` still
    // has to run by hand for the language that holds now.
    static const platform::Observation language = platform::observe(L10n::kLanguageChanged, followLanguage);
    followLanguage();
}

ControlStyle::ControlStyle()
    : QProxyStyle("Fusion")
{
}

void ControlStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    // `QMessageBox` gives its labels these names, which is how they are told apart here.
    if (widget->objectName() == QLatin1String("qt_msgbox_label"))
        widget->setFont(Fonts::system(14, TextFont::Weight::Semibold));
    if (widget->objectName() == QLatin1String("qt_msgbox_informativelabel"))
        widget->setMinimumWidth(kAlertTextWidth);
    // A private class of Qt, so it can only be known by its name.
    const bool popUpList = widget->inherits("QComboBoxPrivateContainer");
    if (!qobject_cast<QMenu*>(widget) && !popUpList)
        return;
    widget->setAttribute(Qt::WA_NoMouseReplay);     // a click beside it only closes it
    widget->setWindowFlag(Qt::NoDropShadowWindowHint);
    // Without a compositor the clear corners could not be shown; `drawMenuPanel` reads this
    // attribute and draws them square.
    widget->setAttribute(Qt::WA_TranslucentBackground, platform::desktop::hasCompositor());
}

void ControlStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    switch (element) {
    case PE_PanelLineEdit:
    case PE_FrameLineEdit:
        // A field without a frame is drawn as one only while it has the focus, and not even then
        // if `kBare` is set on it. `widget` may be null or of another class; then the field is
        // drawn.
        if (const auto* field = qobject_cast<const QLineEdit*>(widget);
            field && !field->hasFrame() && (!field->hasFocus() || field->property(kBare).toBool()))
            return;
        return drawField(option, painter);
    case PE_IndicatorCheckBox:
        return drawIndicator(option, painter, false);
    case PE_IndicatorRadioButton:
        return drawIndicator(option, painter, true);
    case PE_PanelMenu:
        return drawMenuPanel(option, painter, widget);
    case PE_PanelTipLabel:
        return box(painter, option->rect, 0, option->palette.toolTipBase(), QPen(Brushes(option)(kEdge), 1));
    // `drawMenuPanel` has drawn the edge already.
    case PE_FrameMenu:
    case PE_FrameFocusRect:     // each control draws its own ring
        return;
    default:
        return QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void ControlStyle::drawControl(
    ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option); item && element == CE_MenuItem)
        return drawMenuItem(item, painter);
    if (element == CE_MenuScroller)
        return drawMenuScroller(option, painter);
    if (element == CE_MenuEmptyArea)
        return;
    if (const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option); bar && element == CE_ProgressBar)
        return drawProgress(bar, painter);
    if (const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option)) {
        if (element == CE_PushButtonBevel)
            return drawButtonBevel(button, painter);
        if (element == CE_PushButtonLabel && isProminent(button)) {
            // The option is const, so a copy carries the ink colour that goes with the fill;
            // Fusion then lays out text and icon as usual.
            QStyleOptionButton inked = *button;
            inked.palette.setColor(QPalette::ButtonText, Brushes(button)(Paper::ink));
            return QProxyStyle::drawControl(element, &inked, painter, widget);
        }
    }
    QProxyStyle::drawControl(element, option, painter, widget);
}

void ControlStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    const auto* popUp = qstyleoption_cast<const QStyleOptionComboBox*>(option);
    // An editable one is left to Fusion, since it holds a field to type in.
    if (control == CC_ComboBox && popUp && !popUp->editable)
        return drawPopUp(popUp, painter);
    // The thumb is drawn where `subControlRect` puts it, which is also where Qt looks for a press.
    if (const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option); control == CC_ScrollBar && bar)
        return drawScrollBar(subControlRect(CC_ScrollBar, option, SC_ScrollBarSlider, widget), bar, painter);
    if (const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option); control == CC_Slider && slider)
        return drawSlider(subControlRect(CC_Slider, option, SC_SliderHandle, widget), slider, painter);
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}

QRect ControlStyle::subControlRect(
    ComplexControl control, const QStyleOptionComplex* option, SubControl part, const QWidget* widget) const
{
    // The right side leaves room for the chevrons that `drawPopUp` paints. `sizeFromContents` adds
    // 36, which covers these 30.
    if (control == CC_ComboBox && part == SC_ComboBoxEditField)
        return option->rect.adjusted(10, 0, -20, 0);
    const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control != CC_ScrollBar || !bar)
        return QProxyStyle::subControlRect(control, option, part, widget);

    // No arrows: the thumb has the whole length.
    const bool lying = bar->orientation == Qt::Horizontal;
    const int length = lying ? bar->rect.width() : bar->rect.height();
    const int range = bar->maximum - bar->minimum;
    // The thumb is to the bar as a page to the whole: with a length of 200, a range of 300 and a
    // page of 100 it is 50. While there is a range it is at least 28, so that it can be grasped.
    // The upper bound is raised to 28 too, since `std::clamp` needs its bounds in order, and the
    // product is taken in 64 bits lest it overflow.
    const int thumb = range > 0
        ? std::clamp(int(qint64(bar->pageStep) * length / (range + bar->pageStep)), 28, std::max(28, length))
        : length;
    // The thumb travels over what it does not cover: in that example over 150, so the position 150
    // of 300 starts it at 75.
    const int start =
        sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - thumb, bar->upsideDown);
    const auto stretch = [&](int from, int to) {
        const QRect place =
            lying ? QRect(from, 0, to - from, bar->rect.height()) : QRect(0, from, bar->rect.width(), to - from);
        // Mirrors a horizontal bar in a right-to-left layout.
        return visualRect(bar->direction, bar->rect, place);
    };
    // The pages and the thumb join without gaps, here 0 to 75, 75 to 125 and 125 to 200. The
    // arrows get an empty rectangle, so no click can hit them.
    switch (part) {
    case SC_ScrollBarSlider:
        return stretch(start, start + thumb);
    case SC_ScrollBarSubPage:
        return stretch(0, start);
    case SC_ScrollBarAddPage:
        return stretch(start + thumb, length);
    case SC_ScrollBarGroove:
        return stretch(0, length);
    default:
        return {};
    }
}

QRect ControlStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const
{
    // These 6 at each side are the 12 that `sizeFromContents` adds.
    if (element == SE_LineEditContents && !isInSpinBox(widget))
        return option->rect.adjusted(6, 1, -6, -1);
    return QProxyStyle::subElementRect(element, option, widget);
}

QSize ControlStyle::sizeFromContents(
    ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const
{
    // A short text still gives a button of 72: 30 wide, it would come to 58.
    if (type == CT_PushButton)
        return { std::max(size.width() + 28, 72), kButtonHeight };
    if (type == CT_LineEdit)
        return { size.width() + 12, kFieldHeight };
    if (type == CT_ComboBox)
        return { size.width() + 36, kFieldHeight };
    const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    if (type != CT_MenuItem || !item)
        return QProxyStyle::sizeFromContents(type, option, size, widget);
    if (item->menuItemType == QStyleOptionMenuItem::Separator)
        return { size.width(), 9 };
    // Room for the icon's 16 and its gap. A text 100 wide with an icon and shortcuts up to 40 wide
    // gives 100 + 22 + 18 + 23 + 56 = 219.
    const int icon = item->icon.isNull() ? 0 : 23;
    const int shortcut = item->text.contains('\t') ? item->reservedShortcutWidth + 16 : 0;
    return { size.width() + kMenuCheckWidth + kMenuEndWidth + icon + shortcut, kMenuItemHeight };
}

QIcon ControlStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const
{
    const auto drawn = [](const char* symbol, double size, const Color& color) {
        // A pixmap has fixed colours: it takes the program's look at the time it is made, not that
        // of `widget`.
        return QIcon(QPixmap::fromImage(Symbol { symbol, size }.image(color.resolved(Appearances::program()))));
    };
    switch (icon) {
    case SP_MessageBoxWarning:
    case SP_MessageBoxCritical:
        return drawn("exclamationmark.triangle", 36, SystemColor::kOrange);
    case SP_LineEditClearButton:
        return drawn("xmark", 9, Paper::dim);
    default:
        return QProxyStyle::standardIcon(icon, option, widget);
    }
}

int ControlStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric) {
    case PM_ScrollBarExtent:
        return kScrollBar;
    case PM_ScrollView_ScrollBarSpacing:
        return 0;
    // The 5 of the margins below make the room around the items; the edge is drawn within them.
    case PM_MenuPanelWidth:
        return 0;
    case PM_MenuHMargin:
    case PM_MenuVMargin:
        return kMenuMargin;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return kIndicator;
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
        return 0;
    case PM_ToolTipLabelFrameWidth:
        return 5;
    case PM_MessageBoxIconSize:
        return 44;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int ControlStyle::styleHint(
    StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* more) const
{
    switch (hint) {
    case SH_EtchDisabledText:
    case SH_UnderlineShortcut:
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_ScrollView_FrameOnlyAroundContents:
        return 0;
    case SH_ComboBox_Popup:
    case SH_Menu_MouseTracking:
    case SH_Menu_Scrollable:
    // A click beside the thumb jumps to that place and does not go by a page.
    case SH_ScrollBar_LeftClickAbsolutePosition:
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, more);
    }
}
