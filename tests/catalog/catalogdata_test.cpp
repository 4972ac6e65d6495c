/*
 * Tests the values that belong to a catalog as a whole: its name, label and texts, its icon, its
 * folder path and its statistics. They are set and read by catalog ID through the db functions,
 * and most can be had without loading the items. The cases concentrate on what must survive:
 * values after a restart, the first icon after later ones, and edits made while statistics are
 * being counted.
 */
#include "catalog/library/catalogdata.h"

#include "catalog/contents/statistics.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/library/folderentries.h"
#include "catalog/library/statisticsgenerator.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/files/fileengine.h"
#include "core/formats/imagedata.h"
#include "core/formats/jpegdata.h"
#include "core/text/textformats.h"

#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

TEST(CatalogData, OwnValuesSurviveARestart)
{
    SampleLibrary library;
    // The catalog holds the file b in the folder a, and lies itself in the folder Shelf.
    quint32 id = library.add("Disk", {{"a/b"}}, library.addFolder("Shelf"))->itemID();
    const int results[] = {dbSetCatalogName(id, "Köln: 2019"), dbSetCatalogComment(id, "Box 3"),
        dbSetCatalogLabel(id, 4), dbSetCatalogMediaType(id, VolumeType::Server),
        dbSetCatalogString(id, CatalogString::Extra5, "five"),
        dbSetCatalogString(id, CatalogString::SerialNumber, "17")};
    EXPECT_THAT(results, testing::Each(0));
    // Values that people may not set are refused, and the refusals must not spoil what was stored
    // before.
    EXPECT_EQ(dbSetCatalogLabel(id, 16), Result::BadLabel);
    EXPECT_NE(dbSetCatalogString(id, CatalogString::DiskId, "not for people"), 0);
    library.quit();
    library.open();

    // The name is found although its first letter now has another case.
    id = dbGetCatalogIDFromName("köln: 2019");
    // The volume keeps its name Disk although the catalog was renamed, and Files counts b but not
    // its folder. A date that was never set reads as "-", while texts that don't apply, and a code
    // without a name here, are empty.
    const std::pair<CatalogString::Code, QString> texts[] = {{CatalogString::Comment, "Box 3"},
        {CatalogString::Extra5, "five"}, {CatalogString::SerialNumber, "17"},
        {CatalogString::VolumeName, "Disk"}, {CatalogString::Files, "1"}, {CatalogString::Updated, "-"},
        {CatalogString::Tracks, {}}, {CatalogString::FolderPath, {}}, {CatalogString::Code(34), {}}};
    for (const auto &[selector, text] : texts)
        EXPECT_EQ(dbGetCatalogString(id, selector), text) << selector;
    CatalogShortInfos infos;
    ASSERT_EQ(dbGetCatalogShortInfos(id, &infos), 0);
    EXPECT_EQ(infos.mTheLabel, 4);
    // One level deep, because the catalog lies in Shelf.
    EXPECT_EQ(infos.depth, 1u);
    EXPECT_EQ(dbGetCatalogIconName(id), "DiskIconServer");
    // Everything above must come from the catalog's own fields; loading the items of each catalog
    // just to list it would be slow.
    EXPECT_FALSE(CatalogList::singleton().find(id)->isLoaded());
}

TEST(CatalogData, FolderPathAndUsedSpace)
{
    const SampleLibrary library;
    const quint32 id = library
                           .add("Data", {}, {},
                               [](NewCatalog &catalog) {
                                   catalog.block.mMoreFlags |= CatalogFlag::FolderCatalog;
                                   // More free space than the volume has in total. Subtracting
                                   // would give -100, so the used space must be null until a
                                   // content size is known.
                                   catalog.block.mSizeOfVolume = 100;
                                   catalog.block.mFreeSpaceOnVolume = 200;
                               })
                           ->itemID();
    // The stored path may or may not begin with the catalog's name, and the result must not
    // contain Data twice.
    for (const char *stored : {"Work:Projects", "Data:Work:Projects"}) {
        EXPECT_EQ(dbStoreCatExtras(id, CatalogField::FolderPath, stored), 0);
        EXPECT_EQ(dbGetCatalogString(id, CatalogString::FolderPath), "Data/Work/Projects");
    }
    EXPECT_TRUE(dbGetCatalogString(id, CatalogString::UsedSpace).isNull());
    // A byte of 42 and 15 zeros, which reads as 42 with the lowest byte first. This stored size
    // then takes the place of the subtraction.
    EXPECT_EQ(dbStoreCatExtras(id, CatalogField::ContentSize, QByteArray(1, 42).leftJustified(16, '\0')), 0);
    EXPECT_EQ(dbGetCatalogString(id, CatalogString::UsedSpace), PMRStringMakeSizeWithByteCountString(42));
}

