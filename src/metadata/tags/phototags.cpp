/*
 * Reads the metadata of a photo with Exiv2 and sorts it into Qt maps by group, with each value as
 * a text, a number or a list of numbers. Both ways to read a photo differ only in how they open it
 * and then run the same steps. These write into one shared result, so whatever was read before an
 * error is still returned.
 */
#include "metadata/tags/phototags.h"

#include "core/text/strings.h"
#include "core/text/unknownencoding.h"
#include "metadata/tags/exivlibrary.h"

namespace {
constexpr long longestValue = 64 << 10; // in bytes; anything longer is neither a text nor a number
constexpr qsizetype mostNumbers = 16;

QByteArray bytesOf(const Exiv2::Value &value)
{
    QByteArray bytes(value.size(), '\0');
    value.copy(reinterpret_cast<Exiv2::byte *>(bytes.data()), Exiv2::littleEndian);
    return bytes;
}

QVariant numberAt(const Exiv2::Value &value, long index)
{
    const auto quotient = [](const auto &number) {
        return number.second ? double(number.first) / double(number.second) : 0.0;
    };
    // toRational() turns large numbers into negative ones.
    if (const auto *numbers = dynamic_cast<const Exiv2::URationalValue *>(&value))
        return quotient(numbers->value_.at(size_t(index)));
    switch (value.typeId()) {
    case Exiv2::signedRational:
        return quotient(value.toRational(index));
    case Exiv2::tiffFloat:
    case Exiv2::tiffDouble:
        return double(value.toFloat(index));
    default:
        return integerIn(value, index);
    }
}

QVariant valueOf(const Exiv2::Value &value)
{
    // takeExif still stores the name with this empty value, so contains() is true for it although
    // it converts to 0 or an empty text.
    if (value.size() > longestValue || value.count() == 0)
        return {};
    // Comes before the test for texts, because the library gives comments the type "undefined".
    // They start with a code for their character set, which comment() removes.
    if (const auto *comment = dynamic_cast<const Exiv2::CommentValue *>(&value))
        return trimmedText(comment->comment());
    if (value.typeId() == Exiv2::asciiString || value.typeId() == Exiv2::string)
        return trimmedText(bytesOf(value));
    // One number stays plain, several become a list: degrees, minutes and seconds of a latitude
    // give a list of three.
    if (value.count() == 1)
        return numberAt(value, 0);
    QVariantList list;
    for (long i = 0; i < std::min(qsizetype(value.count()), mostNumbers); ++i)
        list.append(numberAt(value, i));
    return list;
}

void takeExif(const Exiv2::ExifData &data, PhotoTags &tags)
{
    for (const Exiv2::Exifdatum &tag : data) {
        const std::string group = tag.groupName();
        const auto name = QString::fromStdString(tag.tagName());
        if (tag.size() == 0)
            continue;
        // Tags of the maker keep their group in the name, such as "Canon.LensModel", because all
        // groups that start with Nikon or Canon share one map.
        if (group == "Photo")
            tags.exif.insert(name, valueOf(tag.value()));
        else if (group == "Image")
            tags.tiff.insert(name, valueOf(tag.value()));
        else if (group == "GPSInfo")
            tags.gps.insert(name, valueOf(tag.value()));
        else if (group.rfind("Nikon", 0) == 0 || group.rfind("Canon", 0) == 0)
            tags.maker.insert(QString::fromStdString(group + '.') + name, valueOf(tag.value()));
    }
    tags.thumbnail = bytesIn(Exiv2::ExifThumbC(data).copy());
}

// Older cameras store the ISO speed only in the maker's notes.
void takeSpeedFromNotes(const Exiv2::ExifData &data, PhotoTags &tags)
{
    // Relies on takeExif having run. An empty map tells takeCamera that there is no EXIF data, and
    // a speed alone would change that.
    if (tags.exif.isEmpty() || tags.exif.contains("ISOSpeedRatings") || tags.exif.contains("ISOSpeed"))
        return;
    if (const auto speed = Exiv2::isoSpeed(data); speed != data.end())
        tags.exif.insert(
            "ISOSpeedRatings", PMRStringGetIntValue(QString::fromStdString(speed->print(&data))));
}

void takeIptc(const Exiv2::IptcData &data, PhotoTags &tags)
{
    for (const Exiv2::Iptcdatum &tag : data) {
        if (tag.record() != Exiv2::IptcDataSets::application2 || tag.size() > longestValue)
            continue;
        const auto name = QString::fromStdString(tag.tagName());
        const QString text = trimmedText(bytesOf(tag.value()));
        // A repeatable tag becomes a list even if it occurs once. Of the others, the last one
        // counts.
        if (Exiv2::IptcDataSets::dataSetRepeatable(tag.tag(), tag.record()))
            tags.iptc[name] = tags.iptc[name].toStringList() << text;
        else
            tags.iptc.insert(name, text);
    }
}

// Runs each part separately, so that damage in one doesn't affect the others.
template <typename Step>
void tryTo(const Step &step)
{
    try {
        step();
    } catch (...) {
    }
}

template <typename Open>
PhotoTags read(const Open &open)
{
    PhotoTags tags;
    tryTo([&] {
        // The image is gone at the end of this step, so bytes from the caller need to last only
        // for the call.
        const auto image = open();
        if (!image)
            return;
        tryTo([&] { takeExif(image->exifData(), tags); });
        tryTo([&] { takeSpeedFromNotes(image->exifData(), tags); });
        tryTo([&] { takeIptc(image->iptcData(), tags); });
        tags.xmpPacket = QByteArray::fromStdString(image->xmpPacket());
        tags.size = QSize(image->pixelWidth(), image->pixelHeight());
        if (image->iccProfileDefined())
            tags.iccProfile = bytesIn(image->iccProfile());
    });
    return tags;
}
}

int PhotoTags::orientation() const
{
    // A missing tag gives 0 and so, like other numbers outside 1 to 8, becomes 1, the upright
    // position.
    const int value = tiff.value("Orientation").toInt();
    return value >= 1 && value <= 8 ? value : 1;
}

PhotoTags readPhotoTags(const QString &path)
{
    return read([&] { return openWithExiv(path); });
}

PhotoTags readPhotoTags(const QByteArray &file)
{
    return read([&] { return openWithExiv(file); });
}

QString trimmedText(QByteArrayView bytes)
{
    // Texts can be padded with zero bytes, so the first one ends the text.
    const qsizetype end = QByteArray::fromRawData(bytes.data(), bytes.size()).indexOf('\0');
    return textOfUnknownEncoding(end < 0 ? bytes : bytes.first(end)).trimmed();
}
