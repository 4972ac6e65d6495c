/*
 * Checks the items that stand for catalogs, folders and files: when two are the same, how they
 * load and edit children, which paths, icons and permissions they report, and how saved IDs and
 * bookmarks find them again. Each test gets a new library with one small catalog, Disk, and looks
 * up its items by path with at. The medium of the catalog has no path until a test calls mount, so
 * everything before that runs as if the disk were not there. Expected sizes, counts and IDs follow
 * from the file list in the fixture.
 */
#include "catalog/contents/statistics.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/fixtures/standins.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/containers.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalogdata.h"
#include "core/preferences/preferences.h"

#include <QDir>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {
// A search result: it has the IDs of the catalog and item that it represents.
struct Hit : VextalItem {
    using VextalItem::VextalItem;
    // Leads from the search result to the item in the catalog. Without a catalog ID there is
    // nothing to look up, and the empty token says so.
    pmrToken realToken() const override
    {
        return itemID() ? dbGetCatItemToken(itemID(), itemSubID()) : pmrToken();
    }
};

ItemRef hitFor(const ItemRef &item)
{
    // Only the two IDs are taken over. The class is different, so the hit has another token than
    // the item although both represent the same file.
    return std::make_shared<Hit>(pmrToken{ItemClass::FoundItem, item->itemID(), item->itemSubID()});
}

class Items : public testing::Test {
protected:
    ItemRef at(const QString &path) const { return itemAt(disk, path); }
    void mount() { medium->path = volume.path(); }

    // Comes before the library, so it is in place while the library is made and until the library
    // is gone.
    const Installed<MediumAt> medium;
    SampleLibrary library;
    const QTemporaryDir volume;
    const ItemRef disk = library.add(
        "Disk", {{"top.jpg", 10}, {"A/img2", 1}, {"A/img10", 2}, {"A/B/deep.txt", 3}, {"A/photo.XMP", 4}});
};
}

TEST_F(Items, AreTheSameIfTheyRepresentTheSameFile)
{
    const ItemRef file = at("A/img2"), hit = hitFor(file);
    EXPECT_TRUE(file->sameItem(*at("A/img2")));
    EXPECT_FALSE(file->sameItem(*at("A/img10")));
    EXPECT_TRUE(hit->sameItem(*file));
    EXPECT_TRUE(hit->isFoundCatalogItem());
    EXPECT_EQ(hit->realCatItem()->token(), file->token());
    EXPECT_EQ(hit->name(), "img2");
    EXPECT_EQ(hit->size(), 1u);
    EXPECT_EQ(hit->catalogName(), "Disk");

    // Catalog ID 0 leads to no real item, so these hits can only be compared by their own tokens:
    // different ones are different items, and a copy of the token gives the same item.
    const Hit lost({ItemClass::FoundItem, 0, 1}), other({ItemClass::FoundItem, 0, 2});
    EXPECT_FALSE(lost.sameItem(other));
    EXPECT_TRUE(lost.sameItem(Hit(lost.token())));
    EXPECT_EQ(lost.catalogID(), 0xFFFFFFFF);
    EXPECT_FALSE(lost.isEditable());
}

TEST_F(Items, UpperFloorsCanAddKinds)
{
    struct Group : VextalItem {
        using VextalItem::VextalItem;
        QString name() const override { return "group " + QString::number(itemID()); }
    };
    // The function registered here makes every item of this class, also when the item is copied
    // with another parent. If the copy were a plain VextalItem, it would lose the name "group 7".
    VextalItem::registerKind(
        ItemClass::AlbumGroup, [](const pmrToken &token, const ItemRef &parent) -> ItemRef {
            return std::make_shared<Group>(token, parent);
        });
    const ItemRef copy = VextalItem::itemWithPMRToken({ItemClass::AlbumGroup, 7, 0})->copyWithParent(disk);
    // The registration belongs to the class, not to the test, so it is taken back at once. The
    // copy goes on working without it.
    VextalItem::registerKind(ItemClass::AlbumGroup, nullptr);
    EXPECT_EQ(copy->name(), "group 7");
    EXPECT_EQ(copy->parent(), disk);
}

