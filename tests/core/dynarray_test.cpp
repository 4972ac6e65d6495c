/*
 * Exercises the dynamic array functions: lookup by id, error results, copying, insertion, sorting,
 * byte storage, reading from several threads and the comparison of two arrays. arrayOf builds
 * small arrays of Items from a list of ids, and idsOf turns an array back into ids, so an
 * expectation can be written as a plain list. The larger tests append their items in a loop and
 * compare counts, sums or reported ids instead.
 */
#include "core/base/results.h"
#include "core/stores/dynarray.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <limits>
#include <thread>

namespace {
// The array functions are never told where the id is, so it has to stay the first member.
struct Item {
    quint32 id;
    quint32 value;
};

// Items keep the order of the list. Lookups that rely on sorted ids therefore need an ascending
// list. The value is ten times the id, so id 4 carries 40.
dynArray arrayOf(std::initializer_list<quint32> ids)
{
    dynArray array;
    memNewDynArrayOf<Item>(array);
    for (const quint32 id : ids) {
        const Item item = {id, id * 10};
        memAppendItem(array, &item);
    }
    return array;
}

std::vector<quint32> idsOf(const dynArray &array)
{
    std::vector<quint32> ids;
    for (quint64 i = 0; i < memGetItemCount(array); ++i)
        ids.push_back(memGetItemID(array, i));
    return ids;
}
}

TEST(DynArray, FindsItemsByID)
{
    const dynArray array = arrayOf({1, 2, 4, 5, 90, 0xFFFFFFFE});
    const struct {
        quint32 id;
        int result;
        // For a missing id this is the index of the last item with a smaller id, or 0 if there is
        // none: 3 gives 1, where id 2 is, and 91 gives 4, where id 90 is.
        quint64 index;
    } cases[] = {
        {1, 0, 0},
        {4, 0, 2},
        {90, 0, 4},
        {0xFFFFFFFE, 0, 5},
        {0, Result::NotFound, 0},
        {3, Result::NotFound, 1},
        {91, Result::NotFound, 4},
        {0xFFFFFFFF, Result::NotFound, 5},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.id);
        quint64 index = 99;
        // Starts as something other than null, so the checks below notice if a failed lookup
        // doesn't clear the pointer.
        const void *item = &array;
        EXPECT_EQ(memGetItemIndexFromID(array, c.id, &index), c.result);
        EXPECT_EQ(index, c.index);
        EXPECT_EQ(memGetItemBySortedID(array, c.id, &item), c.result);
        EXPECT_EQ(item, c.result == 0 ? memItem<Item>(array, c.index) : nullptr);
        EXPECT_EQ(memGetItemByUnsortedID(array, c.id, &item), c.result);
        EXPECT_EQ(item, c.result == 0 ? memItem<Item>(array, c.index) : nullptr);
    }
}

TEST(DynArray, AnEmptyOneReturnsErrors)
{
    dynArray array = arrayOf({});
    quint64 index = 99;
    EXPECT_EQ(memGetItemIndexFromID(array, 1, &index), Result::Failed);
    // Unlike a lookup that finds nothing among existing items, one in an empty array leaves the
    // index alone.
    EXPECT_EQ(index, 99u);
    EXPECT_EQ(memWalkDynArray(array, [](auto, auto) { return true; }), Result::Failed);
    EXPECT_EQ(memDeleteLastItem(array), Result::Failed);
    EXPECT_EQ(memDeleteOneItem(array, 0), Result::NotFound);
    EXPECT_EQ(memGetItemID(array, 0), 0xFFFFFFFF);
    EXPECT_TRUE(memSameData(array, 0, ""));
}

TEST(DynArray, RefusesImpossibleValues)
{
    dynArray array;
    EXPECT_EQ(memAppendItem(array, "item"), Result::BadParameter);
    EXPECT_EQ(memNewDynArray(array, 0, 5), Result::BadParameter);
    // The size in bytes exceeds 64 bits. Multiplied without a check, it would wrap round to 56
    // bytes, and the allocation would succeed with far too little memory.
    EXPECT_EQ(
        memNewDynArray(array, 36, std::numeric_limits<quint64>::max() / 36 + 2), Result::StoreOutOfMemory);
    EXPECT_FALSE(memValidDynArray(array));

    array = arrayOf({1, 2});
    const Item item = {3, 30};
    // Two items allow the positions 0 to 2 for an insertion, but only the indexes 0 and 1 for a
    // replacement.
    EXPECT_EQ(memInsertOneItem(array, 3, &item), Result::BadPosition);
    EXPECT_EQ(memSetItem(array, 2, &item), Result::NotFound);
    // There are two items, so room for one would lose the other.
    EXPECT_EQ(memResizeMemory(array, 1), Result::Failed);
    EXPECT_THAT(idsOf(array), testing::ElementsAre(1, 2));
}

