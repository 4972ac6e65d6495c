#include "browser/navigation/browserprefs.h"
#include "browser/navigation/navigationbar.h"
#include "browser/views/listcolumns.h"
#include "browser/views/listheader.h"
#include "browser/views/listviewcontroller.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/itemgetters.h"
#include "controls/dialogs/printing.h"
#include "controls/lists/inlineeditor.h"
#include "controls/lists/outlineview.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/preferences/preferences.h"
#include "search/found/founditems.h"
#include "standinwindow.h"
#include "support/alertanswers.h"
#include "support/dialogs.h"

#include <QAbstractItemModelTester>
#include <QAccessible>
#include <QApplication>
#include <QHeaderView>
#include <QMenu>
#include <QMimeData>
#include <QPrintDialog>
#include <QPrinter>
#include <QTest>
#include <gtest/gtest.h>

namespace {

TEST(ListColumns, EachHasAValueATitleAndAPreferenceOfItsOwn)
{
    QSet<QString> keys, stems, titles;
    int switchedOn = 0;
    // The first column is left out. A set drops duplicates, so a key or title used twice would
    // lower its count; the figures below have to be changed along with the columns.
    for (const ListColumn &column : listColumns().subspan(1)) {
        EXPECT_TRUE(ItemGetter::named(QString(column.identifier))) << column.identifier;
        EXPECT_FALSE(column.title().isEmpty() || column.title().startsWith("STR#")) << column.identifier;
        keys << column.preferenceKey;
        titles << column.title();
        if (column.scriptStem)
            stems << column.scriptStem;
        switchedOn += column.isOnByDefault;
    }
    EXPECT_EQ(keys.size(), 83);
    EXPECT_EQ(titles.size(), 83);
    EXPECT_EQ(stems.size(), 79);
    EXPECT_EQ(switchedOn, 10);
}

struct ListView : testing::Test {
    ListView()
    {
        window.root = disk;
        window.resize(1800, 400);
        window.show();
        open();
    }

    void open()
    {
        // The old view is unloaded first because the new controller is built before the assignment
        // destroys the old one.
        if (list)
            list->unloadVXView();
        list = std::make_unique<VXOutlineViewController>();
        window.load(*list);
        QApplication::processEvents();
    }

    KVOutlineView &outline() const { return *list->outline(); }
    QHeaderView &header() const { return *outline().header(); }
    static void set(const char *key, bool on) { VXPrefsManager::singleton().prefSetBOOL(on, key); }
    bool shows(const char *column) const { return !outline().isColumnHidden(listColumnNamed(column)); }
    int rowOf(const QString &path) const { return list->indexOfTavrolindItem(itemAt(disk, path)); }
    void expand(const QString &path) const { outline().expand(outline().indexAtRow(rowOf(path))); }
    QString selected() const { return namesOf(list->getSelection()).join(' '); }
    QString rows() const
    {
        QApplication::processEvents();
        QStringList names;
        for (int row = 0; row < list->numItemsInView(); ++row)
            names << outline().indexAtRow(row).data().toString();
        return names.join(' ');
    }
    void clickTitle(const char *column) const
    {
        // The point lies 20 pixels inside the section, clear of the edge where the mouse would
        // resize the column.
        const int x = header().sectionViewportPosition(listColumnNamed(column)) + 20;
        QTest::mouseClick(header().viewport(), Qt::LeftButton, {}, QPoint(x, 10));
    }
    void edit(int row, const char *column, const QString &text) const
    {
        outline().startEditing(row, listColumnNamed(column));
        // Where no editor opens nothing is typed, so a test can also aim at a cell that must not
        // change.
        if (InlineEditor *editor = outline().editor()) {
            QTest::keyClicks(editor, text);
            QTest::keyClick(editor, Qt::Key_Return);
        }
    }

