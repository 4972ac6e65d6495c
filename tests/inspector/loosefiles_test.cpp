/*
 * Reads, renames, edits and shows files that are addressed by their path or listed as search hits
 * instead of being looked up in a catalog. The fixture makes a folder with a JPEG and a plain
 * file, and the tests wrap a path in an item or add it to the found items first. Edits go through
 * the item, through writeField or through the editors of the window, and are then checked on disk,
 * in the recorded writes or in the rows. Rows and pictures may arrive late, so the tests poll for
 * them. Where an edit is left to the next start, the scope of LeftToNextStart has to close before
 * startAgain().
 */
#include "inspector/hubwindow.h"

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/standins.h"
#include "catalog/records/exifrecord.h"
#include "catalog/records/iptcrecord.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "core/base/log.h"
#include "core/base/undo.h"
#include "core/desktop/fileinfo.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/quicklookpanel.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/finderinfocontroller.h"
#include "inspector/inspector.h"
#include "inspector/roweditor.h"
#include "inspector/rowview.h"
#include "metadata/ondisk/finderitem.h"
#include "platform/files/hangingservers.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "support/hangingserver.h"
#include "support/pictures.h"
#include "support/startagain.h"
#include "support/volumetable.h"
#include "typing/editeditems.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QTest>
#include <cerrno>

namespace {
class LooseFiles : public HubWindow {
protected:
    LooseFiles()
    {
        // Paired with the disposal in the destructor, so that a test doesn't inherit the hits of
        // the one before.
        initFoundItemsEngine();
        writeFile(photo, savedAs(quarteredPicture(2000, 1000), "jpg"));
        writeFile(other, "other");
    }
    ~LooseFiles() override { disposeFoundItemsEngine(); }

    void tagPhoto() const { setTags(photo, {"-EXIF:Model=Box", "-XMP:Rating=4", "-XMP:City=Rome"}); }

    // Polls for up to 30 seconds until one snapshot has exactly these sections in this order and a
    // row with exactly this text. Checking both together keeps a text of the previous selection
    // from counting while the sections are still changing.
    static bool comesToShow(const VXInspector &inspector, const QStringList &sections, const QString &text)
    {
        const auto shows = [&] {
            QStringList ids, texts;
            for (const InspectorSection &section : inspector.sections()) {
                ids << section.id;
                for (const InspectorRow &row : section.rows)
                    texts << row.text;
            }
            return ids == sections && texts.contains(text);
        };
        return QTest::qWaitFor(shows, 30'000);
    }

    // Has to be declared before the two paths, which are built from it during initialization.
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.jpg"), other = folder.filePath("other.dat");
};
}

TEST_F(LooseFiles, ReturnTheValuesInThem)
{
    tagPhoto();
    ASSERT_EQ(feWriteItemTags(photo, "red\rold"), 0);
    // Without metadata the item denies having EXIF data or a thumbnail, although the file was just
    // given a camera model. Finder tags are available even so, and the carriage return separates
    // them: "red\rold" becomes "red" and "old".
    const auto unread = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(photo));
    EXPECT_FALSE(unread->isEditable() || unread->hasEXIF() || unread->hasPhotoThumbnail());
    EXPECT_EQ(unread->finderTags(), QStringList({"red", "old"}));

    const auto item = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(photo));
    EXPECT_TRUE(item->isEditable() && item->isPhoto() && item->canXMP());
    EXPECT_EQ(item->exifTag(ExifText::CameraModel), "Box");
    EXPECT_EQ(item->rating(), 4);
    EXPECT_EQ(item->dimensions(), "2000 x 1000");
    // The longer side shrinks from 2000 to 1024, and the shorter one follows in proportion: 1000 *
    // 1024 / 2000 = 512.
    EXPECT_EQ(item->thumbnail().size(), QSize(1024, 512));
    // Identity doesn't depend on whether the metadata was read.
    EXPECT_TRUE(item->sameItem(*unread));

    const auto around = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(folder.path() + '/'));
    EXPECT_TRUE(around->isFolder() && !around->canExpand() && !around->size());
    EXPECT_FALSE(item->sameItem(*around) || disk.at("1.txt")->sameItem(*item));
}

