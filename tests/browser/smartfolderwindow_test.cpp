/*
 * Checks smart folders in the main window: stored searches that run when they are shown and can be
 * edited, grouped, dragged and undone. The fixture makes their folder, lets the manager load it
 * and only then opens a window that lists them. Tests add a smart folder from a query string, show
 * it and wait for its hits, since a search ends in its own time. Where nothing may be written,
 * they compare the stored files before and after.
 */
#include "browser/smartfoldercommands.h"
#include "controls/commands/commands.h"
#include "core/base/undo.h"
#include "inspector/commands/vextaldelegate.h"
#include "mainwindowfixture.h"
#include "search/query/findqueryxml.h"
#include "search/smartfolders/smartfoldersmanager.h"
#include "search/windows/findparamview.h"
#include "support/alertanswers.h"

#include <QDir>
#include <QLineEdit>
#include <QMimeData>

namespace {
class SmartFolderWindow : public MainWindowFixture {
protected:
    SmartFolderWindow()
    {
        QDir().mkpath(folder());
        manager.load();
        openWindow(); // from now on, its library lists the smart folders
        settle();
    }
    QString folder() const { return library->path("Shared.Database.Information/SmartFolders"); }
    // The second condition has an empty text and limits nothing, so "sea" alone decides. With an
    // empty name as well, the query counts as having no conditions.
    static QString searchFor(const QString &name)
    {
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
        findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, name);
        findAddStringParamToQuery(query, FindKind::AnyText, FindText::Contains, "");
        return findQueryAsXMLString(query);
    }
    ItemRef add(const QString &name, const QString &query)
    {
        pmrToken added;
        // This is EXPECT and not ASSERT because ASSERT returns without a value, which a function
        // with a result doesn't allow.
        EXPECT_EQ(manager.addSmartFolder(name, query, 0, &added), 0);
        settle();
        return VextalItem::itemWithPMRToken(added);
    }
    // Both must hold at the same moment, so a list that matches while the search is still running
    // doesn't count. It returns at once if the old list already matches.
    bool finds(const std::string &names)
    {
        return eventually([&] { return !findIsRunning() && shown() == names; });
    }
    // The contents and dates of all files below the folder.
    QByteArray state() const
    {
        QByteArray state;
        // Lists the files that lie directly in the folder, sorted by name, so two calls without a
        // change between them give the same bytes.
        for (const QFileInfo &info : QDir(folder()).entryInfoList(QDir::Files)) {
            QFile file(info.filePath());
            EXPECT_TRUE(file.open(QFile::ReadOnly));
            // The times are part of the state, so that writing the same contents again shows up as
            // a change too.
            state += info.fileName().toUtf8() + info.lastModified().toString(Qt::ISODateWithMs).toUtf8()
                + info.metadataChangeTime().toString(Qt::ISODateWithMs).toUtf8() + file.readAll();
        }
        return state;
    }

    const ItemCommandRows commands{smartFolderCommands()};
    VXSmartFoldersManager manager;
    // sea.txt is the one file that is no photo, so it shows whether a search is limited to photos.
    const ItemRef disk = library->add("Disk", {{"sea.jpg"}, {"hill.jpg"}, {"sea.txt"}});
};
}

TEST_F(SmartFolderWindow, SearchesAgainAndWritesNothing)
{
    // Two of these work, one has only empty conditions, and the text of the last is no query in
    // XML at all.
    const ItemRef sea = add("Sea", searchFor("sea")), hill = add("Hill", searchFor("hill")),
                  none = add("None", searchFor("")), strange = add("Strange", "select * from photos");
    const QByteArray before = state();
    show(sea);
    EXPECT_TRUE(finds("sea.jpg sea.txt"));
    EXPECT_EQ(title(), "Sea");
    // The editor of one smart folder is still open when the next is shown, so this also checks
    // that leaving an unchanged editor saves nothing.
    for (const ItemRef &item : {hill, none, strange, sea, hill}) {
        show(item);
        EXPECT_TRUE(eventually([] { return !findIsRunning(); }));
        window->editSmartFolder(item);
        settle();
        EXPECT_TRUE(window->findEditorVisible());
    }
    EXPECT_EQ(shown(), "hill.jpg");
    show(none);
    EXPECT_TRUE(eventually([&] { return emptyState() == "This smart folder has no search conditions"; }));
    show(strange);
    EXPECT_TRUE(eventually([&] { return emptyState() == "This smart folder cannot be read"; }));
    EXPECT_EQ(state(), before);

    show(sea);
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    // The selected item stays the same, so the new hit can only be relied on to appear because a
    // forced report runs the search again.
    library->add("Tape", {{"sea.doc"}});
    window->sourceSelectionHasChanged(true); // a click on the selected row
    EXPECT_TRUE(finds("sea.doc sea.jpg sea.txt"));
}

