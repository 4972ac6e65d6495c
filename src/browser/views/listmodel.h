#pragma once

#include "controls/models/itemmodel.h"

class ItemGetter;

// The items of the list view, with a column for each of listColumns().
class ListModel : public VXItemModel {
public:
    static constexpr int nameColumn = 0;

    explicit ListModel(QObject *parent = nullptr);

    const ItemGetter &getter(int column) const { return *m_getters[column]; }
    bool isRatingColumn(int column) const { return column == m_ratingColumn; }

    int columnCount(const QModelIndex & = {}) const override { return int(m_getters.size()); }
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int column, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    bool isEditable(const VextalItem &item, int column) const override;

private:
    QVariant valueOf(const VextalItem &item, int column) const;
    QString spokenTextOf(const VextalItem &item, int column) const; // for screen readers
    QVariant alignmentOf(int column) const;

    std::vector<const ItemGetter *> m_getters;
    const int m_ratingColumn, m_labelColumn, m_mediaColumn;
    const int m_countColumn; // shows the number of files in a catalog, or of copies of a duplicate
};
