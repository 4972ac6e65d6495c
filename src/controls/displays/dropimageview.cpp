/*
 * A picture well that takes pictures by drop or paste and hands them to its callbacks. Both ways
 * lead to take(), which prefers a dragged item, then picture data, then a file. Items are reported
 * at once, while data and files first go through decode(). The well doesn't show what it receives
 * until setImage() is called.
 */
#include "controls/displays/dropimageview.h"

#include "catalog/items/vextalitem.h"
#include "catalog/media/filekinds.h"
#include "controls/commands/itemmimedata.h"
#include "controls/displays/displays.texts.h"
#include "controls/look/appearance.h"
#include "controls/look/itempainting.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperpicture.h"

#include <QClipboard>
#include <QDir>
#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeDatabase>
#include <QPainter>
#include <QTemporaryFile>
#include <QUrl>

static constexpr int droppedPictureSide = 2048;

// Looks only at the first dragged item. If that has no thumbnail, the result is null, and take()
// goes on to picture data and files.
static const VextalItem *itemWithPicture(const QMimeData &data)
{
    const ItemMimeData *dragged = ItemMimeData::of(data);
    const VextalItem *first = dragged && !dragged->items().empty() ? &*dragged->items().front() : nullptr;
    return first && first->hasPhotoThumbnail() ? first : nullptr;
}

// Don't use QMimeData::imageData(), because it decodes the picture in this process.
static QString pictureTypeOf(const QMimeData &data)
{
    // The order decides if the data comes in several formats: with both PNG and PDF, PNG is taken.
    for (const char *type : {"image/png", "image/jpeg", "image/tiff", "image/webp", "image/gif", "image/bmp",
             "application/pdf"}) {
        if (data.hasFormat(type))
            return type;
    }
    return {};
}

static QString pictureFileOf(const QMimeData &data)
{
    // Only the first address counts. Without one, or if it isn't a local file, the path is empty,
    // which means no file.
    const QString path = data.urls().value(0).toLocalFile();
    return fileKinds(path) & (FileKind::Photo | FileKind::Movie | FileKind::Pdf) ? path : QString();
}

KVDragDropImageView::KVDragDropImageView(QWidget *parent)
    : QWidget(parent)
{
    setCanReceiveDrags(true);
}

void KVDragDropImageView::setImage(const QImage &image)
{
    m_decoding.stop(); // that picture was dropped while the previous item was shown
    m_image = image;
    update();
}

// The accept-drops flag also decides whether pasting works and whether the hint appears. Pasting
// needs the keyboard focus, so the focus policy changes along with it.
void KVDragDropImageView::setCanReceiveDrags(bool can)
{
    setAcceptDrops(can);
    setFocusPolicy(can ? Qt::TabFocus : Qt::NoFocus);
    update();
}

// True means that the data was taken, not that it could be decoded. A dragged item stops a
// decoding that is still running, so that an earlier picture doesn't arrive after it.
bool KVDragDropImageView::take(const QMimeData &data)
{
    if (const VextalItem *item = itemWithPicture(data)) {
        m_decoding.stop();
        if (vextalItemDropped)
            vextalItemDropped(*item);
    } else if (const QString type = pictureTypeOf(data); !type.isEmpty()) {
        const QString suffix = QMimeDatabase().mimeTypeForName(type).preferredSuffix();
        const QByteArray bytes = data.data(type);
        // decode() takes empty bytes as a sign that the path is a real file, and would then try to
        // load the name pattern.
        if (bytes.isEmpty())
            return false;
        decode(QDir::tempPath() + "/dropped-XXXXXX." + suffix, bytes);
    } else if (const QString path = pictureFileOf(data); !path.isEmpty()) {
        decode(path, {});
    } else {
        return false;
    }
    return true;
}

