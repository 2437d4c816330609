/*
 * Draws a row of round preset swatches and a wider well for a mixed colour, with one current value
 * behind them. A click on a swatch and a colour from the dialog both pass through set(), which
 * resolves the stored string, rechecks the swatches and repaints the well; onChange is told
 * afterwards. A call to set() from outside changes the same things but tells nobody, so the
 * settings can be shown without being written back.
 */
#include "windows/settings/HighlightPicker.h"

#include <QColorDialog>
#include <QHBoxLayout>
#include <QPainter>
#include <QPushButton>

#include "foundation/Tell.h"
#include "foundation/text/L10n.h"
#include "panel/look/Appearances.h"
#include "panel/look/Paper.h"

namespace {

constexpr int kSide = 22;

class Swatch : public QPushButton {
public:
    explicit Swatch(const ReadingHighlight& preset)
        : m_color(preset.color)
    {
        setCheckable(true);
        setFixedSize(kSide, kSide);
        setFocusPolicy(Qt::TabFocus);
        setToolTip(HighlightPicker::name(preset.id));
        setAccessibleName(toolTip());
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(resolved(SystemColor::kSeparator, this), 0.5));
        painter.setBrush(resolved(m_color, this));
        // The disc is 22 - 2 * 4 = 14 wide. The ring below is inset by 1 with a pen of 2, so it
        // covers the outer 2 pixels and leaves a gap of about 2 around the disc.
        painter.drawEllipse(QRectF(rect()).adjusted(4, 4, -4, -4));
        if (!isChecked() && !hasFocus())
            return;
        // Colour and line style say different things: the key colour means focus, a solid line
        // means chosen. A swatch that has focus but is not chosen gets a dotted ring.
        painter.setPen(QPen(resolved(hasFocus() ? Paper::keyFill : SystemColor::kAccent, this), 2,
            isChecked() ? Qt::SolidLine : Qt::DotLine));
        painter.setBrush(Qt::NoBrush);
        painter.drawEllipse(QRectF(rect()).adjusted(1, 1, -1, -1));
    }

private:
    const Color m_color;
};

class Well : public QPushButton {
public:
    explicit Well(const ReadingHighlight& value)
        : m_value(value)
    {
        setFixedSize(38, kSide);
        setFocusPolicy(Qt::TabFocus);
        setToolTip(L("Custom colour"));
        setAccessibleName(toolTip());
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        // Focus wins over the rest; without it, the accent marks that the current colour is none
        // of the presets.
        const Color edge = hasFocus() ? Paper::keyFill
            : m_value.isPreset()      ? SystemColor::kSeparator
                                      : SystemColor::kAccent;
        painter.setPen(QPen(resolved(edge, this), 2));
        painter.drawRoundedRect(QRectF(rect()).adjusted(1, 1, -1, -1), 6, 6);
        painter.setPen(Qt::NoPen);
        painter.setBrush(resolved(m_value.color, this));
        painter.drawRoundedRect(QRectF(rect()).adjusted(4, 4, -4, -4), 3, 3);
    }

private:
    // Refers to the picker's own value, so a change there needs only an update() here.
    const ReadingHighlight& m_value;
};

}

HighlightPicker::HighlightPicker(QWidget* parent)
    : QWidget(parent)
    , m_well(new Well(m_value))
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(6);
    for (const ReadingHighlight& preset : ReadingHighlight::presets()) {
        QAbstractButton* swatch = m_swatches.emplace_back(new Swatch(preset));
        // The click has already flipped the checkable button, so a click on the chosen swatch
        // unchecks it; set() puts the check back.
        connect(swatch, &QAbstractButton::clicked, this, [this, id = preset.id] {
            set(id);
            tell(onChange);
        });
        layout->addWidget(swatch);
    }
    layout->addSpacing(4);
    layout->addWidget(m_well);
    connect(m_well, &QAbstractButton::clicked, this, &HighlightPicker::openDialog);
}

void HighlightPicker::set(const QString& stored)
{
    m_value = ReadingHighlight::resolve(stored);
    // Swatches and presets are matched by index, so both must keep the same order. A mixed colour
    // matches no id and leaves all swatches unchecked.
    for (size_t i = 0; i < m_swatches.size(); i++)
        m_swatches[i]->setChecked(ReadingHighlight::presets()[i].id == m_value.id);
    m_well->update();
}

void HighlightPicker::pickCustom(const QColor& color)
{
    const QString id = ReadingHighlight::stored(Color::bytes(color.red(), color.green(), color.blue()));
    // The dialog can report a colour that comes to the same id; that must not count as a change.
    if (id == stored())
        return;
    set(id);
    tell(onChange);
}

// A reading shows each colour while the user mixes it.
void HighlightPicker::openDialog()
{
    const QColor before = resolved(m_value.color, this);
    auto* dialog = new QColorDialog(before, this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setOption(QColorDialog::DontUseNativeDialog);
    dialog->setWindowTitle(L("Custom colour"));
    connect(dialog, &QColorDialog::currentColorChanged, this, &HighlightPicker::pickCustom);
    // Colours are applied while the user is still mixing, so cancelling has to send the starting
    // colour down the same path.
    connect(dialog, &QDialog::rejected, this, [this, before] { pickCustom(before); });
    dialog->open();
}

QString HighlightPicker::name(const QString& stored)
{
    // An id outside this table, such as "#" with hex digits, falls through to the custom name.
    const QHash<QString, QString> names { { "green", L("Green") }, { "yellow", L("Yellow") }, { "orange", L("Orange") },
        { "pink", L("Pink") }, { "blue", L("Blue") }, { "violet", L("Violet") } };
    return names.value(stored, L("Custom colour"));
}