TEST_F(LooseFiles, EditsReachTheFileEvenAfterItWasRenamed)
{
    const auto item = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(photo));
    // The name of an existing file is refused, and the item stays usable for the next attempt.
    EXPECT_NE(item->setString("other.dat", StringType::Name), 0);
    EXPECT_EQ(item->setString("new.jpg", StringType::Name), 0);
    // A new file now occupies the item's first path. If the item still used that path, the comment
    // would land in this file, which the last check of this block rules out.
    writeFile(photo, "another one in its place");
    EXPECT_EQ(item->setComment("mine"), 0);
    EXPECT_EQ(item->name(), "new.jpg");
    EXPECT_EQ(item->comment(), "mine");
    EXPECT_EQ(feCopyFinderComment(folder.filePath("new.jpg")), "mine");
    EXPECT_EQ(feCopyFinderComment(photo), "");

    ASSERT_TRUE(QFile::remove(item->POSIXPath()));
    // A failed write must leave the old comment in the item, or it would show a text that is
    // stored nowhere.
    EXPECT_NE(item->setComment("lost"), 0);
    EXPECT_EQ(item->comment(), "mine");
}

TEST_F(LooseFiles, AreRenamedWithTheirSidecars)
{
    writeFile(folder.filePath("photo.xmp"), "rating");
    const auto item = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(photo));
    EXPECT_EQ(item->setString("new.jpg", StringType::Name), 0);
    EXPECT_EQ(contentOf(folder.filePath("new.xmp")), "rating");
    EXPECT_FALSE(QFile::exists(folder.filePath("photo.xmp")));

    // With taken.cr2 present, taken.xmp belongs to another photo. The sidecar therefore gets the
    // long form of the name, taken.jpg.xmp, and returns to the short form as soon as that is free
    // again.
    writeFile(folder.filePath("taken.cr2"), "another file");
    writeFile(folder.filePath("taken.xmp"), "of another file");
    EXPECT_EQ(item->setString("taken.jpg", StringType::Name), 0);
    EXPECT_EQ(contentOf(folder.filePath("taken.xmp")), "of another file");
    EXPECT_EQ(contentOf(folder.filePath("taken.jpg.xmp")), "rating");

    EXPECT_EQ(item->setString("free.jpg", StringType::Name), 0);
    EXPECT_EQ(contentOf(folder.filePath("free.xmp")), "rating");

    // Here both.xmp has no photo beside it. The photo is renamed all the same, but its sidecar
    // stays behind as free.xmp, and the result reports this instead of overwriting a file.
    writeFile(folder.filePath("both.xmp"), "of another file");
    EXPECT_EQ(item->setString("both.jpg", StringType::Name), Result::SidecarLeftBehind);
    EXPECT_EQ(item->name(), "both.jpg");
    EXPECT_EQ(contentOf(folder.filePath("both.xmp")), "of another file");
    EXPECT_EQ(contentOf(folder.filePath("free.xmp")), "rating");
}

TEST_F(LooseFiles, KeepNobodyWaitingWhileTheirServerHangs)
{
    const VolumeTable table;
    const QString path = table.path("share/photo.jpg");
    table.makeFolder("share");
    ASSERT_TRUE(table.write(R"([{"mountPath": "DIR/share", "network": true}])") && QFile::copy(photo, path));
    // The item is made while the server still answers; the hang begins with the next line.
    const auto item = VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
    const HangingServer server;
    platform::neverWait();
    ItemChange change;
    change.tags.add = {"red"};
    // An EXPECT rather than an ASSERT, so that the line that switches waiting on again runs even
    // after a failure.
    EXPECT_EQ(changeItem(*item, change), ETIMEDOUT);
    platform::neverWait(false);
}

TEST_F(LooseFiles, AreWrittenAtTheNextStartIfTheirTextCouldNotBeSaved)
{
    tagPhoto();
    Installed<NotedWrites> tool;
    // The write fails with a timeout, so the edit is still unsaved when the scope below closes.
    tool->answer = {.error = ETIMEDOUT};
    const auto item = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(photo));
    {
        const EditedItems::LeftToNextStart ending;
        // The empty text removes "Rome". It has to survive the restart as a real change and not be
        // mistaken for no change.
        writeField(EditedItems({item}), {.tag = VXInspectorFieldTag::City}, "");
    }
    tool->answer = {.wroteFile = true};
    tool->writes.clear();
    alerts.shown.clear();
    const QString away = folder.path() + " away";
    // The whole folder is missing, not just the file, as with a disk that isn't connected. The
    // edit must then wait silently for a later start.
    ASSERT_TRUE(QFile::rename(folder.path(), away));
    startAgain();
    EXPECT_TRUE(tool->writes.isEmpty() && alerts.shown.isEmpty()) << "its disk may come back";
    ASSERT_TRUE(QFile::rename(away, folder.path()));
    startAgain();
    ASSERT_EQ(tool->writes.size(), 1);
    EXPECT_EQ(tool->writes.first().second.texts, (MetadataChange{.texts = {{IptcText::City, ""}}}.texts));
    // The former value was kept along with the edit, so undo works even across the restart.
    UndoManager::singleton().undo();
    ASSERT_EQ(tool->writes.size(), 2);
    EXPECT_EQ(tool->writes.last().second.texts.value(IptcText::City), "Rome");
}