TEST_F(SmartFolderWindow, ShowsWhatAnUpdateHasFoundUnlessPeopleHaveSelectedFiles)
{
    show(add("Sea", searchFor("sea")));
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    view().selectAll();
    view().invertSelection(); // as after a click on the smart folder, nothing is selected
    updateElsewhere(disk, sampleItems({{"sea.jpg"}, {"hill.jpg"}, {"sea.txt"}, {"sea.doc"}}), true);
    EXPECT_TRUE(finds("sea.doc sea.jpg sea.txt"));
    view().selectAll();
    updateElsewhere(
        disk, sampleItems({{"sea.jpg"}, {"hill.jpg"}, {"sea.txt"}, {"sea.doc"}, {"sea.png"}}), true);
    // finds() would succeed at once with the old list, so the update gets its time first. sea.png
    // matches the search, but the list stays as it is while files are selected.
    settle();
    EXPECT_TRUE(finds("sea.doc sea.jpg sea.txt"));
}

TEST_F(SmartFolderWindow, NewOnesFindAllPhotosAndKeepWhatPeopleChange)
{
    show(disk);
    Commands::run("newSmartFolderAction");
    settle();
    EXPECT_EQ(title(), "Smart Folder");
    EXPECT_EQ(emptyState(), "Build a search");
    // The cast gives null if the focus is anywhere but in a line edit.
    auto *name = qobject_cast<QLineEdit *>(window->focusWidget());
    ASSERT_TRUE(name) << "its name is edited at once";
    name->setText("Mine");
    press(Qt::Key_Return);
    EXPECT_EQ(title(), "Mine");
    const ItemRef mine = window->rootItem();
    clickButton("Find with several conditions");
    // sea.txt is missing because a new smart folder starts with a condition for photos.
    EXPECT_TRUE(finds("hill.jpg sea.jpg"));

    window->editSmartFolder(mine);
    settle();
    // The text goes into the condition that has the focus after the editor opens. Showing another
    // folder is what saves it, so the query is read only after that.
    type("sea");
    show(disk);
    EXPECT_TRUE(manager.query(mine->token()).contains("<value>sea</value>"));
    show(mine);
    EXPECT_TRUE(finds("sea.jpg"));

    // A smart folder left without conditions keeps its old ones.
    const QByteArray before = state();
    window->editSmartFolder(mine);
    settle();
    // Empties the text condition. With the condition for the kind removed as well nothing is left
    // to search for, and leaving the editor must not store that.
    press(Qt::Key_A, Qt::ControlModifier);
    press(Qt::Key_Delete);
    clickButton("Remove this condition (Ctrl and -)"); // removes the condition for the kind
    show(disk);
    EXPECT_EQ(state(), before);
}

TEST_F(SmartFolderWindow, EmptyGroupsOfferToFillThem)
{
    pmrToken group;
    ASSERT_EQ(manager.addGroup("Seas", 0, &group), 0);
    show(VextalItem::itemWithPMRToken(group));
    EXPECT_EQ(emptyState(), "No smart folders here yet");
    EXPECT_TRUE(Commands::run("newSmartFolderAction")); // as the button does
    settle();
    // The command puts the new smart folder into the group that is shown, not beside it.
    EXPECT_EQ(VextalItem::itemWithPMRToken(group)->subNodes().size(), 1);
}

TEST_F(SmartFolderWindow, UndoRemovesNewOnesUnlessAnotherComputerHasChangedTheirConditions)
{
    const QByteArray none = state();
    UndoManager &history = UndoManager::singleton();
    Commands::run("newSmartFolderAction");
    settle();
    // The name is being edited right after the command, so the typed text replaces it.
    type("Mine");
    press(Qt::Key_Return);
    const ItemRef mine = window->rootItem();
    ASSERT_EQ(mine->name(), "Mine");
    ASSERT_EQ(manager.saveSmartFolder(mine->token(), searchFor("sea")), 0);
    // Saving the conditions is one step, and creating and naming together are another: the first
    // undo takes "sea" out, the second removes the file.
    history.undo();
    EXPECT_FALSE(manager.query(mine->token()).contains(">sea<"));
    history.undo();
    EXPECT_EQ(state(), none);

    history.redo();
    {
        // Within this scope saving leaves no step to undo, so the history knows nothing of the
        // change, just as if another computer had made it.
        const UndoScope noStep(UndoScope::Of::Script);
        // The smart folder is addressed by the file now found under its name, since undo and redo
        // have removed and created it since its item was fetched.
        ASSERT_EQ(
            manager.saveSmartFolder({ItemClass::SmartFolder, manager.findFile("Mine"), 0}, searchFor("sea")),
            0);
    }
    history.undo();
    EXPECT_NE(manager.findFile("Mine"), 0u);
}

