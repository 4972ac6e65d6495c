/*
 * Checks the item model against a made-up tree by turning both into text and comparing the two.
 * One helper walks the model through its public calls; the other builds the same outline from the
 * entries alone. A test changes the entries and then tells the model, or leaves it untold to see
 * what it has kept. The long random test repeats such steps and also follows a persistent index,
 * which has to stay with its item.
 */
#include "browser/views/listmodel.h"
#include "madeuptree.h"

#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace {

constexpr quint32 nowhere = 0xFFFFFFFF; // the parent of deleted items

// Returns "a(b c) d" for the folder a, with b and c in it, and d.
QString outlineOf(const VXItemModel &model, const QModelIndex &parent = {})
{
    QStringList rows;
    for (int row = 0; row < model.rowCount(parent); ++row) {
        const QModelIndex index = model.index(row, 0, parent);
        // The brackets come from hasChildren, not from the number of rows, so an empty folder a
        // reads "a()", as in expectedOutline. Walking down also makes the model read folders it
        // has not read yet.
        rows << index.data().toString()
                + (model.hasChildren(index) ? '(' + outlineOf(model, index) + ')' : "");
    }
    return rows.join(' ');
}

// The same text, but made from the entries without the model.
QString expectedOutline(const MadeUpTree &tree, quint32 parent, bool ascending, const QString &hidden)
{
    QStringList rows;
    for (const auto &[id, entry] : tree.entries) {
        if (id != MadeUpTree::top && entry.parent == parent
            && (hidden.isEmpty() || !entry.name.contains(hidden)))
            rows << entry.name
                    + (entry.isFolder ? '(' + expectedOutline(tree, id, ascending, hidden) + ')' : "");
    }
    // Whole rows are compared, brackets included. That gives the order of the names only if they
    // differ before a bracket, as the names in the random test do.
    rows.sort();
    if (!ascending)
        std::ranges::reverse(rows);
    return rows.join(' ');
}

// U+202E makes the text after it run from right to left, so unchanged this name would look like
// "Holidaypotksed.jpg".
TEST(ItemModel, NamesShowCharactersThatReverseText)
{
    MadeUpTree tree;
    tree.add("Holiday\u202Egpj.desktop");
    tree.show();
    EXPECT_EQ(outlineOf(tree.model), "Holiday[U+202E]gpj.desktop");
}

TEST(ItemModel, ReadsAFolderOnlyWhenItsRowsAreNeededAndAgainAfterClosing)
{
    MadeUpTree tree;
    const quint32 folder = tree.add("folder/");
    tree.add("file");
    tree.add("inside", folder);
    tree.show();
    EXPECT_TRUE(tree.model.hasChildren(tree.indexOf("folder")));
    EXPECT_TRUE(tree.indexOf("file").flags() & Qt::ItemNeverHasChildren);
    // One read so far, for the top: hasChildren and flags have to answer without reading the
    // folder.
    EXPECT_EQ(tree.foldersRead, 1);

    tree.check();
    EXPECT_EQ(outlineOf(tree.model), "file folder(inside)");
    // The model is not told of this entry, so its rows stay as they were read. Closing the folder
    // drops them, and the next walk reads both children.
    tree.add("another", folder);
    EXPECT_EQ(outlineOf(tree.model), "file folder(inside)");
    const QPersistentModelIndex inside = tree.indexOf("inside");
    tree.model.close(tree.indexOf("folder"));
    EXPECT_FALSE(inside.isValid());
    EXPECT_EQ(outlineOf(tree.model), "file folder(another inside)");
}

TEST(ItemModel, LeavesTheChildrenOfItsRootUnfiltered)
{
    MadeUpTree tree;
    for (const char *name : {"cx", "b", "ax"})
        tree.add(name);
    tree.check();
    tree.hideNamesWith("x");
    tree.show();
    tree.model.addItem(*tree.item(tree.add("dx")));
    tree.model.removeItem(tree.token(tree.id("cx")));
    EXPECT_EQ(outlineOf(tree.model), "b");
    // Three children, less cx and plus dx, make three, though only b is shown. A hidden item
    // missing here could not come back with the filter cleared.
    EXPECT_EQ(tree.model.root()->subNodes().size(), 3);
    tree.hideNamesWith({});
    EXPECT_EQ(outlineOf(tree.model), "ax b dx");
}

