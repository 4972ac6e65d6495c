/*
 * Runs the tag inspector window on a small catalog and checks that it follows the selection, turns
 * a clicked tag into a keyword and attaches itself to the front window. A test sets the selection
 * with select(), and the window catches up later, so most checks poll for up to a minute. A last
 * test drives a separate preview that marks faces. Items are looked up again by path, so a check
 * sees what the catalog holds by then.
 */
#include "inspector/taginspector.h"

#include "catalog/fixtures/samplevolume.h"
#include "catalog/items/vextalitem.h"
#include "cataloging/modelservices.h"
#include "cataloging/workbench/workbench.h"
#include "controls/commands/itemwindows.h"
#include "controls/editors/tokenfield.h"
#include "core/base/notifications.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/previewview.h"
#include "inspector/rowview.h"
#include "support/pictures.h"
#include "vision/photos.h"

#include <QLabel>
#include <QTest>
#include <QTreeWidget>
#include <gmock/gmock.h>

using testing::Contains;
using testing::ElementsAre;

namespace {
struct SelectedItems : ItemWindows {
    QWidget *frontmostWindow() override { return front; }
    ItemList frontmostSelection() override { return items; }
    QWidget *front = nullptr;
    ItemList items;
};

class TagInspector : public testing::Test {
protected:
    TagInspector()
    {
        bench.write("face.jpg", savedAs(photo("astronaut.png"), "jpg"));
        bench.write("rocket.jpg", savedAs(photo("rocket.jpg"), "jpg"));
        bench.write("notes.txt");
        catalog = VextalItem::itemWithCatalog(bench.catalog()->id());
        window.showGUI();
    }

    ItemRef at(const QString &path) const { return itemAt(catalog, path); }
    void select(const ItemList &items)
    {
        // The items have to be in place before the post, since a receiver that asks for the
        // selection meanwhile would still get the old one.
        windows->items = items;
        Notifications::center().post(Notify::SelectionChanged);
    }
    QTreeWidget &tags() const { return *window.findChild<QTreeWidget *>(); }
    VextalTokenField &keywords() const
    {
        return dynamic_cast<VextalTokenField &>(*window.findChild<RowView *>()->field());
    }
    bool comesToShow(const QString &tag) const
    {
        return QTest::qWaitFor([&] { return !tags().findItems(tag, Qt::MatchExactly).isEmpty(); }, 60'000);
    }

    // Members are destroyed in reverse order, so the window goes first, while the windows, catalog
    // and services it works with still exist.
    const ModelServices services;
    Workbench bench;
    ItemRef catalog;
    Installed<SelectedItems> windows;
    QSRTagInspector window;
};
}

TEST_F(TagInspector, FollowsTheSelectionAndTurnsATagIntoAKeyword)
{
    select({at("face.jpg"), at("notes.txt")});
    ASSERT_TRUE(comesToShow("person"));
    const QTreeWidgetItem *person = tags().findItems("person", Qt::MatchExactly).first();
    EXPECT_TRUE(person->text(1).endsWith(" %"));
    QTest::mouseClick(tags().viewport(), Qt::LeftButton, {}, tags().visualItemRect(person).center());
    EXPECT_THAT(at("face.jpg")->iptcKeywords(), ElementsAre("person"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return keywords().tokens() == QStringList("person"); }, 60'000));

    // Text that is being typed belongs to the item that was shown before.
    keywords().setFocus();
    // No Return follows, so "space" is still unfinished text when the selection changes.
    QTest::keyClicks(QApplication::focusWidget(), "space");
    select({at("rocket.jpg")});
    EXPECT_TRUE(QTest::qWaitFor([&] { return keywords().tokens().isEmpty(); }, 60'000));
    EXPECT_THAT(at("face.jpg")->iptcKeywords(), Contains("space"));
    EXPECT_TRUE(at("rocket.jpg")->iptcKeywords().isEmpty());

    select({at("notes.txt")});
    EXPECT_TRUE(QTest::qWaitFor([&] { return !tags().isVisible(); }, 60'000));
    EXPECT_EQ(tags().topLevelItemCount(), 0);
}

TEST_F(TagInspector, StaysInFrontOfTheActiveWindow)
{
    QWidget one, other;
    // The second round shows that the window moves on to a new parent and doesn't just keep its
    // first one.
    for (QWidget *front : {&one, &other}) {
        front->show();
        front->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(front, 60'000));
        windows->front = front;
        select({at("rocket.jpg")});
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return window.windowHandle()->transientParent() == front->windowHandle(); }, 60'000));
        EXPECT_TRUE(window.isVisible());
    }
    // Both widgets end with this test, but the fixture's windows outlive them and would keep a
    // dangling pointer.
    windows->front = nullptr;
}

TEST_F(TagInspector, PreviewsCanMarkFaces)
{
    PreviewView preview;
    preview.setPicture(at("face.jpg")->photoThumbnailData());
    preview.resize(200, 200);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !preview.image().isNull(); }, 60'000));
    const auto greenPixels = [&] {
        const QImage drawn = preview.grab().toImage();
        int count = 0;
        for (int y = 0; y < drawn.height(); ++y) {
            for (int x = 0; x < drawn.width(); ++x)
                count += drawn.pixelColor(x, y) == Qt::green;
        }
        return count;
    };
    // The photo itself has no pure green pixel, so those counted later come from the marks.
    EXPECT_EQ(greenPixels(), 0);

    bench.prefer(Prefs::marksFaces.key(), true);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !preview.faces().isEmpty(); }, 60'000));
    EXPECT_EQ(preview.faces().size(), 1);
    EXPECT_GT(greenPixels(), 100);
    preview.setPicture(at("rocket.jpg")->photoThumbnailData());
    // Checked without waiting: the faces of the old picture must be gone as soon as the new one is
    // set.
    EXPECT_TRUE(preview.faces().isEmpty());
}
