/*
 * Checks what a drag out of the hub carries, which drops are allowed, and what they change on
 * disk, in the library and in albums. writeItems turns items into mime data, validateDrop names
 * the action for a target, and acceptDrop carries it out. Many tests hand a catalog file to
 * addExternalCatalogFile instead, which selects the catalog already there, copies the file in or
 * replaces a damaged or older one. That can finish later, so they clear shown beforehand and wait
 * until it is set. Two helpers edit bytes of a catalog to turn it into another disk's or to damage
 * it.
 */
#include "hubwindow.h"

#include "catalog/fileformat/catalogfile.h"
#include "catalog/fixtures/standins.h"
#include "catalog/records/geotagtext.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/catalogstorage.h"
#include "controls/commands/itemwindows.h"
#include "controls/editors/tokenfield.h"
#include "core/base/log.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "organize/albums/albumsmanager.h"
#include "organize/words/wordprefs.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "support/dialogs.h"
#include "support/filecontent.h"

#include <QDir>
#include <QMimeData>
#include <QTest>
#include <QUrl>

using testing::ElementsAre;

namespace {
class Dragging : public HubWindow {
protected:
    // The caller owns what writeItems returns, so it is wrapped here and freed with the test's
    // variable.
    std::unique_ptr<QMimeData> drag(const ItemList &items)
    {
        return std::unique_ptr<QMimeData>(hub.writeItems(items));
    }

