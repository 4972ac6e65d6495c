/*
 * Builds an index from short lists of items and prints it as nested text to compare with what each
 * case expects. The parameterised test then asks the index for the parent of each listed item and
 * looks the item up among that parent's children.
 */
#include "catalog/contents/childrenindex.h"

#include "catalog/records/itemrecord.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {
struct Item {
    quint32 id;
    quint32 parent;
    bool folder = true;
};

dynArray itemsOf(const std::vector<Item> &list)
{
    dynArray items;
    memNewDynArrayOf<ItemRecord>(items);
    for (const Item &item : list) {
        ItemRecord record;
        record.id = item.id;
        record.parent = item.parent;
        record.flags = item.folder ? quint32(ItemFlag::Folder) : 0;
        memAppendItem(items, &record);
    }
    return items;
}

// Returns text such as "1(2(3) 4)", with each item once and its children in parentheses.
QByteArray tree(const ChildrenIndex &index, quint32 folder = 0)
{
    QByteArray text;
    for (quint32 id : index.children(folder)) {
        // This recursion ends only if the index itself holds no ring of folders.
        const QByteArray inside = tree(index, id);
        text += (text.isEmpty() ? "" : " ") + QByteArray::number(id);
        if (!inside.isEmpty())
            text += '(' + inside + ')';
    }
    return text;
}

struct Case {
    const char *name;
    std::vector<Item> items;
    const char *tree;
};
class ChildrenIndexShows : public testing::TestWithParam<Case> { };
// In the ring, 2 lies in 4, 4 in 3 and 3 in 2. The expected text cuts it at 3, which moves to the
// top level, while 5 and 6 keep their places.
INSTANTIATE_TEST_SUITE_P(, ChildrenIndexShows,
    testing::Values(Case{"Nothing", {}, ""},
        Case{"Folders", {{1, 0}, {2, 1}, {3, 2, false}, {4, 1, false}, {9, 0, false}}, "1(2(3) 4) 9"},
        Case{"ParentsBehindTheirChildren", {{1, 5}, {2, 1, false}, {5, 0}}, "5(1(2))"},
        Case{"WhatHasLostItsFolder", {{1, 0}, {2, 7}, {3, 2, false}}, "1 2(3)"},
        Case{"WhatLiesInAFile", {{1, 0, false}, {2, 1, false}}, "1 2"},
        Case{"WhatLiesInItself", {{1, 1}, {2, 1, false}}, "1(2)"},
        Case{"ARingOfFolders", {{2, 4}, {3, 2}, {4, 3}, {5, 3, false}, {6, 2, false}}, "3(4(2(6)) 5)"}),
    [](const auto &info) { return info.param.name; });
}

TEST_P(ChildrenIndexShows, EveryItemOnce)
{
    const ChildrenIndex index(itemsOf(GetParam().items));
    EXPECT_EQ(tree(index), GetParam().tree);
    for (const Item &item : GetParam().items) {
        const quint32 folder = index.parent(item.id, item.parent);
        // A binary search finds IDs only in ascending order, so this also checks the sorting.
        EXPECT_TRUE(std::ranges::binary_search(index.children(folder), item.id));
    }
    EXPECT_TRUE(index.children(12345).empty());
}
