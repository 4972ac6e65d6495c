#pragma once

#include "controls/models/itemmodel.h"

// The tree of the source list: the library as a heading with the number of its catalogs, and below it
// everything that can contain files, but not the files.
class SourceModel : public VXItemModel {
public:
    SourceModel();

    bool isListed(const VextalItem &item) const; // true if the item has a row when its container is open

    void setShowsFileTrees(bool shows); // shows albums, smart folders and so on below the library
    void setShowsFoldersInCatalogs(bool shows);
    bool showsFoldersInCatalogs() const { return m_showsFoldersInCatalogs; }
    void setCanEdit(bool can) { m_canEdit = can; }
    // While the database is loading, the library has a single row that counts the catalogs found so far.
    // Takes effect with the next reload().
    void setLoading(bool loading);
    bool isLoading() const { return bool(m_progressTimer); }

    QModelIndex libraryIndex() const { return index(0, 0); }
    static bool isInFileTree(const VextalItem &item); // also true for the heading of such a tree
    // These read containers if necessary, so the row needn't be visible.
    QModelIndex find(const VextalItem &item) const;
    // The item's row, or else that of its nearest container that has one.
    QModelIndex findNearest(const VextalItem &item) const;
    QModelIndex findByName(
        const QString &name, const QModelIndex &container = {}) const; // doesn't load any catalog
    void catalogCountChanged();

    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    bool isEditable(const VextalItem &item, int column) const override;

protected:
    ItemList childrenOf(VextalItem &container) const override;
    bool canExpand(const VextalItem &item) const override;
    SortDescriptors orderIn(const VextalItem &container) const override;

private:
    QModelIndex headingOf(const VextalItem &item) const;
    QModelIndex childIndex(const QModelIndex &container, const pmrToken &child) const;

    std::unique_ptr<QObject> m_progressTimer;
    bool m_showsFoldersInCatalogs = false;
    bool m_showsFileTrees = false;
    bool m_canEdit = false;
};
