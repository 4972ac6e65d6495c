#pragma once

#include "catalog/items/vextalitem.h"
#include "catalog/records/itemdetails.h"
#include "export/lists/listdates.h"
#include "export/lists/listpaths.h"
#include "export/lists/listsettings.h"

// The kinds of lists in which a value appears.
namespace ListPlace {
enum : int {
    CatalogRows = 1, // text lists of whole catalogs
    OtherRows = 2, // text lists of albums and found items
    Rows = CatalogRows | OtherRows,
    Xml = 4,
    Everywhere = Rows | Xml,
};
}

class ExportedItem;

// One value of an item. A value that appears in different places in XML and in text lists has one entry for
// each.
struct ExportedColumn {
    ListPart::Code part = ListPart::Always;
    int places = ListPlace::Everywhere;
    TextID header = {}; // of the text column; if not set, `element` is used
    const char *element = nullptr; // the XML element
    QString (*value)(const ExportedItem &item) = nullptr; // may return a null or empty text
};

// Returns the columns in the order in which lists of this kind show them.
std::vector<const ExportedColumn *> listColumns(const ListSettings &settings, int place);

// An item whose values are being written. Records that contain several values are read only once.
class ExportedItem {
public:
    // Data shared by consecutive items.
    struct Neighbours {
        ListPaths paths;
        ListDates dates;
    };

    ExportedItem(const VextalItem &item, Neighbours &neighbours)
        : item(item)
        , m_neighbours(neighbours)
    {
    }

    QString path() const { return m_neighbours.paths.of(item); }
    QString date(MacSeconds seconds) const { return m_neighbours.dates.text(seconds); }
    const QByteArray &field(ItemField::Code code) const; // for Id3, Exif or Iptc
    const ItemDetails &details() const;
    bool hasRecordFor(ListPart::Code part) const; // also true if the part needs no record

    const VextalItem &item;

private:
    Neighbours &m_neighbours;
    mutable std::optional<QByteArray> m_song, m_exif, m_iptc;
    mutable std::optional<ItemDetails> m_details;
};
