/*
 * Runs the item commands as menus and windows do and checks what becomes of the catalog, the disk,
 * the notifications and the alerts. Commands take their items either from the window's selection
 * or from a list passed along, and several tests use both to show which one counts. Dialogs block
 * the caller, so their answers have to be scheduled before the command starts. Menu commands,
 * copying and opening finish later and are awaited. Preferences and the engine for found items are
 * shared state that a test has to put back itself.
 */
#include "hubwindow.h"

#include "catalog/entries/sequenceframes.h"
#include "catalog/items/filefinder.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "controls/commands/itemcommands.h"
#include "controls/dialogs/namedialog.h"
#include "controls/widgets/elidedlabel.h"
#include "core/base/notificationnames.h"
#include "core/base/runloop.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/commands/librarycommands.h"
#include "inspector/commands/quicklookpanel.h"
#include "inspector/sections/sectionactions.h"
#include "metadata/ondisk/finderitem.h"
#include "search/found/founditem.h"
#include "search/found/founditems.h"
#include "support/dialogs.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QSlider>
#include <QStandardPaths>
#include <QTest>
#include <QUrl>

using testing::Contains;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;

namespace {
class ItemCommands : public HubWindow {
protected:
    // The delegate is shared and outlives the test. This runs before the base class destroys the
    // window and the library, so the delegate can let go of them in time.
    ~ItemCommands() override { hub.appWillQuit(); }

    // "name", "(name)" if it is disabled, and "|" for a separator.
    std::string contextMenu(const ItemList &items)
    {
        QMenu menu;
        hub.prepareContextMenu(&menu, items, nullptr);
        QStringList entries;
        for (const QAction *action : menu.actions())
            entries << (action->isSeparator() ? "|"
                    : action->isEnabled()     ? action->objectName()
                                              : '(' + action->objectName() + ')');
        return entries.join(' ').toStdString();
    }

    ItemRef addDisc() const
    {
        // The volume type is set while the catalog is being made, and it alone turns an ordinary
        // catalog into an audio CD.
        return library.add("Album", {{"Tide"}}, {},
            [](NewCatalog &catalog) { catalog.block.mVolumeType = VolumeType::AudioCD; });
    }

    void typeIntoNextDialog(const QString &name)
    {
        // The call waits until the dialog runs its own event loop, so this has to come before the
        // command that opens it. During::Always lets it run while a modal dialog is open.
        RunLoop::after(
            0, &window,
            [name] {
                QWidget *dialog = QApplication::activeModalWidget();
                dialog->findChild<QLineEdit *>()->setText(name);
                QTest::keyClick(dialog, Qt::Key_Return);
            },
            RunLoop::During::Always);
    }
};
}

TEST_F(ItemCommands, AFolderIconThatCannotBeSavedIsReported)
{
    const ItemRef shelf = library.addFolder("Shelf");
    // A folder that is not empty takes the place of the icon file, so saving it really fails.
    ASSERT_TRUE(QDir(lsGetCatFolderPath(shelf->itemID())).mkpath("folder.png/in the way"));
    QImage icon(16, 16, QImage::Format_RGB32);
    icon.fill(Qt::red);
    QGuiApplication::clipboard()->setImage(icon);
    runCommand(InspectorCommand::PasteIcon, *shelf);
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown[0].message, "Could not change the icon.\n\nShelf");
}

