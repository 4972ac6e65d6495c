/*
 * Tests a tree of catalog items that mirrors a folder of small tagged text files. Lists supplies
 * the folder, and the fixture writes files behind the tree's back or changes them through it.
 * load() builds the items anew, whereas refresh() compares them with the disk, keeps the ones it
 * recognizes and announces the differences. Tests therefore hold on to items across changes and
 * check their names, parents and paths, the bytes on disk and the announcements heard.
 */
#include "catalog/filetrees/filetree.h"

#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/items.texts.h"

#include <QDir>
#include <gmock/gmock.h>

namespace {

// The tags must match the texts written by the tests: a file's label is read directly inside
// <List>, while <item> begins content whose own labels do not count.
const FileTreeKind listKind = {.rootClass = ItemClass::SmartFoldersRoot,
    .groupClass = ItemClass::SmartFolderGroup,
    .fileClass = ItemClass::SmartFolder,
    .extension = "list",
    .values = {.rootTag = "List", .contentTag = "item"},
    .groupIcon = "Group",
    .fileIcon = "List",
    .newFile = Text::FoundItems,
    .filesExpand = false};

class Lists : public FileTree {
public:
    explicit Lists(QString folder)
        : FileTree(listKind)
        , m_folder(std::move(folder))
    {
    }

private:
    // The null string reports that the folder could not be created, for example because a file has
    // taken its name.
    QString baseFolder(bool create) override
    {
        return !create || QDir().mkpath(m_folder) ? m_folder : QString();
    }

    const QString m_folder;
};

class FileTrees : public testing::Test {
protected:
    void write(const QString &name, const QByteArray &text = "<List>\n</List>\n") const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }
    QByteArray read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    QString path(const QString &name) const { return library.path("Lists/" + name); }
    ItemRef root() const { return VextalItem::itemCreateMetaItem(ItemClass::SmartFoldersRoot); }
    ItemRef at(const QString &name) const
    {
        return root()->findItemByName(name, ItemClass::SmartFoldersRoot);
    }
    ItemRef add(const QString &name, const ItemRef &group = {})
    {
        pmrToken added;
        EXPECT_EQ(lists.addFile(name, "<List>\n</List>\n", group ? group->itemID() : 0, &added), 0);
        return VextalItem::itemWithPMRToken(added);
    }
    ItemRef addGroup(const QString &name, const ItemRef &group = {})
    {
        pmrToken added;
        EXPECT_EQ(lists.addGroup(name, group ? group->itemID() : 0, &added), 0);
        return VextalItem::itemWithPMRToken(added);
    }

    // Must stay declared before the tree, whose initializer asks it for a path; members are
    // initialized in the order of their declaration.
    SampleLibrary library;
    Lists lists{library.path("Lists")};
};

}

TEST_F(FileTrees, ShowTheContentsOfTheFolder)
{
    // The label 3 belongs to the list, the 4 to an item in it. In b9 only an item has a label, so
    // that file must show 0. Neither text has its closing tag, yet both must be read.
    write("b10.list", "<List>\n<labelIndex>3</labelIndex>\n<item>\n<labelIndex>4</labelIndex>\n");
    write("b9.LIST", "<List>\n<item>\n<labelIndex>4</labelIndex>\n");
    write("Inner/What: ever.list");
    write(".hidden.list");
    write("other.txt");
    QFile::link(path("b9.LIST"), path("link.list"));
    // This link leads back to the folder that contains it, so following it would never end.
    QFile::link(path(""), path("ring"));
    lists.load();

    const ItemList top = root()->subNodes();
    // Numbers in names are compared by value, which puts b9 before b10, and the suffix is
    // recognized in capitals as well. Hidden files, links and other suffixes are left out.
    EXPECT_EQ(namesOf(top), QStringList({"b9", "b10", "Inner"}));
    EXPECT_EQ(top[0]->currentLabelIndex(), 0);
    EXPECT_EQ(top[1]->currentLabelIndex(), 3);
    EXPECT_GT(top[0]->itemID(), 0u);
    const ItemRef inner = top[2]->subNodes().value(0);
    ASSERT_TRUE(inner);
    // A colon in the file name is shown as a slash, while the path keeps the name as it is on
    // disk.
    EXPECT_EQ(inner->name(), "What/ ever");
    EXPECT_EQ(inner->parentToken(), top[2]->token());
    EXPECT_EQ(top[2]->parentToken(), root()->token());
    EXPECT_EQ(inner->currentPath(false), path("Inner/What: ever.list"));
    EXPECT_FALSE(inner->canExpand());

    // Loading again replaces the items. The old reference must then find nothing, which would fail
    // if a new item were given its ID.
    lists.load();
    EXPECT_TRUE(inner->name().isNull()) << "an ID was reused";
}

