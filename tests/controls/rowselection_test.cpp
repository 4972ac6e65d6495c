/*
 * Checks that a row selection stays within its rows, reports real changes and gives the same
 * answers as a plain array. The first two tests pin down single calls at the edges. The last one
 * sends the same random edits to both and compares them after each step.
 */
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
    // The ends may come in either order and are cut to the rows that exist: with 3 rows, 900 to 1
    // selects rows 1 and 2.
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
    // Row 71 was selected already, but the other 99 rows lose their selection, which counts as a
    // change.
    EXPECT_TRUE(selection.selectOnly(71));
}

TEST(RowSelection, AgreesWithAPlainListThroughRandomEdits)
{
    std::mt19937 random(1);
    constexpr int size = 300;
    std::vector<char> plain(size);
    RowSelection selection(size);
    for (int step = 0; step < 3000; ++step) {
        const int a = int(random() % size), b = int(random() % size);
        const int low = std::min(a, b), high = std::max(a, b);
        if (random() % 5) {
            // The selection gets the ends unsorted on purpose, while std::fill needs them in order
            // and an end one past the last row. Odd steps select, even steps deselect.
            selection.setRange(a, b, step % 2);
            std::fill(plain.begin() + low, plain.begin() + high + 1, step % 2);
        } else {
            selection.invert();
            for (char &selected : plain)
                selected = !selected;
        }
        std::vector<int> expected;
        for (int row = 0; row < size; ++row) {
            if (plain[row])
                expected.push_back(row);
        }
        ASSERT_EQ(selection.rows(), expected) << step;
        ASSERT_EQ(selection.count(), int(expected.size()));
        ASSERT_EQ(selection.last(), expected.empty() ? -1 : expected.back());
        // Equality must depend on the selected rows alone, not on the edits that led to them, so a
        // selection built afresh from the array has to match.
        RowSelection again;
        again.reset(size, [&](int row) { return plain[row]; });
        ASSERT_TRUE(again == selection);
    }
}