TEST_F(ItemCommands, TheContextMenuHasTheCommandsForTheItems)
{
    const ItemRef disc = addDisc();
    // The cases show what removes a command. Two items cannot be renamed or revealed together, a
    // file inside an archive cannot be copied out or deleted from the disk, and a track of an
    // audio CD has no file to open.
    const std::pair<ItemList, std::string> cases[] = {
        {{}, "newFolderAction"},
        {{itemAt(disc, "Tide")}, "quickLookSelection | setLabel renameItem copy | delete"},
        {{disc}, "vxRevealInFinder | setLabel renameItem copy | newFolderAction | delete"},
        {items({"1.txt"}),
            "openFiles openWith quickLookSelection vxRevealInFinder | setLabel renameItem copy saveCopyAs | "
            "delete deleteFromCatalogANDDisk"},
        {items({"1.txt", "Rome"}),
            "openFiles openWith quickLookSelection | updateFolder | setLabel copy saveCopyAs | delete "
            "deleteFromCatalogANDDisk"},
        {items({"Rome"}),
            "quickLookSelection vxRevealInFinder | updateFolder | setLabel renameItem copy saveCopyAs | "
            "newFolderOnDisk | delete deleteFromCatalogANDDisk"},
        {items({"x.zip/in.txt"}),
            "openFiles openWith quickLookSelection vxRevealInFinder | setLabel renameItem copy | delete"},
        {{disk.catalog},
            "vxRevealInFinder | updateCatalogsAction updateFolder addCatalogForAutoUpdate reconnectCatalog | "
            "setLabel renameItem copy saveCopyAs | newFolderAction newFolderOnDisk | delete"},
        {{library.addFolder("Shelf")},
            "vxRevealInFinder | updateCatalogsAction | setLabel renameItem copy | newFolderAction | delete"},
    };
    for (const auto &[list, entries] : cases)
        EXPECT_EQ(contextMenu(list), entries);

    // Lasts until the end of the test. While the catalog is being updated, deleting, updating and
    // reconnecting are disabled, but labels and names can still be changed.
    const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
    EXPECT_THAT(contextMenu(items({"1.txt"})),
        HasSubstr("setLabel renameItem copy saveCopyAs | (delete) (deleteFromCatalogANDDisk)"));
    EXPECT_THAT(contextMenu({disk.catalog}),
        HasSubstr("(updateCatalogsAction) (updateFolder) addCatalogForAutoUpdate (reconnectCatalog)"));
}

TEST_F(ItemCommands, SaveACopyTellsWhatItLeavesOut)
{
    const QTemporaryDir target;
    // The dialog is given its answer as soon as it appears, since the command below does not
    // return before that.
    inNextDialog([&](QWidget &dialog) {
        static_cast<QFileDialog &>(dialog).selectFile(target.path());
        static_cast<QDialog &>(dialog).accept();
    });
    EXPECT_TRUE(hub.runCommand("saveCopyAs", items({"x.zip/in.txt", "1.txt"})));
    // Copying goes on after the command returns; the alert about the file left out marks its end.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !alerts.shown.isEmpty(); }, 60'000));
    EXPECT_EQ(alerts.shown[0].information, "in.txt\nIt is inside an archive. Extract the archive first.");
    EXPECT_THAT(QDir(target.path()).entryList(QDir::Files), ElementsAre("1.txt"));
}

TEST_F(ItemCommands, MenusFollowTheSelectionOfTheWindow)
{
    // With an empty selection, only making a new folder is possible.
    for (const ItemCommand &command : itemCommands())
        EXPECT_EQ(Commands::state(command.name).enabled, command.name == QString("newFolderAction"))
            << command.name;
    EXPECT_EQ(Commands::state("deleteFromCatalogANDDisk").title, ""); // the menu's title
    selection = items({"1.txt"});
    // A single file is enough here, because the command can work on the catalog it belongs to; a
    // track of an audio CD is not.
    EXPECT_TRUE(Commands::state("updateCatalogsAction").enabled);
    selection = {disk.catalog};
    EXPECT_TRUE(Commands::state("updateCatalogsAction").enabled);
    selection = {itemAt(addDisc(), "Tide")};
    EXPECT_FALSE(Commands::state("updateCatalogsAction").enabled);
    selection = {disk.catalog};
    EXPECT_EQ(Commands::state("delete").title, "Move Catalog to Trash...");
    EXPECT_EQ(Commands::state("saveCopyAs").title, "Save a Copy of the Catalog...");
    // A disabled command is not run, and the caller learns so from the result.
    EXPECT_FALSE(Commands::run("deleteFromCatalogANDDisk"));
    EXPECT_FALSE(hub.validateMenuItem("noSuchCommand", selection).enabled);
}