    // Work that acceptDrop leaves to the run loop is queued before the callback below, so once
    // isDone is set that work has had its turn. The assertions only leave this helper; the calling
    // test goes on after a failure.
    void drop(const QMimeData &data, const ItemRef &target)
    {
        ASSERT_TRUE(hub.acceptDrop(data, target));
        bool isDone = false;
        RunLoop::after(0, &window, [&] { isDone = true; });
        ASSERT_TRUE(QTest::qWaitFor([&] { return isDone; }, 60'000));
    }
};
}

TEST_F(Dragging, OtherProgramsCanCopyOriginalsAndGetACopyOfACatalog)
{
    // in.txt has no file of its own on disk, so only 1.txt gets a URL. Offering just the copy
    // action keeps other programs from moving the original away.
    const auto files = drag(items({"1.txt", "x.zip/in.txt"}));
    EXPECT_THAT(files->urls(), ElementsAre(QUrl::fromLocalFile(disk.path("1.txt"))));
    EXPECT_EQ(hub.dragActions(*files), Qt::DropActions(Qt::CopyAction));

    initFoundItemsEngine();
    fdAddOneCatalog(disk.id());
    // A catalog and a search hit for it behave alike: both give a copy outside the library, so
    // nobody outside gets hold of the library's own file. appWillQuit() removes that copy, and the
    // next round makes a new one.
    for (const ItemRef &item : {disk.catalog, fdFoundItemsVextalItemList().value(0)}) {
        const QString copy = drag({item})->urls().value(0).toLocalFile();
        EXPECT_TRUE(lsIsValidCatalogFile(copy));
        EXPECT_FALSE(copy.startsWith(library.path()));
        hub.appWillQuit();
        EXPECT_FALSE(feFileExists(copy));
    }
    disposeFoundItemsEngine();
}

TEST_F(Dragging, WhatMayBeDroppedWhere)
{
    const ItemRef shelf = library.addFolder("Shelf"), inner = library.addFolder("Inner", shelf);
    const ItemRef other = library.add("Other", {{"f/a"}}, shelf);
    // Catalogs and folders move within the library, but not to where they already are or into
    // their own subfolder. Files move only within their disk and only to another folder:
    // Rome/a.jpg may go to the top level, where 1.txt already is. Archives neither accept files
    // nor give them up. A null target is the top level of the library.
    const struct {
        ItemRef item, target;
        Qt::DropAction action;
    } cases[] = {
        {disk.catalog, shelf, Qt::MoveAction},
        {disk.catalog, other, Qt::MoveAction}, // into the folder it is already in
        {disk.catalog, nullptr, Qt::IgnoreAction},
        {disk.catalog, disk.at("Rome"), Qt::IgnoreAction},
        {inner, nullptr, Qt::MoveAction},
        {shelf, inner, Qt::IgnoreAction},
        {disk.at("1.txt"), disk.at("Rome"), Qt::MoveAction},
        {disk.at("Rome/a.jpg"), disk.catalog, Qt::MoveAction},
        {disk.at("1.txt"), disk.catalog, Qt::IgnoreAction},
        {disk.at("1.txt"), disk.at("2.txt"), Qt::IgnoreAction},
        {disk.at("1.txt"), disk.at("x.zip"), Qt::IgnoreAction},
        {disk.at("1.txt"), itemAt(other, "f"), Qt::IgnoreAction},
        {disk.at("1.txt"), shelf, Qt::IgnoreAction},
        {disk.at("x.zip/in.txt"), disk.at("Rome"), Qt::IgnoreAction},
        {disk.at("Rome"), disk.at("Rome/Forum"), Qt::IgnoreAction},
    };
    // Taking each case by reference makes the pointer difference its index in the table, which
    // identifies a failing row.
    for (const auto &c : cases)
        EXPECT_EQ(hub.validateDrop(*drag({c.item}), c.target), c.action) << &c - cases;

    QMimeData outside;
    outside.setUrls({QUrl::fromLocalFile(disk.path("Rome"))});
    // A folder from outside may be copied onto a catalog, but not onto a folder within one.
    EXPECT_EQ(hub.validateDrop(outside, other), Qt::CopyAction);
    EXPECT_EQ(hub.validateDrop(outside, disk.at("Oslo")), Qt::IgnoreAction);
    outside.setUrls({QUrl::fromLocalFile(disk.path("Rome/a.jpg")), QUrl("https://example.org/")});
    EXPECT_EQ(hub.validateDrop(outside, nullptr), Qt::IgnoreAction);
}

TEST_F(Dragging, DroppingMovesFilesOnDiskAndCatalogsInTheLibrary)
{
    // The same data is dropped twice, which works because the cancelled drop has moved nothing.
    const auto files = drag(items({"Oslo/d.jpg", "Oslo/d.xmp", "1.txt"}));
    alerts.button = "Cancel";
    drop(*files, disk.at("Rome"));
    EXPECT_EQ(disk.filesOnDisk(), allFiles);
    alerts.button = "Move";
    drop(*files, disk.at("Rome"));
    // One question per drop, although three files are dragged and d.xmp is chosen along with the
    // photo it belongs to.
    EXPECT_EQ(alerts.shown.size(), 2);
    EXPECT_THAT(disk.filesOnDisk(), testing::IsSupersetOf({"Rome/d.jpg", "Rome/d.xmp", "Rome/1.txt"}));
    EXPECT_EQ(disk.filesInCatalog(), disk.filesOnDisk());

    drop(*drag({disk.catalog}), library.addFolder("Shelf"));
    EXPECT_EQ(library.id("Shelf/Disk.tavrolind7"), disk.id());
}

TEST_F(Dragging, ACatalogCanBeMovedAndRenamedRightAfterAnotherComputerHasRenamedIt)
{
    // The file is renamed behind the library's back. The drop must still find it and keep the new
    // name, and the unchanged ID shows that it remains the same catalog.
    ASSERT_TRUE(QFile::rename(library.path("Disk.tavrolind7"), library.path("Theirs.tavrolind7")));
    drop(*drag({disk.catalog}), library.addFolder("Shelf"));
    EXPECT_EQ(library.id("Shelf/Theirs.tavrolind7"), disk.id());

    ASSERT_TRUE(QFile::rename(library.path("Shelf/Theirs.tavrolind7"), library.path("Disk.tavrolind7")));
    EXPECT_EQ(disk.catalog->renameTo("Ours"), 0);
    EXPECT_EQ(library.id("Ours.tavrolind7"), disk.id());
}

// Catalogs are told apart by when they were made.
static QByteArray madeInMinute(char minute, QByteArray catalog)
{
    constexpr qsizetype creationDate = 72; // in the header
    // The parameter is a copy, so the caller's bytes stay as they are. Two results with different
    // minutes count as different disks even if all else is equal.
    catalog[creationDate] = minute;
    return catalog;
}

TEST_F(Dragging, ACatalogFileIsCopiedInOrSelected)
{
    // This file is already in the library, so its catalog is merely selected.
    hub.addExternalCatalogFile(library.path("Disk.tavrolind7"), 0);
    ASSERT_TRUE(shown && shown->sameItem(*disk.catalog));

    const SharedFolder elsewhere;
    elsewhere.create("Disk.tavrolind7", sampleItems({{"theirs.txt"}}), false);
    // Reads the catalog from the other folder and writes it back with a new date. The first call
    // overwrites its own source, which is fine because the content is read completely before
    // writing.
    const auto saveAs = [&](const QString &name, char minute) {
        writeFile(elsewhere.path(name), madeInMinute(minute, contentOf(elsewhere.path("Disk.tavrolind7"))));
    };
    saveAs("Disk.tavrolind7", 1);
    QMimeData file;
    file.setUrls({QUrl::fromLocalFile(elsewhere.path("Disk.tavrolind7"))});
    shown = nullptr;
    drop(file, nullptr); // another disk of the same name
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
    EXPECT_THAT(namesOf(shown->subNodes()), ElementsAre("theirs.txt"));
    // The newcomer gets a number because its name is taken, while the existing catalog keeps both
    // name and ID. The source is copied, not moved.
    EXPECT_NE(library.id("Disk 1.tavrolind7"), 0u);
    EXPECT_EQ(library.id("Disk.tavrolind7"), disk.id());
    EXPECT_TRUE(feFileExists(elsewhere.path("Disk.tavrolind7")));
    EXPECT_TRUE(alerts.shown.isEmpty());

    shown = nullptr;
    // Minute 2 keeps this from being taken for the disk just added. The leading dot becomes a
    // hyphen, since a dot would make the file hidden.
    saveAs(".old backup.tavrolind7", 2);
    hub.addExternalCatalogFile(elsewhere.path(".old backup.tavrolind7"), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
    EXPECT_NE(library.id("-old backup.tavrolind7"), 0u);

    const QByteArray whole = contentOf(library.path("Disk.tavrolind7"));
    // Half a catalog is refused with one alert and must not leave a file in the library.
    writeFile(elsewhere.path("half.tavrolind7"), whole.first(whole.size() / 2));
    hub.addExternalCatalogFile(elsewhere.path("half.tavrolind7"), 0);
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_FALSE(feFileExists(library.path("half.tavrolind7")));
}

// Overwrites four bytes right after the header and keeps the size, so the header still tells which
// catalog it is while the items cannot be read.
static QByteArray withDamagedItems(QByteArray catalog)
{
    return catalog.replace(CatalogHeader::currentSize, 4, "\xff\xff\xff\xff"); // the ID of the first item
}

TEST_F(Dragging, AnUndamagedCopyReplacesADamagedCatalog)
{
    const SharedFolder elsewhere;
    elsewhere.create("Loan.tavrolind7", sampleItems({{"theirs.txt"}}), false);
    const QString copy = elsewhere.path("Loan.tavrolind7");
    const QByteArray good = madeInMinute(1, contentOf(copy));
    // The damaged file comes in first because there is nothing better, and shows no items. The
    // good one then replaces it, and in the third round the damaged one must not replace the good
    // one.
    for (const QByteArray &content : {withDamagedItems(good), good, withDamagedItems(good)}) {
        writeFile(copy, content);
        shown = nullptr;
        hub.addExternalCatalogFile(copy, 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
        EXPECT_EQ(shown->subNodes().isEmpty(), contentOf(library.path("Loan.tavrolind7")) != good);
    }
    EXPECT_EQ(contentOf(library.path("Loan.tavrolind7")), good);
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Dragging, ABackupOfADamagedOrMissingCatalogGetsAllThatPeopleWroteSince)
{
    const SharedFolder elsewhere;
    const QString file = library.path("Disk.tavrolind7"), backup = elsewhere.path("Disk.tavrolind7");
    ItemRef catalog = disk.catalog;
    // The catalog's file is cut in half each time. While "listed" the library still has the
    // catalog loaded, for "damaged" a reload has dropped it from the list, and for "missing" the
    // file is deleted as well.
    for (const QString state : {"listed", "damaged", "missing"}) {
        SCOPED_TRACE(qPrintable(state));
        ASSERT_EQ(lsSaveCatalogs(), 0);
        // QFile::copy() does not overwrite, so the backup of the previous round has to go first.
        QFile::remove(backup);
        ASSERT_TRUE(QFile::copy(file, backup));
        // This comment is saved after the backup was made, and the one on 1.txt cannot be saved at
        // all because the file is cut off. The backup has neither, so finding both at the end
        // shows that newer changes were merged into it.
        ASSERT_EQ(itemAt(catalog, "Rome/a.jpg")->setComment("saved " + state), 0);
        ASSERT_EQ(lsSaveCatalogs(), 0);
        ASSERT_TRUE(QFile::resize(file, QFileInfo(file).size() / 2));
        ASSERT_EQ(itemAt(catalog, "1.txt")->setComment("not saved " + state), 0);
        ASSERT_NE(lsSaveCatalogs(), 0);
        if (state != "listed") {
            alerts.button = "Continue";
            ASSERT_EQ(library.database->reloadDatabaseFolder(), 0);
            ASSERT_TRUE(QTest::qWaitFor([&] { return library.database->doneLoading(); }, 60'000));
            EXPECT_EQ(library.id("Disk.tavrolind7"), 0u);
        }
        // The removal runs only for "missing"; for the other states the left side already decides.
        ASSERT_TRUE(state != "missing" || QFile::remove(file));
        shown = nullptr;
        hub.addExternalCatalogFile(backup, 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
        // The next round edits the catalog that was just restored, as the earlier item may no
        // longer stand for it.
        catalog = shown;
        const ItemRef photo = itemAt(catalog, "Rome/a.jpg");
        EXPECT_EQ(photo->comment(), "saved " + state);
        EXPECT_EQ(itemAt(catalog, "1.txt")->comment(), "not saved " + state);
        QByteArray thumbnail;
        EXPECT_EQ(dbGetBlock(photo->itemID(), photo->itemSubID(), BlockType::Thumbnail, &thumbnail), 0);
        EXPECT_EQ(thumbnail, "Rome/a.jpg");
        EXPECT_FALSE(lsCatalogNeedsSave(library.id("Disk.tavrolind7")));
        // Once the changes are in the saved catalog, nothing may remain that could be applied
        // again.
        EXPECT_TRUE(QDir(tavLogAppSupportFolderPath() + "/Unsaved Changes").isEmpty());
    }
}

TEST_F(Dragging, ABackupReplacesAFileInWhichNothingCanBeRead)
{
    const SharedFolder elsewhere;
    elsewhere.create("Loan.tavrolind7", sampleItems({{"theirs.txt"}}), false);
    const QString backup = elsewhere.path("Loan.tavrolind7");
    const QByteArray good = madeInMinute(1, contentOf(backup)), cutOff = good.chopped(1);
    writeFile(backup, good);
    library.addFolder("Shelf");
    const QString file = library.path("Shelf/Loan.tavrolind7");
    const auto reload = [&] {
        ASSERT_EQ(library.database->reloadDatabaseFolder(), 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return library.database->doneLoading(); }, 60'000));
    };
    const auto open = [&](const QString &given) {
        shown = nullptr;
        hub.addExternalCatalogFile(given, 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
        EXPECT_THAT(namesOf(shown->subNodes()), ElementsAre("theirs.txt"));
    };
    // The three kinds of damage are an empty file, one of the same size with only zero bytes, and
    // one that lacks its last byte.
    for (const QByteArray &damaged : {QByteArray(), QByteArray(good.size(), '\0'), cutOff}) {
        for (const bool isListed : {true, false}) {
            SCOPED_TRACE(testing::Message() << damaged.size() << isListed);
            writeFile(file, good);
            reload();
            writeFile(file, damaged);
            // Damage done after loading leaves the catalog listed; a second reload notices it and
            // drops the entry. The backup has to land in the same file either way, without adding
            // a second catalog.
            if (!isListed)
                reload();
            EXPECT_EQ(library.id("Shelf/Loan.tavrolind7") != 0, isListed);
            open(backup);
            EXPECT_EQ(contentOf(file), good);
            EXPECT_EQ(library.contents().size(), 3); // with Disk and Shelf
        }
    }

    const QString renamed = elsewhere.path("Loan (copy).tavrolind7");
    writeFile(renamed, good);
    writeFile(file, cutOff);
    reload();
    open(renamed);
    EXPECT_EQ(contentOf(file), good) << "the header tells which catalog it was";

    // The name matches the backup, but the readable header belongs to another disk, so the damaged
    // file must be left alone.
    const QByteArray ofAnotherDisk = madeInMinute(2, cutOff);
    writeFile(file, ofAnotherDisk);
    reload();
    open(backup);
    EXPECT_EQ(contentOf(file), ofAnotherDisk);
}

TEST_F(Dragging, AlbumsKeepTheirPhotosIfAnotherVersionReplacesTheCatalog)
{
    const Installed<VXAlbumsManager> albums;
    albums->load();
    pmrToken best;
    ASSERT_EQ(albums->newAlbum("Best", 0, items({"1.txt", "Rome/a.jpg"}), &best), 0);
    // Looks the album up anew on each call, so it shows the entries as they are after the catalog
    // was replaced.
    const auto inAlbum = [&] { return namesOf(VextalItem::itemWithPMRToken(best)->subNodes()); };
    const SharedFolder elsewhere;
    const QString copy = elsewhere.path("Disk.tavrolind7");
    ASSERT_EQ(lsSaveOneCatalog(disk.id()), 0);
    // The copy predates the rename, so replacing the catalog brings back the name 1.txt. The album
    // must follow its photo to that name and not lose it.
    ASSERT_TRUE(QFile::copy(library.path("Disk.tavrolind7"), copy));
    ASSERT_EQ(disk.at("1.txt")->renameTo("best.txt", true), 0);
    ASSERT_EQ(lsSaveOneCatalog(disk.id()), 0);
    EXPECT_EQ(inAlbum(), QStringList({"best.txt", "a.jpg"}));

    alerts.button = "Replace";
    hub.addExternalCatalogFile(copy, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
    EXPECT_EQ(inAlbum(), QStringList({"1.txt", "a.jpg"}));
}

TEST_F(Dragging, ACopyOfACatalogReplacesItOnlyIfPeopleWantThat)
{
    const SharedFolder elsewhere;
    const QString copy = elsewhere.path("From Aunt Hilde.tavrolind7");
    ASSERT_TRUE(QFile::copy(library.path("Disk.tavrolind7"), copy));
    // The content is identical, so despite the other file name the existing catalog is selected
    // without a question.
    hub.addExternalCatalogFile(copy, 0);
    EXPECT_TRUE(shown && shown->sameItem(*disk.catalog));
    EXPECT_TRUE(alerts.shown.isEmpty());

    ASSERT_EQ(disk.catalog->setComment("ours"), 0);
    ASSERT_EQ(lsSaveOneCatalog(disk.id()), 0);
    shown = nullptr;
    hub.addExternalCatalogFile(copy, 0); // "Keep existing"
    EXPECT_TRUE(shown && shown->sameItem(*disk.catalog));
    EXPECT_EQ(alerts.shown.size(), 1);

    shown = nullptr;
    alerts.button = "Replace";
    const QByteArray good = contentOf(copy);
    // Even after "Replace" is chosen, a damaged copy must not overwrite a good catalog, so the
    // comment "ours" survives.
    writeFile(copy, withDamagedItems(good));
    hub.addExternalCatalogFile(copy, 0);
    ASSERT_TRUE(
        QTest::qWaitFor([&] { return alerts.shown.size() == 3; }, 60'000)); // the question, the damage
    EXPECT_EQ(disk.catalog->comment(), "ours");

    writeFile(copy, good);
    // Choosing "Replace" also gives up changes that were not saved yet. The copy was made before
    // any comment was set, hence the empty one afterward.
    ASSERT_EQ(disk.catalog->setComment("ours, not saved yet"), 0);
    hub.addExternalCatalogFile(copy, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return bool(shown); }, 60'000));
    EXPECT_EQ(shown->comment(), "");
    EXPECT_EQ(library.contents().size(), 1);
}

TEST_F(Dragging, KeywordsGoToAPhotoOrToTheSelectionThatIncludesIt)
{
    struct Selected : ItemWindows {
        explicit Selected(const ItemList &items)
            : items(items)
        {
        }
        ItemList frontmostSelection() override { return items; }
        // A reference, so the selection assigned after this object is installed is still what it
        // returns.
        const ItemList &items;
    };
    const Installed<Selected> front(selection);
    selection = items({"Rome/a.jpg", "1.txt", "Rome/b.jpg"});
    Prefs::keywordDestination.set(KeywordDestination::Tags);
    const std::unique_ptr<QMimeData> words(
        VextalTokenField::dragOf(VextalTokenField::keywordsType, {"Italy"}));
    for (const ItemRef &target : {disk.catalog, disk.at("Rome"), disk.at("1.txt"), ItemRef()})
        EXPECT_EQ(hub.validateDrop(*words, target), Qt::IgnoreAction);
    // This photo is outside the selection, so it alone gets the keyword. Dropping on Rome/b.jpg,
    // which is selected, tags all three, including 1.txt, which is no valid target by itself.
    drop(*words, disk.at("Oslo/d.jpg"));
    EXPECT_TRUE(disk.at("Rome/a.jpg")->finderTags().isEmpty());
    drop(*words, disk.at("Rome/b.jpg"));
    for (const ItemRef &tagged : selection + items({"Oslo/d.jpg"}))
        EXPECT_THAT(tagged->finderTags(), ElementsAre("Italy"));
    Prefs::keywordDestination.reset();
}

TEST_F(Dragging, APlaceCanBeDroppedOnAPhoto)
{
    const Installed<NotedWrites> tool;
    QMimeData place;
    place.setData(GeotagText::placeType, GeotagText{.city = "Rome"}.ofPlace().toUtf8());
    EXPECT_TRUE(VXVextalDelegate::dropTypes().contains(GeotagText::placeType));
    for (const ItemRef &target : {disk.catalog, disk.at("1.txt"), ItemRef()})
        EXPECT_EQ(hub.validateDrop(place, target), Qt::IgnoreAction);
    // The answer is arranged before the drop, since the dialog opens during it and would otherwise
    // wait for a click.
    inNextDialog([](const QWidget &question) { control(question, "Write").click(); });
    drop(place, disk.at("Rome/a.jpg"));
    EXPECT_EQ(disk.at("Rome/a.jpg")->iptcStringForType(IptcText::City), "Rome");
}

TEST_F(Dragging, FilesCanBeDroppedOnAlbumsAndAlbumsOnGroups)
{
    const Installed<VXAlbumsManager> albums;
    albums->load();
    pmrToken best, outer, inner;
    ASSERT_EQ(albums->newAlbum("Best", 0, {}, &best), 0);
    ASSERT_EQ(albums->addGroup("Outer", 0, &outer), 0);
    ASSERT_EQ(albums->addGroup("Inner", outer.catID, &inner), 0);
    const auto item = [](const pmrToken &token) { return VextalItem::itemWithPMRToken(token); };
    const ItemRef root = VextalItem::itemCreateMetaItem(ItemClass::AlbumsRoot);

    // Rome is added as one entry, not as the photos inside it.
    drop(*drag(items({"2.txt", "Rome"})), item(best));
    EXPECT_EQ(namesOf(item(best)->subNodes()), QStringList({"2.txt", "Rome"}));
    drop(*drag({item(best)}), item(inner));
    EXPECT_EQ(item(best)->parentToken(), inner);

    const QTemporaryDir elsewhere;
    // An album file from outside is added under its file name, "Copy", with both entries of the
    // original.
    ASSERT_TRUE(QFile::copy(item(best)->currentPath(false), elsewhere.filePath("Copy.album")));
    QMimeData outside;
    outside.setUrls({QUrl::fromLocalFile(elsewhere.filePath("Copy.album"))});
    drop(outside, root);
    EXPECT_EQ(item(albums->childNamed("Copy", false, 0))->subNodes().size(), 2);

    // Refused are a group dropped into its own subgroup or where it already is, a catalog on an
    // album, an album without a target, and a file on a group, which holds only albums.
    const struct {
        ItemRef item, target;
    } refused[] = {{item(outer), item(inner)}, {item(outer), root}, {disk.catalog, item(best)},
        {item(best), nullptr}, {disk.at("1.txt"), item(outer)}};
    for (const auto &drop : refused)
        EXPECT_EQ(hub.validateDrop(*drag({drop.item}), drop.target), Qt::IgnoreAction) << &drop - refused;
}
