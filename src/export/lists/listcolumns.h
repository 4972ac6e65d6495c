#pragma once

#include "catalog/items/vextalitem.h"
#include "catalog/records/itemdetails.h"
#include "export/lists/listdates.h"
#include "export/lists/listpaths.h"
#include "export/lists/listsettings.h"

// Where a value stands.
namespace ListPlace {
enum : int {
    CatalogRows = 1, // of the text form: items of whole catalogues
    OtherRows = 2, // of the text form: albums and found items
    Rows = CatalogRows | OtherRows,
    Xml = 4,
    Everywhere = Rows | Xml,
};
}

class ListedItem;

// One value of an item. A value that stands elsewhere in XML than in rows has a line for each.
struct ListColumn {
    ListPart::Code part = ListPart::Always;
    int places = ListPlace::Everywhere;
    TextID header = {}; // of rows; none: as the element
    const char *element = nullptr; // in XML
    QString (*value)(const ListedItem &item) = nullptr; // null or empty: none
};

// In the order of both forms.
std::vector<const ListColumn *> listColumns(const ListSettings &settings, int place);

// An item while its values are written: records that hold several of them are read once.
class ListedItem {
public:
    // What items that follow each other have in common.
    struct Neighbours {
        ListPaths paths;
        ListDates dates;
    };

    ListedItem(const VextalItem &item, Neighbours &neighbours)
        : item(item)
        , m_neighbours(neighbours)
    {
    }

    QString path() const { return m_neighbours.paths.of(item); }
    QString date(MacSeconds seconds) const { return m_neighbours.dates.text(seconds); }
    const QByteArray &field(ItemField::Code code) const; // Id3, Exif or Iptc
    const ItemDetails &details() const;
    bool hasRecordFor(ListPart::Code part) const; // true where none is needed

    const VextalItem &item;

private:
    Neighbours &m_neighbours;
    mutable std::optional<QByteArray> m_song, m_exif, m_iptc;
    mutable std::optional<ItemDetails> m_details;
};
