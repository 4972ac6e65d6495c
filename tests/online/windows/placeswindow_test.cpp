/*
 * Tests the list of places: its table with sorting, filter and editing, dragging, the place menu,
 * renaming, and giving places to photos. The fixture fills two sides, the shared TavPlacesEngine
 * with four places and a sample volume with three photos. A test acts through the window, the
 * model or a free function and reads the results with stored(), cityOf() and written(). Handlers
 * for dialogs have to be registered before the call that opens them.
 */
#include "online/windows/places/placeswindow.h"

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/items/itemplace.h"
#include "controls/commands/itemwindows.h"
#include "online/windows/places/placemenu.h"
#include "online/windows/places/placepanels.h"
#include "online/windows/places/placerenaming.h"
#include "online/windows/places/placesmodel.h"
#include "search/query/findquery.h"
#include "support/dialogs.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QTableView>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// Stands in for the front window: it reports the selection it was given and notes queries instead
// of running them.
struct FrontWindow : ItemWindows {
    ItemList frontmostSelection() override { return selection; }
    void runQuery(const findQueryRecord &query) override { queries << query; }
    ItemList selection;
    QList<findQueryRecord> queries;
};

class PlacesWindow : public testing::Test {
protected:
    PlacesWindow()
    {
        // The spelling of b.jpg shows whether renaming respects case. The distances count from 52,
        // 13, so a radius of 500 m takes in a.jpg and b.jpg but not c.jpg.
        give("a.jpg", {"", "Rome", "", "Italy", 52, 13});
        give("b.jpg", {"", "ROME", "", "Italy", 52.004, 13}); // 445 m away
        give("c.jpg", {"", "Rome", "", "Italy", 52.01, 13}); // 1.1 km
        tool->writes.clear();
        setPlaces({{"", "Rome", "", "Italy", 52, 13}, {"Harbour", "Oslo", "", "Norway"},
            {"Opera", "Oslo", "", "Norway"}, {"", "Como", "", "Italy"}});
    }
    void give(const QString &name, const TavOnePlace &place) const
    {
        ItemChange change;
        // placeTexts pairs a member of the place with the code of its text. Empty texts are put
        // into the change too, so they replace what an earlier call has given.
        for (const auto &[text, code] : placeTexts)
            change.texts.insert(code, place.*text);
        change.position = place.asText().position;
        ASSERT_EQ(changeItem(*disk.at(name), change, ChangeWhere::CatalogOnly), 0);
    }
    static void setPlaces(const TavPlacesEngine::Places &places)
    {
        ASSERT_EQ(engine().change([&](TavPlacesEngine::Places &list) {
            // The list is replaced as a whole, because the engine is a singleton and could still
            // hold places from another test.
            list = places;
            return true;
        }),
            0);
    }
    static TavPlacesEngine &engine() { return TavPlacesEngine::singleton(); }
    // The pointer to a member picks the text, the city by default. The order is that of the stored
    // list, not that of a sorted table, and new places come last.
    static QStringList stored(PlaceName name = &TavOnePlace::city)
    {
        QStringList texts;
        for (const TavOnePlace &place : engine().placesList())
            texts << place.*name;
        return texts;
    }
    QString cityOf(const QString &name) const { return placeOfItem(*disk.at(name)).city; }
    QStringList written()
    {
        QStringList names;
        // The notes are emptied while they are read, so the next call returns just what was
        // written since. Sorting the names makes the result independent of the order of writing,
        // and a file written twice would be listed twice.
        for (const auto &[path, change] : std::exchange(tool->writes, {}))
            names << QFileInfo(path).fileName();
        names.sort();
        return names;
    }

    SampleLibrary library;
    SampleVolume disk{library, {{"a.jpg"}, {"b.jpg"}, {"c.jpg"}}};
    const Installed<NotedWrites> tool;
    AnsweredAlerts alerts;
    Installed<FrontWindow> front;
};

// Asks the model of the view, so the texts come in the order shown and rows hidden by the filter
// are missing.
QStringList column(const QTableView &table, int column)
{
    QStringList texts;
    for (int row = 0; row < table.model()->rowCount(); ++row)
        texts << table.model()->index(row, column).data().toString();
    return texts;
}

