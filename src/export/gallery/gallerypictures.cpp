/*
 * Collects the sources for an item's picture in the constructor and scales them on demand in
 * ofSize(). The stored thumbnail comes first, then the custom icon, then just an icon name to
 * draw. The members stay fixed afterwards, so several sizes need no second decoding.
 */
#include "export/gallery/gallerypictures.h"

#include "catalog/items/containers.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperpicture.h"
#include "metadata/pictures/pictureexport.h"

#include <QFile>
#include <QPainter>
#include <QSvgRenderer>

static int longerSide(const QImage &image)
{
    return std::max(image.width(), image.height());
}

GalleryPictures::GalleryPictures(const VextalItem &item, int largestSide, const Original &original)
    : m_stored(item.itemIsFolder() ? QImage() : item.thumbnail())
{
    if (m_stored.isNull())
        m_stored = item.customIcon();
    if (m_stored.isNull())
        m_icon = item.iconName();
    const bool isPhoto = item.isPhoto(), mayHavePicture = isPhoto || !m_stored.isNull();
    // A null image has a longer side of 0. Returning here leaves both flags false.
    if (longerSide(m_stored) >= largestSide || isContainer(item) || !mayHavePicture)
        return;
    if (const QString path = original.path(); !path.isNull()) {
        m_original = loadImageFromURL(path, largestSide, original.isWanted).image;
        m_isOriginalCutOff = isPhoto && isCutOffPhoto(path, original.isWanted);
    }
    m_isOriginalUnreadable = isPhoto && m_original.isNull();
}

// Draws the icon on white, because JPEG has no transparency.
static QImage drawing(const QString &icon, int side)
{
    constexpr int largestDrawing = 1024;
    // A request for 2048 therefore gives a drawing of 1024 x 1024.
    side = std::min(side, largestDrawing);
    QImage image(side, side, QImage::Format_RGB32);
    image.fill(Qt::white);
    QFile file(":/icons/" + (icon.isEmpty() ? "FileGeneric" : icon) + ".svg");
    if (!file.open(QFile::ReadOnly))
        return image;
    QSvgRenderer renderer(file.readAll().replace("currentColor", "#5a6470"));
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    QPainter painter(&image);
    const double margin = side / 5.0;
    renderer.render(&painter, QRectF(image.rect()).adjusted(margin, margin, -margin, -margin));
    return image;
}

QImage GalleryPictures::ofSize(int longestSide) const
{
    const bool storedIsEnough = longerSide(m_stored) >= longestSide;
    // With 640 stored and an original of 1024, size 180 comes from the stored picture and size
    // 1024 from the original.
    const QImage &source = m_original.isNull() || storedIsEnough ? m_stored : m_original;
    if (source.isNull())
        return drawing(m_icon, longestSide);
    const QSize size = source.size().scaled(longestSide, longestSide, Qt::KeepAspectRatio);
    // A picture of 5000 x 2 fitted into 180 would become 180 x 0, which scales to a null image.
    return inSRgb(source).scaled(size.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}
