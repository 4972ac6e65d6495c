#include "browser/details/detailscell.h"
#include "browser/details/detailsmodel.h"
#include "browser/details/detailstable.h"
#include "browser/details/detailsviewcontroller.h"
#include "browser/navigation/browserprefs.h"
#include "catalog/fixtures/samplelibrary.h"
#include "controls/commands/itemwindows.h"
#include "controls/lists/inlineeditor.h"
#include "core/values/datedetail.h"
#include "inspector/commands/vextaldelegate.h"
#include "search/found/founditems.h"
#include "search/query/findquery.h"
#include "standinwindow.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct DetailsView : testing::Test {
    DetailsView()
    {
        window.load(details);
        window.show();
        settle();
    }
    // The view goes before the window, since it is declared after it, so the window must let go of
    // it here.
    ~DetailsView() override
    {
        details.unloadVXView();
        window.view = nullptr;
    }

    static void settle()
    {
        for (int turn = 0; turn < 3; ++turn)
            QApplication::processEvents();
    }
    DetailsTable &table() const { return *static_cast<DetailsTable *>(details.actualView()); }
    // A field is reached through its row, so the row counts as the table shows it and the column
    // as the model numbers it.
    QModelIndex field(int row, int column) const { return table().indexAtRow(row).siblingAtColumn(column); }
    QString text(int row, int column) const { return field(row, column).data().toString(); }
    void edit(int row, int column, const QString &typed) const
    {
        table().startEditing(row, column);
        ASSERT_TRUE(table().editor());
        // The editor has to lie over the field that it edits, not only exist.
        EXPECT_TRUE(table().visualRect(field(row, column)).contains(table().editor()->geometry().center()));
        QTest::keyClicks(table().editor(), typed);
        QTest::keyClick(table().editor(), Qt::Key_Return);
        settle();
    }

    SampleLibrary library;
    // These are rows 0 to 2 in this order. The third is a folder whose name looks as if it had a
    // suffix.
    const ItemRef disk = library.add("Disk", {{"a.jpg", 30}, {"b.mp4", 500}, {"c.d/x.txt", 40}});
    StandInWindow window;
    VXDetailsViewController details;
};

TEST_F(DetailsView, EditsTheWholeNameAndTheComment)
{
    window.setNewRootItem(disk);
    Prefs::showFilenameSuffix.set(false);
    EXPECT_EQ(text(0, DetailsModel::Name), "a");
    edit(0, DetailsModel::Name, "new"); // replaces the selected part, which excludes the suffix
    EXPECT_TRUE(itemAt(disk, "new.jpg"));
    edit(0, DetailsModel::Comment, "a word");
    // The table and the catalog are compared first, so a comment that was stored but not shown
    // would be noticed.
    EXPECT_EQ(text(0, DetailsModel::Comment), itemAt(disk, "new.jpg")->comment());
    EXPECT_EQ(itemAt(disk, "new.jpg")->comment(), "a word");
}

TEST_F(DetailsView, ScreenReadersSayEverythingThatARowShows)
{
    window.setNewRootItem(disk);
    const QString spoken = field(1, DetailsModel::Name).data(Qt::AccessibleDescriptionRole).toString();
    // The expected date is made by the same function as the text, so the result does not depend on
    // the day or the region.
    const QString created = dateWithDetail(itemAt(disk, "b.mp4")->creationDate(), 0);
    EXPECT_EQ(spoken, "0.5 KB, Created " + created + ", MPEG-4 video");
}

TEST_F(DetailsView, OnlyAClickOnAStarRates)
{
    window.setNewRootItem(disk);
    settle();
    QList<int> ratings;
    // The table reports a rating through this function. Here it only collects the numbers, and the
    // catalog stays as it is.
    table().rate = [&](const ItemRef &, int rating) { ratings << rating; };
    const QRect rating = table().visualRect(field(0, DetailsModel::Rating));
    const QRectF stars = DetailsCell::starsRect(rating);
    // Two clicks fall beside the stars, at the left side of the field and 2 pixels before the
    // first star, and must give nothing. The other two fall 3 pixels inside each end and give 1
    // and 5.
    for (const double x : {rating.left() + 1.0, stars.left() - 2, stars.left() + 3, stars.right() - 3})
        QTest::mouseClick(table().viewport(), Qt::LeftButton, {}, QPoint(int(x), rating.center().y()));
    EXPECT_EQ(ratings, QList<int>({1, 5}));
}

