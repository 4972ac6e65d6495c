#pragma once

#include "online/places/oneplace.h"

#include <QAbstractTableModel>
#include <functional>

// Places as rows of a table, in which people edit the texts.
class PlacesModel : public QAbstractTableModel {
public:
    enum Column { Location, City, State, Country, Latitude, Longitude, ColumnCount };
    using Places = QList<TavOnePlace>;

    using QAbstractTableModel::QAbstractTableModel;

    void setPlaces(const Places &places, bool mayBeEdited);
    const Places &places() const { return m_places; }
    int addRow(); // the one that is empty, which belongs to no list until people have typed something

    // Called with the place as it was; empty for one that is new.
    std::function<void(const std::optional<TavOnePlace> &former, const TavOnePlace &place)> edited;

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override; // of a single place
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction; }

private:
    Places m_places;
    int m_newRow = -1;
    bool m_mayBeEdited = false;
};

// As the table shows them: a country is followed by its states, a state by its cities, and so on.
void sortPlaces(PlacesModel::Places &places, PlacesModel::Column by, Qt::SortOrder order);
