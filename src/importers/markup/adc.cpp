/*
 * Imports an XML list of files and folders into one catalog per disk. A first pass through the
 * file finds the order of day and month; the second turns each "File_Info" element into an
 * AdcRecord and hands it to the current AdcDisk. A record without a disk name belongs to the disk
 * before it, and is left out if there was none yet.
 */
#include "importers/lines/columnvalues.h"
#include "importers/markup/markup.h"
#include "importers/markup/markup.texts.h"
#include "importers/markup/xmlexport.h"

#include "catalog/records/fieldcodes.h"

#include <QRegularExpression>

namespace {

// One "File_Info" element.
struct AdcRecord {
    QString disk, name, path, size, date, time, type, category;
};

constexpr struct {
    QStringView element;
    QString AdcRecord::*value;
} adcValues[] = {
    {u"Disk_Name", &AdcRecord::disk},
    {u"File_Name", &AdcRecord::name},
    {u"File_Path", &AdcRecord::path},
    {u"File_Size", &AdcRecord::size},
    {u"File_Date", &AdcRecord::date},
    {u"File_Time", &AdcRecord::time},
    {u"Type", &AdcRecord::type},
    {u"Category", &AdcRecord::category},
};

// Expects the reader at the start of a record and leaves it at the record's end. Values without an
// element stay empty.
AdcRecord recordHere(XmlExport &xml)
{
    AdcRecord record;
    while (xml.readNextStartElement()) {
        const auto row =
            std::ranges::find(adcValues, xml.name(), [](const auto &row) { return row.element; });
        // An unknown element has to be skipped with its contents, or the loop would go on inside
        // it.
        if (row == std::end(adcValues))
            xml.skipCurrentElement();
        else
            record.*row->value = xml.textInside();
    }
    return record;
}

// Reads only the dates. Their format depends on the country settings of Windows.
class AdcDates {
public:
    explicit AdcDates(const QString &path)
        : m_xml(path)
    {
        // Enters the root element, so that next() finds the records in it.
        m_xml.readNextStartElement();
    }

    bool next()
    {
        if (!m_xml.readNextStartElement())
            return false;
        m_date = recordHere(m_xml).date;
        return true;
    }
    // There is one value per record, so the column is ignored. The caller passes 0 for it.
    const QString &operator[](qsizetype) const { return m_date; }

private:
    XmlExport m_xml;
    QString m_date;
};

// The catalog of the disk to which the current records belong.
class AdcDisk {
public:
    AdcDisk(const QString &name, ListedCatalog &catalog)
        : m_name(name)
        , m_catalog(&catalog)
    {
        catalog.setText(CatalogField::Name, name);
        catalog.setText(CatalogField::VolumeName, name);
        catalog.setText(CatalogField::Comment, Text::ImportedFromAdc());
    }

    bool isCalled(const QString &name) const { return m_name.compare(name, Qt::CaseInsensitive) == 0; }

    void add(const AdcRecord &record, NumericDate order)
    {
        // Has to come before m_listsDrive may change, because a folder's own path is resolved with
        // what was known until then.
        const quint32 parent = folderAt(record.path);
        ListedItem item;
        item.name = record.name;
        item.comment = record.category;
        if (record.type == u"Folder") {
            // A folder such as "C:" at the top means that later paths have to keep their drive to
            // lead into it.
            m_listsDrive = m_listsDrive || (parent == 0 && lengthOfDrive(record.name) > 0);
            m_catalog->addFolder(item, parent);
            return;
        }
        item.size = listedSize(record.size);
        item.modified = listedDate(record.date + ' ' + record.time, order);
        m_catalog->addFile(item, parent);
    }

private:
    // "C:" or "\\\\server\\share"
    static qsizetype lengthOfDrive(const QString &path)
    {
        static const QRegularExpression drive(R"(^([A-Za-z]:|\\\\[^\\]+\\[^\\]+))");
        // The length is 0 if the path has no drive, so that nothing is cut off. It is 2 for
        // "C:\Data", which leaves "\Data".
        return drive.match(path).capturedLength();
    }

    // The drive in the path is the disk itself, unless the list has a folder for it. Other folders may be
    // listed later.
    quint32 folderAt(const QString &path)
    {
        return m_catalog->folderOfPath(
            QStringView(path).sliced(m_listsDrive ? 0 : lengthOfDrive(path)), '\\');
    }

    QString m_name;
    ListedCatalog *m_catalog;
    // Starts as false for each disk and, once true, stays so.
    bool m_listsDrive = false;
};
}

// The file has one flat list, sorted by disk.
ImportOutcome readAdc(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    XmlExport xml(request.path);
    if (!xml.readNextStartElement())
        return {ImportOutcome::OtherFormat, Text::InvalidXml()};
    if (xml.name() != u"DOC_Index")
        return {ImportOutcome::OtherFormat};
    // Opens the file a second time, as xml must stay in front of the first record.
    AdcDates dates(request.path);
    const NumericDate order = orderOfDates(dates, NumericDate::MonthFirst, {0}, progress);
    std::optional<AdcDisk> disk;
    QString name;
    for (quint64 count = 0; goesOn(progress, count, name) && xml.readNextStartElement(); ++count) {
        if (xml.name() != u"File_Info") {
            xml.skipCurrentElement();
            continue;
        }
        const AdcRecord record = recordHere(xml);
        name = record.name;
        // Compares with the current disk only, which relies on the sorting. A name that came up
        // earlier, before another disk, would start a new catalog.
        if (!record.disk.isEmpty() && !(disk && disk->isCalled(record.disk))) {
            progress.setCaption(record.disk);
            disk.emplace(record.disk, volumes.add());
        }
        if (disk)
            disk->add(record, order);
    }
    return xml.outcome();
}