TEST_F(SmartFolderWindow, OtherSearchesLeaveIt)
{
    const ItemRef sea = add("Sea", searchFor("sea"));
    show(sea);
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    // With the count lowered to 1, the empty second condition is no longer part of the query.
    window->runQueryString(QString(searchFor("hill")).replace("<numParams>2", "<numParams>1"));
    EXPECT_TRUE(finds("hill.jpg"));
    EXPECT_EQ(title(), "Found items");

    show(sea);
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    // The editor opened this way belongs to a new search, so the title changes and the list starts
    // out empty.
    window->ShowFindEditor();
    settle();
    EXPECT_EQ(title(), "Found items");
    EXPECT_EQ(shown(), "") << "the hits are those of the smart folder";

    show(sea);
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    show(disk);
    window->ShowFindEditor();
    settle();
    EXPECT_EQ(title(), "Found items");
    EXPECT_EQ(shown(), "") << "even after the focus has moved";

    const ItemRef nowhere = add("Nowhere", searchFor("nowhere"));
    show(nowhere);
    EXPECT_TRUE(eventually([&] { return emptyState() == "Nothing was found."; }));
    window->editSmartFolder(nowhere);
    settle();
    // Opening the editor of a smart folder without hits must not replace the message about its
    // search.
    EXPECT_EQ(emptyState(), "Nothing was found.");

    // Deleting the smart folder that is being edited has to close its editor too.
    window->editSmartFolder(sea);
    settle();
    const QByteArray before = state();
    EXPECT_EQ(sea->pleaseDelete(), 0);
    settle();
    EXPECT_FALSE(window->findEditorVisible());
    EXPECT_NE(state(), before);
}

TEST_F(SmartFolderWindow, IsNotSelectedWhileTheResultsOfOtherSearchesAreShown)
{
    const ItemRef sea = add("Sea", searchFor("sea"));
    const auto selectedInLibrary = [&] { return names(window->sourceList()->getSelection()); };
    // Gives the selection in the library once the hit is listed. If it never is, the text "not
    // found" makes the comparison fail with a readable reason.
    const auto search = [&](const QString &words) {
        window->mainWindowSearchForString(words, true, true, true, 0);
        return finds("hill.jpg") ? selectedInLibrary() : "not found";
    };
    show(disk);
    EXPECT_EQ(search("hill"), "Disk") << "because people can search only the selected catalogs";
    show(sea);
    ASSERT_EQ(selectedInLibrary(), "Sea");
    Commands::run("goBack");
    ASSERT_TRUE(finds("hill.jpg"));
    // Disk was selected when these results were first shown, but coming back to them from a smart
    // folder leaves nothing selected.
    EXPECT_EQ(selectedInLibrary(), "");
    Commands::run("goForward");
    ASSERT_TRUE(finds("sea.jpg sea.txt"));
    EXPECT_EQ(selectedInLibrary(), "Sea");
    EXPECT_EQ(search("hill"), "");
}

TEST_F(SmartFolderWindow, AreDraggedIntoGroups)
{
    const ItemRef sea = add("Sea", searchFor("sea"));
    pmrToken added;
    ASSERT_EQ(manager.addGroup("Trips", 0, &added), 0);
    const ItemRef group = VextalItem::itemWithPMRToken(added);
    VXVextalDelegate &hub = VXVextalDelegate::sharedDelegate();
    // The group is among the dragged items itself. It still takes the drop, and Sea moves into it,
    // while a smart folder takes none. The caller owns the data.
    const std::unique_ptr<QMimeData> dragged(hub.writeItems({sea, group}));
    ASSERT_TRUE(dragged);
    EXPECT_EQ(hub.validateDrop(*dragged, sea), Qt::IgnoreAction);
    EXPECT_EQ(hub.validateDrop(*dragged, group), Qt::MoveAction);
    EXPECT_TRUE(hub.acceptDrop(*dragged, group));
    settle();
    EXPECT_TRUE(QFile::exists(folder() + "/Trips/Sea.query"));
    EXPECT_EQ(sea->parentToken(), group->token());

    QMimeData files;
    // Dragged as a file, a smart folder is copied, and only the list of smart folders takes it,
    // not the albums.
    files.setUrls({QUrl::fromLocalFile(folder() + "/Trips/Sea.query")});
    EXPECT_EQ(
        hub.validateDrop(files, VextalItem::itemCreateMetaItem(ItemClass::SmartFoldersRoot)), Qt::CopyAction);
    EXPECT_EQ(
        hub.validateDrop(files, VextalItem::itemCreateMetaItem(ItemClass::AlbumsRoot)), Qt::IgnoreAction);
}

TEST_F(SmartFolderWindow, SaysWhenAChangeCannotBeSaved)
{
    const ItemRef sea = add("Sea", searchFor("sea"));
    window->editSmartFolder(sea);
    settle();
    type("x");
    // The typed change is still unsaved when its file disappears, so the attempt to save it on
    // leaving must fail.
    QFile::remove(folder() + "/Sea.query");
    std::string told;
    const Installed<AlertAnswers> alerts([&](const Alert &alert) {
        told = alert.message.toStdString();
        return AlertAnswer::FirstButton;
    });
    show(disk);
    EXPECT_NE(told.find("save the smart folder"), std::string::npos) << told;
    // The failure is told but keeps nobody there: the other folder is shown all the same.
    EXPECT_EQ(title(), "Disk");
}
