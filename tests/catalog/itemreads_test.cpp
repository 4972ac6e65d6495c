/*
 * Checks the functions that read catalogs by catalog and item ID: listings, texts, numbers,
 * attributes, paths and searches. The fixture catalogs a small sample volume, and the tests then
 * change its records, often in ways that ordinary edits wouldn't, to see that reading still ends
 * and gives sensible values. Functions with a result code return 0 on success, while the others
 * report a missing item by a null text, zero or false.
 */
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemreads.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/hooks/diskimagemounter.h"
#include "catalog/library/catalogdata.h"
#include "catalog/media/mediainfo.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/bytes.h"

#include <QDir>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// The members depend on each other in the order of their declaration: the volume is added to the
// library, and the ID is taken from the volume.
class ItemReads : public testing::Test {
protected:
    QStringList names(const std::vector<quint32> &items) const
    {
        QStringList found;
        for (quint32 item : items)
            found << dbGetCatItemString(m_id, item, ItemString::Name);
        return found;
    }

    // Changes a record directly through the editor, so a test can store a wrong count or a
    // circular parent. The path is resolved before the edit and must still be valid at that time.
    void damage(const QString &path, const std::function<void(ItemRecord &)> &change) const
    {
        EXPECT_EQ(editItem(m_id, m_disk.id(path),
                      [&](ItemEditor &editor) {
                          change(editor.record);
                          // Set for each change, even if it concerns just the flags, because the
                          // callback is free to replace the parent or the type.
                          editor.edit.treeChanged = true;
                          return 0;
                      }),
            0);
    }

    SampleLibrary m_library;
    // The names are chosen as traps: raw.jpg is a folder that looks like a photo, x.zip is a
    // folder until a test marks it as an archive, and Pics2 begins like Pics.
    SampleVolume m_disk{m_library,
        {{"Pics/a.jpg", 10}, {"Pics/raw.jpg/a.jpg", 20}, {"Pics/song.mp3", 5}, {"Docs/x.zip/in/b.pdf", 7},
            {"Pics2/x", 1}}};
    const quint32 m_id = m_disk.id();
};
}

TEST_F(ItemReads, AListingHasEveryChildEvenIfTheStoredCountIsWrong)
{
    // For a folder this field has the stored count of its children. The listing below must find
    // all three without relying on it.
    damage("Pics", [](ItemRecord &record) { record.type = 0; });
    std::vector<quint32> items;
    EXPECT_EQ(dbGetAllCatItemsInFolder(m_id, m_disk.id("Pics"), &items, true), 0);
    EXPECT_THAT(names(items), ElementsAre("a.jpg", "raw.jpg", "song.mp3"));
    // With false, just the folders are listed and the earlier content of the vector is replaced.
    // The next call appends the files from all levels below Docs, which is why raw.jpg is still
    // there.
    dbGetAllCatItemsInFolder(m_id, m_disk.id("Pics"), &items, false);
    dbGetAllCatItemsInFolderAndSubFolders(m_id, m_disk.id("Docs"), &items, true);
    EXPECT_THAT(names(items), ElementsAre("raw.jpg", "b.pdf"));
    EXPECT_TRUE(dbGetCatItemAttribute(m_id, m_disk.id("Pics"), ItemAttribute::ContainsFolders));
    EXPECT_FALSE(dbGetCatItemAttribute(m_id, m_disk.id("Pics2"), ItemAttribute::ContainsFolders));
    EXPECT_EQ(dbGetAllCatItemsInFolder(999, 0, &items, true), 13);
}

TEST_F(ItemReads, MissingItemsReturnEmptyValues)
{
    // The three pairs are the root, which isn't an item itself, an unknown item in a known
    // catalog, and an unknown catalog.
    for (const auto &[catalog, item] : {std::pair{m_id, 0u}, {m_id, 999u}, {999u, 1u}}) {
        // The numbers are converted without regard to which of them name a value, so a number
        // without a meaning must give an empty result as well.
        for (int selector = 0; selector < 40; ++selector) {
            EXPECT_TRUE(dbGetCatItemString(catalog, item, ItemString::Code(selector)).isNull()) << selector;
            EXPECT_EQ(dbGetCatItemIntegerData(catalog, item, ItemNumber::Code(selector)), 0u) << selector;
            EXPECT_FALSE(dbGetCatItemAttribute(catalog, item, ItemAttribute::Code(selector))) << selector;
        }
        EXPECT_TRUE(dbGetCatalogItemPath(catalog, item).isNull());
        EXPECT_TRUE(dbGetPreviewForCatItem(catalog, item).isNull());
    }
}

