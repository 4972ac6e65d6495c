/*
 * Gathers the EXIF, IPTC and XMP metadata of an original picture and writes what an order allows
 * into an exported one. The constructor merges the sources by rank, with IPTC below the file's XMP
 * and sidecars on top, then filters the result and derives the new IPTC from it. `describePicture`
 * has to come next, because it adds facts about the new pixels that `exif`, `xmp` and `into` then
 * hand out. Merging treats a top-level XMP property and everything nested in it as one unit.
 */
#include "metadata/pictures/keptmetadata.h"

#include "core/base/log.h"
#include "core/text/unknownencoding.h"
#include "metadata/pictures/pictureorder.h"
#include "metadata/pictures/turnedareas.h"
#include "metadata/tags/exivlibrary.h"
#include "metadata/xmp/xmppacket.h"
#include "metadata/xmp/xmpsidecar.h"

#include <algorithm>
#include <map>
#include <ranges>

struct KeptMetadata::Data {
    Exiv2::ExifData exif;
    Exiv2::IptcData iptc;
    Exiv2::XmpData xmp;
    int formerOrientation = 1;
};

namespace {
bool isOneOf(const std::string &name, std::initializer_list<const char *> names)
{
    return std::ranges::find(names, name) != names.end();
}

template <typename Data, typename Test>
void eraseWhere(Data &data, const Test &goes)
{
    for (auto tag = data.begin(); tag != data.end();)
        tag = goes(*tag) ? data.erase(tag) : std::next(tag);
}

// The "Image" group of a raw file also describes its raw data, so keep only tags about the photo.
bool staysInExif(const Exiv2::Exifdatum &tag)
{
    const std::string group = tag.groupName(), name = tag.tagName();
    if (group == "Image")
        return isOneOf(name,
            {"ImageDescription", "Make", "Model", "Software", "DateTime", "Artist", "HostComputer",
                "Copyright"});
    // Sizes and color space belong to the old pixels; describePicture() writes new ones.
    if (group == "Photo")
        return !isOneOf(name, {"PixelXDimension", "PixelYDimension", "ColorSpace", "InteroperabilityTag"});
    // Groups that aren't named, such as Thumbnail, are dropped here. NikonPreview counts as a
    // maker group but holds an embedded picture.
    return group == "GPSInfo" || group == "MakerNote"
        || (Exiv2::ExifTags::isMakerGroup(group) && group != "NikonPreview");
}

// Drones and phones store the position in their own schemas.
bool isPosition(const std::string &path)
{
    const QByteArray name = QByteArray::fromStdString(path).toLower();
    return name.contains("gps") || name.contains("latitude") || name.contains("longitude");
}

bool staysInXmp(const Exiv2::Xmpdatum &property, const PictureOrder &order)
{
    const std::string schema = property.groupName(), path = property.tagName();
    // These schemas repeat EXIF tags, so they follow keepsExif, again without the facts about the
    // old pixels.
    if (isOneOf(schema, {"exif", "exifEX", "tiff", "aux"})) {
        return order.keepsExif
            && !isOneOf(path,
                {"Orientation", "ImageWidth", "ImageLength", "PixelXDimension", "PixelYDimension",
                    "ColorSpace"});
    }
    // These describe how the pixels were developed, what they were made from, whose sidecar this was, and
    // data that other programs append to the picture.
    if (isOneOf(schema, {"crs", "xmpMM", "xmpNote", "GCamera", "Container", "hdrgm", "xmpGImg", "tavrolind"})
        || path.rfind("Thumbnails", 0) == 0 || path.rfind("DocumentAncestors", 0) == 0)
        return false;
    // Everything else goes with the IPTC data, but a position also needs keepsExif, or it would
    // survive in another schema after the GPS tags were dropped.
    return order.keepsIptc && (order.keepsExif || !isPosition(path));
}

// Returns the top-level property of a nested value, such as "Iptc4xmpCore.CreatorContactInfo".
std::string propertyOf(const Exiv2::Xmpdatum &value)
{
    // dc.subject has neither bracket nor slash and stays whole, because find_first_of() then
    // returns npos.
    const std::string path = value.tagName();
    return value.groupName() + '.' + path.substr(0, path.find_first_of("[/"));
}

// In a JPEG file, XMP must fit into one segment. This drops the longest properties until the rest fits.
void shortenForJpeg(Exiv2::XmpData &data)
{
    constexpr size_t roomInSegment = 65'000;
    std::string packet;
    // Encodes again after each removal, since the markup counts, too. With 90,000 bytes, dropping
    // a property that takes 50,000 leaves about 40,000, and the loop ends.
    while (!data.empty() && Exiv2::XmpParser::encode(packet, data) == 0 && packet.size() > roomInSegment) {
        std::map<std::string, size_t> lengths;
        for (const Exiv2::Xmpdatum &value : data)
            lengths[propertyOf(value)] += value.key().size() + size_t(value.size());
        const auto longest =
            std::ranges::max_element(lengths, {}, [](const auto &property) { return property.second; });
        TavLog(QString("An exported picture has no room for %1.").arg(longest->first.c_str()));
        eraseWhere(data, [&](const auto &value) { return propertyOf(value) == longest->first; });
    }
}

void replaceWith(const Exiv2::XmpData &later, Exiv2::XmpData &data)
{
    // Old properties go as a whole before the new ones are added. Otherwise the parts of an old
    // structure could mix with those of a new one. Properties that `later` doesn't mention stay.
    eraseWhere(data, [&](const Exiv2::Xmpdatum &old) {
        return std::any_of(later.begin(), later.end(),
            [&](const Exiv2::Xmpdatum &value) { return propertyOf(value) == propertyOf(old); });
    });
    for (const Exiv2::Xmpdatum &value : later)
        data.add(value);
}

void takePacket(QByteArrayView packet, Exiv2::XmpData &data)
{
    const std::optional<QByteArray> text = packet.isEmpty() ? std::nullopt : reasonableXmp(packet);
    Exiv2::XmpData values;
    // Decoding into a separate object keeps `data` unchanged if the packet is unreadable.
    if (text && Exiv2::XmpParser::decode(values, text->toStdString()) == 0)
        replaceWith(values, data);
}

// An empty text in a sidecar hides the value in the file. Lists and structures never have a text of their
// own.
bool isEmptied(const Exiv2::Xmpdatum &property)
{
    const auto *text = dynamic_cast<const Exiv2::XmpTextValue *>(&property.value());
    return text && text->value_.empty() && text->xmpArrayType() == Exiv2::XmpValue::xaNone
        && text->xmpStruct() == Exiv2::XmpValue::xsNone;
}

Exiv2::IptcData inUtf8(const Exiv2::IptcData &data)
{
    Exiv2::IptcData result;
    for (const Exiv2::Iptcdatum &tag : data) {
        const std::string text = tag.toString();
        Exiv2::StringValue value(textOfUnknownEncoding(QByteArrayView(text)).toStdString());
        if (tag.record() == Exiv2::IptcDataSets::application2)
            result.add(Exiv2::IptcKey(tag.tag(), tag.record()), &value);
    }
    return result;
}

int orientationIn(const Exiv2::ExifData &exif)
{
    const auto tag = exif.findKey(Exiv2::ExifKey("Exif.Image.Orientation"));
    return tag == exif.end() || tag->count() == 0 ? 1 : int(integerIn(tag->value()));
}

// A sidecar can correct the camera's position, or hide it with an empty one.
void takePosition(const Exiv2::XmpData &xmp, Exiv2::ExifData &exif)
{
    Exiv2::XmpData position;
    bool isThere = false;
    for (const Exiv2::Xmpdatum &value : xmp) {
        if (value.groupName() != "exif" || !isPosition(value.tagName()))
            continue;
        isThere = true;
        if (!value.toString().empty())
            position.add(value);
    }
    if (!isThere)
        return;
    // All GPS tags go, not just those that the sidecar replaces, so an old altitude can't be
    // combined with a new latitude. If the sidecar had only empty values, `position` is empty and
    // no position remains.
    eraseWhere(exif, [](const Exiv2::Exifdatum &tag) { return tag.groupName() == "GPSInfo"; });
    Exiv2::copyXmpToExif(position, exif);
}
}

