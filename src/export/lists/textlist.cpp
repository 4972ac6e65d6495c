/*
 * Writes lists as tab-separated text, either from whole catalogs or from the members of a
 * collection. Both exports run inside writeList(), put the headers first and then send each item
 * through the same TextRows. Catalogs are walked folder by folder in a snapshot, while members
 * come one after another from ListMembers. Between items, both check for Stop and for write
 * errors, and the number returned by the work decides whether the file is kept.
 */
#include "export/lists/textlist.h"

#include "catalog/database/database.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/fields.texts.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "export/lists/listcolumns.h"
#include "export/lists/listwriter.h"

namespace {
// Writes the header and the rows with the same columns in the same order, so that values stand
// below their headers. It keeps references to the settings and the writer, which must outlive it.
class TextRows {
public:
    TextRows(const ListSettings &settings, int place, ListWriter &writer);

    void writeHeaders();
    void write(const VextalItem &item, int indent = 0);

private:
    void writeAnnotations(const ExportedItem &item);

    const ListSettings &m_settings;
    const std::vector<const ExportedColumn *> m_columns;
    QStringList m_annotations; // column names
    // Shared by all rows, so that paths and dates found for one item can be reused for the next.
    ExportedItem::Neighbours m_neighbours;
    ListWriter &m_writer;
};

TextRows::TextRows(const ListSettings &settings, int place, ListWriter &writer)
    : m_settings(settings)
    , m_columns(listColumns(settings, place))
    , m_neighbours{{settings.divider, true}, ListDates(settings.dateForm)}
    , m_writer(writer)
{
    VXCoreDatabase *database = VXCoreDatabase::instance();
    // Without a database there are no annotation columns, and the rest of the list is unaffected.
    if (database && settings.has(ListPart::Annotations))
        m_annotations = database->annoationsFieldNames();
}

void TextRows::writeHeaders()
{
    if (!m_settings.has(ListPart::ColumnHeaders))
        return;
    const auto header = [this](const ExportedColumn *column) {
        // The chosen name header applies to the column that has no checkbox.
        if (column->part == ListPart::Always && !m_settings.nameHeader.isEmpty())
            return m_settings.nameHeader;
        return column->header ? column->header() : QString(column->element);
    };
    for (const ExportedColumn *column : m_columns) {
        if (column != m_columns.front())
            m_writer.write(u"\t");
        m_writer.writeField(header(column));
    }
    // Annotation columns follow all others, here as well as in the rows.
    for (const QString &name : m_annotations) {
        m_writer.write(u"\t");
        m_writer.writeField(name);
    }
    m_writer.write(u"\n\n");
}

void TextRows::write(const VextalItem &item, int indent)
{
    const ExportedItem listed(item, m_neighbours);
    m_writer.write(QString(indent, '\t'));
    for (const ExportedColumn *column : m_columns) {
        // The tab is written even if the value is then skipped. An item without the record thus
        // leaves an empty field, and the values after it stay in their columns.
        if (column != m_columns.front())
            m_writer.write(u"\t");
        // Contact data of people needs no record.
        if (column->part == ListPart::Iptc || listed.hasRecordFor(column->part))
            m_writer.writeField(column->value(listed));
    }
    if (!m_annotations.isEmpty())
        writeAnnotations(listed);
    m_writer.write(u"\n");
}

void TextRows::writeAnnotations(const ExportedItem &item)
{
    QStringList names, values;
    // Custom fields are fetched only if the item has data in this record. Otherwise both lists
    // stay empty, and the row gets empty fields.
    if (!item.field(ItemField::Iptc).isEmpty())
        names = item.item.xmpCustomFields(&values);
    for (const QString &name : m_annotations) {
        m_writer.write(u"\t");
        // If the item lacks this annotation, indexOf() gives -1, for which value() returns an
        // empty text.
        m_writer.writeField(values.value(names.indexOf(name)));
    }
}

void writeCatalogInformation(const CatalogSnapshot &snapshot, ListWriter &writer)
{
    const quint32 catalog = snapshot.block().mCatID;
    const auto writeLine = [&](const QString &title, CatalogString::Code value) {
        writer.writeField(title + ": " + dbGetCatalogString(catalog, value));
        writer.write(u"\n");
    };
    writeLine(Text::Name(), CatalogString::Name);
    writeLine(Text::Comment(), CatalogString::Comment);
    writeLine(Text::SerialNumber(), CatalogString::SerialNumber);
    writeLine(Text::Location(), CatalogString::Location);
    // The fields are numbered from 1, but their codes start at Extra1: field 1 uses Extra1 itself,
    // and field 5 the fourth code after it. The codes must therefore stay consecutive.
    for (int field = 1; field <= 5; ++field)
        writeLine(prefGetExtraFieldName(field), CatalogString::Code(CatalogString::Extra1 + field - 1));
    writeLine(Text::HardwareSerialNumber(), CatalogString::DiskSerialNumber);
    writer.write(u"\n");
}

// Visits each folder before its contents, down to the given number of levels (0 for all). Returns false if
// `visit` returned false.
bool visitFolders(const CatalogSnapshot &catalog, int levels,
    const std::function<bool(const ItemRecord &item, int level)> &visit)
{
    // The items still to visit in each open folder.
    std::vector<std::span<const quint32>> open = {catalog.children(0)};
    while (!open.empty()) {
        // This folder is finished, so the walk goes on with the remaining items of its parent.
        if (open.back().empty()) {
            open.pop_back();
            continue;
        }
        const ItemRecord &item = *catalog.data().record(open.back().front());
        // The item must be taken off before its contents are added below, since back() then means
        // the new folder.
        open.back() = open.back().subspan(1);
        // One open list means the top of the catalog, so items there have level 0 and the contents
        // of a top folder level 1.
        if (!visit(item, int(open.size()) - 1))
            return false;
        // With levels = 1, the single open list already reaches the limit, and top folders are
        // listed without their contents. With 2, their contents are shown too, but no deeper ones.
        if (item.isFolder() && (levels == 0 || int(open.size()) < levels))
            open.push_back(catalog.children(item.id));
    }
    return true;
}

// Decides about an incomplete list after Stop. If there is already a file at the path, Cancelled
// discards the new list and the old file survives. If there is none, Ok lets the part be saved.
Result keepPart(const QString &path)
{
    return feFileExists(path) ? Result::Cancelled : Result::Ok;
}
}

