#pragma once

#include "online/places/oneplace.h"

#include <QAbstractTableModel>
#include <functional>

// A table of places, whose texts people can edit.
class PlacesModel : public QAbstractTableModel {
public:
    enum Column { Location, City, State, Country, Latitude, Longitude, ColumnCount };
    using Places = QList<TavOnePlace>;

    using QAbstractTableModel::QAbstractTableModel;

    void setPlaces(const Places &places, bool mayBeEdited);
    const Places &places() const { return m_places; }
    int addRow(); // adds an empty row, which isn't saved until people type something, and returns its index

    // `former` is the place before the edit; empty if the place is new.
    std::function<void(const std::optional<TavOnePlace> &former, const TavOnePlace &place)> edited;

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QStringList mimeTypes() const override;
    // Only if exactly one place is selected.
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction; }

private:
    Places m_places;
    int m_newRow = -1;
    bool m_mayBeEdited = false;
};

// Sorts the way the table shows places: each country is followed by its states, each state by its cities, and
// so on.
void sortPlaces(PlacesModel::Places &places, PlacesModel::Column by, Qt::SortOrder order);
