/*
 * Builds small XMP packets and sample files for metadata tests. xmpPacket wraps elements in a
 * complete packet, and xmpList makes one such element from several items. The fixture saves
 * packets and pictures into its own temporary folder, and writeInto embeds a packet in a picture
 * with exiftool, which must be installed for that. Tests refer to these files by names relative to
 * the folder.
 */
#pragma once

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include "core/files/fileengine.h"
#include "platform/system/childprocess.h"

// A packet with these elements in its only rdf:Description.
inline QByteArray xmpPacket(const QByteArray &elements)
{
    // The elements are inserted as raw bytes without escaping, so a test can use markup or bytes
    // of another encoding. A prefix used in them must be declared here, or the packet isn't
    // well-formed XML.
    return "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
           "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
           "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"><rdf:Description "
           "rdf:about=\"\""
           " xmlns:dc=\"http://purl.org/dc/elements/1.1/\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\""
           " xmlns:xmpMM=\"http://ns.adobe.com/xap/1.0/mm/\""
           " xmlns:stRef=\"http://ns.adobe.com/xap/1.0/sType/ResourceRef#\""
           " xmlns:xmpDM=\"http://ns.adobe.com/xmp/1.0/DynamicMedia/\""
           " xmlns:xmpGImg=\"http://ns.adobe.com/xap/1.0/g/img/\""
           " xmlns:xmpTPg=\"http://ns.adobe.com/xap/1.0/t/pg/\""
           " xmlns:stDim=\"http://ns.adobe.com/xap/1.0/sType/Dimensions#\""
           " xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\""
           " xmlns:photoshop=\"http://ns.adobe.com/photoshop/1.0/\""
           " xmlns:crs=\"http://ns.adobe.com/camera-raw-settings/1.0/\""
           " xmlns:exif=\"http://ns.adobe.com/exif/1.0/\" xmlns:tiff=\"http://ns.adobe.com/tiff/1.0/\""
           " xmlns:Iptc4xmpExt=\"http://iptc.org/std/Iptc4xmpExt/2008-02-29/\""
           " xmlns:em=\"http://ns.microsoft.com/expressionmedia/1.0/\""
           " xmlns:mediapro=\"http://ns.iview-multimedia.com/mediapro/1.0/\""
           " xmlns:xwnv=\"http://example.com/xwnv/\""
           " xmlns:avm=\"http://www.communicatingastronomy.org/avm/1.0/\""
           " xmlns:faces=\"http://www.metadataworkinggroup.com/schemas/regions/\">"
        + elements + "</rdf:Description></rdf:RDF></x:xmpmeta>\n<?xpacket end=\"w\"?>";
}

inline QByteArray xmpList(const QByteArray &name, const QByteArrayList &items)
{
    // The items a and b become two rdf:li entries in one bag. An empty list still gives one entry,
    // which is empty.
    return '<' + name + "><rdf:Bag><rdf:li>" + items.join("</rdf:li><rdf:li>") + "</rdf:li></rdf:Bag></"
        + name + '>';
}

inline QString dateText(TMTime time)
{
    return convTMTimeToNSDate(time).toString("yyyy-MM-dd HH:mm");
}

class XmpFilesTest : public testing::Test {
protected:
    // Replaces a file of the same name. EXPECT is used because ASSERT needs a function that
    // returns void, so the path is returned even if saving failed.
    QString file(const QString &name, const QByteArray &content)
    {
        const QString path = m_folder.filePath(name);
        EXPECT_EQ(feSaveFile(path, content), 0) << qPrintable(name);
        return path;
    }
    // The format is passed on its own, so it doesn't depend on the extension in the name.
    QString picture(const QString &name, const char *format)
    {
        const QString path = m_folder.filePath(name);
        QImage image(16, 12, QImage::Format_RGB32);
        image.fill(Qt::blue);
        EXPECT_TRUE(image.save(path, format)) << qPrintable(name);
        return path;
    }
    void writeInto(const QString &path, const QByteArray &packet)
    {
        // exiftool reads the value from the file after "<=", so the packet is saved first. Without
        // -overwrite_original, it would leave a backup copy of the picture in the folder.
        const QStringList arguments = {"-q", "-overwrite_original", "-XMP<=" + file("packet", packet), path};
        ASSERT_EQ(platform::runChild("exiftool", arguments, 120'000).exitCode, 0) << qPrintable(path);
    }

    QTemporaryDir m_folder;
};
