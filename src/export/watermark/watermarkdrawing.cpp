/*
 * Draws a watermark's text and image on a copy of a picture, with sizes and positions taken from
 * the preset's values. Text and image go through the same steps: find the size, find the place for
 * that size, convert the colors to the picture's color space, and draw. The text comes first, so
 * the image covers it where both overlap. Nothing is kept between calls.
 */
#include "export/watermark/watermarkdrawing.h"

#include "core/formats/fontfit.h"
#include "core/formats/jpegdata.h"
#include "core/values/rgbcolor.h"
#include "export/watermark/watermarkengine.h"

#include <QColorSpace>
#include <QColorTransform>
#include <QFontMetricsF>
#include <QPainter>

static constexpr double sideMargin = 40, topMargin = 20;
static constexpr char usualFont[] = "Papyrus"; // if this font is missing, the system picks another

// Positions are numbered in rows of three from the top left. Any other number means the lower left corner.
static QRectF placed(const QSizeF &size, const QSizeF &picture, int place)
{
    // All values are in pixels of the picture. For a mark of 200 x 100 on a picture of 1000 x 800,
    // position 5 is the right column of the middle row, with its top left corner at 760, 350.
    const double middleX = (picture.width() - size.width()) / 2;
    const double middleY = (picture.height() - size.height()) / 2;
    const double x[] = {sideMargin, middleX, picture.width() - size.width() - sideMargin};
    const double y[] = {topMargin, middleY, picture.height() - size.height() - topMargin};
    // This corner has no margins, unlike the nine numbered positions.
    if (place < 0 || place > 8)
        return {QPointF(0, picture.height() - size.height()), size};
    return {QPointF(x[place % 3], y[place / 3]), size};
}

static QFont fontFor(const QString &text, const QVariantMap &preset, const QSizeF &picture)
{
    constexpr int sizeWithoutAny = 14;
    QFont font(preset.value(WatermarkKey::FontName, usualFont).toString());
    font.setStyleName(preset.value(WatermarkKey::FontStyle).toString());
    const double share = preset.value(WatermarkKey::TextSizePercent).toDouble() / 100;
    // The share applies to the area inside the margins, not to the whole picture: 50% of a picture
    // of 1080 x 840 leaves 500 x 400 for the text.
    const QSizeF room = (picture - QSizeF(2 * sideMargin, 2 * topMargin)) * share;
    const int size =
        share > 0 ? bestFontSizeForRect(text, room, font) : preset.value(WatermarkKey::TextSize).toInt();
    // Qt accepts only sizes above 0, and a preset without any size gives 0 here.
    font.setPixelSize(size > 0 ? size : sizeWithoutAny);
    return font;
}

// Converts an sRGB color, because the same numbers would look more saturated in the wider color spaces of
// cameras.
static QColor inColorsOf(const QImage &picture, const QColor &color)
{
    const QColorSpace colors = picture.colorSpace();
    return colors.isValid() ? QColorSpace(QColorSpace::SRgb).transformationToColorSpace(colors).map(color)
                            : color;
}

static QImage inColorsOf(const QImage &picture, const QImage &mark)
{
    if (!picture.colorSpace().isValid())
        return mark;
    QImage colored = inRgb(mark);
    // A mark without a color profile is taken as sRGB, because Qt can only convert from a known
    // color space.
    if (!colored.colorSpace().isValid())
        colored.setColorSpace(QColorSpace::SRgb);
    return colored.convertedToColorSpace(picture.colorSpace());
}

static void drawText(QPainter &painter, const QString &text, const QVariantMap &preset, const QImage &picture)
{
    painter.setFont(fontFor(text, preset, picture.size()));
    painter.setOpacity(preset.value(WatermarkKey::TextOpacity, 100).toDouble() / 100);
    // Line breaks in the text count here, so text of several lines is placed as one block.
    const QSizeF size = QFontMetricsF(painter.font()).size(0, text);
    const QRectF place = placed(size, picture.size(), preset.value(WatermarkKey::TextPlace).toInt());
    const auto draw = [&](const QColor &color, const QPointF &offset) {
        painter.setPen(inColorsOf(picture, color));
        // Without TextDontClip, rounding or letters that reach beyond their measured width could
        // be cut off at the edge.
        painter.drawText(place.translated(offset), Qt::AlignLeft | Qt::AlignTop | Qt::TextDontClip, text);
    };
    draw(QColor(85, 85, 85), {1, 1}); // a shadow, for backgrounds of the same color
    const auto color = RgbColor::fromText(preset.value(WatermarkKey::TextColor).toString());
    // White is also used if the stored color is missing or can't be read.
    draw(color ? color->toQColor() : QColor(Qt::white), {});
}

static void drawMark(QPainter &painter, const QImage &mark, const QVariantMap &preset, const QImage &picture)
{
    // With the usual 20%, a picture of 6000 x 4000 gives a square of 800 pixels. A mark of 400 x
    // 200 is enlarged to 800 x 400 to fit into it.
    const double side = preset.value(WatermarkKey::ImageSizePercent, 20).toDouble() / 100
        * std::min(picture.width(), picture.height());
    const QSizeF fitted = QSizeF(mark.size()).scaled(side, side, Qt::KeepAspectRatio);
    const QSize size(int(fitted.width()), int(fitted.height()));
    painter.setOpacity(preset.value(WatermarkKey::ImageOpacity, 100).toDouble() / 100);
    // QPainter considers only four pixels when it scales, so a greatly reduced image would look grainy.
    const QImage reduced = mark.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // The colors are converted after scaling, so that only the pixels that are drawn need
    // converting.
    painter.drawImage(placed(size, picture.size(), preset.value(WatermarkKey::ImagePlace).toInt()).topLeft(),
        inColorsOf(picture, reduced));
}

QImage withWatermark(const QImage &picture, const QVariantMap &preset, const QImage &mark)
{
    QImage result = inRgb(picture); // QPainter can't draw on grayscale, indexed and CMYK pictures
    if (result.isNull())
        return {};
    // With a ratio of 2, the painter's coordinates would cover only half of the pixels in each
    // direction, while the places are calculated from the full width and height.
    result.setDevicePixelRatio(1);
    QPainter painter(&result);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const QString text = preset.value(WatermarkKey::Text).toString();
    if (!text.isEmpty())
        drawText(painter, text, preset, result);
    if (!mark.isNull())
        drawMark(painter, mark, preset, result);
    return result;
}