void renameTo(const QString &name, const QString &where)
{
    // The handler runs after this function has returned, so it needs copies of both texts.
    inNextDialog([=](const QWidget &panel) {
        panel.findChild<QLineEdit *>()->setText(name);
        panel.findChild<QComboBox *>()->setCurrentText(where);
        control(panel, "Rename").click();
    });
}
}

TEST_F(PlacesWindow, CanSortFilterAndEdit)
{
    TavPlacesController window;
    window.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 30'000));
    auto &table = *window.findChild<QTableView *>();
    const auto locations = [&] { return column(table, PlacesModel::Location); };
    const auto cities = [&] { return column(table, PlacesModel::City); };
    // Before a column is chosen, the rows are sorted by country and then by city: Como and Rome in
    // Italy come before the two rows for Oslo in Norway.
    EXPECT_THAT(cities(), ElementsAre("Como", "Rome", "Oslo", "Oslo"));
    table.horizontalHeader()->setSortIndicator(PlacesModel::City, Qt::DescendingOrder);
    EXPECT_THAT(cities(), ElementsAre("Rome", "Oslo", "Oslo", "Como"));
    // Rows with the same city follow the descending order as well, so Opera comes before Harbour.
    EXPECT_THAT(locations(), ElementsAre("", "Opera", "Harbour", ""));

    auto &filter = *window.findChild<QLineEdit *>();
    filter.setText("o");
    EXPECT_THAT(cities(), ElementsAre("Rome", "Oslo", "Oslo", "Como"));
    auto &name = *window.findChild<QComboBox *>();
    // Rome, Oslo and Como contain an "o", so the filter has hidden nothing so far. Limited to
    // locations, it drops the two rows without one, and it keeps Opera because case doesn't
    // matter.
    name.setCurrentText("Location");
    EXPECT_THAT(locations(), ElementsAre("Opera", "Harbour"));

    EXPECT_TRUE(engine().addPlaceNoDuplicate({"Door", "Bonn", "", "Germany"}));
    EXPECT_THAT(locations(), ElementsAre("Opera", "Harbour", "Door")) << "other computers may add places";
    table.setFocus();
    QTest::keyClick(&table, Qt::Key_Insert);
    EXPECT_TRUE(filter.text().isEmpty()) << "otherwise, the new row could be hidden";
    EXPECT_EQ(engine().placesList().size(), 5) << "nothing is typed yet";
    // Insert has opened an editor in the new row and given it the focus, so the keys go to the
    // focused widget and not to the table.
    QTest::keyClicks(QApplication::focusWidget(), "Tower");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor([] { return stored(&TavOnePlace::location).contains("Tower"); }, 30'000));

    alerts.button = "Delete";
    table.selectRow(int(locations().indexOf("Opera")));
    QTest::keyClick(&table, Qt::Key_Delete);
    // These are the stored places in their own order. Opera alone is gone, although the row was
    // chosen by its number in the sorted table.
    EXPECT_THAT(stored(&TavOnePlace::location), ElementsAre("", "Harbour", "", "Door", "Tower"));
}

TEST_F(PlacesWindow, AddsOnePlaceAfterAnother)
{
    TavPlacesController window;
    window.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 30'000));
    const auto &table = *window.findChild<QTableView *>();
    // Return isn't pressed here, so the next call starts while the editor of the previous row is
    // still open.
    const auto typeNew = [&](const QString &name) {
        table.actions().first()->trigger();
        QTest::keyClicks(QApplication::focusWidget(), name);
    };
    typeNew("");
    typeNew("Pier");
    EXPECT_EQ(table.model()->rowCount(), 5) << "the empty row is used";
    typeNew("Quay");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    // Pier is stored although Return was pressed just for Quay: beginning another row finishes the
    // one before. The row left empty at first leaves no place of its own.
    const QStringList wanted{"", "Harbour", "Opera", "", "Pier", "Quay"};
    EXPECT_TRUE(QTest::qWaitFor([&] { return stored(&TavOnePlace::location) == wanted; }, 30'000));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(PlacesWindow, AddingAPlaceKeepsTextBeingTypedInAFilteredRow)
{
    TavPlacesController window;
    window.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 30'000));
    auto &table = *window.findChild<QTableView *>();
    window.findChild<QLineEdit *>()->setText("Como");
    table.setFocus();
    table.setCurrentIndex(table.model()->index(0, PlacesModel::City));
    table.edit(table.currentIndex());
    QTest::keyClicks(QApplication::focusWidget(), "Lecco");
    // "Lecco" doesn't match the filter "Como" and is still in an open editor. The new row has to
    // accept the text and lift the filter, which makes the other places visible again.
    table.actions().first()->trigger();
    EXPECT_THAT(column(table, PlacesModel::City), ElementsAre("Lecco", "Rome", "Oslo", "Oslo", ""));
    EXPECT_TRUE(QTest::qWaitFor([] { return stored().contains("Lecco"); }, 30'000));
    // The same rows are expected once the list has been stored. The empty row isn't part of that
    // list, so storing must not remove it.
    EXPECT_THAT(column(table, PlacesModel::City), ElementsAre("Lecco", "Rome", "Oslo", "Oslo", ""));
}

TEST_F(PlacesWindow, ARowCanBeDraggedToAnItem)
{
    PlacesModel model;
    model.setPlaces(engine().placesList(), true);
    // The caller owns the returned data. Two cells of the same row stand for one place.
    const std::unique_ptr<QMimeData> dragged(model.mimeData({model.index(0, 0), model.index(0, 1)}));
    ASSERT_TRUE(dragged);
    EXPECT_EQ(GeotagText::read(QString::fromUtf8(dragged->data(GeotagText::placeType)))->city, "Rome");
    // Cells of two rows would be two places, and for these there is no data.
    EXPECT_FALSE(model.mimeData({model.index(0, 0), model.index(1, 0)}));
}

TEST_F(PlacesWindow, SaysWhichItemGetsAPlace)
{
    inNextDialog([](const QWidget &panel) {
        EXPECT_EQ(panel.findChild<QLabel *>()->text(), "Write this place to 'b.jpg'?");
        control(panel, "Write").click();
    });
    givePlaceTo({disk.at("b.jpg")}, {"Harbour", "Oslo", "", "Norway"});
    EXPECT_THAT(written(), ElementsAre("b.jpg"));
    EXPECT_EQ(cityOf("b.jpg"), "Oslo");
}

TEST_F(PlacesWindow, KeepsMenusOnTheScreen)
{
    QMenu menu;
    // An overlong location and a city with a line break have to become short titles of one line:
    // the break turns into a space, and no title reaches 100 characters.
    fillPlaceMenu(menu, {.location = QString(3000, 'a'), .city = "Old\ntown"}, [] {});
    QStringList titles;
    for (const QAction *entry : menu.actions())
        titles << entry->text();
    EXPECT_TRUE(titles.contains("Find items with the city 'Old town'"));
    EXPECT_THAT(titles, testing::Each(testing::Property(&QString::size, testing::Lt(100))));
}

TEST_F(PlacesWindow, RenamesInTheListInCatalogsOrInFiles)
{
    // This is a copy, so it still says Rome after the list says Roma, and the second renaming can
    // find the photos by their old city.
    const TavOnePlace rome = engine().placesList().first();
    renameTo("Roma", "In the list of places only");
    renamePlace(rome, &TavOnePlace::city);
    EXPECT_THAT(stored(), ElementsAre("Roma", "Oslo", "Oslo", "Como"));
    EXPECT_EQ(cityOf("a.jpg"), "Rome");

    renameTo("Roma", "In the list and in catalogs");
    renamePlace(rome, &TavOnePlace::city);
    // Case matters when photos are compared with the old name: a.jpg and c.jpg change, but b.jpg
    // keeps ROME.
    EXPECT_EQ(cityOf("a.jpg") + cityOf("b.jpg") + cityOf("c.jpg"), "RomaROMERoma");
    EXPECT_THAT(written(), IsEmpty());

    renameTo("Italia", "In the list, in catalogs and in files");
    renamePlace(rome, &TavOnePlace::country);
    // The country is the same in the three photos, so b.jpg is included this time, whatever the
    // spelling of its city.
    EXPECT_THAT(written(), ElementsAre("a.jpg", "b.jpg", "c.jpg"));
    EXPECT_EQ(alerts.shown.last().message, "'Italy' is now 'Italia' in 3 items.");

    tool->answer = {.keptTexts = {IptcText::Country}};
    renameTo("Italy", "In the list, in catalogs and in files");
    renamePlace({.country = "Italia"}, &TavOnePlace::country);
    EXPECT_EQ(alerts.shown.last().message, "No items were changed.");
    EXPECT_EQ(alerts.shown.last().information,
        "3 items were not changed because another program has already corrected their places.");
    EXPECT_EQ(placeOfItem(*disk.at("a.jpg")).country, "Italia");

    disk.isMounted = false;
    renameTo("Italy", "In the list, in catalogs and in files");
    renamePlace({.country = "Italia"}, &TavOnePlace::country);
    EXPECT_EQ(
        alerts.shown.last().information, "3 items were not changed because their files are not available.");
    // Files on a volume that isn't mounted are counted and left out; renaming doesn't ask for the
    // volume.
    EXPECT_EQ(disk.timesAskedFor, 0);
}

TEST_F(PlacesWindow, RenamesOnlyThePlaceWithTheSameLargerPlaces)
{
    // Two places share the location Old Town and two share the city Paris, so just the larger
    // places around them tell which one is meant.
    const TavOnePlace prague = {"Old Town", "Prague", "", "Czechia"},
                      nice = {"Old Town", "Nice", "", "France"};
    const TavOnePlace texas = {"", "Paris", "Texas", "USA"}, france = {"", "Paris", "", "France"};
    setPlaces({prague, nice, texas, france});
    give("a.jpg", prague);
    give("b.jpg", nice);
    give("c.jpg", texas);
    tool->writes.clear();

    renameTo("Staré Město", "In the list, in catalogs and in files");
    renamePlace(prague, &TavOnePlace::location);
    EXPECT_THAT(stored(&TavOnePlace::location), ElementsAre("Staré Město", "Old Town", "", ""));
    EXPECT_EQ(placeOfItem(*disk.at("a.jpg")).location, "Staré Město");
    EXPECT_THAT(written(), ElementsAre("a.jpg"));

    renameTo("Lutetia", "In the list and in catalogs");
    renamePlace(france, &TavOnePlace::city);
    // Paris in Texas stays, because its state and country differ from those of the renamed place.
    EXPECT_THAT(stored(), ElementsAre("Prague", "Nice", "Paris", "Lutetia"));
    EXPECT_EQ(cityOf("c.jpg"), "Paris");

    renameTo("République", "In the list and in catalogs");
    renamePlace(france, &TavOnePlace::country);
    // No larger place stands above a country, so both French rows change. The row that is now
    // called Lutetia is among them, although the place passed in still says Paris.
    EXPECT_THAT(stored(&TavOnePlace::country), ElementsAre("Czechia", "République", "USA", "République"));
    EXPECT_EQ(placeOfItem(*disk.at("b.jpg")).country, "République");
}

TEST_F(PlacesWindow, SetsThePlaceOfExactlyThePhotosWithinTheDistance)
{
    inNextDialog([](const QWidget &panel) {
        panel.findChild<QLineEdit *>()->setText("500");
        // The second handler is registered before Continue is clicked, because that click leads to
        // the question it answers.
        inNextDialog([](const QWidget &question) { control(question, "Write").click(); });
        control(panel, "Continue").click();
    });
    nameNearbyPhotos({"Harbour", "Burg", "", "Germany", 52, 13});
    EXPECT_THAT(written(), ElementsAre("a.jpg", "b.jpg"));
    EXPECT_EQ(cityOf("a.jpg") + cityOf("b.jpg") + cityOf("c.jpg"), "BurgBurgRome");
    EXPECT_NEAR(disk.at("b.jpg")->geotag()->latitude, 52.004, 1e-6) << "each keeps its own position";
}
