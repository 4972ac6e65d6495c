/*
 * Tests the editor of positions in two ways: as a dialog for the items of the sample volume, where
 * the resulting writes are counted, and as an object whose fields, pin and button are checked
 * without accepting it. Both ways type into the form by the index of a field, so the helpers
 * depend on the order in which the form creates its fields.
 */
#include "online/windows/positions/geotageditor.h"

#include "core/base/undo.h"
#include "photoswithpositions.h"
#include "support/dialogs.h"

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

namespace {
class GeotagEditor : public PhotosWithPositions {
protected:
    // Latitude, longitude, altitude and direction, in the order of the form.
    static void type(QDialog &dialog, int field, const QString &text)
    {
        QLineEdit *edit = dialog.findChildren<QLineEdit *>().value(field);
        edit->selectAll();
        QTest::keyClick(edit, Qt::Key_Backspace);
        QTest::keyClicks(edit, text);
    }
    static bool canBeWritten(const QDialog &dialog)
    {
        return dialog.findChild<QDialogButtonBox *>()->buttons().first()->isEnabled();
    }

    // The handler has to be registered before editGeoTagForItems() opens the dialog that it
    // changes and accepts.
    void edit(const std::function<void(QDialog &)> &change)
    {
        inNextDialog([change](QWidget &editor) {
            change(static_cast<QDialog &>(editor));
            static_cast<QDialog &>(editor).accept();
        });
        editGeoTagForItems(disk.catalog->subNodes());
    }
};
}

TEST_F(GeotagEditor, WritesOnlyChangedValuesAndOnlyIntoItsItem)
{
    edit([](QDialog &dialog) { type(dialog, 3, "0"); });
    EXPECT_EQ(tool->writes.size(), 2) << "a direction alone is useless";
    EXPECT_FALSE(disk.at("nowhere.jpg")->hasGeotag());
    EXPECT_EQ(positionOf("north.jpg").azimuth, 360) << "0 would mean none";
    EXPECT_EQ(positionOf("south.jpg").azimuth, 360);
    EXPECT_EQ(positionOf("south.jpg").latitude, -33.5);
    EXPECT_EQ(positionOf("south.jpg").altitude, 120);

    UndoManager::singleton().undo();
    // north.jpg was placed without a direction, so 0 means that undo has removed it again, while
    // south.jpg gets its former 90 back.
    EXPECT_EQ(positionOf("north.jpg").azimuth, 0);
    EXPECT_EQ(positionOf("south.jpg").azimuth, 90);

    tool->writes.clear();
    edit([](QDialog &) {});
    EXPECT_TRUE(tool->writes.isEmpty());
}

TEST_F(GeotagEditor, FieldsAndMapFollowEachOther)
{
    QSRGeoTagEditor editor({disk.at("south.jpg")});
    editor.show();
    auto *map = editor.findChild<TavMapView *>();
    ASSERT_EQ(map->pins().size(), 1);
    EXPECT_TRUE(editor.change().isEmpty());

    // A decimal comma is understood as well: "-71,5" becomes -71.5.
    type(editor, 1, "-71,5");
    EXPECT_EQ(map->pins()[0].position.longitude, -71.5);
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return map->rect().contains(map->pointOf(map->pins()[0].position).toPoint()); }, 30'000));
    map->pinDropped(0, {-12, 44.25});
    EXPECT_EQ(editor.findChildren<QLineEdit *>()[0]->text(), "-12");
    map->wedgeTurned(270);
    const GeotagChange change = editor.change();
    EXPECT_EQ(change.place->longitude, 44.25);
    EXPECT_EQ(change.direction, 270);
    // The altitude wasn't touched, so it stays out of the change although the photo has one of
    // 120.
    EXPECT_FALSE(change.altitude);
}

TEST_F(GeotagEditor, RefusesInvalidPositions)
{
    QSRGeoTagEditor editor({disk.at("nowhere.jpg")});
    EXPECT_FALSE(canBeWritten(editor)) << "without a position there is nothing to write";
    // The photo has no position, yet dropping pin 0 supplies latitude and longitude at once, which
    // is enough for writing.
    editor.findChild<TavMapView *>()->pinDropped(0, {10, 20});
    EXPECT_TRUE(canBeWritten(editor));
    const struct {
        int field;
        const char *refused, *taken;
    } cases[] = {{0, "90.1", "-90"}, {1, "181", "180"}, {2, "high", "-20.5"}, {3, "361", "360"},
        {3, "nan", "12"}, {3, "-1", ""}};
    // The accepted text stays in its field, so the next refusal is due to the field under test and
    // not to a leftover. The limits themselves are valid, as 180 is taken but 181 refused, and an
    // empty direction is valid too.
    for (const auto &[field, refused, taken] : cases) {
        type(editor, field, refused);
        EXPECT_FALSE(canBeWritten(editor)) << refused;
        type(editor, field, taken);
        EXPECT_TRUE(canBeWritten(editor)) << taken;
    }
}
