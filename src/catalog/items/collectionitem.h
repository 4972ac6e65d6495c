#pragma once

#include "catalog/entries/itemlookups.h"
#include "catalog/items/vextalitem.h"

class Progress;

// All files of one class in some catalogs, catalog folders or folders. This is the root item of a window and
// isn't part of any catalog.
class VextalCollectionItem : public VextalItem {
public:
    // Shows a panel while it collects the files. If people press Stop, it keeps those found so far.
    static ItemRef VextalCollectionItemFromItems(const ItemList &items, FileClass type);
    VextalCollectionItem(const ItemList &sources, FileClass type);

    QString name() const override;
    QString iconName() const override { return "plainFolder"; }
    ItemRef copyWithParent(const ItemRef &parent) const override;
    bool sameItem(const VextalItem &) const override { return false; }
    bool isEditable() const override { return false; }
    bool canDelete() const override { return false; }

protected:
    std::optional<ItemList> loadSubNodes() override;

private:
    // After an update, items have different IDs, and their files are collected again.
    struct Source {
        ItemRef item;
        QString bookmark;

        ItemRef now() const;
    };

    std::vector<pmrToken> collect(Progress &progress) const;

    QList<Source> m_sources;
    const FileClass m_type;
    std::optional<std::vector<pmrToken>> m_collected; // used when the children are first needed
};