TEST_F(Items, OwnTheirChildrenButNotTheirParent)
{
    ItemRef folder = at("A");
    const ItemList children = folder->subNodes();
    EXPECT_EQ(namesOf(children), QStringList({"img2", "img10", "B", "photo.XMP"}));
    EXPECT_EQ(folder->subNodeAtIndex(2), children[2]);
    // There are four children, with indexes 0 to 3, and an index behind the last one gives null.
    EXPECT_EQ(folder->subNodeAtIndex(4), nullptr);
    EXPECT_TRUE(children[2]->canExpand());
    EXPECT_FALSE(children[0]->canExpand());
    // The sidecar photo.XMP is left out of this copy.
    EXPECT_EQ(namesOf(VextalItem::deepCopyNoXMPOf(children)), QStringList({"img2", "img10", "B"}));

    EXPECT_EQ(children[0]->parent(), folder);
    // This was the last reference to the folder, so the folder is deleted while its children live
    // on. They must then return null as their parent and not a dangling pointer, but they still
    // know the parent's token.
    folder.reset();
    EXPECT_EQ(children[0]->parent(), nullptr);
    EXPECT_EQ(children[0]->parentToken(), at("A")->token());
}

TEST_F(Items, KnowTheirContentsWhateverTheyHaveLoadedBefore)
{
    // Folders are asked for first, so that a list with folders only would be noticed if the next
    // call took it for the complete one.
    EXPECT_EQ(namesOf(disk->subNodesFoldersOnly()), QStringList{"A"});
    EXPECT_EQ(namesOf(disk->subNodes()), QStringList({"top.jpg", "A"}));
    EXPECT_TRUE(at("A")->containsFolders());
    EXPECT_FALSE(at("A/B")->containsFolders());
    EXPECT_EQ(namesOf(at("A")->allFiles()), QStringList({"img2", "img10", "deep.txt", "photo.XMP"}));
    EXPECT_EQ(disk->allFiles().size(), 5);
    // The file is added after disk has loaded its children, and contentsOf must show it
    // nevertheless.
    addFile(CatalogList::singleton().find(disk->itemID()), "", "new.jpg", 1);
    EXPECT_EQ(namesOf(contentsOf(*disk)), QStringList({"top.jpg", "A", "new.jpg"}));
}

TEST_F(Items, HaveNoChildrenUntilTheDatabaseIsLoaded)
{
    const ItemRef top = VextalItem::itemWithCatalogFolder(0);
    // While the database is closed, the list is empty but must not count as loaded. Otherwise the
    // item would stay empty after the database is opened again below.
    library.database.reset();
    EXPECT_TRUE(top->subNodes().isEmpty());
    EXPECT_FALSE(top->subNodesLoaded());
    library.open();
    EXPECT_EQ(namesOf(top->subNodes()), QStringList{"Disk"});
}

TEST_F(Items, KnowTheirAncestorsAndTheCatalogsOfASelection)
{
    const ItemRef outer = library.addFolder("Outer"), inner = library.addFolder("Inner", outer);
    const ItemRef first = library.add("First", {{"a/b"}}, inner);
    library.add("Second", {{"c"}}, outer);
    // Ancestors are listed from the outermost one inwards, without the item itself, and a
    // catalog's own folders come before the catalog.
    EXPECT_EQ(namesOf(at("A/B/deep.txt")->parents()), QStringList({"Disk", "A", "B"}));
    EXPECT_EQ(namesOf(itemAt(first, "a/b")->parents()), QStringList({"Outer", "Inner", "First", "a"}));
    EXPECT_TRUE(disk->parents().isEmpty());
    EXPECT_EQ(namesOf(outer->subNodes()), QStringList({"Second", "Inner"}));
    // First is selected directly and also lies within outer, yet it is listed once. A is only a
    // folder inside Disk, so it doesn't bring in Disk.
    EXPECT_EQ(namesOf(VextalItem::catalogListFromItemList({first, at("A"), outer})),
        QStringList({"First", "Second"}));
    EXPECT_EQ(outer->objectInfoString(), "2");
    EXPECT_EQ(outer->catNumberOfFiles(), 3u);
}

