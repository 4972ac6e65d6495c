/*
 * Connects each kind of request to the function that answers it, and adapts readers with different
 * signatures to the common ones. The picture functions share one path: they try the file as a
 * document first, then as an image, and in some cases with an external tool for raw files. A
 * failure mostly shows as an empty reply or a null image, which is also what makes the next
 * attempt start. Sizes are limited here before anything is decoded, and the larger pictures are
 * reduced again afterwards.
 */
#include "helper/producers.h"

#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"
#include "core/files/checksum.h"
#include "helper/archives/imagelister.h"
#include "helper/archives/listers.h"
#include "helper/documentproducers.h"
#include "helper/documents/documentpicture.h"
#include "helper/documents/epsproducer.h"
#include "helper/documents/pdfproducers.h"
#include "helper/sounddesigner.h"
#include "metadata/audio/audioconverter.h"
#include "metadata/audio/songrecords.h"
#include "metadata/client/helperpicture.h"
#include "metadata/images/photostage.h"
#include "metadata/images/pictureencoder.h"
#include "metadata/movies/movieproducer.h"
#include "metadata/xmp/xmpfile.h"

#include <cmath>

static QByteArray pmrThumbGetFileCheck(const QString &path, quint32, tmMediaInfo *)
{
    QByteArray digest;
    return csGetCheckSum(path, &digest) == 0 ? digest : QByteArray();
}

// Here the request's parameter is the length of the preview in seconds.
static QByteArray pmrThumbGetAudioPreview(const QString &path, quint32 seconds, tmMediaInfo *)
{
    miAudioConverter converter;
    converter.setDuration(seconds);
    return converter.convertAudioFile(path);
}

// Returns four big-endian lengths, followed by the parts: thumbnail, IPTC, EXIF and item extras.
static QByteArray pmrThumbGetPhotoThumbAndMetaData(
    const Producers::ForRecords &photo, const QString &path, quint32 size, tmMediaInfo *info)
{
    cgSimpleParam param;
    param.kind = cgSimpleParam::Photo;
    param.thumbSize = size;
    cgSimpleResult result;
    // If the photo can't be read, the reply is empty and the caller's info stays as it was.
    if (photo(path, param, &result) != 0)
        return {};
    *info = result.mediaInfo;
    ByteWriter lengths(ByteReader::BigEndian);
    QByteArray parts;
    for (const QByteArray &part : {result.visualThumbnail, result.compressedIPTCData,
             result.compressedEXIFData, result.itemExtrasFDA.encode()}) {
        // An empty part still gets its length of 0, so the parts always start after 16 bytes.
        // Parts of 500, 0, 20 and 8 bytes give these four lengths and then 528 bytes.
        lengths.u32(quint32(part.size()));
        parts += part;
    }
    return lengths.result() + parts;
}

static QByteArray thumbnailOfAnyFile(const QString &path, quint32 size, tmMediaInfo *info)
{
    // The limit also keeps a huge unsigned size from becoming a negative int.
    const QImage document = documentPicture(path, int(qMin(size, 65535u)));
    return document.isNull() ? pmrThumbMakePhotoThumbnail(path, size, info) : pmrThumbMakeJPGData(document);
}

// Returns the longer side that a picture of this size must have to fit into `most`.
static int longestSideWithin(const QSize &most, const QSize &size)
{
    // Bounding the box by the picture itself prevents enlarging. In a box of 1000 x 1000, a
    // picture of 4000 x 3000 becomes 1000 x 750, but one of 400 x 300 keeps its size. If the size
    // isn't known yet, the box itself counts.
    QSize fitted = size.isEmpty() ? most : size.scaled(most.boundedTo(size), Qt::KeepAspectRatio);
    const double tooMany = double(fitted.width()) * fitted.height() / HelperPicture::mostPixels;
    // The pixels grow with the square of the side, so four times too many pixels halve both sides.
    if (!size.isEmpty() && tooMany > 1)
        fitted /= std::sqrt(tooMany);
    // A very narrow picture can be rounded down to nothing, but a side of at least 1 is needed.
    return std::max({1, fitted.width(), fitted.height()});
}

// Decodes with the best size known at each step and corrects it at the end. An embedded preview is
// good enough here, unlike in wholePicture.
static QByteArray pictureOfAnyFile(const QString &path, quint32 parameter, tmMediaInfo *)
{
    const QSize most = HelperPicture::decodeWithin(parameter);
    FilePicture picture;
    const auto take = [&](const std::unique_ptr<ImageSource> &source) {
        if (!source)
            return;
        // This is the size in the file, not that of the smaller picture that is decoded from it.
        picture.fileSize = source->facts().size;
        const int side = longestSideWithin(most, picture.fileSize);
        picture.image = source->thumbnail(side, ImageSource::EmbeddedOrFull);
    };
    // A document's proportions aren't known before it is drawn, so this uses the longer side of
    // the box.
    picture.image = documentPicture(path, longestSideWithin(most, {}));
    if (picture.image.isNull())
        take(ImageSource::open(path));
    // The tool is the last resort, and only for kinds of files that it is meant for.
    if (picture.image.isNull() && fileKinds(path) & (FileKind::CameraRaw | FileKind::MetadataToolRaw))
        take(ImageSource::openWithTool(path));
    // Documents report no size of their own. This must come before the reduction below, or the
    // reduced size would be taken for the file's.
    if (picture.fileSize.isEmpty())
        picture.fileSize = picture.image.size();
    // Now the proportions are known: a square document drawn at 800 x 800 for a box of 800 x 400
    // is reduced to 400 x 400.
    picture.image = reducedTo(picture.image, longestSideWithin(most, picture.image.size()));
    return HelperPicture{picture}.encode();
}

