/*
 * Keeps the rows of the table of places and turns edits and drags into data that others can use.
 * The rows come in through setPlaces as they should appear; sortPlaces orders a list outside the
 * model, before it's handed over. An edit changes the row here first and then goes to the edited
 * callback, which has to store it. One row can be new, and it counts as new until its first text
 * is set.
 */
#include "online/windows/places/placesmodel.h"

#include "catalog/records/fields.texts.h"
#include "core/text/stringutils.h"
#include "online/windows/positions/positions.texts.h"

#include <QMimeData>

static constexpr TextID columnTitles[] = {Text::Location, Text::City, Text::StateOrProvince, Text::Country,
    Text::LatitudeInDegrees, Text::LongitudeInDegrees};

void PlacesModel::setPlaces(const Places &places, bool mayBeEdited)
{
    beginResetModel();
    m_places = places;
    m_newRow = -1;
    m_mayBeEdited = mayBeEdited;
    endResetModel();
}

int PlacesModel::addRow()
{
    // Asking again before anything is typed gives the same row, so empty rows don't pile up.
    if (m_newRow >= 0)
        return m_newRow;
    const int row = int(m_places.size());
    beginInsertRows({}, row, row);
    m_places << TavOnePlace();
    m_newRow = row;
    endInsertRows();
    return row;
}

int PlacesModel::rowCount(const QModelIndex &parent) const
{
    // A valid parent is a cell, and the cells of a table have no children.
    return parent.isValid() ? 0 : int(m_places.size());
}

int PlacesModel::columnCount(const QModelIndex &parent) const
{
    return parent.isValid() ? 0 : ColumnCount;
}

QVariant PlacesModel::data(const QModelIndex &index, int role) const
{
    if (role != Qt::DisplayRole && role != Qt::EditRole && role != Qt::ToolTipRole)
        return {};
    const TavOnePlace &place = m_places[index.row()];
    if (index.column() == Latitude)
        return place.latitudeString();
    if (index.column() == Longitude)
        return place.longitudeString();
    return place.*placeTexts[index.column()].name;
}

QVariant PlacesModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (role == Qt::DisplayRole && orientation == Qt::Horizontal)
        return columnTitles[section]();
    return role == Qt::TextAlignmentRole ? QVariant(int(Qt::AlignLeading | Qt::AlignVCenter)) : QVariant();
}

Qt::ItemFlags PlacesModel::flags(const QModelIndex &index) const
{
    // Coordinates are read-only. setData relies on this, as it looks up placeTexts by column
    // without checking the column.
    const bool isEditable = m_mayBeEdited && index.column() < Latitude;
    return QAbstractTableModel::flags(index) | Qt::ItemIsDragEnabled
        | (isEditable ? Qt::ItemIsEditable : Qt::NoItemFlags);
}

bool PlacesModel::setData(const QModelIndex &index, const QVariant &value, int role)
{
    TavOnePlace &place = m_places[index.row()];
    const PlaceName name = placeTexts[index.column()].name;
    // An unchanged text is refused, so closing the editor of a new row without typing neither
    // reports the row nor ends its being new.
    if (role != Qt::EditRole || place.*name == value.toString())
        return false;
    // Copied before the assignment below, because place refers to the row itself and will then
    // have the new text.
    const std::optional<TavOnePlace> former = index.row() == m_newRow ? std::nullopt : std::optional(place);
    if (!former)
        m_newRow = -1;
    place.*name = value.toString();
    Q_EMIT dataChanged(index, index);
    edited(former, TavOnePlace(place));
    return true;
}

QStringList PlacesModel::mimeTypes() const
{
    return {GeotagText::placeType};
}

QMimeData *PlacesModel::mimeData(const QModelIndexList &indexes) const
{
    // Whole rows are selected, so one place comes as several indexes with the same row. That's why
    // rows are compared instead of counting indexes.
    if (indexes.isEmpty() || std::ranges::any_of(indexes, [&](const QModelIndex &index) {
            return index.row() != indexes.first().row();
        }))
        return nullptr;
    auto *data = new QMimeData;
    data->setData(GeotagText::placeType, m_places[indexes.first().row()].xmlString().toUtf8());
    return data;
}

void sortPlaces(PlacesModel::Places &places, PlacesModel::Column by, Qt::SortOrder order)
{
    const auto compare = [by](const TavOnePlace &a, const TavOnePlace &b) {
        if (by == PlacesModel::Latitude)
            return a.latitude < b.latitude ? -1 : int(b.latitude < a.latitude);
        if (by == PlacesModel::Longitude)
            return a.longitude < b.longitude ? -1 : int(b.longitude < a.longitude);
        // Ties are settled by the texts to the left. Sorting by Country compares country, state,
        // city and location in turn; sorting by City compares only city and location.
        for (int column = by; column >= 0; --column) {
            const PlaceName name = placeTexts[column].name;
            if (const int result = compareNaturalOrder(a.*name, b.*name))
                return result;
        }
        return 0;
    };
    std::ranges::stable_sort(places, [&](const TavOnePlace &a, const TavOnePlace &b) {
        // Descending order swaps the arguments instead of negating the result, so equal places
        // still compare as equal and keep their order.
        return order == Qt::AscendingOrder ? compare(a, b) < 0 : compare(b, a) < 0;
    });
}