    SampleLibrary library;
    // a.txt and b10.jpg tie in size, b9 comes before b10 only if digits compare as numbers, and
    // the folder c.d has a dot that must not be taken for the start of a suffix.
    const ItemRef disk = library.add(
        "Disk", {{"b10.jpg", 30}, {"b9.jpg", 500}, {"c.d/x.txt", 40}, {"c.d/y.txt", 60}, {"a.txt", 30}});
    StandInWindow window;
    // Declared last so that it is destroyed before the window and the library it shows.
    std::unique_ptr<VXOutlineViewController> list;
};

TEST_F(ListView, SortsByTheClickedTitleAndKeepsWhatIsOpenAndSelected)
{
    expand("c.d");
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt y.txt");
    list->selectItems({itemAt(disk, "c.d/x.txt"), itemAt(disk, "a.txt")});
    // The first click on this title puts the largest first. a.txt and b10.jpg tie at 30 and stay
    // in order of name. The folder comes last, with its own rows sorted inside it, 60 before 40.
    clickTitle("size");
    EXPECT_EQ(rows(), "b9.jpg a.txt b10.jpg c.d y.txt x.txt");
    EXPECT_EQ(selected(), "a.txt x.txt");
    set("sortFoldersTogether", true);
    EXPECT_EQ(rows(), "c.d y.txt x.txt b9.jpg a.txt b10.jpg");
    // The second click turns the sizes round but not the folder, which stays on top.
    clickTitle("size");
    EXPECT_EQ(rows(), "c.d x.txt y.txt a.txt b10.jpg b9.jpg");
    set("colSizeOn", false);
    // A list cannot stay sorted by a column that is gone, so it goes back to names, and b9 comes
    // before b10 again.
    EXPECT_EQ(rows(), "c.d x.txt y.txt a.txt b9.jpg b10.jpg");
    list->invertSelection();
    EXPECT_EQ(selected(), "c.d y.txt b9.jpg b10.jpg");
    set("showFilenameSuffix", false);
    EXPECT_EQ(rows(), "c.d x y a b9 b10");
}

TEST_F(ListView, RemembersItsColumns)
{
    const int size = listColumnNamed("size"), label = listColumnNamed("label");
    clickTitle("size");
    header().resizeSection(size, 133);
    header().resizeSection(label, 55);
    header().moveSection(header().visualIndex(label), 1);
    QMenu menu;
    outline().findChild<ListHeader *>()->prepareMenu(menu);
    // Each action switches its column to the other state, so Kind comes on and Label goes off.
    for (QAction *action : menu.actions()) {
        if (action->text() == "Kind" || action->text() == "Label")
            action->trigger();
    }
    list->displayFilterValuesChanged(); // Qt then hides the hidden columns again
    UserDefaults::standard().synchronize();

    open();
    EXPECT_EQ(rows(), "b9.jpg a.txt b10.jpg c.d");
    EXPECT_EQ(header().sortIndicatorSection(), size);
    EXPECT_EQ(header().sectionSize(size), 133);
    EXPECT_TRUE(shows("filekind"));
    EXPECT_FALSE(shows("label"));
    set("colLabelOn", true);
    // A hidden column has to keep its width and place: Label comes back 55 wide at position 1,
    // though it was hidden when this view was opened.
    EXPECT_EQ(header().sectionSize(label), 55);
    EXPECT_EQ(header().visualIndex(label), 1);
}

TEST_F(ListView, ItsColumnsGrowWithTheText)
{
    const int size = listColumnNamed("size"), before = header().sectionSize(size);
    // Widths go with the text size: 26 doubles the width, and 300 set by hand at that size becomes
    // 150 when the size is reset.
    Prefs::viewTextSize.set(26);
    EXPECT_EQ(header().sectionSize(size), 2 * before);
    header().resizeSection(size, 300);
    Prefs::viewTextSize.reset();
    EXPECT_EQ(header().sectionSize(size), 150);
}

TEST_F(ListView, SortsFromItsContextMenuToo)
{
    QMenu menu;
    outline().prepareContextMenu(&menu, {});
    // The submenu for sorting is the second action from the end. Its 11 entries are one more than
    // the ten columns that are on by default.
    const QList<QAction *> sorting = menu.actions().rbegin()[1]->menu()->actions();
    ASSERT_EQ(sorting.size(), 11);
    // The list is already sorted by name, so choosing the name again reverses it.
    sorting.first()->trigger();
    EXPECT_EQ(rows(), "c.d b10.jpg b9.jpg a.txt");
}

TEST_F(ListView, PrintsItsRowsOnAsManyPagesAsTheyNeed)
{
    std::vector<SampleFile> files;
    for (int i = 0; i < 150; ++i)
        files.push_back({QString("photo %1.jpg").arg(i), 1'234'567});
    window.setNewRootItem(library.add("Many", files));
    QPrinter printer;
    // The ending .pdf makes QPrinter write a PDF file instead of using a printer.
    printer.setOutputFileName(library.path("list.pdf"));
    EXPECT_EQ(list->print(printer), Result::Ok);
    QFile pdf(printer.outputFileName());
    ASSERT_TRUE(pdf.open(QFile::ReadOnly));
    // The line break after /Page keeps /Pages, the parent of the pages, out of the count. Two is a
    // lower limit, since the rows on a page depend on font and paper.
    EXPECT_GE(pdf.readAll().count("/Type /Page\n"), 2);
}

TEST_F(ListView, SaysWhenItCannotBePrinted)
{
    QStringList messages;
    // Answers alerts for as long as it exists, so that none waits for a person.
    const Installed<AlertAnswers> people{[&](const Alert &alert) {
        messages << alert.message;
        return AlertAnswer::FirstButton;
    }};
    for (const char *file : {"missing/list.pdf", "list.pdf"}) {
        // This has to be arranged before printView opens its dialog. The first path lies in a
        // folder that does not exist and gives the one message expected below; the second prints
        // without any.
        inNextDialog([&](QWidget &dialog) {
            auto &print = dynamic_cast<QPrintDialog &>(dialog);
            print.printer()->setOutputFileName(library.path(file));
            print.done(QDialog::Accepted);
        });
        printView(*list, "My disk", &window);
    }
    EXPECT_EQ(messages, QStringList("Could not print.\n\nMy disk"));
    EXPECT_TRUE(QFile::exists(library.path("list.pdf")));
}

TEST_F(ListView, TakesAFolderFromOutsideOnAnyRow)
{
    window.setNewRootItem(itemAt(disk, "c.d"));
    const QTemporaryDir outside;
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(outside.path())});
    // Row 0 does not take the folder for itself, so the drop goes to the list as a whole, for
    // which the null item stands. A web address is no local folder and is ignored.
    EXPECT_FALSE(outline().takesDrop(data, outline().itemAtRow(0)));
    EXPECT_EQ(outline().validateDrop(data, nullptr), Qt::CopyAction);
    data.setUrls({QUrl("https://example.org/")});
    EXPECT_EQ(outline().validateDrop(data, nullptr), Qt::IgnoreAction);
}