KeptMetadata::KeptMetadata(const QString &path, const PictureOrder &order)
    : m_data(std::make_unique<Data>())
{
    if (!order.keepsExif && !order.keepsIptc)
        return;
    if (const auto file = openWithExiv(path)) {
        // Needed by describePicture() even if no EXIF data is kept; the filter below drops the tag
        // itself.
        m_data->formerOrientation = orientationIn(file->exifData());
        if (order.keepsExif)
            m_data->exif = file->exifData();
        // IPTC goes in first, so that the file's own XMP replaces properties found in both.
        if (order.keepsIptc)
            Exiv2::copyIptcToXmp(inUtf8(file->iptcData()), m_data->xmp);
        takePacket(QByteArray::fromStdString(file->xmpPacket()), m_data->xmp);
    }
    Exiv2::XmpData sidecar;
    if (order.keepsIptc) {
        // The list is read backwards because a later packet wins, which gives the first sidecar
        // found the highest rank.
        for (const FoundSidecar &next : findSidecars(path) | std::views::reverse) {
            if (xmpSidecarBelongs(path, next))
                takePacket(next.packet, sidecar);
        }
    }
    replaceWith(sidecar, m_data->xmp);
    eraseWhere(m_data->exif, [](const auto &tag) { return !staysInExif(tag); });
    eraseWhere(m_data->xmp, [&](const auto &value) { return !staysInXmp(value, order); });
    // Uses the sidecars alone, because the merged XMP would also let a position in the file's own
    // XMP replace the camera's.
    if (order.keepsExif)
        takePosition(sidecar, m_data->exif);
    // Empty texts may go only now: they had to displace the file's values in replaceWith() first.
    eraseWhere(m_data->xmp, isEmptied);
    if (order.keepsIptc)
        Exiv2::copyXmpToIptc(m_data->xmp, m_data->iptc);
}

