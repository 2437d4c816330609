/*
 * Renders SVG line drawings in one ink and puts them on screen. A symbol finds its file by name,
 * adapts the stroke to the weight, renders and recolours the drawing, and keeps the result in Qt's
 * pixmap cache for later paints. The view holds a symbol and an ink and leaves the drawing to the
 * symbol when it is painted.
 */
#include "panel/look/Symbols.h"

#include <QFile>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

#include "panel/look/Appearances.h"
#include "platform/system/Bundle.h"

namespace {

std::optional<QString> file(const QString& name)
{
    return platform::bundle::resource("resources/symbols/" + name + ".svg");
}

// The drawings are made with the first of these; in units of a square of 20.
QByteArray strokeWidth(TextFont::Weight weight)
{
    switch (weight) {
    case TextFont::Weight::Regular:
        return "1.5";
    case TextFont::Weight::Medium:
        return "1.75";
    case TextFont::Weight::Semibold:
        return "2";
    case TextFont::Weight::Bold:
        return "2.3";
    }
    return "1.5";
}

}

bool Symbol::exists() const
{
    return file(name).has_value();
}

int Symbol::side() const
{
    // Size 13 gives 15.6, so a square of 16.
    return qRound(size * 1.2);
}

int Symbol::leftMargin() const
{
    // Rendered at scale 1, so that a column is one unit of the layout. Faint pixels at the rim of
    // a stroke don't count, and an empty drawing gives 0.
    const QImage drawing = image(Qt::black, 1);
    for (int x = 0; x < drawing.width(); ++x)
        for (int y = 0; y < drawing.height(); ++y)
            if (drawing.pixelColor(x, y).alphaF() > 0.4)
                return x;
    return 0;
}

QImage Symbol::image(const QColor& ink, double scale) const
{
    QImage image(QSize(side(), side()) * scale, QImage::Format_ARGB32_Premultiplied);
    // Set before painting, so that the painter below measures in side() and not in pixels.
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    const std::optional<QString> path = file(name);
    QFile drawing(path.value_or(QString()));
    // A drawing that is missing or can't be opened leaves the picture transparent, at its full
    // size.
    if (!path || !drawing.open(QIODevice::ReadOnly))
        return image;

    QSvgRenderer renderer(
        drawing.readAll().replace("stroke-width=\"1.5\"", "stroke-width=\"" + strokeWidth(weight) + '"'));
    const QRectF whole(0, 0, side(), side());
    QPainter painter(&image);
    renderer.render(&painter, whole);
    // Keeps the drawing's opacity and replaces its colours with the ink.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(whole, ink);
    return image;
}

void Symbol::paint(QPainter& painter, const QPointF& center, const QColor& ink) const
{
    const double scale = painter.deviceTransform().m11();     // right for a window drawn into a picture, too
    // Whatever changes the pixels must be in the key, or a symbol would appear in the wrong ink,
    // weight or sharpness.
    const QString key =
        QStringLiteral("symbol %1 %2 %3 %4 %5").arg(name).arg(size).arg(int(weight)).arg(ink.rgba()).arg(scale);
    QPixmap pixmap;
    if (!QPixmapCache::find(key, &pixmap)) {
        pixmap = QPixmap::fromImage(image(ink, scale));
        QPixmapCache::insert(key, pixmap);
    }
    // On whole pixels, so that straight lines stay sharp.
    const QPointF corner = center - QPointF(side(), side()) / 2;
    // At scale 2 a corner at 10.3 goes to pixel 21, which is 10.5.
    painter.drawPixmap(QPointF(qRound(corner.x() * scale), qRound(corner.y() * scale)) / scale, pixmap);
}

SymbolView::SymbolView(const Symbol& symbol, const Color& ink, int width, QWidget* parent)
    : QWidget(parent)
    , m_symbol(symbol)
    , m_ink(ink)
    , m_width(width)
{
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // Clicks go through to the widget beneath.
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

void SymbolView::setSymbol(const Symbol& symbol)
{
    m_symbol = symbol;
    update();
}

void SymbolView::setInk(const Color& ink)
{
    m_ink = ink;
    update();
}

void SymbolView::setFlushLeft(bool flush)
{
    m_flushLeft = flush;
    update();
}

QSize SymbolView::sizeHint() const
{
    // A width of 0 means as wide as the symbol.
    return { m_width > 0 ? m_width : m_symbol.side(), m_symbol.side() };
}

void SymbolView::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    // Moves the drawing left by its empty margin, so in a view as wide as the symbol its first
    // strong column lies at 0.
    const QPointF shift(m_flushLeft ? m_symbol.leftMargin() : 0, 0);
    m_symbol.paint(painter, QRectF(rect()).center() - shift, resolved(m_ink, this));
}
