/*
 * Shows a stored picture in steps, so that the layout needn't wait for the decoder. setPicture()
 * reads only the size, from which the height and the place of the picture follow, and starts
 * decoding. When the image arrives, it is painted and findFaces() starts a search, whose result is
 * painted in turn. Both jobs work on copies and return a function that changes the view.
 */
#include "inspector/previewview.h"

#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "controls/look/tintedicon.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/inspector.texts.h"
#include "vision/vision.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

static constexpr int largestPicture = 4096, badgeSize = 24, badgeInset = 4, badgeMargin = 6,
                     lineAroundFace = 2;

namespace {
class GeotagBadge final : public QWidget {
public:
    explicit GeotagBadge(QWidget *parent)
        : QWidget(parent)
    {
        resize(badgeSize, badgeSize);
        setToolTip(Text::ItemHasGeotag());
        setAccessibleName(toolTip());
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(withAlpha(KVAppearance::singleton().sectionBackgroundColor(), 0.85));
        painter.drawEllipse(rect());
        tintedIcon("GPS_Pin").paint(
            &painter, rect().adjusted(badgeInset, badgeInset, -badgeInset, -badgeInset));
    }
};

QSize sizeOfPicture(QByteArray data)
{
    QBuffer buffer(&data);
    const QImageReader reader(&buffer);
    if (!isFormatOfPixels(reader.format()))
        return {};
    // The reader gives the size before the picture is turned. The flag for 90 degrees is also
    // contained in the one for 270, so both swap the sides: 4000 x 3000 becomes 3000 x 4000.
    const bool isTurned = reader.transformation().testFlag(QImageIOHandler::TransformationRotate90);
    return isTurned ? reader.size().transposed() : reader.size();
}
}

PreviewView::PreviewView(QWidget *parent)
    : QWidget(parent)
    , m_geotag(new GeotagBadge(this))
{
    m_geotag->hide();
    Prefs::marksFaces.observe(this, [this] { findFaces(); });
}

void PreviewView::setPicture(const QByteArray &data)
{
    // Showing the same item again keeps the decoded image and the marked faces.
    if (data == m_data)
        return;
    m_data = data;
    m_size = sizeOfPicture(data);
    m_image = {};
    // paintEvent() compares only sizes, so it would keep the old pixmap for a new picture of the
    // same size.
    m_scaled = {};
    // The image is null at this point, so this only removes the old faces and stops the search for
    // them.
    findFaces();
    setToolTip(m_size.isEmpty() ? QString() : QString("%1 x %2").arg(m_size.width()).arg(m_size.height()));
    placeGeotag();
    update();
    m_decoder.start([this, data](const LatestJob::IsWanted &) {
        return [this, image = inSRgb(imageFromData(data, largestPicture))] {
            m_image = image;
            update();
            findFaces();
        };
    });
}

// Runs for a new picture, for a decoded image and when the preference changes. It clears the old
// result first, so frames disappear at once when people turn them off.
void PreviewView::findFaces()
{
    m_faces.clear();
    m_faceFinder.stop();
    update();
    if (m_image.isNull() || !Prefs::marksFaces.get())
        return;
    m_faceFinder.start([this, image = m_image](const LatestJob::IsWanted &) {
        return [this, faces = vision().faces(image).value_or(QList<QRect>())] {
            m_faces = faces;
            update();
        };
    });
}

void PreviewView::setHasGeotag(bool has)
{
    m_geotag->setVisible(has);
}

// A square, except for small pictures. If it fitted each picture, the fields below would jump up and down
// while people go from photo to photo.
int PreviewView::heightForWidth(int width) const
{
    constexpr int margins = 8;
    if (m_size.isEmpty())
        return 0;
    // At a width of 300, a picture of 1600 x 1200 gets a height of 300, and one of 100 x 50 gets
    // 58.
    const int height = qMin(width, m_size.height() + margins);
    // Asks isHidden(), because isVisible() would also be false while the parent isn't shown yet.
    return m_geotag->isHidden() ? height : qMax(height, badgeSize);
}

// Pictures are never enlarged.
QRect PreviewView::pictureRect() const
{
    if (m_size.isEmpty())
        return {};
    // At a width of 300, 1600 x 1200 is first bounded to 300 x 300 and then fitted as 300 x 225. A
    // picture of 100 x 50 is bounded by its own size and stays as it is.
    const QSize shown = m_size.scaled(m_size.boundedTo({width(), width()}), Qt::KeepAspectRatio);
    return {QPoint((width() - shown.width()) / 2, qMax(0, height() - shown.height()) / 2), shown};
}

// In a corner of the picture, or next to a picture that is so small that it would be hidden.
void PreviewView::placeGeotag()
{
    constexpr int inset = badgeSize + badgeMargin;
    const QRect picture = pictureRect();
    // The inset is 30, so a picture with a side shorter than 60 has the badge beside it, as far as
    // the width allows.
    const bool isTiny = qMin(picture.width(), picture.height()) < 2 * inset;
    const int x = isTiny ? qMin(picture.right() + badgeMargin, width() - badgeSize) : picture.right() - inset;
    m_geotag->move(qMax(0, x), qMax(0, picture.bottom() - inset));
}

void PreviewView::resizeEvent(QResizeEvent *)
{
    placeGeotag();
}

void PreviewView::paintEvent(QPaintEvent *)
{
    const KVAppearance &colors = KVAppearance::singleton();
    const QRect place = pictureRect();
    QPainter painter(this);
    if (m_image.isNull()) {
        painter.fillRect(place, colors.secondaryBackgroundColor());
        return;
    }
    // Scales again only when the size in screen pixels changes. A place of 300 x 225 needs 600 x
    // 450 pixels at a ratio of 2.
    if (const QSize pixels = place.size() * devicePixelRatioF(); m_scaled.size() != pixels)
        m_scaled =
            QPixmap::fromImage(m_image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    painter.drawPixmap(place, m_scaled);
    // Without this line, the edge of a white page would be invisible on a white background.
    painter.setPen(withAlpha(colors.textColor(), 0.15));
    painter.drawRect(QRectF(place).adjusted(0.5, 0.5, -0.5, -0.5));
    painter.setPen(QPen(Qt::green, lineAroundFace, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    // Keeps the frames of faces at the edge from being painted outside the picture.
    painter.setClipRect(place);
    // Faces are in pixels of the image. If 1600 pixels are shown 400 wide, the scale is 0.25, and
    // a face 800 from the left and 200 wide is drawn at 200 with a width of 50.
    const double scale = double(place.width()) / m_image.width();
    for (const QRect &face : m_faces)
        painter.drawRect(
            QRectF(place.topLeft() + QPointF(face.topLeft()) * scale, QSizeF(face.size()) * scale));
}
