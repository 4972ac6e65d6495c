#include "browser/navigation/navigationbar.h"

#include "browser/navigation/sortcontrols.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/itemgetters.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/preferences/preferences.h"
#include "search/duplicates/duplicateitems.h"
#include "search/found/founditems.h"
#include "standinwindow.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QToolButton>
#include <gtest/gtest.h>

namespace {
struct CountingWindow : StandInWindow {
    void updateSortOrder() override { ++sorts; }
    void displayFilterValuesChanged() override { ++filterRuns; }
    int sorts = 0;
    int filterRuns = 0;
};

// Includes the submenus.
QList<QAction *> entriesOf(QMenu *menu)
{
    // The menu is never opened here, so entries that are filled in just before it shows would be
    // missing or out of date without this signal.
    Q_EMIT menu->aboutToShow();
    QList<QAction *> entries;
    for (QAction *entry : menu->actions()) {
        if (entry->menu())
            entries += entriesOf(entry->menu());
        else if (!entry->isSeparator())
            entries += entry;
    }
    return entries;
}

// Looks at the accessible name as well as the text and takes the first match. The name has to
// exist, as callers use the result at once.
QAbstractButton *buttonNamed(QWidget *parent, const QString &name)
{
    for (QAbstractButton *button : parent->findChildren<QAbstractButton *>()) {
        if (button->accessibleName() == name || button->text() == name)
            return button;
    }
    return nullptr;
}
}

class NavigationBar : public testing::Test {
protected:
    NavigationBar() { restart(); }
    ~NavigationBar() override { bar.reset(); }

    void restart()
    {
        bar.reset();
        // Set again with each new bar, so a test that wants folders together has to turn it on
        // after restart().
        VXPrefsManager::singleton().prefSetBOOL(false, "sortFoldersTogether");
        bar = std::make_unique<VXNavigationBarController>(&window);
        bar->resize(900, bar->sizeHint().height());
        bar->show();
    }
    void showRoot(const ItemRef &root)
    {
        // Tests that call setNewItem() alone leave window.root as it was. The path test relies on
        // that to go on reading the found set.
        window.root = root;
        bar->setNewItem(root);
    }
    QToolButton *button(const char *name) const { return bar->findChild<QToolButton *>(name); }
    QLineEdit *field() const { return bar->findChild<QLineEdit *>(); }
    void choose(QToolButton *popup, const QString &title) const
    {
        for (QAction *entry : entriesOf(popup->menu())) {
            // Leaves the loop at once, since the action may change the menu whose entries are
            // being walked.
            if (entry->text() == title)
                return entry->trigger();
        }
        // Ends only this function: the test is marked as failed but goes on.
        FAIL() << title.toStdString();
    }
    void sortBy(const QString &title) const { choose(button("navSortPopupMenu"), title); }
    QString path() const
    {
        QStringList names;
        // Cells that are hidden don't count as part of the path. The names come in the order of
        // the child widgets, which has to be the order of the path.
        for (QAbstractButton *cell :
            bar->findChild<QWidget *>("navBarControl")->findChildren<QAbstractButton *>()) {
            if (cell->isVisible())
                names << cell->accessibleName();
        }
        return names.join('/');
    }
    int filterRuns()
    {
        // The timer fires after 1 ms, by which time a filter run that was already waiting should
        // have had its turn. One more turn picks up what was queued meanwhile. The count is
        // cleared on reading, so each call tells only what happened since the one before.
        bool hasTurned = false;
        RunLoop::after(
            0.001, &window, [&] { hasTurned = true; }, RunLoop::During::Always);
        while (!hasTurned)
            RunLoop::runFor(0);
        RunLoop::runFor(0);
        return std::exchange(window.filterRuns, 0);
    }

    SampleLibrary library;
    CountingWindow window;
    std::unique_ptr<VXNavigationBarController> bar;
};

