/*
 * Tests the helpers that fill popup menus and choose entries in them, on plain combo boxes: the
 * menu of labels, for one item or several, and menus with sorted titles.
 */
#include "controls/commands/popupmenus.h"

#include "catalog/items/vextalitem.h"
#include "core/preferences/preferences.h"

#include <QComboBox>
#include <gtest/gtest.h>

namespace {
// An item that has nothing but a label, so that tests need no catalog.
class LabeledItem : public VextalItem {
public:
    explicit LabeledItem(int label)
        : VextalItem({}, {}, false)
        , m_label(label)
    {
    }
    int currentLabelIndex() const override { return m_label; }

private:
    int m_label;
};
}

TEST(LabelMenu, ShowsTheLabelsWithTheirCurrentNames)
{
    VXPrefsManager::singleton().setupDefaults();
    QComboBox menu;
    setupLabelMenuForButton(&menu);
    EXPECT_EQ(menu.count(), 17);
    // Label 0 is at index 0, but the others are one place further down: 3 is at 4, and 15 at 16,
    // the last of 17.
    for (const auto &[label, index] : {std::pair{3, 4}, {0, 0}, {15, 16}}) {
        setLabelValueToMenu(&menu, label);
        EXPECT_EQ(menu.currentIndex(), index);
        EXPECT_EQ(getLabelValueFromMenu(&menu), label);
    }
    prefSetLabelName(15, "Sold");
    // Renaming a label changes a menu that already exists.
    EXPECT_EQ(menu.currentText(), "Sold");
}

TEST(LabelMenu, ChecksTheLabelsOfSeveralItems)
{
    QComboBox menu;
    setupLabelMenuForButton(&menu);
    const auto tick = [&](int one, int other) {
        return setLabelMenuFromMultipleItems(
            &menu, {std::make_shared<LabeledItem>(one), std::make_shared<LabeledItem>(other)});
    };
    const auto mark = [&](int index) { return menu.itemData(index, Qt::CheckStateRole).toInt(); };
    EXPECT_EQ(tick(2, 2), 3);
    EXPECT_EQ(mark(3), Qt::Checked);
    // Items that differ give partial marks, old marks disappear, and the last label found is
    // returned.
    EXPECT_EQ(tick(0, 5), 6);
    EXPECT_EQ(mark(0), Qt::PartiallyChecked);
    EXPECT_EQ(mark(6), Qt::PartiallyChecked);
    EXPECT_EQ(mark(3), Qt::Unchecked);
    // A label that doesn't exist is passed over.
    EXPECT_EQ(tick(0, 99), 0);
}

TEST(PopupMenus, TitlesAreInsertedInOrderAndAWrongIndexSelectsTheFirst)
{
    QComboBox button;
    for (const char *title : {"c", "a", "b", "B"})
        addItemWithTitleAndSort(&button, title);
    // Capitals come first, so the order is B, a, b, c: index 2 is "b", and 7 falls back to "B".
    safeSelectItemAtIndex(&button, 2);
    EXPECT_EQ(button.currentText(), "b");
    safeSelectItemAtIndex(&button, 7);
    EXPECT_EQ(button.currentText(), "B");
}