TEST_F(Items, LoadedChildrenAreSearchedAndEdited)
{
    const ItemRef deep = at("A/B/deep.txt");
    EXPECT_EQ(disk->findItem(*deep, ItemClass::Item), nullptr);
    // The result tells why nothing was removed: -2 if no children are loaded yet, -3 below if the
    // item is not a direct child, and -1 for a file, which has no children.
    EXPECT_EQ(disk->removeChild(*at("A")), -2);
    disk->subNodes();
    // Without the class, deep isn't found although the children of disk are loaded. With
    // ItemClass::Item, it is found two folders further down.
    EXPECT_EQ(disk->findItem(*deep), nullptr);
    ASSERT_NE(disk->findItem(*deep, ItemClass::Item), nullptr);
    EXPECT_TRUE(disk->findItemByName("deep.txt")->sameItem(*deep));
    EXPECT_EQ(disk->findParent(*deep)->name(), "B");
    EXPECT_EQ(disk->removeChild(*deep), -3);
    EXPECT_EQ(deep->removeChild(*deep), -1);
    // Returns the folder that the item was taken from, here B, which is empty because deep.txt was
    // its only file.
    EXPECT_TRUE(disk->removeItemAndReturnParent(*deep)->subNodes().isEmpty());

    const ItemRef folder = at("A");
    // The folder gets a list without img3, so that addChild has something to insert.
    folder->setSubNodes({at("A/img2"), at("A/img10")});
    addFile(CatalogList::singleton().find(disk->itemID()), "A", "img3", 1);
    // Adding the same child twice succeeds both times but lists it once. It goes between img2 and
    // img10, so the numbers in names are compared as numbers.
    for (int time = 0; time < 2; ++time)
        EXPECT_EQ(folder->addChild(at("A/img3")), 0);
    EXPECT_EQ(namesOf(folder->subNodes()), QStringList({"img2", "img3", "img10"}));

    // This item has not loaded its children when img3 is added. Loading finds img3 in the catalog
    // as well, and it must not appear twice.
    const ItemRef unloaded = at("A");
    unloaded->addChild(at("A/img3"));
    EXPECT_EQ(namesOf(unloaded->subNodes()).count("img3"), 1);
}

TEST_F(Items, TheNameDecidesWhichMetadataAFileAccepts)
{
    // Stands for a tool that can write to everything except .bmp files, which is why scan.bmp
    // below can have XMP but no geotag.
    struct AllButBitmaps : MetadataTool {
        bool canWrite(const QString &name) override { return !name.endsWith(".bmp"); }
    };
    const Installed<AllButBitmaps> tool;
    // Some suffixes are in capitals, so the rules must ignore case. README has no suffix and gets
    // the generic icon.
    const struct {
        const char *path;
        bool xmp, geotag;
        const char *icon;
    } cases[] = {
        {"scan.jpg", true, true, "FilePhoto"},
        {"scan.bmp", true, false, "FilePhoto"},
        {"scan.HDR", false, true, "FilePhoto"},
        {"poster.PSB", true, true, "FilePhoto"},
        {"book.pdf", true, false, "FilePDF"},
        {"clip.mov", true, true, "FileMovie"},
        {"clip.mp4", true, false, "FileMovie"},
        {"recording.EyeTV", false, false, "FileMovie"},
        {"song.mp3", false, false, "FileSong"},
        {"song.wav", true, false, "FileSong"},
        {"notes.TXT", false, false, "FileText"},
        {"old.txz", false, false, "FileArchive"},
        {"README", false, false, "FileGeneric"},
    };
    std::vector<SampleFile> files = {{"folder.jpg/inside.jpg"}};
    for (const auto &row : cases)
        files.push_back({row.path});
    const ItemRef catalog = library.add("Kinds", files);
    // Set explicitly, because clip.mp4 can be geotagged only while this is on. It is switched on
    // further down and then removed, so that later tests don't inherit it.
    VXPrefsManager::singleton().prefSetBOOL(false, "catalogInternalMovieXMP");
    for (const auto &row : cases) {
        SCOPED_TRACE(row.path);
        const ItemRef file = itemAt(catalog, row.path);
        EXPECT_EQ(file->canXMP(), row.xmp);
        EXPECT_EQ(file->canSetGeotag(), row.geotag);
        EXPECT_EQ(file->iconName(), row.icon);
        EXPECT_TRUE(QFile::exists(":/icons/" + file->iconName() + ".svg"));
    }
    VXPrefsManager::singleton().prefSetBOOL(true, "catalogInternalMovieXMP");
    EXPECT_TRUE(itemAt(catalog, "clip.mp4")->canSetGeotag());
    UserDefaults::standard().remove("catalogInternalMovieXMP");

    // The suffix of a folder means nothing: folder.jpg is not a photo.
    EXPECT_FALSE(itemAt(catalog, "folder.jpg")->canXMP());
    const ItemRef inside = itemAt(catalog, "folder.jpg/inside.jpg");
    // The flags are stored after the item was made, so the item has to notice the change and not
    // rely on what it knew before.
    storeFlags(inside, ItemFlag::Archive);
    EXPECT_FALSE(inside->canHaveRating());
    EXPECT_EQ(inside->secondBadgeName(), "ArchiveFolder");
    storeFlags(inside, ItemFlag::Alias);
    EXPECT_EQ(inside->secondBadgeName(), "AliasBadge");
}

