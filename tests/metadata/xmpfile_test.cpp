/*
 * Checks that XMP is found in photos on disk, both through XmpFile and through
 * catalogAddXMPDataFromPath, which spreads the values over catalog records. The fixture builds one
 * packet with known values, the tests put it into small pictures or a container made by hand, and
 * the city Heidelberg then shows that it was found. ExifTool serves as an independent reader to
 * compare with. Other tests cover paths without a usable photo, and reading from several threads
 * at once.
 */
#include "core/base/bytes.h"
#include "core/base/results.h"
#include "metadata/tags/exiftool.h"
#include "metadata/xmp/xmpfile.h"
#include "metadata/xmp/xmpreading.h"
#include "platform/system/childprocess.h"
#include "xmpsamples.h"

#include <QJsonArray>
#include <thread>

using namespace XmpSchema;

namespace {
class XmpFileTest : public XmpFilesTest {
protected:
    // The values cover letters outside ASCII, lists with and without order, a date with an offset,
    // a field inside a structure, and a position in degrees and minutes: 49,24.5N is 49 + 24.5 /
    // 60 = 49.40833.
    static QByteArray fullPacket()
    {
        XmpMeta meta;
        EXPECT_EQ(meta.setLocalizedText(dc, "description", "Die Brücke 橋"), 0);
        EXPECT_EQ(meta.setLocalizedText(dc, "title", "Brücke"), 0);
        EXPECT_EQ(meta.setItems(dc, "subject", {"bridge", "river"}, XmpMeta::ItemOrder::Any), 0);
        EXPECT_EQ(meta.setItems(dc, "creator", {"Ann"}, XmpMeta::ItemOrder::Kept), 0);
        EXPECT_EQ(meta.setProperty(photoshop, "City", "Heidelberg"), 0);
        EXPECT_EQ(meta.setProperty(xmp, "Rating", "4"), 0);
        EXPECT_EQ(meta.setProperty(photoshop, "DateCreated", "2021-06-01T10:00:00+02:00"), 0);
        EXPECT_EQ(meta.setProperty(iptcCore, "CreatorContactInfo/Iptc4xmpCore:CiEmailWork", "a@b.c"), 0);
        EXPECT_EQ(meta.setProperty(exif, "GPSLatitude", "49,24.5N"), 0);
        EXPECT_EQ(meta.setProperty(exif, "GPSLongitude", "8,42.25E"), 0);
        return meta.serialize();
    }
};
}

TEST_F(XmpFileTest, ReadsTheSameValuesAsExiftool)
{
    for (const char *format : {"jpg", "png", "tiff"}) {
        SCOPED_TRACE(format);
        const QString path = picture(QString("photo.") + format, format);
        XmpMeta none;
        EXPECT_EQ(XmpFile(path).read(&none), Result::Missing);
        writeInto(path, fullPacket());

        iptcFullData iptc;
        exifDataRecord exif;
        ItemDetails details;
        const XmpTargets targets = {.iptc = &iptc, .exif = &exif, .details = &details};
        // The packet is in the photo and no sidecar lies beside it, so ignoring embedded XMP must
        // give Missing. The second call is the one that fills the records.
        ASSERT_EQ(catalogAddXMPDataFromPath(path, targets, EmbeddedXmp::Ignore), Result::Missing);
        ASSERT_EQ(catalogAddXMPDataFromPath(path, targets, EmbeddedXmp::Read), 0);

        const QJsonObject tags = ExifTool::singleton().tags(path);
        const struct {
            const char *tag;
            QString value;
        } table[] = {
            {"XMP-dc:Description", iptc.texts[IptcText::Caption]},
            {"XMP-dc:Title", iptc.texts[IptcText::ObjectName]},
            {"XMP-dc:Creator", iptc.texts[IptcText::Byline]},
            {"XMP-photoshop:City", iptc.texts[IptcText::City]},
            {"XMP-iptcCore:CreatorWorkEmail", details.text(ItemDetail::ContactEmail)},
        };
        for (const auto &row : table) {
            EXPECT_FALSE(row.value.isEmpty()) << row.tag;
            EXPECT_EQ(tags[QLatin1String(row.tag)].toString(), row.value) << row.tag;
        }
        // The record keeps keywords as one string with carriage returns between them, here
        // "bridge\rriver", while ExifTool gives a list.
        EXPECT_EQ(
            iptc.texts[IptcText::Keywords].split('\r'), tags["XMP-dc:Subject"].toVariant().toStringList());
        EXPECT_EQ(iptc.rating, tags["XMP-xmp:Rating"].toInt());
        // The clock time is kept as written; the offset of +02:00 doesn't shift it.
        EXPECT_EQ(dateText(iptc.dateCreated), "2021-06-01 10:00");
        // Exempi writes the position as EXIF if the format supports that.
        const QString group = tags.contains("GPS:GPSLatitude") ? "GPS" : "XMP-exif";
        const auto position = exifGetGPSValues(exif.encode());
        ASSERT_TRUE(position);
        EXPECT_NEAR(position->latitude, tags[group + ":GPSLatitude"].toDouble(), 1e-5);
        EXPECT_NEAR(position->longitude, tags[group + ":GPSLongitude"].toDouble(), 1e-5);
    }
}