// Tries the same sources in the same order as pictureOfAnyFile, but asks for the full picture
// instead of an embedded preview. A source that can't be opened counts as a null image, so that
// the next one is tried.
static QImage wholePicture(const QString &path, int longestSide)
{
    const auto pictureIn = [&](const std::unique_ptr<ImageSource> &source) {
        return source ? source->thumbnail(longestSide, ImageSource::Full) : QImage();
    };
    QImage picture = documentPicture(path, longestSide);
    if (picture.isNull())
        picture = pictureIn(ImageSource::open(path));
    if (picture.isNull() && fileKinds(path) & (FileKind::CameraRaw | FileKind::MetadataToolRaw))
        picture = pictureIn(ImageSource::openWithTool(path));
    return reducedTo(picture, longestSide);
}

static QByteArray exportedPicture(const QString &path, const PictureOrder &order)
{
    // Limit of the JPEG format, and much larger than any camera's photos.
    constexpr int largestPicture = 65500;
    const int largest = order.wantsPixels ? HelperPicture::longestSide : largestPicture;
    // A side of 0 in the order means as large as possible. An order for 70000 is cut to 65500 if
    // the picture is to be encoded.
    const int longestSide = order.longestSide ? qMin(order.longestSide, largest) : largest;
    // A picture that comes with the order is used as it is; the side calculated above applies only
    // to a picture read from the file.
    const QImage picture = order.picture.isNull() ? wholePicture(path, longestSide) : order.picture;
    return order.wantsPixels ? HelperPicture{picture}.encode() : encodedPicture(picture, order, path);
}

static QByteArray recordsOfSidecar(const QString &path, quint32, tmMediaInfo *)
{
    cgSimpleResult result;
    return readSidecarRecords(path, &result) == 0 ? result.encode() : QByteArray();
}

// The client requests some documents as photos.
static int recordsOfAnyPicture(const QString &path, const cgSimpleParam &param, cgSimpleResult *result)
{
    const int status = trThumbGetPhotoThumbAndMetaData(path, param, result);
    // Without a wanted thumbnail, or with one from the photo reader, the document isn't drawn.
    if (param.thumbSize == 0 || !result->visualThumbnail.isEmpty())
        return status;
    const QImage document = documentPicture(path, int(qMin(param.thumbSize, 65535u)));
    result->visualThumbnail = pmrThumbMakeJPGData(document);
    // A drawn document counts as success even if the photo reader failed, and the records it did
    // find stay in the result.
    return document.isNull() ? status : 0;
}

Producers allProducers()
{
    Producers all;
    all.commands[HelperCommand::FileCheck] = pmrThumbGetFileCheck;
    all.commands[HelperCommand::SoundDesigner] = pmrThumbGetSoundDesignerData;
    all.commands[HelperCommand::AudioPreview] = pmrThumbGetAudioPreview;
    all.song = readSongRecords;
    all.commands[HelperCommand::PhotoThumbnail] = thumbnailOfAnyFile;
    all.commands[HelperCommand::Picture] = pictureOfAnyFile;
    all.exportPicture = exportedPicture;
    // The reply is a single byte for a cut-off photo. It is empty for a whole one, but also for
    // one that can't be opened.
    all.commands[HelperCommand::CutOffPhoto] = [](auto &path, auto, auto *) {
        const auto photo = ImageSource::open(path);
        return photo && photo->isCutOff() ? QByteArray(1, '\1') : QByteArray();
    };
    all.commands[HelperCommand::Sidecar] = recordsOfSidecar;
    all.commands[HelperCommand::ReadXmp] = [](auto &path, auto, auto *) {
        XmpMeta meta;
        return XmpFile(path).readForWriting(&meta) ? meta.serialize() : QByteArray();
    };
    all.photo = recordsOfAnyPicture;
    // This copies the function, so all.photo must be set before. Otherwise the copy would be empty
    // and calling it would throw an exception.
    all.commands[HelperCommand::PhotoRecords] = [photo = all.photo](auto &path, auto size, auto *info) {
        return pmrThumbGetPhotoThumbAndMetaData(photo, path, size, info);
    };
    addDocumentProducers(all);
    all.archives[HelperCommand::ListArchive] = listArchive;
    all.archives[HelperCommand::UnpackMembers] = unpackImageMembers;
    all.movie = trThumbGetVideoThumbAndMetaData;
    all.commands[HelperCommand::MovieProperties] = [](auto &path, auto, auto *) {
        return movieProperties(path);
    };
    all.movieFrame = movieFrame;
    all.pdf = trThumbGetPDFFileInfos;
    all.pdfWithText = pmrThumbMakePDFThumbnailAndContent;
    all.eps = pmrThumbMakeEPSThumbnail;
    return all;
}
