/*
 * Makes a picture of a document on white in one of four ways: it renders an SVG drawing, draws a
 * font sample, renders a PDF, or decodes the preview stored in the file. documentPicture limits
 * the side and picks the way, so the static functions can rely on a side from 1 to 4096. A file
 * that can't be loaded or opened gives a null image.
 */
#include "helper/documents/documentpicture.h"

#include "catalog/media/filekinds.h"
#include "core/files/fileengine.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "helper/documents/closeddrawing.h"
#include "helper/documents/fontpicture.h"
#include "helper/documents/pdfdocument.h"
#include "helper/documents/storedpreview.h"

#include <QPainter>
#include <QSvgRenderer>

static QImage drawingPicture(const QString &path, int longestSide)
{
    constexpr quint64 largestDrawing = 256 << 20;
    QByteArray content;
    if (feLoadFile(path, &content, largestDrawing) != 0)
        return {};
    // If closedDrawing returns nothing, the renderer stays invalid and the check below returns a
    // null image.
    QSvgRenderer drawing(closedDrawing(content));
    const QSizeF size =
        drawing.viewBoxF().isEmpty() ? QSizeF(drawing.defaultSize()) : drawing.viewBoxF().size();
    if (!drawing.isValid() || size.isEmpty())
        return {};
    const QSize fitted = size.scaled(longestSide, longestSide, Qt::KeepAspectRatio).toSize();
    // A 1000 x 1 drawing at side 256 scales to 256 x 0.256, which rounds to a height of 0. Such an
    // image would be null, hence at least one pixel.
    QImage picture(fitted.expandedTo({1, 1}), QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    drawing.render(&painter);
    return picture;
}

static QImage pagePicture(const QString &path, int longestSide)
{
    const auto document = PdfDocument::open(path);
    return document ? document->picture(PdfDocument::Art, longestSide) : QImage();
}

static QImage previewPicture(const QString &path, int longestSide)
{
    const QByteArray preview = storedPreview(path);
    if (preview.startsWith("%PDF")) {
        const auto document = PdfDocument::read(preview);
        return document ? document->picture(PdfDocument::Art, longestSide) : QImage();
    }
    return onWhite(imageFromData(preview, longestSide));
}

QImage documentPicture(const QString &path, int longestSide)
{
    constexpr int largest = 4096;
    longestSide = qBound(1, longestSide, largest);
    const quint32 kinds = fileKinds(path);
    // The suffix is tested before the kinds, so an .svg file is rendered whatever its kinds are.
    if (path.endsWith(".svg", Qt::CaseInsensitive))
        return drawingPicture(path, longestSide);
    if (kinds & FileKind::Font)
        return fontPicture(path, longestSide);
    if (kinds & FileKind::Pdf)
        return pagePicture(path, longestSide);
    return kinds & FileKind::Decoded ? QImage() : previewPicture(path, longestSide);
}
