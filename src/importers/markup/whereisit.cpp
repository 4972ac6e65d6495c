/*
 * Builds catalogs from a list in which each file and folder names its own disk. readLine() hands
 * the rest of a line to readElement() or readDescription() until nothing is left; m_item,
 * m_isInDescription and m_root carry the state from line to line. Values gather in m_item until
 * the item's closing tag, when addItem() passes it to describeDisk() or addToDisk(). After the
 * last line, count(), isInsideItem() and hasEnded() tell whether the format was right and the list
 * complete.
 */
#include "catalog/records/fieldcodes.h"
#include "core/formats/textfileparser.h"
#include "importers/lines/columnvalues.h"
#include "importers/lines/entities.h"
#include "importers/markup/markup.h"
#include "importers/markup/markup.texts.h"

namespace {

// One "ITEM" element.
struct WhereIsItItem {
    enum Kind { None, Disk, Folder, File };
    // None also means that no item is open, so an item of an unknown kind is skipped.
    Kind kind = None;
    QString name, extension, path, size, date, time;
    QString diskNumber, diskName, diskType, location, category;
    QString description;
};

// The pointers to members let a single branch of readElement() store all these values. DESCRIPTION
// is handled separately because it can span lines.
constexpr struct {
    QStringView element;
    QString WhereIsItItem::*value;
} whereIsItValues[] = {
    {u"NAME", &WhereIsItItem::name},
    {u"EXT", &WhereIsItItem::extension},
    {u"PATH", &WhereIsItItem::path},
    {u"SIZE", &WhereIsItItem::size},
    {u"DATE", &WhereIsItItem::date},
    {u"TIME", &WhereIsItItem::time},
    {u"DISK_NUM", &WhereIsItItem::diskNumber},
    {u"DISK_NAME", &WhereIsItItem::diskName},
    {u"DISK_TYPE", &WhereIsItItem::diskType},
    {u"DISK_LOCATION", &WhereIsItItem::location},
    {u"CATEGORY", &WhereIsItItem::category},
};

// The first match wins.
quint32 volumeTypeOf(const QString &diskType)
{
    constexpr struct {
        QLatin1StringView text;
        quint32 type;
    } types[] = {
        {QLatin1StringView("iomega ZIP"), 2},
        {QLatin1StringView("Flopp"), VolumeType::Floppy},
        {QLatin1StringView("CD-ROM"), 4},
        {QLatin1StringView("DVD-ROM"), 6},
        {QLatin1StringView("DVD+R"), 17},
        {QLatin1StringView("Virtual Hard disk"), 13},
        {QLatin1StringView("CD-R"), 4},
        {QLatin1StringView("Audio CD"), VolumeType::AudioCD},
        {QLatin1StringView("Network drive"), VolumeType::Server},
    };
    // The text only has to occur somewhere in the disk type, so "CD-RW" is found by "CD-R" and
    // gives 4. A type without a match gives 0.
    for (const auto &[text, type] : types) {
        if (diskType.contains(text, Qt::CaseInsensitive))
            return type;
    }
    return 0;
}

// These files may not be well-formed XML. So they are read line by line, and anything that looks like an
// element counts as one.
class WhereIsItExport {
public:
    WhereIsItExport(ListedVolumes &volumes, Progress &progress)
        : m_volumes(volumes)
        , m_progress(progress)
    {
    }

    void readLine(QStringView line)
    {
        do // at least once, because descriptions can have blank lines
            line = m_isInDescription ? readDescription(line) : readElement(line);
        while (!line.isEmpty());
    }