TEST_F(ItemCommands, LabelsCanBeSetAndAreChecked)
{
    listenTo({Notify::LabelChanged});
    // The selection mixes a file, a folder, a catalog and a library folder, and each has to be
    // labelled and announced once.
    selection = items({"1.txt", "Rome"}) << disk.catalog << library.addFolder("Shelf");
    EXPECT_TRUE(Commands::run("setLabel", 3));
    for (const ItemRef &item : selection)
        EXPECT_EQ(item->currentLabelIndex(), 3);
    EXPECT_EQ(heard.size(), 4);

    QMenu menu;
    hub.prepareLabelsInItemMenu(&menu, items({"1.txt", "2.txt"}));
    // The two items have labels 3 and 0, so both entries are ticked among the 16.
    for (int label = 0; label < 16; ++label)
        EXPECT_EQ(action(menu, "setLabel", label)->isChecked(), label == 0 || label == 3) << label;
    action(menu, "setLabel", 15)->trigger(); // applies to the menu's items, not to the selection
    EXPECT_TRUE(QTest::qWaitFor([&] { return disk.at("2.txt")->currentLabelIndex() == 15; }, 60'000));
    EXPECT_EQ(disk.at("Rome")->currentLabelIndex(), 3);
}

// Qt uses a menu again after running its command, but a question may have deleted the menu meanwhile.
TEST_F(ItemCommands, ACommandRunsAfterItsMenuHasClosedButNotAfterAnUpdate)
{
    const ItemRef item = disk.at("2.txt");
    // The menu is destroyed when this returns, before its command has run, so the command must not
    // need the menu any more.
    const auto choose = [&](int label) {
        QMenu menu;
        hub.prepareLabelsInItemMenu(&menu, {item});
        action(menu, "setLabel", label)->trigger();
    };
    choose(4);
    // Still unlabelled here: the command waits for the event loop.
    EXPECT_EQ(item->currentLabelIndex(), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return item->currentLabelIndex() == 4; }, 60'000));

    choose(5);
    // Posted before the waiting command gets its turn. The update may have replaced the items, so
    // the command is dropped, and label 4 is still there after 50 milliseconds.
    Notifications::center().post(
        Notify::CatalogUpdated, VextalItem::itemWithCatalog(item->itemID())->token());
    RunLoop::runFor(0.05);
    EXPECT_EQ(item->currentLabelIndex(), 4);
}

TEST_F(ItemCommands, RenamingFollowsThePreferenceAndUpdatesHits)
{
    initFoundItemsEngine();
    // The hit refers to the photo by its IDs, and the selection is built from the hits, so the new
    // names have to show up there too.
    fdNewFound(disk.id(), disk.id("Oslo/d.jpg"));
    selection = fdFoundItemsVextalItemList();
    listenTo({Notify::ItemRenamed});
    // The first round renames only the catalog entry and leaves d.jpg on disk. The second also
    // renames the file, and with it the sidecar d.xmp.
    for (const auto &[name, fileToo] : {std::pair{"fjord.jpg", false}, {"ice.jpg", true}}) {
        VXPrefsManager::singleton().prefSetBOOL(fileToo, "RenameRealFile");
        typeIntoNextDialog(name);
        EXPECT_TRUE(Commands::run("renameItem"));
        EXPECT_EQ(selection.first()->name(), name);
        EXPECT_EQ(feFileExists(disk.path("Oslo/d.jpg")), !fileToo);
    }
    EXPECT_THAT(disk.filesOnDisk(), Contains("Oslo/ice.xmp"));
    EXPECT_EQ(disk.filesOnDisk(), disk.filesInCatalog());
    // One for fjord.jpg, one for ice.jpg and one for ice.xmp.
    EXPECT_EQ(heard.size(), 3); // one of them for the sidecar
    EXPECT_TRUE(Commands::run("showItemInCatalog"));
    EXPECT_EQ(shown, selection.first());
    // The preference and the engine are shared with other tests and are put back here.
    VXPrefsManager::singleton().prefSetBOOL(false, "RenameRealFile");
    disposeFoundItemsEngine();
}

TEST_F(ItemCommands, TheCheckBoxOfTheRenameDialogAppliesOnce)
{
    selection = items({"1.txt"});
    // Scheduled before the name, because typing the name also presses Return and closes the
    // dialog.
    RunLoop::after(
        0, &window, [] { QApplication::activeModalWidget()->findChild<QCheckBox *>()->setChecked(true); },
        RunLoop::During::Always);
    typeIntoNextDialog("one.txt");
    EXPECT_TRUE(Commands::run("renameItem"));
    // This second rename passes by the dialog, so the file keeps the name from the first one if
    // the tick was not stored.
    EXPECT_TRUE(renameAndTell(*selection.first(), "uno.txt"));
    EXPECT_THAT(disk.filesOnDisk(), Contains("one.txt"));
}

TEST_F(ItemCommands, TheFirstNewNameInPlaceSaysThatTheFileKeepsItsName)
{
    // Starts as if the hint had never been given; the second rename then has to pass without it.
    VXPrefsManager::singleton().prefSetBOOL(false, "SaidThatFilesKeepNames");
    const ItemRef item = items({"1.txt"}).first();
    for (const char *name : {"one.txt", "uno.txt"})
        EXPECT_TRUE(renameAndTell(*item, name));
    EXPECT_THAT(
        alerts.shown, ElementsAre(Field(&Alert::message, "Only the name in the catalog was changed.")));
    EXPECT_THAT(disk.filesOnDisk(), Contains("1.txt"));
}

TEST_F(ItemCommands, APastedNameWithTwoLinesBecomesOne)
{
    const ItemRef item = items({"1.txt"}).first();
    // The break in the middle, two characters long, becomes a single space, and the one at the end
    // is dropped.
    EXPECT_TRUE(renameAndTell(*item, "one\r\ntwo.txt\n"));
    EXPECT_EQ(item->name(), "one two.txt");
}

TEST_F(ItemCommands, ANameIsEditedAsItIsShown)
{
    const ItemRef item = items({"1.txt"}).first();
    // The name holds an invisible character that turns the direction of what follows, so "gpj.txt"
    // would look like "txt.jpg". It is edited as a readable code and turned back into the
    // character when stored.
    EXPECT_TRUE(renameAndTell(*item, "Holiday[U+202E]gpj.txt"));
    EXPECT_EQ(item->name(), "Holiday\u202Egpj.txt");
}

TEST_F(ItemCommands, ANameCannotHideAnItemThatWasVisible)
{
    const ItemRef item = items({"1.txt"}).first();
    // A leading dot would hide the item, so the name is refused with an alert.
    EXPECT_FALSE(renameAndTell(*item, ".txt"));
    EXPECT_EQ(item->name(), "1.txt");
    EXPECT_EQ(alerts.shown.size(), 1);
    // Renamed directly, without the check, to get an item that is hidden already; such an item may
    // take another hidden name.
    ASSERT_EQ(item->renameTo(".profile", true), 0);
    EXPECT_TRUE(renameAndTell(*item, ".profile.old"));
}

TEST_F(ItemCommands, NewFoldersAppearInTheLibraryOrOnDisk)
{
    const ItemRef shelf = library.addFolder("Shelf");
    // The selected catalog lies in the shelf, so the new folder is made beside it, in the folder
    // that contains it.
    selection = {library.add("Other", {}, shelf)};
    EXPECT_TRUE(Commands::run("newFolderAction"));
    EXPECT_EQ(shown->currentPath(false), library.path("Shelf/New folder"));

    selection = items({"Rome"});
    // Folders that are missing on the way, here 2019, are made as well.
    typeIntoNextDialog("Forum/2019/May");
    EXPECT_TRUE(Commands::run("newFolderOnDisk"));
    ASSERT_TRUE(disk.at("Rome/Forum/2019/May"));
    EXPECT_TRUE(fePathIsFolder(disk.path("Rome/Forum/2019/May")));
    // Refused are a name already taken, a path that leads out of the folder, one without any name
    // and one that is hidden. Each gives one alert.
    for (const char *name : {"Forum", "../out", "/", "Forum/.hidden"})
        EXPECT_FALSE(createFolder(name, *selection.first())) << name;
    EXPECT_EQ(alerts.shown.size(), 4);

    const NameDialog dialog("", "", "a:b");
    EXPECT_TRUE(dialog.findChild<QPushButton *>()->isEnabled());
}

TEST_F(ItemCommands, OpeningAsksOnceForTheMediumAndBeforeManyFiles)
{
    // Three items on one missing medium must lead to one request, not three.
    disk.isMounted = false;
    hub.openItems(items({"1.txt", "2.txt", "Rome"}));
    EXPECT_EQ(disk.timesAskedFor, 1);
    EXPECT_TRUE(alerts.shown.isEmpty());
    // Ten files bring up a question, and the number of requests for the medium stays at one.
    hub.openItems(ItemList(10, disk.at("1.txt")));
    EXPECT_EQ(alerts.shown.value(0).message, "Open 10 files?");
    EXPECT_EQ(disk.timesAskedFor, 1);

    disk.isMounted = true;
    // Deleted without telling the catalog, so the entry points to a file that is gone.
    EXPECT_EQ(feDeleteFileAtPath(disk.path("1.txt")), 0);
    EXPECT_TRUE(hub.runCommand("vxRevealInFinder", items({"1.txt"})));
    EXPECT_THAT(alerts.shown.last().message.toStdString(), HasSubstr("find the original file"));
}

TEST(Sequences, TheFirstFrameIsFoundDespiteOtherBrackets)
{
    // Only the brackets that hold a range are replaced by its first number; [b], [2] and [left]
    // are kept. In the last case the sequence is a folder on the way to an ordinary file, so the
    // path stays as it is.
    const std::pair<const char *, const char *> cases[] = {
        {"/a[b]/frame_[0001...0240]_l.dpx.Sequence", "/a[b]/frame_0001_l.dpx"},
        {"/a/take[2]_[0001...0240 (240)]_[left].dpx.sequence", "/a/take[2]_0001_[left].dpx"},
        {"/a/[1...2].sequence/b.jpg", "/a/[1...2].sequence/b.jpg"},
    };
    for (const auto &[item, frame] : cases)
        EXPECT_EQ(firstFrameOfSequence(item), frame);
}

TEST_F(ItemCommands, OpenWithOffersMatchingApplicationsAndPassesPathsUnchanged)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    QDir().mkpath(folder);
    // As a desktop entry, this copies the chosen files (%F) into the folder Oslo, so the copy
    // proves which path was passed on. There is no icon, so %i has to vanish and not become an
    // argument.
    const QString entry =
        "[Desktop Entry]\nName=%1\nMimeType=%2;\nExec=cp %F \"" + disk.path("Oslo") + "\" %i\n";
    writeFile(folder + "/viewer.desktop", entry.arg("Copy & View", "image/jpeg").toUtf8());
    writeFile(folder + "/player.desktop", entry.arg("Sound Player", "audio/mpeg").toUtf8());
    const ItemRef photo = disk.at("Rome/a.jpg");
    // The name is full of characters that a shell would act on, and %f is itself a code of the
    // desktop entry. All of it has to arrive as plain text.
    EXPECT_EQ(photo->renameTo("$(a) b; %f.jpg", true), 0);
    disk.isMounted = false;
    disk.comesWhenAskedFor = true;

    QMenu menu;
    hub.prepareOpenWithItemMenu(&menu, {photo});
    for (QAction *action : menu.actions()) {
        EXPECT_NE(action->text(), "Sound Player");
        // Menus take a single & as the mark of a shortcut, so one that is to be seen is doubled.
        if (action->text() == "Copy && View")
            action->trigger();
    }
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return contentOf(disk.path("Oslo/$(a) b; %f.jpg")) == "Rome/a.jpg"; }, 60'000));
}