TEST_F(Items, APhotoRenamedWithoutASuffixInTheCatalogIsStillAPhoto)
{
    const ItemRef catalog = library.add("Family", {{"IMG_2.jpg", 5}}), photo = itemAt(catalog, "IMG_2.jpg");
    // Remembered before the rename, since the new name no longer has the .jpg that tells the kind.
    const QString kind = photo->filekind();
    ASSERT_EQ(photo->renameTo("Dr. Smith", false), 0);
    EXPECT_TRUE(photo->isPhoto() && photo->canXMP() && photo->canExportPhoto());
    EXPECT_EQ(photo->filekind(), kind);
    EXPECT_EQ(photo->iconName(), "FilePhoto");
    // The dot in "Dr. Smith" doesn't begin a suffix, so nothing is cut off. After the rename to
    // "Smith.jpeg" below, there is a real suffix again and it is removed.
    EXPECT_EQ(photo->nameNoSuffix(), "Dr. Smith");
    // Searching and counting have to use the same rule as the item itself. The catalog has one
    // photo of 5 bytes, which both must still find.
    EXPECT_EQ(AllItemsToList(catalog->itemID(), 0, FileClass::Photos).size(), 1u);
    EXPECT_EQ(countCatalogStatistics(CatalogSnapshot(catalog->itemID()).data()).sizeOfPhotos, 5u);

    ASSERT_EQ(photo->renameTo("Smith.jpeg", false), 0);
    EXPECT_EQ(photo->nameNoSuffix(), "Smith");
}

TEST_F(Items, FilesWithoutAnExtensionDoNotShareAKind)
{
    const ItemRef catalog = library.add("Kinds", {{"Makefile"}, {"whatever"}, {"a/b.JPG"}, {"c.mp3"}});
    // Some names without a suffix are known as a whole, such as Makefile. Others have no kind at
    // all, and must not get one in common.
    EXPECT_FALSE(itemAt(catalog, "Makefile")->filekind().isEmpty());
    EXPECT_TRUE(itemAt(catalog, "whatever")->filekind().isEmpty());
    EXPECT_TRUE(itemAt(catalog, "a/b.JPG")->filekind().contains("JPEG"));
    EXPECT_EQ(itemAt(catalog, "a")->filekind(), "Folder");
    EXPECT_EQ(itemAt(catalog, "c.mp3")->filekind(), "Audio file");
}

TEST_F(Items, EveryKindOfVolumeHasAnIcon)
{
    // All numbers from 0 to 31 are tried, whether or not they mean something, so that an
    // unexpected type can't leave a catalog without an icon.
    for (quint32 type = 0; type < 32; ++type) {
        EXPECT_EQ(dbSetCatalogMediaType(disk->itemID(), type), 0);
        EXPECT_TRUE(QFile::exists(":/icons/" + disk->iconName() + ".svg")) << type;
    }
}

TEST_F(Items, ALockedCatalogCannotBeChanged)
{
    EXPECT_TRUE(at("top.jpg")->isEditable() && at("top.jpg")->canDelete() && disk->canDelete());
    // Locks the catalog directly in its stored data. The items are then asked again, and disk was
    // made before the lock, so the answer must come from the present state.
    EXPECT_EQ(
        CatalogList::singleton().find(disk->itemID())->editFields([](dbmemCatBlock &block, CatalogFields &) {
            block.mCatalogStatus = CatalogStatus::Locked;
            return 0;
        }),
        0);
    EXPECT_FALSE(at("top.jpg")->isEditable() || at("top.jpg")->canDelete());
    EXPECT_FALSE(disk->isEditable() || disk->canDelete());
    EXPECT_EQ(disk->secondBadgeName(), "lock");
    // The folder that holds all catalogs can be neither edited nor deleted, whatever is locked.
    const ItemRef top = VextalItem::itemWithCatalogFolder(0);
    EXPECT_FALSE(top->isEditable() || top->canDelete());
    EXPECT_EQ(top->name(), "Catalogs");
}