TEST_F(ItemReads, FoldersThatContainEachOtherCauseNoEndlessLoop)
{
    const quint32 file = m_disk.id("Docs/x.zip/in/b.pdf"), inner = m_disk.id("Docs/x.zip/in");
    // This closes a circle: in lies in x.zip, x.zip lies in Docs, and Docs now lies in in. A walk
    // to the root would never arrive there.
    damage("Docs", [&](ItemRecord &record) { record.parent = inner; });
    EXPECT_EQ(dbGetCatItemPathRef(m_id, file, '/', true, false).count('/'), 2);
    EXPECT_FALSE(dbGetCatItemAttribute(m_id, file, ItemAttribute::InsideArchive));
    EXPECT_FALSE(dbGetCatalogItemPath(m_id, file).isNull());
    EXPECT_EQ(dbCatItemAddItem(m_id, inner, {"new", false, 1}), 0);
    // Deleting the last ancestor that the walk reaches must remove the whole circle, including the
    // item that was just added.
    EXPECT_EQ(dbDeleteCatalogItem(m_id, CatalogSnapshot(m_id).ancestors(file).back()), 0);
    EXPECT_THAT(m_disk.filesInCatalog(),
        testing::Each(testing::Truly([](const QString &path) { return path.startsWith("Pics"); })));
    // What remains is Pics with a.jpg, raw.jpg, the a.jpg inside it and song.mp3, then Pics2 with
    // x: seven items.
    EXPECT_EQ(dbGetCatalogIntegerData(m_id, CatalogNumber::Items), 7u);
}

TEST_F(ItemReads, AStoredNameNeverLeadsOutOfItsFolder)
{
    const quint32 folder = m_disk.id("Pics"), file = m_disk.id("Pics/a.jpg");
    // The last name needs its explicit length of 4: it has a null byte after the two dots, and
    // code that stops there would see "..".
    for (const QByteArray &name : {QByteArray(".."), QByteArray("."), QByteArray(), QByteArray("..\0x", 4)}) {
        EXPECT_EQ(dbChangeCatItemExtraNameData(m_id, folder, ItemField::Name, name), 0);
        EXPECT_TRUE(dbGetCatalogItemPath(m_id, file).isNull()) << name.constData();
        EXPECT_TRUE(dbGetCatalogItemPath(m_id, folder).isNull()) << name.constData();
    }
    // A slash inside a name is no separator. It becomes a colon in the path, so the name remains a
    // single folder called "..:.." and doesn't lead upwards.
    EXPECT_EQ(dbChangeCatItemExtraNameData(m_id, folder, ItemField::Name, "../.."), 0);
    EXPECT_EQ(dbGetCatalogItemPath(m_id, file), m_disk.path("..:../a.jpg"));
    EXPECT_TRUE(dbGetCatalogItemPath(m_id, file, PathOption::CheckExistence).isNull());
}

