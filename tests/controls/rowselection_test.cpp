#include "controls/models/rowselection.h"

#include <gmock/gmock.h>
#include <random>

using testing::ElementsAre;

TEST(RowSelection, IgnoresRowsThatDoNotExist)
{
    RowSelection selection(3);
    EXPECT_FALSE(selection.set(-1, true));
    EXPECT_FALSE(selection.set(3, true));
    EXPECT_EQ(selection.first(), -1);
    EXPECT_EQ(selection.last(), -1);
    EXPECT_TRUE(selection.setRange(900, 1, true));
    EXPECT_THAT(selection.rows(), ElementsAre(1, 2));
    EXPECT_FALSE(selection.contains(3));
}

TEST(RowSelection, SaysWhetherAnythingChanged)
{
    RowSelection selection(100);
    EXPECT_FALSE(selection.clear());
    EXPECT_TRUE(selection.selectOnly(70));
    EXPECT_FALSE(selection.selectOnly(70));
    EXPECT_TRUE(selection.selectOnly(71));
    EXPECT_TRUE(selection.selectAll());
    EXPECT_FALSE(selection.selectAll());
    EXPECT_TRUE(selection.selectOnly(71));
}

TEST(RowSelection, TheAnchorFollowsItsRow)
{
    RowSelection selection(10);
    selection.setAnchor(5);
    selection.insertRows(5, 2);
    EXPECT_EQ(selection.anchor(), 7);
    selection.removeRows(0, 1);
    selection.removeRows(7, 1);
    EXPECT_EQ(selection.anchor(), 6);
    selection.moveRow(6, 1);
    EXPECT_EQ(selection.anchor(), 1);
    selection.removeRows(0, 2);
    EXPECT_EQ(selection.anchor(), -1);
}

TEST(RowSelection, AgreesWithAPlainListThroughRandomEdits)
{
    std::mt19937 random(1);
    std::vector<char> plain(300);
    RowSelection selection(300);
    for (int step = 0; step < 3000; ++step) {
        const int size = int(plain.size());
        const int a = int(random() % size), b = int(random() % size);
        const int low = std::min(a, b), high = std::max(a, b);
        switch (random() % 5) {
        case 0:
            selection.setRange(a, b, step % 2);
            std::fill(plain.begin() + low, plain.begin() + high + 1, step % 2);
            break;
        case 1:
            selection.invert();
            for (char &selected : plain)
                selected = !selected;
            break;
        case 2:
            selection.insertRows(a, b % 150);
            plain.insert(plain.begin() + a, b % 150, false);
            break;
        case 3:
            if (size > 200) {
                selection.removeRows(low, (high - low) / 2);
                plain.erase(plain.begin() + low, plain.begin() + low + (high - low) / 2);
            }
            break;
        default:
            selection.moveRow(high, low);
            std::rotate(plain.begin() + low, plain.begin() + high, plain.begin() + high + 1);
        }
        std::vector<int> expected;
        for (size_t row = 0; row < plain.size(); ++row) {
            if (plain[row])
                expected.push_back(int(row));
        }
        ASSERT_EQ(selection.rows(), expected) << step;
        ASSERT_EQ(selection.count(), int(expected.size()));
        ASSERT_EQ(selection.last(), expected.empty() ? -1 : expected.back());
        RowSelection again;
        again.reset(int(plain.size()), [&](int row) { return plain[row]; });
        ASSERT_TRUE(again == selection);
    }
}