TEST(CatalogData, TheFirstIconCanBeRestoredAfterSeveralOthers)
{
    const SampleLibrary library;
    const quint32 id = library
                           .add("Disk", {}, {},
                               [](NewCatalog &catalog) {
                                   catalog.block.mCreationVersionInfo = thisVersionInfo;
                                   catalog.fields.insert(CatalogField::Icon, "first");
                               })
                           ->itemID();
    EXPECT_EQ(dbCatalogChangeIconToData(id, "second"), 0);
    // Only the first change may set the original aside. If this one did too, "second" would be
    // restored.
    EXPECT_EQ(dbCatalogChangeIconToData(id, "third"), 0);
    EXPECT_TRUE(dbCatalogHasChangedIcon(id));
    EXPECT_EQ(dbCatalogRestoreOriginalIcon(id), 0);
    EXPECT_EQ(dbCopyCatExtras(id, CatalogField::Icon), "first");
    // Restoring also ends the changed state, not just the difference in content.
    EXPECT_FALSE(dbCatalogHasChangedIcon(id));
}

// An SVG can refer to any file on this computer, even a pipe that blocks forever.
TEST(CatalogData, IconsCannotBeVectorGraphics)
{
    const SampleLibrary library;
    const quint32 id = library.add("Disk", {})->itemID();
    const QTemporaryDir folder;
    QImage red(128, 128, QImage::Format_RGB32);
    red.fill(Qt::red);
    const QByteArray drawing = R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>)";
    for (const QByteArray &icon : {icnsDataWithWidth(red, 128), jpegData(red, 50), drawing}) {
        // Storing succeeds even for the drawing; it is refused when the icon is turned into an
        // image.
        ASSERT_EQ(dbCatalogChangeIconToData(id, icon), 0);
        // The file is called folder.png whatever it holds, so the content must decide, not the
        // extension.
        ASSERT_EQ(feSaveFile(folder.filePath("folder.png"), icon), 0);
        // True only for the drawing: the icns and JPEG data must give an image, which shows that
        // the refusal isn't too broad.
        EXPECT_EQ(dbGetEmbeddedCatalogIcon(id).isNull(), icon == drawing);
        EXPECT_EQ(readFolderIcon(folder.path()).isNull(), icon == drawing);
    }
}

TEST(CatalogData, StatisticsOfALargeCatalogComeLaterAndIncludeEditsMadeMeanwhile)
{
    const SampleLibrary library;
    const quint32 id = library.add("Large", std::vector<SampleFile>(70'001, {"a.jpg", 2}))->itemID();
    QObject observer;
    int announced = 0;
    Notifications::center().observe(Notify::StatisticsReady, &observer, [&] { ++announced; });
    tmCatalogStatsRecord record;
    // With this many items the first call returns Failed instead of making the caller wait, and
    // the result is announced later.
    EXPECT_EQ(dbCatalogGenerateStatistics(id, &record), Result::Failed);
    // Added while the count is under way. A count that only saw the items as they were at its
    // start would miss these 9 bytes.
    EXPECT_EQ(dbCatItemAddItem(id, 0, {"b.pdf", false, 9}), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return announced > 0; }, 60'000));
    ASSERT_EQ(dbCatalogGenerateStatistics(id, &record), 0);
    // 70,001 photos of 2 bytes each.
    EXPECT_EQ(record.sizeOfPhotos, 140'002u);
    EXPECT_EQ(record.sizeOfPDFs, 9u);
}