TEST_F(FileTrees, NamesCannotLeaveTheFolderOrHideAFile)
{
    lists.load();
    // A leading dot becomes a hyphen and each slash a colon, so "../../x" turns into "-.:..:x" and
    // stays in the folder. Blank names get the default one. The order of the rows matters, as a
    // name already taken by an earlier row gets a number.
    constexpr std::pair<const char *, const char *> names[] = {
        {"..", "-..list"},
        {".", "-.list"},
        {"", "Found items.list"},
        {" \n", "Found items 1.list"},
        {"../../x", "-.:..:x.list"},
        {".x", "-x.list"},
        {"Mine", "Mine.list"},
        {"Mine", "Mine 1.list"},
        {"a/b", "a:b.list"},
    };
    for (const auto &[name, fileName] : names) {
        const QString path = add(name)->currentPath(false);
        EXPECT_EQ(path, this->path(fileName)) << name;
        EXPECT_TRUE(QFile::exists(path)) << name;
    }
    // 300 of these letters are 600 bytes in UTF-8, more than the 255 that common file systems
    // allow for a name, so the name has to be shortened.
    EXPECT_TRUE(QFile::exists(add(QString(300, u'\u00e4'))->currentPath(false)));
}

TEST_F(FileTrees, ChangeFilesOnDiskAndAnnounceIt)
{
    lists.load();
    const ItemRef file = add("one"), group = addGroup("Group"), inner = addGroup("Inner", group);
    // Created after the additions, so that these are not among the announcements compared below.
    Announcements heard;
    const QString fileToken = " cSMT " + QString::number(file->itemID());

    EXPECT_EQ(file->renameTo("two"), 0);
    EXPECT_TRUE(QFile::exists(path("two.list")));
    EXPECT_EQ(lists.move(file->token(), inner->itemID()), 0);
    EXPECT_TRUE(QFile::exists(path("Group/Inner/two.list")));
    EXPECT_EQ(file->setLabelIndex(7), 0);
    EXPECT_EQ(read("Group/Inner/two.list"), "<List>\n<labelIndex>7</labelIndex>\n</List>\n");
    // The leading digit tells the change: 3 for a new name, 5 for a new parent and 9 for a label.
    EXPECT_EQ(heard.taken(), QStringList({"3" + fileToken, "5" + fileToken, "9" + fileToken}));
    // Label 0 means none, so its line is removed instead of being written with a zero.
    EXPECT_EQ(file->setLabelIndex(0), 0);
    EXPECT_EQ(read("Group/Inner/two.list"), "<List>\n</List>\n");

    // A group can move neither into its own descendant nor into itself, nor to the top level (0),
    // where it already is.
    EXPECT_FALSE(lists.canMove(group->token(), inner->itemID()));
    EXPECT_FALSE(lists.canMove(group->token(), group->itemID()));
    EXPECT_FALSE(lists.canMove(group->token(), 0));

    // This puts a second "two" at the top level, so that the move back fails on the name and must
    // leave the item with its old parent.
    add("two");
    EXPECT_EQ(lists.move(file->token(), 0), Result::FileExistsAlready);
    EXPECT_EQ(file->parentToken(), inner->token());
    EXPECT_EQ(file->renameTo(" "), Result::Failed);

    heard.taken();
    EXPECT_EQ(group->pleaseDelete(), 0);
    // Deleting a group announces the group alone, although the items inside it vanish as well.
    EXPECT_EQ(heard.taken(), QStringList("4 cSMg " + QString::number(group->itemID())));
    EXPECT_FALSE(QFile::exists(path("Group")));
    EXPECT_TRUE(file->name().isNull());
}

TEST_F(FileTrees, FollowOtherComputersAndKeepUnreadableFiles)
{
    write("stays.list");
    write("goes.list");
    lists.load();
    const ItemRef stays = at("stays");
    Announcements heard;
    QFile::remove(path("goes.list"));
    write("stays.list", "<List>\n<labelIndex>5</labelIndex>\n<more>\n</List>\n");
    write("Group/comes.list", "<List>\n<new>\n</List>\n");
    lists.refresh();
    // One file was removed, one relabeled, and a group with a file in it has appeared: four
    // changes.
    EXPECT_EQ(heard.taken().size(), 4);
    EXPECT_EQ(namesOf(root()->subNodes()), QStringList({"Group", "stays"}));
    EXPECT_EQ(stays->currentLabelIndex(), 5);
    lists.refresh();
    EXPECT_TRUE(heard.taken().isEmpty());

    // The tree is not refreshed here, so setting the label must start from the text now on disk.
    // Otherwise the old text would overwrite the <newer> line.
    write("stays.list", "<List>\n<labelIndex>6</labelIndex>\n<newer>\n</List>\n");
    EXPECT_EQ(stays->setLabelIndex(2), 0);
    EXPECT_EQ(read("stays.list"), "<List>\n<labelIndex>2</labelIndex>\n<newer>\n</List>\n");
    write("stays.list", "no list at all");
    // Without the root tag there is no place for a label, so the change must fail and leave the
    // foreign text untouched.
    EXPECT_NE(stays->setLabelIndex(3), 0);
    EXPECT_EQ(read("stays.list"), "no list at all");
}