TEST_F(LooseFiles, ThatAreGoneAtTheNextStartLeaveTheirTextToPeople)
{
    Installed<NotedWrites> tool;
    tool->answer = {.error = ETIMEDOUT};
    const auto item = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(photo));
    {
        const EditedItems::LeftToNextStart ending;
        writeField(EditedItems({item}), {.tag = VXInspectorFieldTag::City}, "Lisbon");
    }
    alerts.shown.clear();
    // Unlike in the previous test, the folder is still there and the file isn't, so waiting makes
    // no sense and people get their text back in a message.
    ASSERT_TRUE(QFile::rename(photo, folder.filePath("renamed.jpg")));
    startAgain();
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.first().message.startsWith("'photo.jpg' is no longer here"));
    // Taking the message out empties the list, so the last check sees just what the second start
    // shows.
    EXPECT_EQ(alerts.shown.takeFirst().information, "Lisbon");
    startAgain();
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(LooseFiles, AreNotRenamedAgainIfTheProgramEndsBeforePeopleCloseTheMessage)
{
    // The existing taken.jpg.xmp blocks the sidecar, so the rename succeeds but a message appears.
    writeFile(folder.filePath("photo.jpg.xmp"), "rating");
    writeFile(folder.filePath("taken.jpg.xmp"), "of another file");
    // Runs while the message is open and acts out the end of the program at that moment. The
    // finished rename must not be among the edits that are left to the next start.
    alerts.meanwhile = [] { const EditedItems::LeftToNextStart ending; };
    const auto item = VextalFinderItem::itemWithURL(QUrl::fromLocalFile(photo));
    writeField(EditedItems({item}), {.tag = VXInspectorFieldTag::Name}, "taken.jpg");
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(item->name(), "taken.jpg");
    EXPECT_TRUE(QDir(tavLogAppSupportFolderPath()).entryList({"Unsaved Edits *"}).isEmpty());
}

TEST_F(LooseFiles, ShowInTheInformationWindow)
{
    using namespace SectionID;
    tagPhoto();
    KVFinderInfoController information;
    information.showFinderInspectorForFile(folder.filePath("missing"));
    EXPECT_TRUE(!information.isVisible() && alerts.shown.size() == 1);
    information.showFinderInspectorForFile(photo);
    const VXInspector &inspector = *information.findChild<VXInspector *>();
    EXPECT_TRUE(comesToShow(inspector, {Preview, File, Photo, Exif, Xmp}, "Rome"));

    const QList<RowView *> rows = inspector.rows();
    const auto name = std::ranges::find_if(
        rows, [](const RowView *row) { return row->row().tag == VXInspectorFieldTag::Name; });
    ASSERT_NE(name, rows.end());
    (*name)->editor()->startEditing();
    QTest::keyClicks((*name)->field(), "new.jpg");
    QTest::keyClick((*name)->field(), Qt::Key_Return);
    EXPECT_TRUE(comesToShow(inspector, {Preview, File, Photo, Exif, Xmp}, folder.filePath("new.jpg")));
    // The same row view is asked after the reload, so rows have to be updated in place rather than
    // replaced.
    EXPECT_EQ((*name)->row().text, "new.jpg");
    EXPECT_TRUE(QFile::exists(folder.filePath("new.jpg")));
    EXPECT_TRUE(information.windowTitle().startsWith("new.jpg"));
    EXPECT_EQ(inspector.shownItems().first()->POSIXPath(), folder.filePath("new.jpg"));

    QMimeData dragged;
    dragged.setUrls({QUrl::fromLocalFile(folder.path())});
    // Shift proposes a move. The window must answer with a copy, because after a move the source
    // could delete what was dragged.
    QDragEnterEvent enter(
        {9, 9}, Qt::MoveAction | Qt::CopyAction, &dragged, Qt::LeftButton, Qt::ShiftModifier);
    QDropEvent drop({9, 9}, Qt::MoveAction | Qt::CopyAction, &dragged, Qt::LeftButton, Qt::ShiftModifier);
    QApplication::sendEvent(&information, &enter);
    QApplication::sendEvent(&information, &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction);
    EXPECT_TRUE(comesToShow(inspector, {File}, folder.path()));
}

