/*
 * Presents the root, groups and files of a FileTree as catalog items. Methods find the tree by the
 * class of the item and pass on its token, so names, labels and paths come from the tree's current
 * state instead of copies here. Changes take the same way, and the tree does the work on disk. If
 * a class has no tree, the results are empty or Result::Failed. The root has ID 0 and gets its
 * name and description from VextalItem.
 */
#include "catalog/filetrees/filetreeitem.h"

#include "catalog/filetrees/filetree.h"
#include "catalog/filetrees/filetrees.texts.h"
#include "core/base/format.h"

namespace {

bool isGroup(const VextalItem &item)
{
    return item.isAlbumGroup() || item.isSmartFolderGroup();
}

bool expands(quint32 itemClass)
{
    const FileTree *tree = FileTree::of(itemClass);
    // Groups can always be expanded, but files only if their kind allows it.
    return tree && (itemClass != tree->kind().fileClass || tree->kind().filesExpand);
}

}

FileTreeItem::FileTreeItem(const pmrToken &token, const ItemRef &parent)
    : VextalItem(token, parent, false)
{
    setCanExpand(expands(token.theClass));
}

QString FileTreeItem::name() const
{
    const FileTree *tree = FileTree::of(itemClass());
    return isRoot() || !tree ? VextalItem::name() : tree->name(token());
}

QString FileTreeItem::description() const
{
    const char *kind = isAlbum() ? "Album"
        : isAlbumGroup()         ? "Album Group"
        : isSmartFolder()        ? "Smart Folder"
                                 : "Smart Folder Group";
    return isRoot() ? VextalItem::description() : formatText("%@ ID: %i  %@", {kind, itemID(), name()});
}

QString FileTreeItem::iconName() const
{
    const FileTree *tree = FileTree::of(itemClass());
    if (!tree || isRoot())
        return {};
    return isGroup(*this) ? tree->kind().groupIcon : tree->kind().fileIcon;
}

QString FileTreeItem::objectInfoString() const
{
    FileTree *tree = FileTree::of(itemClass());
    const std::optional<int> count = tree ? tree->badge(token()) : std::nullopt;
    // No count gives no text, whereas a count of 0 is still shown.
    if (!count)
        return {};
    return *count == 1 ? Text::OneItemInside() : Text::ItemsInside(*count);
}

pmrToken FileTreeItem::parentToken() const
{
    const FileTree *tree = FileTree::of(itemClass());
    return tree ? tree->parent(token()) : pmrToken();
}

QString FileTreeItem::currentPath(bool, int *error) const
{
    const FileTree *tree = FileTree::of(itemClass());
    // There is never an error here, so callers recognize a missing tree by the null path.
    if (error)
        *error = Result::Ok;
    return tree ? tree->path(token()) : QString();
}

int FileTreeItem::currentLabelIndex() const
{
    const FileTree *tree = FileTree::of(itemClass());
    const std::optional<FileTree::Entry> entry = tree ? tree->find(token()) : std::nullopt;
    return entry ? entry->label : 0;
}

bool FileTreeItem::allowsLabel() const
{
    return !isRoot() && !isGroup(*this);
}

Result FileTreeItem::renameTo(const QString &name, bool)
{
    FileTree *tree = FileTree::of(itemClass());
    return tree ? tree->rename(token(), name) : Result(Result::Failed);
}

Result FileTreeItem::storeLabel(int label) const
{
    FileTree *tree = FileTree::of(itemClass());
    // The root and groups are refused before the tree is asked, because labels are stored inside
    // files.
    return tree && allowsLabel() ? tree->setLabel(token(), label) : Result(Result::Failed);
}

Result FileTreeItem::pleaseDelete(TrashedItem *trashed)
{
    FileTree *tree = FileTree::of(itemClass());
    return tree ? tree->remove(token(), trashed) : Result(Result::Failed);
}

std::optional<ItemList> FileTreeItem::loadSubNodes()
{
    FileTree *tree = FileTree::of(itemClass());
    const ItemRef self = shared_from_this();
    // Nothing is returned instead of an empty list, which would mean that the item has no
    // contents.
    if (!tree)
        return {};
    // A file lists the items it refers to; the root and groups list their groups and files.
    return itemClass() == tree->kind().fileClass ? tree->itemsIn(self) : tree->children(self);
}