TEST_F(NavigationBar, ShowsThePathAndLeadsUp)
{
    // In the text of a Qt button an ampersand marks a shortcut letter, so R&D is a name that could
    // easily lose a character on its way to a cell.
    const ItemRef disk = library.add("Disk", {{"a/R&D/file"}}, library.addFolder("Shelf"));
    showRoot(itemAt(disk, "a/R&D"));
    EXPECT_EQ(path(), "Shelf/Disk/a/R&D");
    // Nobody calls the bar here: it has to notice by itself that a folder in the middle of its
    // path has a new name.
    ASSERT_EQ(itemAt(disk, "a")->renameTo("b", false), 0);
    EXPECT_EQ(path(), "Shelf/Disk/b/R&D");
    buttonNamed(bar.get(), "Disk")->click();
    EXPECT_TRUE(window.root->sameItem(*disk));
    bar->setNewItem(nullptr);
    EXPECT_EQ(path(), "");

    initFoundItemsEngine();
    // The set itself shows just its name, but an item in it shows the folders it lies in on its
    // disk, without the item's own name.
    fdNewFound(disk->itemID(), itemAt(disk, "b/R&D/file")->itemSubID());
    showRoot(VextalItem::itemWithFoundSet(0));
    EXPECT_EQ(path(), window.root->name());
    bar->setNewItem(window.root->subNodeAtIndex(0));
    EXPECT_EQ(path(), "Shelf/Disk/b/R&D");
    // This file is in no catalog, so its path comes from the file system and includes the file.
    // The found set gets a node for it only with appendNewSubNodes(), and that node has index 1,
    // after the one from the disk.
    fdAddFinderItem("/media/stick/file");
    window.root->appendNewSubNodes();
    bar->setNewItem(window.root->subNodeAtIndex(1));
    EXPECT_EQ(path(), "media/stick/file");
    disposeFoundItemsEngine();
}

TEST_F(NavigationBar, ADuplicateWithCopiesBelowItIsNotPartOfThePath)
{
    const ItemRef disk = library.add("Disk", {{"a/photo.jpg"}, {"b/photo.jpg"}});
    const auto member = [&](const char *path) {
        return DuplicateMember{disk->itemID(), itemAt(disk, path)->itemSubID()};
    };
    // One group with two members. The expectations ask the nodes for their parents instead of
    // naming folder a or b, so they hold whichever copy becomes the head.
    DuplicateGroups found = {.members = {member("a/photo.jpg"), member("b/photo.jpg")}, .sizes = {2}};
    std::ranges::sort(found.members);
    const auto list = std::make_shared<DuplicateList>(std::move(found), dupSearchParamBlock());
    const auto head = std::make_shared<VextalItemDuplicate>(list->head(0), nullptr, list, 0);
    ASSERT_TRUE(head->canExpand());
    bar->setNewItem(head);
    EXPECT_EQ(path(), "Disk/" + head->parentInScope()->name());
    // The parent of this node is the head, which must not appear in the path. Going through the
    // token gives the plain catalog item and with it the real folder.
    bar->setNewItem(head->subNodeAtIndex(0));
    EXPECT_EQ(path(),
        "Disk/" + VextalItem::itemWithPMRToken(head->subNodeAtIndex(0)->token())->parentInScope()->name());
}

TEST_F(NavigationBar, ShowsLessWhereThereIsLessRoom)
{
    const auto isShownAt = [this](const char *name, int width) {
        bar->resize(width, bar->height());
        return bar->findChild<QWidget *>(name)->isVisible();
    };
    // Each width is the smallest at which the control still shows. As the bar narrows, the path
    // goes below 240, the direction button below 200 and the sort popup below 180.
    for (const auto &[name, width] :
        {std::pair{"navBarControl", 240}, {"navSortDirectionButton", 200}, {"navSortPopupMenu", 180}}) {
        EXPECT_TRUE(isShownAt(name, width)) << name;
        EXPECT_FALSE(isShownAt(name, width - 1)) << name;
    }
    for (const char *name : {"ratingsPopup", "labelsPopup"}) {
        const auto *popup = bar->findChild<QAbstractButton *>(name);
        // At 260 the popups show an icon and at 600 a title instead. isShownAt() resizes the bar
        // first, so the checks after it measure the same width.
        for (const int width : {260, 600}) {
            EXPECT_TRUE(isShownAt(name, width) && popup->geometry().right() < width) << name;
            EXPECT_EQ(popup->width(), popup->sizeHint().width()) << name; // no title is cut off
            EXPECT_EQ(popup->icon().isNull(), width == 600) << name;
        }
    }

    bar->showSortPopup(false);
    // There is ample room at 900, so only showSortPopup(false) can be what hides them.
    EXPECT_FALSE(isShownAt("navSortPopupMenu", 900) || isShownAt("navSortDirectionButton", 900));
    window.sorts = 0;
    bar->showSortPopup(true);
    // Asking for what is already shown must not sort again, hence one sort for two calls.
    bar->showSortPopup(true);
    EXPECT_EQ(window.sorts, 1);
}