TEST_F(ItemCommands, TheQuickLookShowsTheFileAndLabelsOnlyThatItem)
{
    writeFile(disk.path("Rome/b.jpg"), savedAs(quarteredPicture(400, 300), "jpg"));
    selection = items({"Rome/a.jpg", "Rome/b.jpg", "1.txt"});
    // With false, a closed panel stays closed and an open one only changes what it shows, as
    // further below.
    hub.toggleQuickLook(selection, false, &window);
    EXPECT_FALSE(hub.quickLookIsOpen());
    hub.toggleQuickLook(selection, true, &window);
    auto *panel = dynamic_cast<QuickLookPanel *>(window.findChild<QWidget *>());
    ASSERT_TRUE(panel && hub.quickLookIsOpen());
    QTest::keyClick(panel, Qt::Key_Right);
    EXPECT_EQ(panel->windowTitle(), "b.jpg (2 of 3)");
    EXPECT_TRUE(QTest::qWaitFor([&] { return quarterColors(panel->picture()) == "rgbw"; }, 60'000));

    // All three items are passed, but while the panel is open only the one it shows gets the
    // label.
    hub.setLabel(2, selection);
    for (const ItemRef &item : selection)
        EXPECT_EQ(item->currentLabelIndex(), item == selection[1] ? 2 : 0);
    hub.toggleQuickLook(items({"2.txt"}), false, &window);
    EXPECT_EQ(panel->windowTitle(), "2.txt");
    EXPECT_TRUE(QTest::qWaitFor([&] { return panel->text() == "2.txt"; }, 60'000)); // what it contains
    const ItemList another = items({"2.txt"});
    ASSERT_EQ(another[0]->renameTo("another.txt", false), 0); // as if an update had given it that ID
    // Without this, the panel could take the item for the one it already shows, as only the name
    // differs.
    announce(Notify::CatalogUpdated, disk.catalog->token());
    hub.toggleQuickLook(another, false, &window);
    EXPECT_EQ(panel->windowTitle(), "another.txt");
    QTest::keyClick(panel, Qt::Key_Space);
    EXPECT_FALSE(hub.quickLookIsOpen());
}

TEST_F(ItemCommands, TheQuickLookPlaysVideosAndSongs)
{
    // Nine seconds are long enough for the film and the song to be still playing when they are
    // checked.
    const QString film =
        madeByFfmpeg(disk.path("Rome/film.mp4"), "-f lavfi -i testsrc2=s=64x64:r=25:d=9 -c:v libx264");
    const QString song = madeByFfmpeg(disk.path("Rome/song.mp3"), "-f lavfi -i sine=d=9");
    writeFile(disk.path("Rome/damaged.mp3"), "no sound");
    ItemList media;
    for (const QString &path : {film, song, disk.path("Rome/damaged.mp3")})
        media << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
    hub.toggleQuickLook(media, true, &window);
    auto &panel = dynamic_cast<QuickLookPanel &>(*window.findChild<QWidget *>());
    EXPECT_EQ(panel.focusWidget(), &panel) << "the player's bar gets no arrow keys";
    // A slider that has moved from 0 shows that time is passing, not merely that a player exists.
    const auto isPlaying = [&] {
        const auto *time = findControl<QSlider>(panel, "Time");
        return time && time->value() > 0;
    };
    EXPECT_TRUE(QTest::qWaitFor(isPlaying, 60'000));
    EXPECT_TRUE(findControl(panel, "Commands for the video"));
    QTest::keyClick(&panel, Qt::Key_Right);
    // The film has to stop at once. Otherwise the wait below could be satisfied by the film
    // instead of the song.
    EXPECT_FALSE(isPlaying());
    EXPECT_TRUE(QTest::qWaitFor(isPlaying, 60'000));
    EXPECT_FALSE(findControl(panel, "Commands for the video"));
    QTest::keyClick(&panel, Qt::Key_Right);
    const auto saysWhy = [&] { return panel.findChild<ElidedLabel *>()->text().contains("damaged"); };
    EXPECT_TRUE(QTest::qWaitFor(saysWhy, 60'000));
    // Going back shows that a file that cannot be played does not spoil the player for the others.
    QTest::keyClick(&panel, Qt::Key_Left);
    EXPECT_TRUE(QTest::qWaitFor(isPlaying, 60'000));
    QTest::keyClick(&panel, Qt::Key_Space);
    EXPECT_FALSE(findControl<QSlider>(panel, "Time"));
}

TEST_F(ItemCommands, ItemsThatCannotBeLabeledAreReportedOnceAndTheRestAreLabeled)
{
    const ItemRef shelf = library.addFolder("Shelf");
    // Locking the catalog makes its two files fail, while the shelf lies outside it and can still
    // be labelled.
    const auto lock = [](dbmemCatBlock &block, CatalogFields &) {
        block.mCatalogStatus = CatalogStatus::Locked;
        return 0;
    };
    ASSERT_EQ(CatalogList::singleton().find(disk.catalog->itemID())->editFields(lock), 0);
    hub.setLabel(2, items({"1.txt", "2.txt"}) + ItemList{shelf});
    EXPECT_EQ(disk.at("1.txt")->currentLabelIndex(), 0);
    EXPECT_EQ(shelf->currentLabelIndex(), 2);
    ASSERT_EQ(alerts.shown.size(), 1);
    const std::string told = (alerts.shown[0].message + alerts.shown[0].information).toStdString();
    EXPECT_THAT(told, testing::AllOf(HasSubstr("set the label"), HasSubstr("1.txt"), HasSubstr("locked")));
}

TEST_F(ItemCommands, EachRootRemembersItsViewSettings)
{
    int style = 0, size = 0;
    // Nothing is stored yet for the catalog, which gives -1; a set of found items gives -2
    // instead.
    EXPECT_EQ(hub.getViewSettings(*disk.catalog, &style, &size), -1);
    EXPECT_EQ(hub.getViewSettings(*VextalItem::itemWithFoundSet(0), &style, &size), -2);
    hub.storeViewSettings(*disk.catalog, 1, 200);
    // Settings for a folder inside the catalog must not replace those of the catalog, which are
    // still 1 and 200 below.
    hub.storeViewSettings(*disk.at("Rome"), 2, 18);
    EXPECT_EQ(hub.getViewSettings(*disk.catalog, &style, &size), 0);
    EXPECT_THAT((std::array{style, size}), ElementsAre(1, 200));
}
