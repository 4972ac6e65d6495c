#include "metadata/writing/toolfile.h"

#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "core/text/unknownencoding.h"
#include "metadata/tags/contentname.h"
#include "metadata/tags/exiftool.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QFile>
#include <QXmlStreamReader>

static void addIptc(const QByteArray &block, ToolFile &file)
{
    if (file.iptc.isEmpty())
        file.iptc = block;
    const bool isFirstLonger = file.iptc.size() > block.size();
    const QByteArray &longer = isFirstLonger ? file.iptc : block,
                     &shorter = isFirstLonger ? block : file.iptc;
    // TIFF files may have two copies of the block, one of them padded with zeros.
    file.hasOtherIptc |= longer != shorter.leftJustified(longer.size(), '\0');
}

// Elements are named Group:Tag. If there are several values, each is in an <rdf:li>.
static bool readToolXml(const QByteArray &text, ToolFile &file)
{
    QXmlStreamReader xml(text);
    QString tag;
    while (!xml.atEnd()) {
        xml.readNext();
        if (!xml.isStartElement())
            continue;
        const QString name = xml.qualifiedName().toString();
        if (name.startsWith("rdf:") && name != "rdf:li")
            continue;
        if (name != "rdf:li")
            tag = name;
        const bool isBinary = xml.attributes().value("rdf:datatype").endsWith(u"base64Binary");
        QString value;
        while (xml.readNext() == QXmlStreamReader::Characters)
            value += xml.text();
        if (xml.isStartElement()) // the element is a list, and its values follow
            continue;
        if (isBinary) {
            const QByteArray bytes = QByteArray::fromBase64(value.toLatin1());
            value = textOfUnknownEncoding(bytes);
            if (tag.startsWith("IPTC") && tag.endsWith(":IPTC")) // a second block is named "IPTC2:IPTC"
                addIptc(bytes, file);
        }
        file.tags[tag].append(value);
    }
    return !xml.hasError();
}

// In a JPEG file, an XMP packet can't be larger than 64 KB. The rest is in a second packet, which the first
// one mentions.
static bool readPackets(const QStringList &packets, XmpMeta &meta)
{
    if (meta.parse(packets.first().toUtf8()) != 0)
        return false;
    if (packets.size() == 1 || !meta.has(XmpSchema::xmpNote, "HasExtendedXMP"))
        return true;
    XmpMeta extension;
    return extension.parse(packets.last().toUtf8()) == 0 && meta.add(extension) == 0;
}

// With "-fast2", exiftool ignores everything after the picture, where some programs store another IPTC block.
static bool hasOtherIptcBehind(const QString &path, const QByteArray &iptc)
{
    constexpr char endOfPicture[] = "\xFF\xD9";
    QFile photo(path);
    if (!photo.open(QFile::ReadOnly) || !photo.seek(photo.size() - 2) || photo.readAll() == endOfPicture)
        return false;
    ToolFile file = {.iptc = iptc};
    const ExifTool::Answer answer = ExifTool::singleton().ask({"-X", "-b", "-a", "-n", "-G1", "-IPTC"}, path);
    return answer.status == 0 && readToolXml(answer.output, file) && file.hasOtherIptc;
}

void ToolFile::lookBehindPicture(const QString &path)
{
    if (!iptc.isEmpty() && !hasOtherIptc && fileKinds(name) & FileKind::Jpeg)
        hasOtherIptc = hasOtherIptcBehind(path, iptc);
}

QStringList ToolFile::allTags()
{
    return {"IPTC", "Photoshop:IPTCDigest", "IFD0:ImageDescription", "IFD0:Artist", "IFD0:Copyright",
        "IFD0:XPKeywords", "IFD0:XPTitle", "IFD0:XPComment", "IFD0:Rating", "IFD0:RatingPercent",
        "File:Comment", "IFD0:Make", "IFD0:Model", "IFD0:Software", "IFD0:Orientation", "IFD0:ModifyDate",
        "ExifIFD:UserComment", "ExifIFD:ImageUniqueID", "ExifIFD:LensModel", "ExifIFD:DateTimeOriginal",
        "ExifIFD:CreateDate", "GPS:all", "XMP-exif:GPS*", "XMP-drone-dji:*itude", "XMP-exif:DateTime*",
        "XMP-xmp:CreateDate", "XMP-tiff:Orientation", "QuickTime:CreateDate", "QuickTime:ModifyDate",
        "Keys:Make", "Keys:Model", "Keys:Software", "Keys:CreationDate", "ItemList:Description",
        "Keys:GPSCoordinates", "UserData:GPSCoordinates", "ItemList:GPSCoordinates"};
}

ToolFile ToolFile::read(const QString &path, const QStringList &tags)
{
    if (!ExifTool::isInstalled())
        return {.error = Result::ToolMissing};
    ToolFile file = {.name = nameByContent(path)};
    QStringList question = {"-X", "-b", "-a", "-n", "-G1", "-XMP"};
    for (const QString &tag : tags)
        question.append('-' + tag);
    if (fileKinds(file.name) & FileKind::Jpeg)
        question.append("-fast2"); // skips maker's notes, which take longer than everything else
    const ExifTool::Answer answer = ExifTool::singleton().ask(question, path);
    // exiftool doesn't know some formats, such as TGA. Nothing is written into these files, only into
    // sidecars.
    const bool isUnknown = answer.errors.contains("Unknown file type");
    if ((answer.status != 0 && !isUnknown) || !readToolXml(answer.output, file))
        return {.error = Result::ToolFailed};
    file.isMovie = fteIsMovieSuffix(path);
    const QStringList packets = file.tags.take("XMP:XMP");
    file.hasXmp = !packets.isEmpty();
    if (file.hasXmp && !readPackets(packets, file.xmp))
        file.error = Result::ToolFailed;
    if (packets.size() == 1)
        file.packet = packets.first().toUtf8();
    file.keepsToolkit = optionToKeepToolkit(packets.value(0).toUtf8());
    return file;
}