TEST_F(ListView, ShowsSomeColumnsOnlyWhereTheyAreUseful)
{
    set("PATHCol", true);
    // Both the path and the catalog columns are switched on, so one that is hidden below is hidden
    // because of the class of the root.
    enableAllColumns(ListColumn::Group::Catalog, true);
    const struct {
        quint32 rootClass;
        bool path, serialNumber;
    } cases[] = {{ItemClass::Catalog, false, false}, {ItemClass::CatalogFolder, false, true},
        {ItemClass::Album, true, false}, {ItemClass::DuplicatesRoot, true, true},
        {ItemClass::FoundSet, true, true}};
    for (const auto &[rootClass, path, serialNumber] : cases) {
        window.setNewRootItem(VextalItem::itemWithPMRToken({rootClass, 0, 0}));
        EXPECT_EQ(shows("PATHCol"), path) << rootClass;
        EXPECT_EQ(shows("CATSerialNumber"), serialNumber) << rootClass;
        EXPECT_TRUE(shows("CATLastUpdated"));
    }
}

TEST_F(ListView, EditsNamesCommentsAndTheFieldsOfCatalogs)
{
    edit(rowOf("a.txt"), "name", "z"); // the extension is not selected
    EXPECT_EQ(rows(), "b9.jpg b10.jpg c.d z.txt");
    edit(rowOf("z.txt"), "comment", "kept");
    EXPECT_EQ(itemAt(disk, "z.txt")->comment(), "kept");

    outline().startEditing(rowOf("z.txt"), listColumnNamed("name"));
    QTest::keyClicks(outline().editor(), "y");
    // An update arrives while a name is being typed. The editor has to survive it with its text;
    // rows() is called here just to let the events run. Return then still renames the file, and
    // the extension stays.
    Notifications::center().post(Notify::CatalogUpdated, disk->token());
    rows();
    ASSERT_TRUE(outline().editor());
    QTest::keyClick(outline().editor(), Qt::Key_Return);
    EXPECT_EQ(rows(), "b9.jpg b10.jpg c.d y.txt");

    set("CATLocation", true);
    window.setNewRootItem(VextalItem::itemWithCatalogFolder(0));
    // Under this root the catalog itself is row 0, and its files show once it is expanded. The
    // second edit below aims at a file, so the location of the disk has to stay "Shelf".
    outline().expand(outline().indexAtRow(0));
    edit(0, "CATLocation", "Shelf");
    edit(rowOf("y.txt"), "CATLocation", "not of a file");
    EXPECT_EQ(disk->stringForType(StringType::Location), "Shelf");
}