TEST(ItemModel, ShowsNewChildrenAtTheEndUntilItMaySort)
{
    MadeUpTree tree;
    tree.add("m");
    tree.check();
    tree.hideNamesWith("x");
    tree.show();
    const ItemRef root = tree.model.root();
    root->setSubNodes(root->subNodes()
        << tree.item(tree.add("z")) << tree.item(tree.add("ax")) << tree.item(tree.add("a")));
    // Finds the children that setSubNodes added. With false they follow m in the order of the
    // list, z before a; with true all rows are sorted.
    tree.model.appendNewChildren(false);
    EXPECT_EQ(outlineOf(tree.model), "m z a");
    root->setSubNodes(root->subNodes() << tree.item(tree.add("b")));
    tree.model.appendNewChildren(true);
    EXPECT_EQ(outlineOf(tree.model), "a b m z");
}

TEST(ItemModel, AgreesWithItsItemsThroughAnyChangesWithoutAReset)
{
    MadeUpTree tree;
    QRandomGenerator random(7);
    int made = 0;
    // Three random digits and a counter of four make names unique and equally long, such as
    // "0420007", so plain text order will do.
    const auto newName = [&] { return QString::asprintf("%03d%04d", random.bounded(1000), ++made); };
    // Gives 1 to size - 1, which needs ids without gaps, so a deleted item has to keep its entry.
    const auto anyItem = [&] { return quint32(random.bounded(1, int(tree.entries.size()))); };
    const auto anyFolderBefore = [&](quint32 limit) { // so that no folder ends up inside itself
        quint32 id = random.bounded(limit);
        while (!tree.entries[id].isFolder)
            --id;
        return id;
    };
    const auto addOne = [&] {
        return tree.add(
            newName() + (random.bounded(4) ? "" : "/"), anyFolderBefore(quint32(tree.entries.size())));
    };
    for (int i = 0; i < 40; ++i)
        addOne();
    tree.show();
    tree.check();
    // A reset would make the persistent indexes invalid, and the check of watchedRow would then be
    // skipped unnoticed.
    const QSignalSpy resets(&tree.model, &QAbstractItemModel::modelReset);
    bool ascending = true;
    QString hidden;

    for (int step = 0; step < 300; ++step) {
        const quint32 watched = anyItem(), id = anyItem();
        const QPersistentModelIndex watchedRow = tree.model.indexOf(tree.token(watched));
        const int kind = random.bounded(8);
        if (kind == 0) {
            tree.entries[id].parent = nowhere;
            tree.model.removeItem(tree.token(id));
        } else if (kind == 1) {
            // A deleted item can come back here. The chosen folder may itself be deleted, and then
            // the item has to vanish.
            tree.entries[id].parent = anyFolderBefore(id);
            tree.model.moveItem(*tree.item(id));
        } else if (kind == 2) {
            tree.entries[id].name = newName();
            tree.entries[watched].name = newName();
            // Both ids may be the same, so the list can name one item twice. The filter is applied
            // again because a new name may match where the old one did not.
            tree.model.placeAgain({tree.token(id), tree.token(watched)});
            tree.hideNamesWith(hidden);
        } else if (kind == 3) {
            tree.model.setOrder({{"name", ascending = !ascending}});
        } else if (kind == 4) {
            // The counter stays below 1000 here, so each name contains a 0, and a filter of "0"
            // would hide every row.
            tree.hideNamesWith(
                hidden = random.bounded(2) ? QString::number(random.bounded(1, 10)) : QString());
        } else if (kind == 5) {
            addOne();
            tree.model.root()->removeSubNodes();
            tree.model.reload();
        } else {
            tree.model.addItem(*tree.item(addOne()));
        }
        ASSERT_EQ(outlineOf(tree.model), expectedOutline(tree, MadeUpTree::top, ascending, hidden)) << step;
        if (watchedRow.isValid()) {
            ASSERT_EQ(watchedRow, tree.model.indexOf(tree.token(watched))) << step;
        }
    }
    EXPECT_TRUE(resets.isEmpty());
}

TEST(ItemModel, ChangesAtOnceAfterAScreenReaderHasReadAllCells)
{
    MadeUpTree tree;
    tree.addNumbered(300);
    ListModel model;
    model.setRoot(tree.item(MadeUpTree::top));
    QElapsedTimer time;
    time.start();
    std::vector<QPersistentModelIndex> cells;
    for (int row = 0; row < model.rowCount(); ++row) {
        for (int column = 0; column < model.columnCount(); ++column)
            cells.emplace_back(model.index(row, column));
    }
    // Row 0 goes to 299, and then to 300 when "z" comes in above it. Each change has to carry
    // along 300 persistent indexes per column. The time includes clearing them, as each one signs
    // off from the model.
    model.setOrder({{"name", false}});
    EXPECT_EQ(cells.front(), model.index(299, 0));
    model.addItem(*tree.item(tree.add("z")));
    EXPECT_EQ(cells.front(), model.index(300, 0));
    cells.clear();
    EXPECT_LT(time.elapsed(), 5000);
}

}
