/*
 * Holds what stays the same for a whole list, namely the columns, date form, thumbnail folder and
 * writer, so that each item takes a single call.
 */
#pragma once

#include "export/lists/listcolumns.h"
#include "export/lists/listwriter.h"

// Writes the XML elements of items, and their thumbnails.
class XmlItems {
public:
    // If `thumbnailFolder` is null, no thumbnails are written.
    XmlItems(const ListSettings &settings, const QString &thumbnailFolder, ListWriter &writer)
        : m_settings(settings)
        , m_columns(listColumns(settings, ListPlace::Xml))
        , m_thumbnailFolder(thumbnailFolder)
        , m_neighbours{{'/', false}, ListDates(settings.dateForm)}
        , m_writer(writer)
    {
    }

    // Returns 0 or an error code. `id` and `parent` are written as given, not looked up from
    // `item`.
    int write(const VextalItem &item, quint32 id, quint32 parent);

private:
    void writeColumns(const ExportedItem &item);
    void writeAnnotations(const VextalItem &item);
    int writeThumbnail(const VextalItem &item);

    // Kept by reference, like the writer, so both must outlive this object.
    const ListSettings &m_settings;
    const std::vector<const ExportedColumn *> m_columns;
    const QString m_thumbnailFolder;
    ExportedItem::Neighbours m_neighbours;
    ListWriter &m_writer;
};

void writeNumberElement(ListWriter &writer, const char *element, quint64 number);
void writeIfAny(ListWriter &writer, const char *element, const QString &value);