TEST_F(ListView, FollowsEveryChangeOfTheCatalog)
{
    // Listens to the signals of the model and ends the program when they break the rules of Qt,
    // for example when rows change without notice.
    const QAbstractItemModelTester tester(
        outline().model(), QAbstractItemModelTester::FailureReportingMode::Fatal);
    expand("c.d");
    clickTitle("comment");
    list->selectItems({itemAt(disk, "b9.jpg"), itemAt(disk, "c.d/y.txt")});
    const quint32 catalog = disk->itemID(), folder = itemAt(disk, "c.d")->itemSubID();

    // By its comment x.txt now belongs after y.txt, but a changed value leaves the row where it is
    // until the list is sorted again.
    EXPECT_EQ(itemAt(disk, "c.d/x.txt")->setComment("last"), 0);
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt y.txt") << "people may go on to the next row";
    EXPECT_EQ(dbCatItemAddItem(catalog, folder, {"zz.txt"}), 0);
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt y.txt zz.txt");
    // Folder 0 is the top of the catalog, so y.txt leaves c.d and becomes the last row. It stays
    // selected on the way.
    EXPECT_EQ(dbMoveCatItemToNewFolder(catalog, itemAt(disk, "c.d/y.txt")->itemSubID(), 0), 0);
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt zz.txt y.txt");
    EXPECT_EQ(selected(), "b9.jpg y.txt");

    // A report comes later through the event loop, so the count is taken before the deletion and
    // then waited for.
    const int reports = window.selectionReports;
    EXPECT_EQ(dbDeleteCatalogItem(catalog, itemAt(disk, "b9.jpg")->itemSubID()), 0);
    EXPECT_EQ(rows(), "a.txt b10.jpg c.d x.txt zz.txt y.txt");
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.selectionReports > reports; }));

    Notifications::center().post(Notify::StopUpdates);
    EXPECT_EQ(dbDeleteCatalogItems(
                  catalog, {itemAt(disk, "a.txt")->itemSubID(), itemAt(disk, "c.d/x.txt")->itemSubID()}),
        0);
    // Updates are stopped, so the list still counts six rows, the two deleted ones included. Once
    // the bulk change is done it has four, with c.d still open and y.txt still selected.
    EXPECT_EQ(list->numItemsInView(), 6);
    Notifications::center().post(Notify::BulkChangeDone);
    EXPECT_EQ(rows(), "b10.jpg c.d zz.txt y.txt");
    EXPECT_EQ(selected(), "y.txt");
}

TEST_F(ListView, KeepsFoldersOpenAndTheirOrderWhenAnUpdateChangesTheirIDs)
{
    const CatalogContents former = CatalogList::singleton().find(disk->itemID())->contents();
    expand("c.d");
    clickTitle("comment");
    EXPECT_EQ(itemAt(disk, "c.d/x.txt")->setComment("last"), 0);
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt y.txt");
    // This notice goes out while the old IDs still hold. CatalogUpdated follows only after the new
    // children have been read.
    Notifications::center().post(Notify::CatalogWillUpdate, disk->token());
    // The new folder "closed" stands before c.d and so shifts the IDs. c.d has to be recognised by
    // something other than its former ID to stay open.
    NewCatalog fresh;
    fresh.data = sampleItems({{"b10.jpg", 30}, {"b9.jpg", 500}, {"closed/new.txt", 1}, {"c.d/x.txt", 40},
        {"c.d/y.txt", 60}, {"a.txt", 30}});
    ASSERT_EQ(lsDoAnUpdate(std::move(fresh), disk->itemID(), former), 0);
    list->reloadChildren(); // as the window does
    Notifications::center().post(Notify::CatalogUpdated, disk->token());
    // x.txt stays ahead of y.txt as before the update, and the new folder comes last and is not
    // open.
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d x.txt y.txt closed");
    // The first click reverses the order and the second sorts upwards again. x.txt now goes behind
    // y.txt, which also shows that its comment outlived the update.
    clickTitle("comment");
    clickTitle("comment");
    EXPECT_EQ(rows(), "a.txt b9.jpg b10.jpg c.d y.txt x.txt closed");
}