    quint64 count() const { return m_count; }
    bool isInsideItem() const { return m_item.kind != WhereIsItItem::None; }
    bool hasEnded() const { return !isInsideItem() && m_root.isEmpty(); }

private:
    // Both return the rest of the line.
    QStringView readElement(QStringView line)
    {
        // A tag has to begin and end in the same line. Without a '>', the rest of the line is
        // dropped.
        const qsizetype start = line.indexOf('<'), end = start < 0 ? -1 : line.indexOf('>', start);
        if (end < 0)
            return {};
        const QStringView element = line.sliced(start + 1, end - start - 1);
        const QStringView content = line.sliced(end + 1);
        const auto isSame = [&](QStringView name) { return element.compare(name, Qt::CaseInsensitive) == 0; };
        if (isSame(u"DESCRIPTION")) {
            // Outside an item, the flag stays off and the text is searched for elements like any
            // other.
            m_isInDescription = isInsideItem();
            m_item.description.clear();
        } else if (isSame(u"/ITEM")) {
            addItem();
        } else if (element.startsWith(u"ITEM ", Qt::CaseInsensitive)) {
            beginItem(element);
        } else if (const auto row = std::ranges::find_if(
                       whereIsItValues, [&](const auto &row) { return isSame(row.element); });
                   row != std::end(whereIsItValues)) {
            // The returned rest still starts with the closing tag, which matches no name because
            // of its slash. For "<NAME>a</NAME>", "a" is stored and "</NAME>" is read next. If the
            // line has no closing tag, the field keeps its value.
            const qsizetype closing = content.indexOf(u"</");
            if (closing < 0)
                return {};
            m_item.*row->value = withoutEntities(content.first(closing).toString());
            return content.sliced(closing);
        } else if (!isInsideItem()) {
            readOutside(element);
        }
        return content;
    }

    // Remembers the element around all items. If it is never closed, the list was cut off between two items.
    void readOutside(QStringView element)
    {
        if (!m_root.isEmpty()) {
            if (element.startsWith('/') && element.sliced(1).trimmed() == m_root)
                m_root.clear();
        } else if (m_count == 0 && !element.isEmpty() && element.front().isLetter()
            && !element.endsWith('/')) {
            // Only the first word is kept, so `List version="1"` gives "List". "?xml" was ruled
            // out above because it doesn't start with a letter. As m_count must be 0, no new root
            // can open after the first item, and a root closed after that stays closed.
            m_root = element.toString().simplified().section(' ', 0, 0);
        }
    }

    // A description may have several lines.
    QStringView readDescription(QStringView line)
    {
        constexpr QStringView closing = u"</DESCRIPTION>";
        const qsizetype end = line.indexOf(closing, 0, Qt::CaseInsensitive);
        m_item.description += line.first(end < 0 ? line.size() : end);
        if (end < 0) {
            // The break keeps the lines apart: "one" followed by "two</DESCRIPTION>" becomes
            // "one\ntwo".
            m_item.description += '\n';
            return {};
        }
        m_isInDescription = false;
        m_item.description = textOfDescription(m_item.description);
        return line.sliced(end + closing.size());
    }

    static QString textOfDescription(const QString &content)
    {
        constexpr QStringView opening = u"<![CDATA[";
        const qsizetype start = content.indexOf(opening);
        // In a CDATA section, "&amp;" is literal text, so entities are decoded only if there is no
        // such section. The text ends before the first "]]>", or at the end of the content if that
        // is missing.
        const QString text = start < 0 ? withoutEntities(content)
                                       : content.sliced(start + opening.size()).section("]]>", 0, 0);
        return text.trimmed();
    }

    void beginItem(QStringView element)
    {
        // This also discards a previous item that was never closed. The kind is recognized by its
        // quoted value anywhere in the tag, whatever the attribute is called.
        m_item = {};
        if (element.contains(u"\"Disk\"", Qt::CaseInsensitive))
            m_item.kind = WhereIsItItem::Disk;
        else if (element.contains(u"\"Folder\"", Qt::CaseInsensitive))
            m_item.kind = WhereIsItItem::Folder;
        else if (element.contains(u"\"File\"", Qt::CaseInsensitive))
            m_item.kind = WhereIsItItem::File;
    }

    void addItem()
    {
        // Emptying m_item closes the item for isInsideItem(), so a stray second closing tag does
        // nothing.
        const WhereIsItItem item = std::exchange(m_item, {});
        if (item.kind == WhereIsItItem::None)
            return;
        // The result isn't needed here, because the loop in readWhereIsIt() checks for Stop before
        // it handles the next line.
        goesOn(m_progress, ++m_count, item.name);
        if (item.kind == WhereIsItItem::Disk)
            describeDisk(item);
        else
            addToDisk(item);
    }

