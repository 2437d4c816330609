/*
 * Converts window frames to text and back. Numbers are written with up to ten significant digits.
 */
#include "shell/panel/FrameText.h"

#include <QRegularExpression>

namespace FrameText {

QString text(const QRectF& frame)
{
    return QString("{{%1, %2}, {%3, %4}}")
        .arg(frame.x(), 0, 'g', 10)
        .arg(frame.y(), 0, 'g', 10)
        .arg(frame.width(), 0, 'g', 10)
        .arg(frame.height(), 0, 'g', 10);
}

std::optional<QRectF> frame(const QString& text)
{
    static const QRegularExpression form(R"(^\{\{([^,{}]+), ([^,{}]+)\}, \{([^,{}]+), ([^,{}]+)\}\}$)");
    // Text of another form leaves the captures empty; these fail as numbers, so the loop returns
    // nothing without a separate check of the match.
    const QRegularExpressionMatch match = form.match(text);
    double numbers[4] = {};
    for (int i = 0; i < 4; ++i) {
        bool isNumber = false;
        numbers[i] = match.captured(i + 1).toDouble(&isNumber);
        if (!isNumber)
            return std::nullopt;
    }
    return QRectF(numbers[0], numbers[1], numbers[2], numbers[3]);
}

}