TEST_F(DetailsView, ShowsHowSimilarAHitIsAndEditsItsRealComment)
{
    ASSERT_EQ(itemAt(disk, "a.jpg")->setComment("real"), 0);
    initFoundItemsEngine();
    // The two values lie close together but on different sides of the point where the colour of
    // the text changes.
    for (const auto &[name, similarity] : {std::pair{"a.jpg", 79.5f}, {"b.mp4", 80.f}})
        ASSERT_EQ(fdNewFound(disk->itemID(), itemAt(disk, name)->itemSubID(), similarity), 0);
    window.setNewRootItem(VextalItem::itemWithFoundSet(0));
    EXPECT_EQ(text(0, DetailsModel::Comment), "79.50%");
    // The column shows the similarity in place of the comment. Editing must start from "real", or
    // the percentage would be stored as the comment.
    EXPECT_EQ(field(0, DetailsModel::Comment).data(Qt::EditRole), "real");
    EXPECT_NE(field(0, DetailsModel::Comment).data(Qt::ForegroundRole),
        field(1, DetailsModel::Comment).data(Qt::ForegroundRole));
    // The view lets go of the found items before the engine that holds them is disposed of.
    window.setNewRootItem(nullptr);
    disposeFoundItemsEngine();
}

TEST_F(DetailsView, EveryFileHasTheChosenValues)
{
    // The preferences count from 1 and the columns from FirstAnnotation, so number 2 is column
    // first + 1 and number 7 is first + 6. Number 1 is not set, and its column stays empty.
    Prefs::detailsAnnotation(2).set("filekind");
    Prefs::detailsAnnotation(7).set("comment");
    ASSERT_EQ(itemAt(disk, "c.d")->setComment("folder"), 0);
    window.setNewRootItem(disk);
    settle();
    constexpr int first = DetailsModel::FirstAnnotation;
    EXPECT_EQ(text(0, first), "");
    EXPECT_EQ(text(0, first + 1), itemAt(disk, "a.jpg")->filekind());
    EXPECT_EQ(text(2, first + 6), "folder");
    const QRect shown = table().visualRect(field(2, first + 6));
    // Goes from the field to its place and back, which shows that drawing and clicking agree on
    // where this column lies.
    EXPECT_EQ(table().indexAt(shown.center()), field(2, first + 6));
    Prefs::detailsAnnotation(7).reset();
    EXPECT_EQ(text(2, first + 6), "");
}

TEST_F(DetailsView, ACatalogTellsWhatFillsItAndFindsThat)
{
    // Takes the place of the application's windows while it is installed, and keeps each query
    // instead of running it.
    struct Windows : ItemWindows {
        void runQuery(const findQueryRecord &query) override { asked.push_back(query); }
        std::vector<findQueryRecord> asked;
    };
    const Installed<Windows> windows;
    window.setNewRootItem(VextalItem::itemWithCatalogFolder(0));
    settle();
    const QRect row = table().visualRect(table().indexAtRow(0));
    // The place to click is not known here, so the lower half of the row is tried in steps of 20
    // pixels across and 8 up. The first query ends the clicking, so that a second one is not asked
    // for.
    const auto clickEverywhere = [&] {
        for (int y = row.bottom(); y > row.center().y(); y -= 8) {
            for (int x = row.left(); x < row.right() && windows->asked.empty(); x += 20)
                QTest::mouseClick(table().viewport(), Qt::LeftButton, {}, {x, y});
        }
        return !windows->asked.empty();
    };
    ASSERT_TRUE(QTest::qWaitFor(clickEverywhere)); // another thread counts the files
    // The search must be limited to the catalog that was clicked, and its first condition must ask
    // for the kind of file.
    EXPECT_EQ(windows->asked.front().catIDList, std::vector<quint32>{disk->itemID()});
    EXPECT_EQ(findTypeOfParam(windows->asked.front(), 0), FindKind::Kind);
}

TEST_F(DetailsView, ADropOnACatalogIsForTheFolderThatShowsIt)
{
    const ItemRef folder = library.addFolder("Folder");
    library.add("Inside", {{"y.txt"}}, folder);
    window.setNewRootItem(folder);
    settle();
    const std::unique_ptr<QMimeData> dragged(hub().writeItems({disk}));
    // Row 0 is the catalog Inside. It cannot take in another catalog, so the drop has to count for
    // the folder that is the root of the view.
    const QPoint onCatalog = table().visualRect(table().indexAtRow(0)).center();
    QDragEnterEvent enter(onCatalog, Qt::MoveAction, dragged.get(), Qt::LeftButton, {});
    QApplication::sendEvent(table().viewport(), &enter);
    QDropEvent drop(onCatalog, Qt::MoveAction, dragged.get(), Qt::LeftButton, {});
    QApplication::sendEvent(table().viewport(), &drop);
    EXPECT_TRUE(drop.isAccepted());
    // Folder then holds Inside and Disk.
    EXPECT_TRUE(QTest::qWaitFor([&] { return details.numItemsInView() == 2; }));
}

}