TEST_F(LooseFiles, FoundBySearchesHaveTheirOwnSection)
{
    using namespace SectionID;
    tagPhoto();
    fdAddFinderItem(photo);
    fdAddFinderItem(other);
    const ItemList hits = fdFoundItemsVextalItemList();
    VXInspector inspector;
    inspector.show();
    inspector.newSelection({hits[0]});
    EXPECT_TRUE(comesToShow(inspector, {Preview, LiveHit, Exif}, "Box"));

    // Looks the row up anew on each call, since a new selection can change the rows. The tag has
    // to be among those shown.
    const auto rowOf = [&](VXInspectorFieldTag tag) {
        const QList<RowView *> rows = inspector.rows();
        return *std::ranges::find(rows, tag, [](const RowView *row) { return row->row().tag; });
    };
    EXPECT_FALSE(rowOf(VXInspectorFieldTag::Name)->row().isEditable);
    RowView *comment = rowOf(VXInspectorFieldTag::Comment);
    comment->editor()->startEditing();
    QTest::keyClicks(comment->field(), "mine");
    inspector.endEditing();
    EXPECT_EQ(feCopyFinderComment(photo), "mine");
    EXPECT_TRUE(comesToShow(inspector, {Preview, LiveHit, Exif}, "mine"));
    UndoManager::singleton().undo();
    EXPECT_EQ(feCopyFinderComment(photo), "");
    // Undo has already changed the file here, while the row follows later and has to be waited
    // for.
    const auto isEmpty = [&] { return rowOf(VXInspectorFieldTag::Comment)->row().text.isEmpty(); };
    EXPECT_TRUE(QTest::qWaitFor(isEmpty));

    inspector.newSelection({hits[1]});
    EXPECT_TRUE(comesToShow(inspector, {LiveHit}, other));
    inspector.newSelection({hits[0]});
    EXPECT_TRUE(comesToShow(inspector, {Preview, LiveHit, Exif}, "Box"));
    // The hit was deselected and selected again since the edit, so redo must reach the item that
    // is shown now and not just the one that was edited.
    UndoManager::singleton().redo();
    EXPECT_TRUE(comesToShow(inspector, {Preview, LiveHit, Exif}, "mine")) << "selected again meanwhile";
}

TEST_F(LooseFiles, FoundBySearchesDoNotMakeTheQuickLookWait)
{
    fdAddFinderItem(photo);
    QuickLookPanel panel(nullptr);
    panel.showItems(fdFoundItemsVextalItemList(), nullptr);
    // showItems() returns before the picture is loaded; it arrives through the event loop.
    EXPECT_TRUE(panel.picture().isNull());
    EXPECT_TRUE(QTest::qWaitFor([&] { return !panel.picture().isNull(); }, 30'000));
}

TEST_F(LooseFiles, FoundBySearchesCanBeRemovedOnlyFromTheList)
{
    fdAddFinderItem(photo);
    fdAddFinderItem(other);
    const ItemList hits = fdFoundItemsVextalItemList();
    for (const char *command :
        {"openFiles", "vxRevealInFinder", "quickLookSelection", "deleteFromFoundItemsOnly"})
        EXPECT_TRUE(hub.validateMenuItem(command, {hits[0]}, nullptr).enabled) << command;
    for (const char *command : {"showItemInCatalog", "renameItem", "delete", "deleteFromCatalogANDDisk"})
        EXPECT_FALSE(hub.validateMenuItem(command, {hits[0]}, nullptr).enabled) << command;
    const std::unique_ptr<QMimeData> dragged(hub.writeItems(hits));
    EXPECT_EQ(dragged->urls().size(), 2);
    EXPECT_EQ(hub.dragActions(*dragged), Qt::CopyAction);

    // Even with true, which covers originals elsewhere, a hit merely leaves the list: no question
    // appears, and the photo still exists at the end.
    EXPECT_EQ(hub.deleteItems({hits[0]}, true), 0);
    EXPECT_EQ(alerts.shown.size(), 0);
    // A cataloged item in the selection brings up a question. Cancelling it must keep the hit in
    // the list too, not just the cataloged item.
    EXPECT_NE(hub.deleteItems({hits[1], disk.at("1.txt")}, false), 0); // people cancel
    EXPECT_EQ(dbGetAllFoundItems(), std::vector<quint32>{hits[1]->itemSubID()});
    EXPECT_TRUE(QFile::exists(photo) && QFile::exists(other));
}