TEST_F(NavigationBar, SortsByWhatIsChosenAndRemembersIt)
{
    QSet<QString> keys;
    for (QAction *entry : entriesOf(button("navSortPopupMenu")->menu())) {
        entry->trigger();
        keys << sortSelectorString(bar->sortDescriptors());
        EXPECT_TRUE(ItemGetter::named(sortSelectorString(bar->sortDescriptors())))
            << entry->text().toStdString();
    }
    // A set, so two entries with the same key would lower the count. An entry with a new key
    // raises it.
    EXPECT_EQ(keys.size(), 50);
    EXPECT_EQ(VXPrefsManager::singleton().prefGetNumber("sortPopupidx"), 52);

    window.sorts = 0;
    sortBy("Label");
    // Name decides between items with the same label. The direction button turns both flags round,
    // so label goes from false to true and name from true to false.
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"label", false}, {"name", true}}));
    button("navSortDirectionButton")->click();
    EXPECT_EQ(window.sorts, 2);
    restart();
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"label", true}, {"name", false}}));
    VXPrefsManager::singleton().prefSetBOOL(true, "sortFoldersTogether");
    // Keeping folders together adds one descriptor to the two for label and name.
    EXPECT_EQ(bar->sortDescriptors().size(), 3);
    // Two sorts came before the restart, so the new bar and the changed preference together asked
    // for just one more.
    EXPECT_EQ(window.sorts, 3);
}

TEST_F(NavigationBar, FollowsTheAnnotationFields)
{
    const auto setFields = [this](const QStringList &names) {
        // The names are stored before the notification goes out, so whoever reads them on hearing
        // it gets the new ones.
        ASSERT_EQ(library.database->setAnnotationFieldNames(names), 0);
        Notifications::center().post(Notify::AnnotationFieldsChanged);
    };
    const SortDescriptors byJob = {{"Job", true, SortDescriptor::Annotation}};
    setFields({"Client", "Job"});
    sortBy("Job");
    EXPECT_EQ(bar->sortDescriptors(), byJob);
    // Job moves from second to first place, yet the new bar still sorts by it, so a position in
    // the list alone can't be what is remembered.
    setFields({"Job"});
    restart();
    EXPECT_EQ(bar->sortDescriptors(), byJob);
    window.sorts = 0;
    // With its field gone the order falls back to name, and the window is asked to sort once.
    setFields({"Other"});
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"name"}}));
    EXPECT_EQ(window.sorts, 1);
}

TEST_F(NavigationBar, AnAlbumHasItsOwnOrder)
{
    struct SortedAlbums : Albums {
        // Album 1 has no entry, so it gets a default Sort and counts as unsorted. Album 2 begins
        // with an order of its own.
        Sort storedSort(quint32 album) override { return sorts.value(album); }
        void storeSort(quint32 album, const Sort &sort) override { sorts[album] = sort; }
        QHash<quint32, Sort> sorts = {{2, {"XMPContactPostal", true}}};
    };
    const Installed<SortedAlbums> albums;
    auto &stored = albums->sorts;
    const ItemRef disk = library.add("Disk", {{"file"}});
    sortBy("Kind");

    showRoot(VextalItem::itemCreateMetaItem(ItemClass::Album, 1));
    EXPECT_TRUE(bar->isUnsorted() && bar->sortDescriptors().isEmpty());
    EXPECT_FALSE(button("navSortDirectionButton")->isVisible());
    // Back on the disk, the Kind chosen before the albums applies again.
    showRoot(disk);
    EXPECT_EQ(sortSelectorString(bar->sortDescriptors()), "filekind");

    showRoot(VextalItem::itemCreateMetaItem(ItemClass::Album, 2));
    // The stored flag is true and the descriptor's is false: the two have opposite senses.
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"XMPContactPostal", false}}));
    sortBy("Size");
    EXPECT_EQ(stored[2].key, "size");
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Client", "Job"}), 0);
    Notifications::center().post(Notify::AnnotationFieldsChanged);
    sortBy("Job");
    // Going away and back makes the bar read the album's stored order, so this also checks that an
    // annotation field returns as one and not as a plain key.
    showRoot(disk);
    showRoot(VextalItem::itemCreateMetaItem(ItemClass::Album, 2));
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"Job", false, SortDescriptor::Annotation}}));
    sortBy("Size");
    sortBy("Unsorted");
    EXPECT_EQ(stored[2].key, "");
    restart();
    // The new bar has no album and sorts by size, the last choice before Unsorted, which therefore
    // stayed with the album.
    EXPECT_EQ(bar->sortDescriptors(), SortDescriptors({{"size"}}));
}

