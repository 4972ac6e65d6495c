/*
 * Feeds text and images to the conversion functions of the importers and checks the exact numbers,
 * fields and pixels that come back. The number tests show that unreadable text gives 0 or leaves
 * the outputs alone. The catalog tests run in order on one NewCatalog: it's prepared twice, then
 * filled, so later checks depend on what earlier calls left in it.
 */
#include "cataloging/request/importertools.h"

#include "catalog/storage/cataloglist.h"
#include "core/stores/stringfields.h"
#include "core/text/strings.h"

#include <QBuffer>
#include <QImageReader>
#include <gtest/gtest.h>

TEST(ImporterTools, ReadNumbersOfOtherFormats)
{
    // 1 * 3600 + 2 * 60 + 3 = 3723. A single number counts as seconds, and four parts are too
    // many.
    EXPECT_EQ(importerToolsConvertDuration("1:02:03"), 3723u);
    EXPECT_EQ(importerToolsConvertDuration("62"), 62u);
    EXPECT_EQ(importerToolsConvertDuration("1:2:3:4"), 0u);

    EXPECT_EQ(importerToolsConvertStringToYearOnly("2021"), 2021);
    EXPECT_EQ(importerToolsConvertStringToYearOnly("12/31/2021"), 2021);
    EXPECT_EQ(importerToolsConvertStringToYearOnly("2021-12-31"), 2021);
    EXPECT_EQ(importerToolsConvertStringToYearOnly("2021-03-04 10:11"), 0);
    EXPECT_EQ(importerToolsConvertStringToYearOnly("20210-304 10:11"), 2021);
    EXPECT_EQ(importerToolsConvertStringToYearOnly("May"), 0);

    EXPECT_EQ(importerToolsReadDoubleFromRational("1/250"), 0.004);
    EXPECT_EQ(importerToolsReadDoubleFromRational("1/0"), 0);
    EXPECT_EQ(importerToolsReadDoubleFromRational("250"), 0);
    EXPECT_EQ(importerToolsConvertRationalToDouble("8"), 8);
    EXPECT_EQ(importerToolsConvertRationalToDouble("2.8 (28/10)"), 2.8);
    EXPECT_EQ(importerToolsConvertRationalToDouble("0 (1/250)"), 0.004);
    EXPECT_EQ(importerToolsConvertRationalToDouble("0 (1/0)"), 0);
    EXPECT_EQ(importerToolsConvertRationalToDouble("1 250"), 0);
    // The denominator is in the upper 16 bits and the numerator in the lower: 250 * 65536 + 1 =
    // 16384001.
    EXPECT_EQ(importerToolsConvertRational("0 (1/250)"), 250u << 16 | 1);
}

TEST(ImporterTools, ReadTracks)
{
    const struct {
        const char *text;
        quint32 track, count;
    } cases[] = {
        {"5/12", 5, 12}, {"7", 7, 0}, {"3 of 12", 3, 12}, {"3 12", 99, 99}, {"1/2/3", 99, 99}, {"A", 99, 99}};
    for (const auto &expected : cases) {
        // 99 shows whether the function wrote anything: "7" sets the count to 0, but "3 12" leaves
        // both values as they were.
        quint32 track = 99, count = 99;
        importerToolsConvertTracks(expected.text, &track, &count);
        EXPECT_EQ(track, expected.track) << expected.text;
        EXPECT_EQ(count, expected.count) << expected.text;
    }
}

TEST(ImporterTools, StartACatalog)
{
    NewCatalog catalog;
    // Preparing the block must remove this name, or the isEmpty() at the end fails.
    catalog.fields.insert(CatalogField::Name, "of the last one");
    ASSERT_EQ(importerToolsPrepareMemBlock(catalog, false), 0);
    EXPECT_EQ(catalog.block.mMoreFlags, 0u);
    EXPECT_EQ(catalog.block.mMajorFileVersion, 1u);
    ASSERT_EQ(importerToolsPrepareMemBlock(catalog, true), 0);
    EXPECT_EQ(catalog.block.mMoreFlags, CatalogFlag::Utf8);
    EXPECT_EQ(catalog.block.mMajorFileVersion, 2u);
    EXPECT_NE(catalog.block.mCatalogCreated, 0u);

    flexDynArray &store = catalog.data.fields;
    // The first byte is the length, so the '?' after the two characters must not be read.
    const quint8 classic[] = {2, 'e', 0x8E, '?'}; // "eé" in Mac Roman
    EXPECT_EQ(importerToolsAddCFString("", 1, ItemField::Name, store), 0);
    EXPECT_EQ(importerToolsAddPString(classic, 1, ItemField::Comment, store), 0);
    // The empty name was accepted with 0 but added no field, so the comment is alone.
    EXPECT_EQ(memGetFlexFields(store, 1).size(), 1u);
    EXPECT_EQ(UTF8FlexDynItem(store, 1, ItemField::Comment), "e\u00e9");

    importerToolsAddCFString(QString(), CatalogField::Comment, catalog.fields);
    importerToolsAddNSImageAsIcon(catalog.fields, QImage());
    EXPECT_TRUE(catalog.fields.isEmpty());
}

TEST(ImporterTools, KeepAPictureAsTheCatalogsIcon)
{
    QImage cover(600, 600, QImage::Format_RGB32);
    cover.fill(Qt::red);
    CatalogFields fields;
    importerToolsAddNSImageAsIcon(fields, cover);
    // QBuffer works on this array itself, so it has to be a variable that outlives the reading.
    QByteArray icon = fields.value(CatalogField::Icon);
    QBuffer buffer(&icon);
    const QImage read = QImageReader(&buffer).read();
    EXPECT_EQ(read.size(), QSize(256, 256));
    EXPECT_EQ(read.pixelColor(128, 128), QColor(Qt::red));
}