KeptMetadata::~KeptMetadata() = default;

void KeptMetadata::describePicture(QSize size, bool isSRgb)
{
    constexpr quint16 sRgb = 1, uncalibrated = 0xFFFF;
    // Comes before the check below, because the areas are in XMP, which can exist without EXIF
    // data. formerOrientation isn't reset, so a second call would pass the same turn again.
    turnAreas(m_data->xmp, m_data->formerOrientation, size);
    if (m_data->exif.empty())
        return;
    m_data->exif["Exif.Photo.PixelXDimension"] = quint32(size.width());
    m_data->exif["Exif.Photo.PixelYDimension"] = quint32(size.height());
    m_data->exif["Exif.Photo.ColorSpace"] = isSRgb ? sRgb : uncalibrated;
}

QByteArray KeptMetadata::exif() const
{
    Exiv2::Blob blob;
    if (!m_data->exif.empty())
        Exiv2::ExifParser::encode(blob, Exiv2::littleEndian, m_data->exif);
    return QByteArray(reinterpret_cast<const char *>(blob.data()), qsizetype(blob.size()));
}

QByteArray KeptMetadata::xmp() const
{
    std::string packet;
    if (!m_data->xmp.empty() && Exiv2::XmpParser::encode(packet, m_data->xmp) != 0)
        TavLog("The XMP of an exported picture could not be written.");
    return QByteArray::fromStdString(packet);
}

QByteArray KeptMetadata::into(const QByteArray &file) const
{
    if (file.isEmpty() || (m_data->exif.empty() && m_data->xmp.empty()))
        return file;
    try {
        const auto *bytes = reinterpret_cast<const Exiv2::byte *>(file.constData());
        const auto image = Exiv2::ImageFactory::open(bytes, long(file.size()));
        image->readMetadata(); // in TIFF files, this includes how the pixels are stored
        // Adds to the file's own tags instead of replacing them, because a TIFF file can't be
        // decoded without the tags that describe its pixels.
        for (const Exiv2::Exifdatum &tag : m_data->exif)
            image->exifData().add(tag);
        image->setIptcData(m_data->iptc);
        // A copy, so that shortening for a JPEG file leaves m_data complete for xmp() and later
        // calls.
        Exiv2::XmpData xmp = m_data->xmp;
        if (image->imageType() == Exiv2::ImageType::jpeg)
            shortenForJpeg(xmp);
        image->setXmpData(xmp);
        image->writeMetadata();
        Exiv2::BasicIo &io = image->io();
        QByteArray result(qsizetype(io.size()), '\0');
        io.open();
        io.seek(0, Exiv2::BasicIo::beg);
        io.read(reinterpret_cast<Exiv2::byte *>(result.data()), result.size());
        return result;
    } catch (const std::exception &error) {
        TavLog(QString("The metadata doesn't fit into an exported picture: %1").arg(error.what()));
        return {};
    }
}