TEST_F(NavigationBar, FiltersOnceForWhatWasTypedAndForChangesThatMatter)
{
    using Value = DisplayFilter::Value;
    // Three changes within one turn lead to a single run, with the complete text.
    for (const char *key : {"a", "b", "c"})
        field()->insert(key);
    EXPECT_EQ(filterRuns(), 1);
    EXPECT_EQ(bar->displayFilter().text, "abc");
    // The filter is only a text looked for in names so far, so other values can change without a
    // new run.
    for (const Value value : {Value::Label, Value::Rating, Value::Metadata, Value::Keywords})
        bar->valuesHaveChanged(value);
    EXPECT_EQ(filterRuns(), 0);
    bar->valuesHaveChanged(Value::Name);
    EXPECT_EQ(filterRuns(), 1);

    prefSetLabelName(2, "To print");
    choose(button("labelsPopup"), "To print");
    choose(button("ratingsPopup"), "≥ ★★★☆☆");
    EXPECT_EQ(filterRuns(), 1);
    EXPECT_EQ(bar->displayFilter().label, 2);
    EXPECT_EQ(bar->displayFilter().stars, 3);
    // Labels matter now that one is chosen, but between BulkStart and BulkEnd the change is held
    // back. It leads to one run at the end.
    Notifications::center().post(Notify::BulkStart);
    bar->valuesHaveChanged(Value::Label);
    EXPECT_EQ(filterRuns(), 0);
    Notifications::center().post(Notify::BulkEnd);
    EXPECT_EQ(filterRuns(), 1);
}

TEST_F(NavigationBar, KeepsTheFilterUntilItIsReset)
{
    field()->setText("sea");
    // This button inside the field chooses what the text is compared with. The choice becomes the
    // field's placeholder, which is checked after the restart.
    choose(field()->findChild<QToolButton *>(), "Keywords");
    button("displayFilterOptionsButton")->click();
    QWidget *popover = bar->findChild<QWidget *>("displayFilterPopover");
    buttonNamed(popover, "Show only: Photos")->click();
    buttonNamed(popover, "Videos")->click();
    buttonNamed(popover, "Format: Portrait")->click();
    EXPECT_FALSE(buttonNamed(popover, "Songs")->isChecked());
    EXPECT_EQ(button("displayFilterOptionsButton")->text(), "Kinds and more ✓");

    restart();
    DisplayFilterSettings expected = {.shows = {false, false, true, false, true}};
    expected.wants[DisplayFilterSettings::Format] = DisplayFilterSettings::Portrait;
    // Comparing the encoded form covers all settings at once, including those that should have
    // stayed untouched.
    EXPECT_EQ(bar->displayFilter().settings.encode(), expected.encode());
    EXPECT_EQ(bar->displayFilter().text, "sea");
    EXPECT_EQ(field()->placeholderText(), "Keywords");

    button("displayFilterOptionsButton")->click();
    choose(button("ratingsPopup"), "With a rating");
    // Called only to use up the runs that are still waiting. The count is then read directly from
    // the window, without a turn of the event loop, because a reset has to filter at once.
    filterRuns();
    bar->resetDisplayFilter();
    EXPECT_EQ(window.filterRuns, 1);
    // The popover was opened again above so that the reset has something to close.
    EXPECT_FALSE(bar->displayFilterActive() || QApplication::activePopupWidget());
    EXPECT_EQ(button("displayFilterOptionsButton")->text(), "Kinds and more");
    // A second new bar shows that the reset was stored too.
    restart();
    EXPECT_FALSE(bar->displayFilterActive());
}