TEST_F(ItemReads, PathsEndAtAnArchiveButContinueInAMountedImage)
{
    const quint32 member = m_disk.id("Docs/x.zip/in/b.pdf"), archive = m_disk.id("Docs/x.zip");
    // A file inside an archive has no path of its own on the disk, so its path is that of the
    // archive. The archive itself doesn't count as being inside one.
    damage("Docs/x.zip",
        [](ItemRecord &record) { record.flags |= ItemFlag::Archive | ItemFlag::ArchiveFile | 1; });
    EXPECT_EQ(dbGetCatalogItemPath(m_id, member), m_disk.path("Docs/x.zip"));
    EXPECT_TRUE(dbGetCatItemAttribute(m_id, member, ItemAttribute::InsideArchive));
    EXPECT_FALSE(dbGetCatItemAttribute(m_id, archive, ItemAttribute::InsideArchive));
    EXPECT_EQ(dbGetCatItemString(m_id, archive, ItemString::ContainerKind), Text::StuffItArchive());
    EXPECT_EQ(dbGetCatItemString(m_id, member, ItemString::CatalogPath), "Disk:Docs:x.zip:in:b.pdf");

    // The flags are combined with those from before: 1 | 9 is 9, so the container now has a
    // different kind.
    damage("Docs/x.zip", [](ItemRecord &record) { record.flags |= 9; });
    damage("Docs/x.zip/in", [](ItemRecord &record) { record.flags |= ItemFlag::Archive | 9; });
    EXPECT_EQ(dbSetCatalogItemName(m_id, archive, "x.iso", false), 0);
    // Without a stored name on disk, the path is built from the new name x.iso.
    EXPECT_EQ(dbChangeCatItemExtraNameData(m_id, archive, ItemField::NameOnDisk, {}), 0);
    struct MountedImage : DiskImageMounter {
        // Joins both arguments with a bar, so the expected path shows where it was split: the
        // image first, then the path inside it.
        QString mountDiskImage(const QString &image, const QString &inside) override
        {
            return image + '|' + inside;
        }
    };
    const Installed<MountedImage> mounter;
    EXPECT_EQ(
        dbGetCatalogItemPath(m_id, member, PathOption::MountDiskImages), m_disk.path("Docs/x.iso|in/b.pdf"));
}

TEST_F(ItemReads, PeopleAreAskedForTheMediumOnlyOnRequest)
{
    m_disk.isMounted = false;
    // The medium is absent but will appear on request, so the second read can succeed while the
    // first must fail quietly.
    m_disk.comesWhenAskedFor = true;
    const quint32 file = m_disk.id("Pics/a.jpg");
    EXPECT_TRUE(dbGetCatalogItemPath(m_id, file, PathOption::All & ~PathOption::AskForMedium).isNull());
    EXPECT_EQ(m_disk.timesAskedFor, 0);
    EXPECT_EQ(dbGetCatalogItemPath(m_id, file, PathOption::All), m_disk.path("Pics/a.jpg"));
}

TEST_F(ItemReads, APathIsFoundOnlyBelowTheCatalogedFolder)
{
    const quint32 pics = m_library
                             .add("Pics", {{"x"}, {"2/x"}}, {},
                                 [](NewCatalog &catalog) {
                                     catalog.block.mMoreFlags |= CatalogFlag::FolderCatalog;
                                     catalog.fields.insert(CatalogField::FolderPath, "Pics");
                                 })
                             ->itemID();
    // The items are numbered in the order x, 2, 2/x, so the file in the subfolder has the ID 3.
    EXPECT_EQ(dbFindCatItemByFinderPath(pics, m_disk.path("Pics/2/x")), 3u);
    // Pics2 merely begins with the same letters, Pics is the start folder and not an item, y
    // doesn't exist, and X differs in case.
    for (const char *path : {"Pics2/x", "Pics", "Pics/y", "Pics/X"})
        EXPECT_EQ(dbFindCatItemByFinderPath(pics, m_disk.path(path)), noID) << path;
    // Two steps up from Pics would leave the volume, so such a stored folder path gives no start
    // path at all.
    EXPECT_EQ(dbStoreCatExtras(pics, CatalogField::FolderPath, "Pics:..:.."), 0);
    EXPECT_TRUE(catalogStartPath(pics).isNull());
}

TEST_F(ItemReads, AnOlderCatalogKeepsItsEncodingIfPossibleAndIgnoresCase)
{
    const quint32 old = m_library
                            .add("Old", {{"a"}}, {},
                                [](NewCatalog &catalog) {
                                    catalog.block.mCatalogIs64 = false;
                                    catalog.block.mMoreFlags = 0;
                                })
                            ->itemID();
    ASSERT_EQ(dbSetCatalogItemName(old, 1, "Köln", false), 0);
    // The byte 9A is ö in Mac Roman, so a name that this encoding can express doesn't change the
    // encoding of the catalog.
    EXPECT_EQ(dbGetCatItemExtraNameData(old, 1, ItemField::Name), "K\x9Aln");
    EXPECT_EQ(dbFindItemInFolder(old, 0, "KÖLN"), 1u);
    // Mac Roman has no Japanese characters. The catalog must switch to UTF-8, and names that are
    // already stored have to be converted with it, or they would become unreadable.
    ASSERT_EQ(dbSetCatalogItemComment(old, 1, "東京"), 0);
    EXPECT_EQ(dbGetCatItemExtraNameData(old, 1, ItemField::Name), "Köln");
}

