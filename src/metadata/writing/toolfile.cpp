#include "metadata/writing/toolfile.h"

#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "metadata/tags/exiftool.h"
#include "metadata/tags/phototags.h"

#include <QXmlStreamReader>

// Elements are called Group:Tag. Of several values each stands in an <rdf:li>.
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
        if (xml.isStartElement()) // the list that holds the values
            continue;
        if (isBinary) {
            const QByteArray bytes = QByteArray::fromBase64(value.toLatin1());
            value = textOfUnknownEncoding(bytes);
            file.hasLatinIptc |= tag.startsWith("IPTC:") && !bytes.isValidUtf8();
        }
        file.tags[tag].append(value);
    }
    return !xml.hasError();
}

ToolFile ToolFile::read(const QString &path)
{
    if (!ExifTool::isInstalled())
        return {.error = Result::ToolMissing};
    static const QStringList wanted = {"-X", "-b", "-n", "-G1", "-charset", "iptc=UTF8", "-XMP", "-IPTC:all",
        "-Photoshop:IPTCDigest", "-IFD0:ImageDescription", "-IFD0:Artist", "-IFD0:Copyright", "-IFD0:Make",
        "-IFD0:Model", "-IFD0:Software", "-IFD0:Orientation", "-IFD0:ModifyDate", "-ExifIFD:UserComment",
        "-ExifIFD:ImageUniqueID", "-ExifIFD:LensModel", "-ExifIFD:DateTimeOriginal", "-ExifIFD:CreateDate",
        "-GPS:all", "-XMP-exif:GPS*", "-XMP-tiff:Orientation", "-QuickTime:CreateDate",
        "-QuickTime:ModifyDate", "-Keys:Make", "-Keys:Model", "-Keys:Software", "-Keys:CreationDate",
        "-Keys:GPSCoordinates", "-UserData:GPSCoordinates", "-ItemList:GPSCoordinates"};
    const ExifTool::Answer answer = ExifTool::singleton().ask(wanted, path);
    ToolFile file;
    if (answer.status != 0 || !readToolXml(answer.output, file))
        return {.error = Result::ToolFailed};
    file.isMovie = fteIsMovieSuffix(path);
    const QString packet = file.value("XMP:XMP");
    file.hasXmp = !packet.isEmpty();
    if (file.hasXmp && file.xmp.parse(packet.toUtf8()) != 0)
        file.error = Result::ToolFailed;
    return file;
}
