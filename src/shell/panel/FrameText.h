#pragma once

#include <optional>

#include <QRectF>
#include <QString>

// Window frames as the settings keep them: "{{120, 80}, {760, 300}}".
namespace FrameText {

QString text(const QRectF& frame);
std::optional<QRectF> frame(const QString& text);

}
