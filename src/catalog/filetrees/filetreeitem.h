/*
 * Lets the nodes of a file tree be shown, renamed, labeled and deleted through the interface of
 * VextalItem, while the tree itself keeps their data.
 */
#pragma once

#include "catalog/items/vextalitem.h"

// The root, a group or a file of a FileTree.
class FileTreeItem : public VextalItem {
public:
    FileTreeItem(const pmrToken &token, const ItemRef &parent);

    QString name() const override;
    QString description() const override;
    QString iconName() const override;
    QString objectInfoString() const override; // the number of items inside
    pmrToken parentToken() const override;
    QString currentPath(bool mount, int *error = nullptr) const override;
    int currentLabelIndex() const override;
    bool allowsLabel() const override;
    bool isEditable() const override { return !isRoot(); }
    bool canDelete() const override { return !isRoot(); }
    bool canRevealInFinder() const override { return true; }
    bool isOnlineNow() const override { return false; }

    using VextalItem::renameTo;
    // `renameFile` has no effect, since the name is the file name. Without the using declaration,
    // this override would hide the other overloads.
    Result renameTo(const QString &name, bool renameFile) override;
    Result pleaseDelete(TrashedItem *trashed = nullptr) override;

protected:
    std::optional<ItemList> loadSubNodes() override;
    Result storeLabel(int label) const override;

private:
    // IDs of groups and files must not be 0.
    bool isRoot() const { return itemID() == 0; }
};
