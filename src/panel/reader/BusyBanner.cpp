/*
 * A rounded panel with a spinner and a label, hidden until there is something to wait for. One
 * optional text drives all of it through setText.
 */
#include "panel/reader/BusyBanner.h"

#include <QGraphicsDropShadowEffect>
#include <QHBoxLayout>

#include "panel/controls/Label.h"
#include "panel/controls/Spinner.h"

static constexpr Color kGround = Color::pair(Color::white(0.985), Color::white(0.23));

BusyBanner::BusyBanner(QWidget* parent)
    : PaperView(parent)
    , m_label(new Label({}, { .size = 14, .weight = TextFont::Weight::Medium }))
    , m_spinner(new Spinner)
{
    setRadius(10);
    setFill(kGround);
    setEdge(SystemColor::kSeparator);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(16, 12, 16, 12);
    row->setSpacing(10);
    row->addWidget(m_spinner);
    row->addWidget(m_label);

    // The effect holds one fixed colour, so the shadow is resolved for the light appearance and
    // stays the same in the dark one.
    auto* shadow = new QGraphicsDropShadowEffect(this);
    shadow->setBlurRadius(24);
    shadow->setOffset(0, 5);
    shadow->setColor(Color::white(0, 0.25).resolved(Appearance::Light));
    setGraphicsEffect(shadow);
    hide();
}

void BusyBanner::setText(const std::optional<QString>& text)
{
    // Presence decides, not length: an empty string still shows the panel with its spinner
    // turning.
    m_label->setText(text.value_or(QString()));
    m_spinner->setTurning(text.has_value());
    setVisible(text.has_value());
}
