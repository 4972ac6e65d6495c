/*
 * Checks the compact media record: its 16 stored bytes, the family and sort value that follow from
 * its type code, and how a type is found from a file type, a file name or the fields of an item.
 * What a number in the record means depends on the type, so the same values are read differently
 * from row to row.
 */
#include "catalog/media/mediainfo.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/storage/catalog.h"

#include <gtest/gtest.h>

TEST(MediaInfo, IsStoredBigEndian)
{
    // 0x0FA0 is 4000 and 0x0BB8 is 3000, the width and height in one number.
    const tmMediaInfo photo{MediaType::Jpeg, 8, 0x0FA00BB8, 300, 1};
    const QByteArray stored = QByteArray::fromHex("03e9 0008 0fa00bb8 0000012c 00000001");
    EXPECT_EQ(photo.encode(), stored);
    EXPECT_EQ(tmMediaInfo::decode(stored), photo);
    // One byte less than the full record must be rejected as a whole.
    EXPECT_FALSE(tmMediaInfo::decode(stored.first(15)));
}

TEST(MediaInfo, FamiliesFollowTheCode)
{
    // The rows lie on both sides of each border: 1000 is still audio and 1001 is already an image,
    // and 4001 belongs to no family. FITS has its width in the fourth number, here 7.
    const struct {
        quint16 type;
        int generic;
        quint32 sortValue;
        quint32 width;
    } cases[] = {
        {0, 0, 0, 4000},
        {MediaType::Mp3, 13, 24, 0}, // MP3 files have their bit rate there
        {1000, 13, 24, 0},
        {1001, 14, 0x0FA00BB8, 4000},
        {MediaType::Fits, 14, 0x0FA00BB8, 7},
        {2000, 14, 0x0FA00BB8, 4000},
        {2001, 15, 24, 4000},
        {3000, 15, 24, 4000},
        {MediaType::Pdf, 16, 24, 0},
        {4000, 16, 24, 0},
        {4001, 0, 0, 0},
    };
    for (const auto &c : cases) {
        const tmMediaInfo info{c.type, 24, 0x0FA00BB8, 7, 8};
        EXPECT_EQ(miGetGenericType(info), c.generic) << c.type;
        EXPECT_EQ(miGetPrimarySortValue(info), c.sortValue) << c.type;
        EXPECT_EQ(miGetWidth(info), c.width) << c.type;
    }
}

TEST(MediaInfo, TypesOfFiles)
{
    // File types are compared with their case and trailing spaces, so GIFf is known and GIFF
    // isn't.
    const struct {
        const char *fileType;
        quint16 type;
    } fileTypes[] = {{"PICT", 1002}, {"PIC ", 1002}, {"GIFf", 1009}, {"GIFF", 0}, {"ORF ", 1007}, {"", 0}};
    for (const auto &c : fileTypes)
        EXPECT_EQ(getMediaInfoTypeFromFileType(c.fileType), c.type) << c.fileType;

    // Case matters here too: TIF is found but Tif isn't. A name without a dot has no suffix.
    const struct {
        const char *name;
        quint16 type;
    } names[] = {{"scan.TIF", 1003}, {"scan.Tif", 0}, {"a.b.jpeg", 1001}, {"photo.Nef", 1007}, {"tif", 0}};
    for (const auto &c : names)
        EXPECT_EQ(getMediaInfoTypeFromFileName(c.name), c.type) << c.name;
}

TEST(MediaInfo, OfAnItem)
{
    ItemData data;
    memNewFlexDynArray(data.fields, 0);
    const QByteArray stored = tmMediaInfo{MediaType::Pdf, 3}.encode();
    memChangeFlexData(data.fields, 7, ItemField::MediaInfo, quint64(stored.size()), stored.constData());
    // Just two bytes of the record are stored here. The type could be read from them, but a
    // truncated record counts as none.
    memChangeFlexData(data.fields, 8, ItemField::MediaInfo, 2, stored.constData());
    EXPECT_EQ(miGetMediaType(data, 7), MediaType::Pdf);
    EXPECT_EQ(miGetMediaType(data, 8), 0);
    EXPECT_EQ(miGetMediaType(data, 9), 0);
}
