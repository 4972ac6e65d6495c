/*
 * Checks the controls with which people choose what a browser window shows: the menu of
 * annotations, the column tree of the list style and the panel that belongs to a window. The tests
 * change a widget and read the setting behind it, or change the setting and read the widget, since
 * both must stay in step. The panel is reached through static functions, so its test starts with
 * it hidden and hides it again at the end.
 */
#include "browser/views/listcolumns.h"
#include "browser/viewsettings/viewsettings.h"
#include "browser/viewsettings/viewsettingspanes.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/annotationselector.h"
#include "controls/settings/annotationmenu.h"
#include "core/preferences/preferences.h"

#include <QComboBox>
#include <QTest>
#include <QTreeWidget>
#include <gtest/gtest.h>

namespace {

TEST(AnnotationMenu, OffersOnlyWhatCanBeShown)
{
    SampleLibrary library;
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Shelf", "Box"}), 0);
    const Pref<QString> choice("mthrdvsel6");
    const std::unique_ptr<QComboBox> menu(annotationMenu(choice));
    int selectors = 0;
    // Entry 0 is left out because it stands for no valid choice; the menu falls back to it below.
    for (int index = 1; index < menu->count(); ++index) {
        const QString name = menu->itemData(index).toString();
        if (name.isEmpty())
            continue;
        EXPECT_TRUE(AnnotationSelector::named(name)) << name.toStdString();
        ++selectors;
    }
    // The 2 are the fields named above, Shelf and Box.
    EXPECT_EQ(selectors, 48 + 2);
    // CUST-2 is the second field name, Box. There is no third, so CUST-3 must not leave Box
    // selected.
    choice.set("CUST-2");
    EXPECT_EQ(menu->currentText(), "Box");
    choice.set("CUST-3");
    EXPECT_EQ(menu->currentIndex(), 0);
    // QComboBox sends this signal only when a person chooses, so the test sends it itself.
    Q_EMIT menu->activated(menu->findText("XMP Contact City"));
    EXPECT_EQ(choice.get(), "XMPContactCity");
}

TEST(ViewSettings, TheColumnsOfAGroupAreSwitchedTogether)
{
    const std::unique_ptr<QWidget> pane(viewSettingsPane(VXViewStyle::List));
    QTreeWidgetItem *media = pane->findChild<QTreeWidget *>()->topLevelItem(1);
    const auto areOn = [](ListColumn::Group group) {
        return std::ranges::count_if(listColumns(),
            [&](const ListColumn &column) { return column.group == group && column.isSwitchedOn(); });
    };
    media->setCheckState(0, Qt::Checked);
    EXPECT_EQ(areOn(ListColumn::Group::Media), media->childCount());
    // The other direction: a change made in code must reach the check box.
    enableAllColumns(ListColumn::Group::Media, false);
    EXPECT_EQ(media->checkState(0), Qt::Unchecked);
}

TEST(ViewSettings, ThePanelFollowsTheStyleOfItsWindow)
{
    QWidget window, other;
    // This call only updates a panel that is already open.
    VXViewSettings::showViewSettingsForStyle(VXViewStyle::Icons, &window);
    EXPECT_FALSE(VXViewSettings::isShown());
    VXViewSettings::showHideViewSettingsForStyle(VXViewStyle::Columns, &window);
    ASSERT_TRUE(VXViewSettings::isShown());
    const QWidget &panel = *window.findChild<QWidget *>({}, Qt::FindDirectChildrenOnly);
    ASSERT_TRUE(QTest::qWaitForWindowExposed(const_cast<QWidget *>(&panel)));
    const QPoint place = panel.pos();
    const int height = panel.height();
    // The panel belongs to `window`, so a style for `other` must leave its contents alone.
    VXViewSettings::showViewSettingsForStyle(VXViewStyle::Icons, &other);
    EXPECT_TRUE(panel.findChildren<QComboBox *>().isEmpty());
    VXViewSettings::showViewSettingsForStyle(VXViewStyle::Icons, &window);
    EXPECT_TRUE(QTest::qWaitFor([&] { return panel.height() > height; }));
    EXPECT_EQ(panel.findChildren<QComboBox *>().size(), 6);
    EXPECT_EQ(panel.pos(), place);
    // Asking again for the style and window already shown hides the panel.
    VXViewSettings::showHideViewSettingsForStyle(VXViewStyle::Icons, &window);
    EXPECT_FALSE(VXViewSettings::isShown());
}

}