TEST(DynArray, CopiesOnlyIntoArraysOfTheSameItemSize)
{
    const dynArray source = arrayOf({1, 2, 3});
    dynArray target = arrayOf({7});
    EXPECT_EQ(memCopyDynArray(source, target), 0);
    EXPECT_THAT(idsOf(target), testing::ElementsAre(1, 2, 3));

    dynArray other;
    memNewDynArray(other, 12, 5);
    EXPECT_EQ(memCopyDynArray(source, other), Result::Failed);
    // A refused copy doesn't leave the target as it was: it is no longer a valid array.
    EXPECT_FALSE(memValidDynArray(other));
}

// The inserted item lies in the memory of the array itself, which an insertion may move or
// reallocate. The item must survive that. Inserting at i / 2 hits the middle, so items have to be
// shifted in almost every round.
TEST(DynArray, CanInsertItsOwnItems)
{
    dynArray array = arrayOf({1});
    for (int i = 0; i < 20000; ++i) {
        const void *item = nullptr;
        ASSERT_EQ(memGetItemPtr(array, quint64(i) / 2, &item), 0);
        ASSERT_EQ(memInsertOneItem(array, quint64(i) / 2, item), 0);
    }
    const std::vector<quint32> ids = idsOf(array);
    EXPECT_EQ(std::count(ids.begin(), ids.end(), 1u), 20001);
}

// A comparison that says "less" for both orders can drive a sort past the ends of its data. No
// order is right then, so only the number of items is checked: 4 + 1000.
TEST(DynArray, SortsEvenIfTheComparisonContradictsItself)
{
    dynArray array = arrayOf({5, 3, 9, 1});
    const auto byID = [](const void *a, const void *b) {
        const quint32 first = static_cast<const Item *>(a)->id, second = static_cast<const Item *>(b)->id;
        return first < second ? -1 : first > second;
    };
    memQuickSort(array, byID);
    EXPECT_THAT(idsOf(array), testing::ElementsAre(1, 3, 5, 9));

    for (quint32 id = 0; id < 1000; ++id) {
        const Item item = {id, 0};
        memAppendItem(array, &item);
    }
    memQuickSort(array, [](const void *, const void *) { return -1; });
    EXPECT_EQ(memGetItemCount(array), 1004u);
}

TEST(DynArray, BytesAreContiguous)
{
    const QByteArray text(600'000, 'a');
    dynArray array;
    ASSERT_EQ(memNewDynArrayFromPointer(array, text.constData(), quint64(text.size())), 0);
    ASSERT_EQ(memAppendItem(array, "b"), 0);
    const void *bytes = nullptr;
    ASSERT_EQ(memGetItemPtr(array, 0, &bytes), 0);
    // Reads all bytes through the pointer to the first one, which works only if the appended byte
    // directly follows the other 600,000.
    EXPECT_EQ(QByteArray(static_cast<const char *>(bytes), 600'001), text + "b");
}

TEST(DynArray, ACopyNeverChangesWhileItIsRead)
{
    dynArray array = arrayOf({});
    for (quint32 id = 0; id < 50000; ++id) {
        const Item item = {id, 1};
        memAppendItem(array, &item);
    }
    std::vector<std::thread> readers;
    for (quint32 value = 1; value < 40; ++value) {
        // The copy is captured on this thread before the item is changed below. Reader 3 thus sees
        // the value 2 in the items 1000 and 2000 only and gets 50002, however late it runs.
        readers.emplace_back([copy = array, value] {
            quint64 sum = 0;
            memWalkDynArray(copy, [&](quint64, const void *item) {
                sum += static_cast<const Item *>(item)->value;
                return true;
            });
            EXPECT_EQ(sum, 50000 + value - 1);
        });
        const Item item = {value * 1000, 2};
        memSetItem(array, value * 1000, &item);
    }
    for (std::thread &reader : readers)
        reader.join();
}

TEST(DynArray, FindsDifferences)
{
    dynArray before = arrayOf({});
    for (quint32 id = 1; id <= 100000; ++id) {
        const Item item = {id, 1};
        memAppendItem(before, &item);
    }
    dynArray after = before;
    const Item changed = {500, 2}, added = {100001, 1};
    memSetItem(after, 499, &changed);
    // Moves all later items down by one. Ids are matched, not positions, or everything after 70000
    // would be reported as different.
    memDeleteOneItem(after, 69999);
    memAppendItem(after, &added);
    // Changed, removed and added items are reported in both directions, in the order of their ids.
    for (const auto &[a, b] : {std::pair(before, after), std::pair(after, before)}) {
        std::vector<quint32> ids;
        memWalkDifferences(a, b, [&](quint32 id) {
            ids.push_back(id);
            return true;
        });
        EXPECT_THAT(ids, testing::ElementsAre(500, 70000, 100001));
    }
}