TEST_F(Items, PathsInsideTheCatalog)
{
    // A file at the top has no slash in front, while a deeper path begins with one. The second
    // argument puts the name of the catalog first.
    EXPECT_EQ(at("top.jpg")->pathInCatalog(false, false), "top.jpg");
    EXPECT_EQ(at("top.jpg")->pathInCatalog(false, true), "Disk/top.jpg");
    EXPECT_EQ(at("A/B/deep.txt")->pathInCatalog(false, false), "/A/B/deep.txt");
    // For a search result, this path ends with the folder and leaves out the file's own name.
    EXPECT_EQ(hitFor(at("A/B/deep.txt"))->itemPathInCatalog(), "/Disk/A/B/");
    EXPECT_EQ(at("A/img2")->fullItemPath(), "Disk:A:img2");
    EXPECT_EQ(at("top.jpg")->stringForType(StringType::BestPath), "/Disk/top.jpg");
    EXPECT_EQ(disk->currentPath(false), library.path("Disk.tavrolind7"));
}

TEST_F(Items, OnlySomePathsAskForTheMedium)
{
    // A reference, so that the checks below see the current count each time.
    const std::atomic<int> &questions = medium->timesAskedFor;
    const ItemRef file = at("top.jpg");
    EXPECT_FALSE(file->isOnlineNow());
    EXPECT_TRUE(file->POSIXPathIfOnline().isNull() && file->realFinderPath().isNull());
    EXPECT_TRUE(file->xmpSidecarFilePath().isNull());
    EXPECT_EQ(questions, 0);
    // Of the calls here, only this one may ask for the medium. It asks once, gets none, and
    // returns a null path.
    EXPECT_TRUE(file->POSIXPath().isNull());
    EXPECT_EQ(questions, 1);

    mount();
    EXPECT_TRUE(file->isOnlineNow());
    EXPECT_EQ(file->POSIXPathIfOnline(), volume.filePath("top.jpg"));
    EXPECT_EQ(disk->secondBadgeName(), "green.checkmark");
}

TEST_F(Items, APromisedFileIsCopiedOrTheFailureIsReturned)
{
    const QTemporaryDir target;
    const QString copy = target.filePath("copy.jpg");
    // Fails first because there is no medium, and after mount because the medium doesn't have the
    // file. Only with the file in place does the copy succeed.
    EXPECT_NE(at("top.jpg")->writePromiseToPath(copy), 0);
    mount();
    EXPECT_NE(at("top.jpg")->writePromiseToPath(copy), 0);
    QFile original(volume.filePath("top.jpg"));
    ASSERT_TRUE(original.open(QFile::WriteOnly));
    original.write("picture");
    original.close();
    EXPECT_EQ(at("top.jpg")->writePromiseToPath(copy), 0);
    EXPECT_EQ(QFileInfo(copy).size(), 7);
    // An existing file is never replaced; the caller learns of it by a result of its own.
    EXPECT_EQ(at("top.jpg")->writePromiseToPath(copy), Result::FileExistsAlready);
}

