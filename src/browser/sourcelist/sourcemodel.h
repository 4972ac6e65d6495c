#pragma once

#include "controls/models/itemmodel.h"

// The tree of the source list: the library as a heading with the number of its catalogues, and below it
// everything that holds files, but no file.
class SourceModel : public VXItemModel {
public:
    SourceModel();

    bool isListed(const VextalItem &item) const; // has a row wherever its container is open

    void setShowsFileTrees(bool shows); // albums and their like, below the library
    void setShowsFoldersInCatalogs(bool shows);
    bool showsFoldersInCatalogs() const { return m_showsFoldersInCatalogs; }
    void setCanEdit(bool can) { m_canEdit = can; }
    // Meanwhile the library holds one row, which counts the catalogues that are known so far. Takes effect
    // with the next reload().
    void setLoading(bool loading);
    bool isLoading() const { return bool(m_progressTimer); }

    QModelIndex libraryIndex() const { return index(0, 0); }
    static bool isInFileTree(const VextalItem &item); // or its heading
    // These read the containers on the way, so the row need not be visible.
    QModelIndex find(const VextalItem &item) const;
    QModelIndex findNearest(const VextalItem &item) const; // its own row, else that of what holds it
    QModelIndex findByName(
        const QString &name, const QModelIndex &container = {}) const; // loads no catalogue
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