// Without help, Exempi would read "K ln" and write that back.
TEST_F(XmpFileTest, LettersMayBeWrittenAsNumbers)
{
    const QString path = picture("photo.jpg", "jpg");
    writeInto(path,
        xmpPacket("<photoshop:City>K&#xF6;ln</photoshop:City><photoshop:State>a b</photoshop:State>"
            + xmpList("dc:subject", {"one two", "Br&#xFC;cke"})));
    for (const bool forWriting : {false, true}) {
        XmpMeta meta;
        XmpFile photo(path);
        // The two calls report success differently: read() with 0, readForWriting() with a true
        // value.
        ASSERT_TRUE(forWriting ? photo.readForWriting(&meta) : photo.read(&meta) == 0);
        EXPECT_EQ(meta.property(photoshop, "City"), "Köln");
        EXPECT_EQ(meta.property(photoshop, "State"), "a b");
        EXPECT_EQ(meta.items(dc, "subject"), QStringList({"one two", "Brücke"}));
    }
}

// Exempi refuses some makers' raw photos because of their suffix.
TEST_F(XmpFileTest, ReadsCameraFiles)
{
    const QString tiff = picture("photo.tiff", "tiff");
    writeInto(tiff, fullPacket());
    for (const char *suffix : {"nef", "NEF", "cr2", "arw", "dng"}) {
        const QString path = m_folder.filePath(QString("photo.") + suffix);
        ASSERT_TRUE(QFile::copy(tiff, path));
        XmpMeta meta;
        EXPECT_EQ(XmpFile(path).read(&meta), 0) << suffix;
        EXPECT_EQ(meta.property(photoshop, "City"), "Heidelberg") << suffix;
    }
}

TEST_F(XmpFileTest, ReadsRawPhotosOfPanasonic)
{
    constexpr quint16 version = 0x55, xmpTag = 0x2bc, bytes = 1;
    // The header takes 8 bytes, and zeros fill the gap up to the directory at 24. The directory
    // has 2 bytes for the count, 12 for its single entry and 4 for the next directory, so it ends
    // at 42, and 22 more zeros lead to the packet at 64. If these places change, the parts must
    // still not overlap.
    constexpr quint32 directory = 24, packetPlace = 64;
    const QByteArray packet = fullPacket();
    ByteWriter photo;
    photo.bytes("II").u16(version).u32(directory).zeros(directory - 8);
    photo.u16(1).u16(xmpTag).u16(bytes).u32(quint32(packet.size())).u32(packetPlace).u32(0);
    photo.zeros(packetPlace - photo.size()).bytes(packet);
    XmpMeta meta;
    EXPECT_EQ(XmpFile(file("photo.rw2", photo.result())).read(&meta), 0);
    EXPECT_EQ(meta.property(photoshop, "City"), "Heidelberg");
}

TEST_F(XmpFileTest, ReadsProfilesInPng)
{
    const QByteArray packet = fullPacket();
    QImage image(16, 12, QImage::Format_RGB32);
    image.fill(Qt::blue);
    // The profile is text: a name, the length in bytes before the hex encoding, and the hex
    // digits, each on its own line.
    image.setText("Raw profile type xmp",
        "\nxmp\n" + QString::number(packet.size()) + '\n' + QString::fromLatin1(packet.toHex()) + '\n');
    const QString path = m_folder.filePath("photo.png");
    ASSERT_TRUE(image.save(path));
    XmpMeta meta;
    EXPECT_EQ(XmpFile(path).read(&meta), 0);
    EXPECT_EQ(meta.property(photoshop, "City"), "Heidelberg");
}

TEST_F(XmpFileTest, FailsForOtherFiles)
{
    XmpMeta meta;
    EXPECT_EQ(XmpFile(m_folder.filePath("missing.jpg")).read(&meta), Result::Missing);
    EXPECT_EQ(XmpFile(m_folder.path()).read(&meta), Result::Missing);
    EXPECT_EQ(XmpFile(file("empty.jpg", {})).read(&meta), Result::Missing);
    // Opening a pipe for reading normally blocks until somebody opens it for writing, which nobody
    // does here, so a plain open would hang the test.
    const QString pipe = m_folder.filePath("pipe.jpg");
    ASSERT_EQ(platform::runChild("mkfifo", {pipe}, 10'000).exitCode, 0);
    EXPECT_EQ(XmpFile(pipe).read(&meta), Result::Missing) << "must not wait";
}

TEST_F(XmpFileTest, ThreadsCanReadAtTheSameTime)
{
    const QString jpeg = picture("a.jpg", "jpg"), raw = m_folder.filePath("a.nef");
    const QString tiff = picture("a.tiff", "tiff");
    writeInto(jpeg, fullPacket());
    writeInto(tiff, fullPacket());
    ASSERT_TRUE(QFile::copy(tiff, raw));
    // This is the sidecar of damaged.jpg, which is never created, so the result Failed below comes
    // from the sidecar.
    const QString damaged = file("damaged.xmp", "<x:xmpmeta");
    std::atomic<int> right = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
        // The number is copied because the loop goes on changing it. The rest is shared by
        // reference and must outlive the threads, which the joins below ensure. Odd threads read
        // the JPEG, even ones the raw photo.
        threads.emplace_back([&, i] {
            for (int round = 0; round < 20; ++round) {
                iptcFullData iptc;
                const int result =
                    catalogAddXMPDataFromPath(i % 2 ? jpeg : raw, {.iptc = &iptc}, EmbeddedXmp::Read);
                right += result == 0 && iptc.texts[IptcText::City] == "Heidelberg";
                right += catalogAddXMPDataFromPath(m_folder.filePath("damaged.jpg"), {}, EmbeddedXmp::Read)
                    == Result::Failed;
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    // 8 threads, 20 rounds and 2 checks in each round make 320.
    EXPECT_EQ(right, 320);
}
