/*
 * Draws a black sample of a font in the middle of a white square. The sample is turned into a path
 * first, because its real bounds are needed to scale and centre it. Letters are preferred, and a
 * font without any of the sample alphabets shows its first glyph that isn't empty.
 */
#include "helper/documents/fontpicture.h"

#include "core/files/fileengine.h"

#include <QPainter>
#include <QPainterPath>
#include <QRawFont>

// Uses the first of these alphabets that the font supports.
static QList<quint32> sampleGlyphs(const QRawFont &font)
{
    static const QStringList samples{"Ag", "Жд", "Ωλ", "אב", "عب", "あ永", "한글", "अक", "กข"};
    for (const QString &sample : samples) {
        const QList<quint32> glyphs = font.glyphIndexesForString(sample);
        // Index 0 is the glyph for missing characters. Comparing the sizes works because each
        // sample character is a single UTF-16 unit, which must also hold for new samples.
        if (glyphs.size() == sample.size() && !glyphs.contains(0))
            return glyphs;
    }
    return {};
}

static QPainterPath outline(const QRawFont &font, const QList<quint32> &glyphs)
{
    QPainterPath text;
    const QList<QPointF> advances = font.advancesForGlyphIndexes(glyphs);
    QPointF position;
    for (qsizetype i = 0; i < glyphs.size(); ++i) {
        // Each outline starts at its own origin, so it is moved by the advances before it. If the
        // first glyph advances by 30, the second is drawn at x = 30.
        text.addPath(font.pathForGlyph(glyphs[i]).translated(position));
        position += advances[i];
    }
    return text;
}

// Symbol fonts may have their symbols anywhere, and the first ones are often empty.
static QPainterPath firstSign(const QRawFont &font)
{
    constexpr quint32 behindMissingGlyph = 1, mostTried = 200;
    for (quint32 glyph = behindMissingGlyph; glyph < mostTried; ++glyph) {
        const QPainterPath sign = font.pathForGlyph(glyph);
        if (!sign.isEmpty())
            return sign;
    }
    return {};
}

QImage fontPicture(const QString &path, int side)
{
    constexpr quint64 largestFont = 512 << 20;
    constexpr double share = 0.75; // of the picture; the rest is margin
    QByteArray content;
    if (feLoadFile(path, &content, largestFont) != 0)
        return {};
    const QRawFont font(content, side);
    if (!font.isValid())
        return {};
    const QList<quint32> glyphs = sampleGlyphs(font);
    const QPainterPath text = glyphs.isEmpty() ? firstSign(font) : outline(font, glyphs);
    const QRectF bounds = text.boundingRect();
    // This also keeps the division for the scale from dividing by zero.
    if (bounds.isEmpty())
        return {};

    QImage picture(side, side, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // With a side of 512 and bounds of 600 x 400, the scale is 0.64 and the sample covers 384 x
    // 256 pixels.
    const double scale = share * side / qMax(bounds.width(), bounds.height());
    // The last transformation applies to the path first: its centre moves to the origin, it is
    // scaled there, and then it moves to the middle of the picture.
    painter.translate(side / 2.0, side / 2.0);
    painter.scale(scale, scale);
    painter.translate(-bounds.center());
    painter.fillPath(text, Qt::black);
    return picture;
}
