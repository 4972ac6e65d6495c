#include "metadata/writing/toolfile.h"

#include "catalog/media/filekinds.h"
#include "core/base/results.h"
#include "metadata/tags/exiftool.h"

#include <QXmlStreamReader>

// Elements are called Group:Tag. Of several values each stands in an <rdf:li>.
static std::optional<QHash<QString, QStringList>> toolTagsFromXml(const QByteArray &text)
{
    QHash<QString, QStringList> tags;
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
        tags[tag].append(isBinary ? QString::fromUtf8(QByteArray::fromBase64(value.toLatin1())) : value);
    }
    return xml.hasError() ? std::nullopt : std::optional(tags);
}

ToolFile ToolFile::read(const QString &path)
{
    if (!ExifTool::isInstalled())
        return {.error = Result::NoStorage};
    const ExifTool::Answer answer = ExifTool::singleton().ask(
        {"-X", "-b", "-n", "-G1", "-XMP", "-IPTC:all", "-Photoshop:IPTCDigest", "-IFD0:Orientation",
            "-IFD0:ImageDescription", "-IFD0:Artist", "-IFD0:Copyright"},
        path);
    const auto tags = toolTagsFromXml(answer.output);
    if (answer.status != 0 || !tags)
        return {.error = Result::Failed};
    ToolFile file = {.tags = *tags};
    file.isMovie = fteIsMovieSuffix(path);
    const QString packet = file.value("XMP:XMP");
    file.hasXmp = !packet.isEmpty();
    if (file.hasXmp && file.xmp.parse(packet.toUtf8()) != 0)
        file.error = Result::Failed;
    return file;
}
