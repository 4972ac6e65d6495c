#pragma once

#include "catalog/entries/itemlookups.h"
#include "catalog/items/vextalitem.h"

class Progress;

// All files of one class that lie in some catalogs, catalog folders or folders, as the root of a window.
// It is in no catalog itself.
class VextalCollectionItem : public VextalItem {
public:
    // Collects them behind a panel, whose Stop keeps what was found so far.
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
    // An update deals other IDs, and the files are collected again.
    struct Source {
        ItemRef item;
        QString bookmark;

        ItemRef now() const;
    };

    std::vector<pmrToken> collect(Progress &progress) const;

    QList<Source> m_sources;
    const FileClass m_type;
    std::optional<std::vector<pmrToken>> m_collected; // for the first question
};