ListOutcome exportManyCatalogs(const std::vector<quint32> &catalogs, const ListSettings &settings,
    const QString &path, Progress &progress)
{
    ListOutcome outcome;
    ListSteps steps(progress);
    // Returns false only if the whole export must stop. A catalog that can't be read is noted in
    // the outcome and skipped with true, so the others are still written.
    const auto writeCatalog = [&](quint32 id, TextRows &rows, ListWriter &writer) {
        // Must be created before the snapshot and stay until the walk is over. Having one per
        // catalog releases the reads of a catalog before the next begins.
        const ManyItemReads reads;
        const CatalogSnapshot *catalog = catalogForList(id, outcome);
        if (!catalog)
            return true;
        progress.setItemName(catalog->catalog()->name());
        writer.write(u"\n\n");
        if (settings.has(ListPart::CatalogInformation))
            writeCatalogInformation(*catalog, writer);
        return visitFolders(*catalog, settings.levels, [&](const ItemRecord &item, int level) {
            if (!steps.next() || writer.error())
                return false;
            // The level becomes leading tabs only in the indented format. In plain text they would
            // shift the columns.
            rows.write(VextalItem({ItemClass::Item, id, item.id}, {}, item.isFolder()),
                settings.format == ListFormat::IndentedText ? level : 0);
            return true;
        });
    };
    outcome.result = writeList(path, [&](ListWriter &writer) {
        TextRows rows(settings, ListPlace::CatalogRows, writer);
        rows.writeHeaders();
        for (const quint32 catalog : catalogs) {
            if (!writeCatalog(catalog, rows, writer))
                return writer.error() ? writer.error() : int(Result::Cancelled);
        }
        return int(Result::Ok);
    });
    // Set after success as well, so it means something only together with a result that is an
    // error.
    outcome.failed = path;
    return outcome;
}

ListOutcome exportMembersToText(const ListMembers &members, const ListSettings &settings, const QString &path,
    AfterStop afterStop, Progress &progress)
{
    ListOutcome outcome;
    ListSteps steps(progress);
    outcome.result = writeList(path, [&](ListWriter &writer) {
        TextRows rows(settings, ListPlace::OtherRows, writer);
        rows.writeHeaders();
        const bool isWhole = members.forEach(outcome, [&](const VextalItem &item) {
            if (!steps.next() || writer.error())
                return false;
            rows.write(item);
            return true;
        });
        // A list without an error is complete here and returns Ok. Items that were left out don't
        // make it incomplete.
        if (isWhole || writer.error())
            return writer.error();
        return int(afterStop == AfterStop::KeepPart ? keepPart(path) : Result(Result::Cancelled));
    });
    // A part that was kept has been saved with Ok, but the caller must still learn that people
    // pressed Stop. An error that occurred before is not replaced.
    if (progress.isCancelled() && !outcome.result)
        outcome.result = Result::Cancelled;
    outcome.failed = path;
    return outcome;
}