TEST_F(ListView, FollowsHitsAndTheirOriginalItems)
{
    initFoundItemsEngine();
    for (const char *path : {"c.d/x.txt", "c.d", "a.txt"})
        fdNewFound(disk->itemID(), itemAt(disk, path)->itemSubID());
    // Each hit is a row of its own, so x.txt stands beside its folder c.d and not inside it.
    window.setNewRootItem(VextalItem::itemWithFoundSet(0));
    EXPECT_EQ(rows(), "a.txt c.d x.txt");
    EXPECT_EQ(itemAt(disk, "a.txt")->renameTo("z.txt", false), 0);
    EXPECT_EQ(rows(), "c.d x.txt z.txt");
    // The token is copied before the hit is removed, and the test announces the deletion itself.
    // This removes the hit for c.d and not the folder on the disk. Deleting z.txt from the disk,
    // further down, has to take its hit along.
    const pmrToken hit = list->tavrolindItemAtIndex(0)->token();
    dbFoundItemsRemoveItem(hit.catItemID);
    Notifications::center().post(Notify::ItemDeleted, hit);
    EXPECT_EQ(rows(), "x.txt z.txt");
    EXPECT_EQ(dbDeleteCatalogItem(disk->itemID(), itemAt(disk, "z.txt")->itemSubID()), 0);
    EXPECT_EQ(rows(), "x.txt");
    disposeFoundItemsEngine();
}

TEST_F(ListView, BringsBackWhatTheFilterHid)
{
    VXNavigationBarController bar(&window, &window);
    window.navBar = &bar;
    bar.show();
    expand("c.d");
    list->selectItems({itemAt(disk, "b9.jpg"), itemAt(disk, "a.txt")});
    bar.findChild<QLineEdit *>()->setFocus();
    QTest::keyClicks(bar.findChild<QLineEdit *>(), "jpg");
    // The filter may act a little after the typing, so the test waits for it. c.d goes with its
    // open rows, as none of their names contains "jpg", and a.txt leaves the selection.
    EXPECT_TRUE(QTest::qWaitFor([&] { return rows() == "b9.jpg b10.jpg"; }));
    EXPECT_EQ(selected(), "b9.jpg");
    // Added while the filter hides it, this item must not show now but has to be there after the
    // reset.
    EXPECT_EQ(dbCatItemAddItem(disk->itemID(), 0, {"hidden.txt"}), 0);

    open(); // another view of the same root
    EXPECT_EQ(rows(), "b9.jpg b10.jpg");
    bar.resetDisplayFilter();
    EXPECT_TRUE(QTest::qWaitFor([&] { return rows() == "a.txt b9.jpg b10.jpg c.d hidden.txt"; }));
    // The bar is a local object and is destroyed before the window, which must not keep its
    // address.
    window.navBar = nullptr;
}

}

TEST_F(ListView, ScreenReadersSayWhatItShows)
{
    // Asks for cells by row and column through the accessible table, as a screen reader does, and
    // not through the model.
    QAccessibleTableInterface *cells = QAccessible::queryAccessibleInterface(&outline())->tableInterface();
    const auto spoken = [&](const char *column) {
        return cells->cellAt(rowOf("b9.jpg"), listColumnNamed(column))->text(QAccessible::Name);
    };
    EXPECT_EQ(spoken("name"), "b9.jpg");
    EXPECT_EQ(spoken("size"), "0.5 KB");
    // The text of a date can differ from one computer to another, so it is compared with itemText
    // and not with a fixed string.
    EXPECT_EQ(spoken("modificationDate"), itemText(*itemAt(disk, "b9.jpg"), u"modificationDate"));
}