TEST_F(Items, ACopyKeepsItsDatesAndIsCompleteOrAbsent)
{
    const QTemporaryDir target;
    mount();
    ASSERT_TRUE(QDir(volume.path()).mkpath("A/inner"));
    ::close(::creat(volume.filePath("A/inner/file").toUtf8(), 0444));
    const timespec times[] = {{1'600'000'000, 0}, {1'600'000'000, 0}};
    const QStringList paths{"A/inner/file", "A/inner", "A"};
    for (const QString &path : paths)
        ASSERT_EQ(::utimensat(AT_FDCWD, volume.filePath(path).toUtf8(), times, 0), 0);
    // Making something in a folder changes the folder's date. So the copy can have the old dates
    // only if those of its folders are set after their contents are there.
    ASSERT_EQ(at("A")->writePromiseToPath(target.filePath("A")), 0);
    for (const QString &path : paths)
        EXPECT_EQ(QFileInfo(target.filePath(path)).lastModified().toSecsSinceEpoch(), times[1].tv_sec);

    // A pipe can't be copied, so the whole copy fails. Nothing of B may be left behind, not even a
    // hidden partial folder, although other files in it could be copied.
    ASSERT_EQ(::mkfifo(volume.filePath("A/inner/pipe").toUtf8(), 0644), 0);
    EXPECT_NE(at("A")->writePromiseToPath(target.filePath("B")), 0);
    EXPECT_EQ(QDir(target.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
        QStringList("A"));
}

TEST_F(Items, PersistentIDsAreValidAfterARestart)
{
    const QString catalogID = disk->persistentID(), itemID = at("A/img10")->persistentID();
    const ItemRef shelf = library.addFolder("Shelf");
    const QString folderID = shelf->persistentID();
    EXPECT_EQ(folderID, "vxCATFOLDER Shelf");
    // A second folder called Shelf, inside Room. Its ID must differ from that of the first one,
    // which is why such IDs hold the path, as in "Room/Shelf".
    const QString sameName = library.addFolder("Shelf", library.addFolder("Room"))->persistentID();
    // mid(6) skips "vxCAT " and leaves the catalog's own ID. In the order of the fixture's list,
    // top.jpg, A, img2 and img10 make img10 number 4.
    EXPECT_EQ(itemID, "vxITEM " + catalogID.mid(6) + "  ID=4");
    // Opens the library again, as after a restart, so that the IDs have to be resolved from what
    // is stored.
    library.open();
    EXPECT_EQ(VextalItem::itemWithPersistentID(catalogID)->name(), "Disk");
    EXPECT_EQ(VextalItem::itemWithPersistentID(itemID)->name(), "img10");
    // The number of ancestors tells which of the two folders called Shelf was found.
    EXPECT_EQ(VextalItem::itemWithPersistentID(folderID)->parents().size(), 0);
    EXPECT_EQ(VextalItem::itemWithPersistentID(sameName)->parents().size(), 1);
    EXPECT_EQ(VextalItem::itemWithPersistentID("vxCATFOLDER Room/Shelf")->name(), "Shelf");
    // IDs are matched exactly: a small letter in "shelf" or one space instead of two before "ID"
    // is enough to find nothing.
    for (const QString &id : QStringList{"", "vxCAT", "vxCAT 1234", "vxALB Best", "vxCATFOLDER shelf",
             QString(itemID).replace("  ID", " ID")})
        EXPECT_EQ(VextalItem::itemWithPersistentID(id), nullptr) << qPrintable(id);
}

TEST_F(Items, BookmarksSurviveWhenTheCatalogIsMadeAgain)
{
    const QString kept = at("A/B/deep.txt")->tavrolindBookmarkString();
    const QString gone = at("A/img2")->tavrolindBookmarkString();
    const QString catalog = disk->tavrolindBookmarkString();
    NewCatalog fresh;
    fresh.data = sampleItems({{"B/new"}, {"B/deep.txt"}, {"C/deep.txt"}});
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), disk->itemID()), 0);

    // Both files called deep.txt have the right name, but only one still lies in a folder called
    // B, so the bookmark must choose that one.
    EXPECT_EQ(VextalItem::VextalItemForTavrolindBookmark(kept)->fullItemPath(), "Disk:B:deep.txt");
    EXPECT_TRUE(VextalItem::VextalItemForTavrolindBookmark(catalog)->sameItem(*disk));
    VextalItem::BookmarkError error;
    EXPECT_EQ(VextalItem::VextalItemForTavrolindBookmark(gone, &error), nullptr);
    // The error names what couldn't be found: the file if the catalog still exists, and the
    // catalog itself once that is deleted.
    EXPECT_EQ(std::pair(error.code, error.description), std::pair(-1999, QString("img2")));
    killCatalog(disk->itemID(), false);
    EXPECT_EQ(VextalItem::VextalItemForTavrolindBookmark(kept, &error), nullptr);
    EXPECT_EQ(std::pair(error.code, error.description), std::pair(-1984, QString("Disk")));
}

TEST_F(Items, ASelectionIsNamedAfterItsFirstFourItems)
{
    EXPECT_EQ(VextalItem::displayNameFromArray({}), "");
    EXPECT_EQ(VextalItem::displayNameFromArray(disk->subNodes()), "top.jpg, A");
    // The five files and the catalog make six items, so four are named and 2 more are counted.
    EXPECT_EQ(VextalItem::displayNameFromArray(disk->allFiles() + ItemList{disk}),
        "top.jpg, img2, img10, deep.txt, and 2 more");
}