TEST_F(FileTrees, ItemsThatSomebodyElseRenamesOrMovesStayTheSame)
{
    write("trip.list", "<List>\n<labelIndex>5</labelIndex>\n</List>\n");
    write("other.list");
    write("Group/inner.list", "<List>\n<labelIndex>6</labelIndex>\n</List>\n\n");
    lists.load();
    const ItemRef trip = at("trip"), group = at("Group"), inner = group->subNodes().value(0);
    Announcements heard;
    const auto move = [&](const char *from, const char *to) {
        EXPECT_TRUE(QFile::rename(path(from), path(to)));
        lists.refresh();
    };
    move("trip.list", "Journey.list");
    EXPECT_EQ(trip->name(), "Journey");
    move("Group", "All");
    EXPECT_EQ(group->name(), "All");
    EXPECT_EQ(inner->currentPath(false), path("All/inner.list"));
    move("Journey.list", "All/Journey.list");
    EXPECT_EQ(trip->parentToken(), group->token());
    move("All/inner.list", "inner.list");
    EXPECT_EQ(inner->parentToken(), root()->token());
    const QString ids[] = {" cSMT " + QString::number(trip->itemID()),
        " cSMg " + QString::number(group->itemID()), " cSMT " + QString::number(inner->itemID())};
    // The group's new name is announced once, with nothing for the file inside it, whose path
    // changed only through its parent.
    EXPECT_EQ(heard.taken(), QStringList({"3" + ids[0], "3" + ids[1], "5" + ids[0], "5" + ids[2]}));

    const ItemRef other = at("other");
    // The two files swap names by way of "x", and the tree is refreshed only after the last step.
    // Matching by name would therefore mix up the two items.
    EXPECT_TRUE(QFile::rename(path("inner.list"), path("x"))
        && QFile::rename(path("other.list"), path("inner.list")));
    move("x", "other.list");
    EXPECT_EQ(inner->name(), "other");
    EXPECT_EQ(other->name(), "inner");

    // The copy has the same text as its source, so equal content must not be enough to take over
    // the item.
    EXPECT_TRUE(QFile::copy(path("other.list"), path("copy.list")));
    lists.refresh();
    EXPECT_EQ(inner->name(), "other");
    EXPECT_EQ(namesOf(root()->subNodes()), QStringList({"All", "copy", "inner", "other"}));
}

TEST_F(FileTrees, RenamedItemsStayTheSameIfNewOnesGetTheirOldNames)
{
    write("b.list", "<List>\n<old>\n</List>\n");
    write("Group/other.list");
    lists.load();
    const ItemRef item = at("b");
    // Each round renames the item's file and puts a new file under the old name before the single
    // refresh. The item must follow its file and not stay with the name.
    QString before = "b.list";
    // The first is listed after the old name, the second before it.
    for (const QString name : {"c.list", "a.list", "Group/a.list", "d.list"}) {
        EXPECT_TRUE(QFile::rename(path(before), path(name)));
        write(before, "<List>\n<new>\n</List>\n");
        lists.refresh();
        EXPECT_EQ(item->currentPath(false), path(name));
        before = name;
    }
    EXPECT_EQ(namesOf(root()->subNodes()), QStringList({"a", "b", "c", "d", "Group"}));
}

TEST_F(FileTrees, CanBeChangedOnceTheirDiskIsBackAfterAddingFailed)
{
    write("one.list");
    lists.load();
    const ItemRef file = at("one");
    QDir disk(library.path(""));
    QFile obstacle(library.path("Lists"));
    // The folder must be moved away first, as the obstacle takes its name. With a file in that
    // place mkpath fails, and adding has no folder to work in.
    ASSERT_TRUE(disk.rename("Lists", "Away") && obstacle.open(QFile::WriteOnly));
    pmrToken added;
    EXPECT_NE(lists.addFile("two", "<List>\n</List>\n", 0, &added), 0);
    EXPECT_NE(lists.addGroup("Group", 0, &added), 0);

    ASSERT_TRUE(obstacle.remove() && disk.rename("Away", "Lists"));
    // The failed additions must not have dropped the items already loaded, nor the tree's
    // knowledge of its folder.
    EXPECT_EQ(file->setLabelIndex(3), 0);
    EXPECT_EQ(read("one.list"), "<List>\n<labelIndex>3</labelIndex>\n</List>\n");
}
