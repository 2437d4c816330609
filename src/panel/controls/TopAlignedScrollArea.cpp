/*
 * Puts the pane into a document widget above a stretch, which takes the spare height when the view
 * is taller than the pane.
 */
#include "panel/controls/TopAlignedScrollArea.h"

#include <QVBoxLayout>

TopAlignedScrollArea::TopAlignedScrollArea(QWidget* pane, QWidget* parent)
    : QScrollArea(parent)
{
    auto* document = new QWidget;
    auto* layout = new QVBoxLayout(document);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(pane);
    layout->addStretch();

    setWidget(document);
    setWidgetResizable(true);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // The window's own background shows.
    viewport()->setAutoFillBackground(false);
    // setWidget() turns this on for the widget it is given, so it has to be turned off afterwards.
    document->setAutoFillBackground(false);
}