    // Many disks have the same name, such as "DATA", so their numbers tell them apart.
    QString numberOf(const WhereIsItItem &item, const QString &name)
    {
        // An item without a number belongs to the disk last seen under its name. After a "DATA"
        // with number 7, a file on "DATA" without a number gets 7 too, until an item brings
        // another number for "DATA".
        QString &last = m_lastNumbers[name];
        if (!item.diskNumber.isEmpty())
            last = item.diskNumber;
        return last;
    }

    ListedCatalog &diskOf(const WhereIsItItem &item, const QString &name)
    {
        ListedCatalog &disk = m_volumes.volume(name, numberOf(item, name));
        if (disk.text(CatalogField::Comment).isEmpty()) { // the disk is new
            disk.setText(CatalogField::Comment, Text::ImportedFromWhereIsIt());
            disk.setText(CatalogField::OwnSerialNumber, item.diskNumber);
            disk.block().mVolumeType = volumeTypeOf(item.diskType);
        }
        return disk;
    }

    void describeDisk(const WhereIsItItem &item)
    {
        m_progress.setCaption(item.name);
        // Files are assigned by diskName, so it takes precedence over the item's own name here.
        // Otherwise the disk and its files could end up in different catalogs.
        const QString name = item.diskName.isEmpty() ? item.name : item.diskName;
        m_volumes.beginVolume(name, numberOf(item, name));
        ListedCatalog &disk = diskOf(item, name);
        disk.keepEmpty();
        disk.setText(CatalogField::Location, item.location);
        disk.setText(CatalogField::Extra1, item.category);
        disk.setText(CatalogField::Comment, item.description);
        disk.block().mSizeOfVolume = listedSize(item.size);
        disk.block().mVolumeModified = convGetMacTimeFromWhereIsItDateAndTimeString(item.date, item.time);
    }

    void addToDisk(const WhereIsItItem &from)
    {
        ListedCatalog &disk = diskOf(from, from.diskName);
        ListedItem item;
        // The list keeps the two parts separately: "photo" and "jpg" become "photo.jpg".
        item.name = from.extension.isEmpty() ? from.name : from.name + '.' + from.extension;
        item.size = listedSize(from.size);
        item.hasOwnSize = !from.size.isEmpty();
        item.modified =
            convMacTime2TamblorTime(convGetMacTimeFromWhereIsItDateAndTimeString(from.date, from.time));
        item.comment = from.description;
        const quint32 folder = disk.folderOfPath(from.path, '\\');
        if (from.kind == WhereIsItItem::Folder)
            disk.addFolder(item, folder);
        else
            disk.addFile(item, folder);
    }

    ListedVolumes &m_volumes;
    Progress &m_progress;
    WhereIsItItem m_item;
    QHash<QString, QString> m_lastNumbers; // by disk name
    bool m_isInDescription = false;
    QString m_root; // name of the outermost element while it is open
    quint64 m_count = 0;
};
}

ImportOutcome readWhereIsIt(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const auto file = TextFileParser::openForeignList(request.path, TextEncoding::Windows1252);
    WhereIsItExport list(volumes, progress);
    // Only a null line ends the loop. An empty one is passed on, as it can belong to a
    // description.
    for (QString line = file->readLine(); !line.isNull() && !progress.isCancelled(); line = file->readLine())
        list.readLine(line);
    // An item that was begun but never finished still shows that the format is right. Unless
    // people clicked Stop, such a file is reported as Trouble below.
    if (list.count() == 0 && !list.isInsideItem())
        return {ImportOutcome::OtherFormat};
    // Stop also leaves the list open, so that doesn't count as cut off. A read error does in
    // either case.
    const bool isCut = (!list.hasEnded() && !progress.isCancelled()) || file->hasFailed();
    return {isCut ? ImportOutcome::Trouble : ImportOutcome::Imported};
}