// If there are bytes, they are written to a temporary file for Glintwick, and `path` is the pattern for its
// name.
void KVDragDropImageView::decode(const QString &path, const QByteArray &bytes)
{
    m_decoding.start([this, path, bytes](const LatestJob::IsWanted &isWanted) -> LatestJob::Answer {
        const bool isFile = bytes.isEmpty();
        QImage picture;
        // Movies aren't loaded here. Their picture stays null, so the answer below passes on the
        // path instead.
        if (isFile && !(fileKinds(path) & FileKind::Movie)) {
            picture = loadImageFromURL(path, droppedPictureSide, isWanted).image;
        } else if (!isFile) {
            // The file is deleted at the end of this block, so the picture must be loaded inside
            // it. Without flush(), part of the bytes could still be in the buffer when the file is
            // read.
            QTemporaryFile file(path);
            if (file.open() && file.write(bytes) == bytes.size() && file.flush())
                picture = loadImageFromURL(file.fileName(), droppedPictureSide, isWanted).image;
        }
        // A picture from "/a/b.png" is reported with the name "b.png", and one from bytes with an
        // empty name. If a file gives no picture, its path is reported. If bytes give none, no
        // callback is called.
        return [this, path, isFile, picture = picture.isNull() ? picture : inSRgb(picture)] {
            if (!picture.isNull() && imageDropped)
                imageDropped(picture, isFile ? path.section('/', -1) : QString());
            else if (picture.isNull() && isFile && imageFileDropped)
                imageFileDropped(path);
        };
    });
}

void KVDragDropImageView::keyPressEvent(QKeyEvent *event)
{
    const bool pastes = acceptDrops() && event->matches(QKeySequence::Paste);
    const QMimeData *data = pastes ? QGuiApplication::clipboard()->mimeData() : nullptr;
    // If nothing was pasted, the event is ignored, and Qt offers the key to the parent widget.
    event->setAccepted(data && take(*data));
}

void KVDragDropImageView::dragEnterEvent(QDragEnterEvent *event)
{
    const QMimeData &data = *event->mimeData();
    // The same three checks as in take(), but without fetching the data. A drop can therefore
    // still be refused if the data turns out to be empty.
    m_isDropTarget =
        itemWithPicture(data) || !pictureTypeOf(data).isEmpty() || !pictureFileOf(data).isEmpty();
    // With a move, the source of the drag might remove its original.
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(m_isDropTarget);
    update();
}

void KVDragDropImageView::dragLeaveEvent(QDragLeaveEvent *)
{
    m_isDropTarget = false;
    update();
}

void KVDragDropImageView::dropEvent(QDropEvent *event)
{
    // Qt sends no leave event after a drop, so the highlight is cleared here. The handler doesn't
    // use its argument, so null will do.
    dragLeaveEvent(nullptr);
    event->setDropAction(Qt::CopyAction);
    event->setAccepted(take(*event->mimeData()));
}

void KVDragDropImageView::paintEvent(QPaintEvent *)
{
    constexpr int radius = 6, inset = 4;
    const KVAppearance &colors = KVAppearance::singleton();
    const QRectF inside = rect().adjusted(inset, inset, -inset, -inset);
    const bool invites = m_image.isNull() && acceptDrops();
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    if (m_isDropTarget || hasFocus())
        painter.setPen(QPen(colors.controlSelectedBackgroundColor(), m_isDropTarget ? 2 : 1));
    else
        painter.setPen(invites ? QPen(colors.buttonBorderColor(), 1, Qt::DashLine) : QPen(Qt::NoPen));
    // A pen 2 wide reaches 1 to each side of its line. At 1.5 from the edge it covers 0.5 to 2.5
    // and isn't cut off.
    painter.drawRoundedRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5), radius, radius);
    if (invites) {
        painter.setPen(colors.secondaryTextColor());
        painter.drawText(inside, Qt::AlignCenter | Qt::TextWordWrap, Text::PictureWellHint());
    } else if (!m_image.isNull()) {
        const QRectF place = imageRectForIconRect(inside, m_image.size());
        // Scales to the pixels of the screen: a place 100 wide becomes 200 pixels at a ratio of 2,
        // which keeps the picture sharp.
        const QSize pixels = (place.size() * devicePixelRatio()).toSize();
        painter.drawImage(place, m_image.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
}