TEST_F(ItemReads, FilesAreCollectedByClassAndFieldsOneByOne)
{
    // Both photos named a.jpg are found, at different depths. The folder raw.jpg is left out in
    // spite of its suffix.
    EXPECT_THAT(names(AllItemsToList(m_id, 0, FileClass::Photos)), ElementsAre("a.jpg", "a.jpg"));
    EXPECT_THAT(names(AllItemsToList(m_id, m_disk.id("Pics"), FileClass::Songs)), ElementsAre("song.mp3"));
    EXPECT_THAT(names(AllItemsToList(m_id, m_disk.id("Docs"), FileClass::Media)), ElementsAre("b.pdf"));

    m_library.add("Second", {{"other"}, {"more"}});
    QStringList firstNames;
    // Returning false ends the walk through the current catalog but not the whole walk, so the
    // callback sees the first name of each catalog.
    dbWalkThroughAllCatNames([&](const CatalogSnapshot &catalog, const flexRecord &field) {
        // Writes to the catalog that is being walked through. The field is read afterwards and
        // must still be valid, so the snapshot mustn't change with the edit.
        EXPECT_EQ(dbSetCatalogItemComment(catalog.block().mCatID, field.id, "seen"), 0);
        firstNames << catalog.text(field.data);
        return false;
    });
    EXPECT_THAT(firstNames, ElementsAre("Pics", "other"));
}

TEST_F(ItemReads, TracksOfAnAudioCDHaveTheirOwnValues)
{
    const quint32 disc =
        m_library
            .add("Album", {{"Intro"}, {"Song"}}, {},
                [](NewCatalog &catalog) {
                    catalog.block.mVolumeType = VolumeType::AudioCD;
                    // The two numbers differ so that the search at the end shows which one
                    // identifies the disc: 77 finds it and 185 doesn't.
                    catalog.fields.insert(CatalogField::AudioDisc,
                        ByteWriter(ByteReader::BigEndian).u32(185).u32(77).zeros(12).u32(1).result());
                    catalog.fields.insert(CatalogField::Genre, "Jazz");
                })
            ->itemID();
    EXPECT_EQ(dbChangeCatItemExtraNameData(
                  disc, 2, ItemField::MediaInfo, tmMediaInfo{MediaType::AudioCdTrack, 125}.encode()),
        0);
    // Numbers and the genre of the disc are filled in for a track, while a size and a path in the
    // catalog don't exist for it.
    const std::pair<ItemString::Code, QString> texts[] = {{ItemString::NumberedName, "2. Song"},
        {ItemString::TrackNumber, "2"}, {ItemString::DiscGenre, "Jazz"}, {ItemString::Size, {}},
        {ItemString::CatalogPath, {}}};
    for (const auto &[selector, text] : texts)
        EXPECT_EQ(dbGetCatItemString(disc, 2, selector), text) << selector;
    EXPECT_EQ(dbGetCatItemIntegerData(disc, 2, ItemNumber::Duration), 125u);
    // Item 2 of an ordinary catalog has no track number, although it has an item number.
    EXPECT_TRUE(dbGetCatItemString(m_id, 2, ItemString::TrackNumber).isNull());
    EXPECT_TRUE(dbGetCatalogString(disc, CatalogString::VolumeName).isNull());
    EXPECT_EQ(
        dbCatalogGetMediaTypeString(disc), dbGetCatalogString(disc, CatalogString::DiscDuration) + ", Jazz");
    quint32 found = 0;
    EXPECT_EQ(dbFindDuplicateAudioCD(185, {}, {}, &found), Result::Failed);
    EXPECT_EQ(dbFindDuplicateAudioCD(77, {}, {}, &found), 0);
    EXPECT_EQ(found, disc);
}
