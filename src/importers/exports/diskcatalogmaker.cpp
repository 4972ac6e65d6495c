/*
 * Imports a tabbed list of files whose paths start with the volume and are separated by ":". The
 * file is read three times: one pass finds the common folder of each volume and recognizes lists
 * of other programs, one finds the order of day and month, and the last adds the items.
 * DiskCatalogMakerList does the reading for the first and last of these, so both see the same
 * items and stop at the same unsuitable line. Paths are then stored relative to the common folder.
 */
#include "importers/exports/exports.h"

#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/lines/columnvalues.h"
#include "importers/values/listedfolder.h"

#include <QSet>

namespace {
struct DiskCatalogMakerColumns {
    const TabbedText &titles;

    const qsizetype name = titles.column({u"Name", u"Nome"});
    const qsizetype path = titles.column({u"Path", u"Pfad", u"Percorso"});
    const qsizetype size = titles.column({u"Größe", u"Size", u"Dimensione"});
    const qsizetype comment = titles.column({u"Kommentar", u"Comments"});
    const qsizetype modified = titles.column({u"Änderungsdatum", u"Date Modified", u"Ultima modifica"});
    const qsizetype created = titles.column({u"Date Created", u"Creato", u"Erstelldatum"});
    const qsizetype kind = titles.column({u"Typ", u"Type", u"Kind", u"Genere"});
};

// A line with exactly two fields counts as a folder, whatever its kind. So do zip archives.
bool isFolderKind(const TabbedText &line, qsizetype column)
{
    static const QSet<QString> kinds{
        "ordner", "folder", "cartella", "zip archive", "zip archiv", "archivio zip"};
    constexpr qsizetype fieldsOfFolder = 2;
    return line.size() == fieldsOfFolder || kinds.contains(line[column].toLower());
}

bool isVolumeKind(const QString &kind)
{
    return kind.compare(u"disk", Qt::CaseInsensitive) == 0
        || kind.compare(u"disco USB", Qt::CaseInsensitive) == 0;
}

// The path of an item, starting with the volume.
struct ItemPlace {
    QString path; // separated by ":"
    QString name;

    // For "Disk:Docs:a.txt" the volume is "Disk" and the folder is "Disk:Docs". For "Disk" alone
    // the folder is empty.
    QString volume() const { return path.section(':', 0, 0); }
    QString folder() const { return path.section(':', 0, -2); }
};

ItemPlace placeOf(const TabbedText &line, const DiskCatalogMakerColumns &columns)
{
    // With both columns, the path is that of the folder: "Disk:Docs" and "a.txt" give
    // "Disk:Docs:a.txt". A ":" already at its end isn't doubled.
    if (columns.path >= 0 && columns.name >= 0) {
        const QString folder = line[columns.path], name = line[columns.name];
        return {folder + (folder.endsWith(':') ? "" : ":") + name, name};
    }
    // With just one of the columns, the text is the full path and the name is its last part. If
    // there is no path column, the first field is used.
    const QString path = line[std::max<qsizetype>(0, columns.path)];
    return {path, path.section(':', -1)};
}

// Lists of Tavrolind and many other programs have the same columns, but separate their paths with "/". Each
// of their files would count as a volume.
bool hasOtherPath(const TabbedText &line, const DiskCatalogMakerColumns &columns)
{
    const QString path = line[columns.path];
    return path.startsWith('/')
        || (columns.name < 0 ? path.contains('/') && !path.contains(':')
                             : path.endsWith('/' + line[columns.name]));
}

// Reads the list item by item. Most lists also have a line for each disk.
class DiskCatalogMakerList {
public:
    DiskCatalogMakerList(const QString &path, Progress &progress)
        : m_file(path, progress)
    {
    }

    bool hasColumns() const { return columns.name >= 0 || columns.path >= 0; }
    bool lacksPath() const { return m_lacksPath; } // the list ends there
    bool isOfOtherProgram() const { return m_isOfOtherProgram; } // the list ends there, too
    const TabbedText &line() const { return m_file; }
    const ItemPlace &place() const { return m_place; }
    bool isAtDisk() const { return isVolumeKind(m_file[columns.kind]); }

    bool next()
    {
        // Both flags are permanent, so further calls keep returning false once the list has ended
        // early.
        while (!m_lacksPath && !m_isOfOtherProgram && m_file.next()) {
            if (m_file.size() > m_fields) { // the name contains a tab
                if (m_file[0].trimmed().isEmpty())
                    continue;
                m_file.joinFirstFields();
            }
            // The line is too short to contain both the name and the path.
            if (columns.path >= 0 && m_file.size() <= std::max(columns.name, columns.path))
                continue;
            m_place = placeOf(m_file, columns);
            // Must come before the tests of the path: a disk's own line may have no ":" and would
            // otherwise end the list as lacking paths.
            if (isAtDisk())
                return true;
            m_isOfOtherProgram = columns.path >= 0 && hasOtherPath(m_file, columns);
            if (m_isOfOtherProgram)
                break;
            m_lacksPath = columns.path < 0 && !m_place.path.contains(':');
            // Passes over items without a folder, so callers can rely on a folder that isn't
            // empty, except at a disk.
            if (!m_lacksPath && !m_place.folder().isEmpty())
                return true;
        }
        return false;
    }

private:
    const TabbedText &titles()
    {
        // A first line with a single field is a heading, and the titles are expected in the next
        // one.
        if (m_file.next() && m_file.size() < 2)
            m_file.next();
        return m_file;
    }

    TabbedText m_file;

public:
    // The order of these members matters: m_file has to exist before titles() reads from it, and
    // m_fields has to count the fields while the file is still at the titles.
    const DiskCatalogMakerColumns columns{titles()};

private:
    const qsizetype m_fields = m_file.size();
    ItemPlace m_place;
    bool m_lacksPath = false, m_isOfOtherProgram = false;
};

// Returns the cataloged folder of each volume: the closest folder that contains all items. The list may be in
// any order, so this needs a separate pass.
QHash<QString, QString> catalogedFolders(DiskCatalogMakerList &list)
{
    QHash<QString, QString> folders;
    while (list.next()) {
        if (list.isAtDisk())
            continue;
        const QString folder = list.place().folder();
        QString &common = folders[list.place().volume()];
        if (common.isEmpty())
            common = folder;
        // The added ":" makes whole names match, so "Disk:Doc" doesn't count as containing
        // "Disk:Docs". With "Disk:Docs:A" so far and "Disk:Docs:B" now, one step shortens the
        // common folder to "Disk:Docs". It ends at the volume at the latest, because all folders
        // of this entry start with it.
        while (!(folder + ':').startsWith(common + ':'))
            common.truncate(common.lastIndexOf(':'));
    }
    return folders;
}

void beginCatalog(ListedCatalog &catalog, const QString &folder)
{
    const QStringList names = folder.split(':', Qt::SkipEmptyParts);
    catalog.setText(CatalogField::Comment, Text::FromDiskCatalogMaker());
    // "Disk:Docs:A" becomes the volume "Disk" with the folder names "Docs" and "A".
    setListedFolder(catalog, {names.value(0), names.mid(1)});
}

void addItem(const DiskCatalogMakerList &list, const QString &catalogedFolder, NumericDate order,
    ListedCatalog &catalog)
{
    const TabbedText &line = list.line();
    ListedItem item;
    item.name = list.place().name;
    item.size = listedSize(line[list.columns.size]);
    item.hasOwnSize = item.size > 0;
    item.comment = line[list.columns.comment];
    item.created = listedDate(line[list.columns.created], order);
    item.modified = listedDate(line[list.columns.modified], order);
    // Cuts off the common folder: "Disk:Docs:A" inside "Disk:Docs" leaves ":A", and an item
    // directly in "Disk:Docs" leaves an empty path.
    const QString folder = list.place().folder().mid(catalogedFolder.size());
    const quint32 parent = catalog.folderOfPath(folder, ':');
    isFolderKind(line, list.columns.kind) ? catalog.addFolder(item, parent) : catalog.addFile(item, parent);
}
}

ImportOutcome readDiskCatalogMaker(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    DiskCatalogMakerList list(request.path, progress), ahead(request.path, progress);
    if (!list.hasColumns())
        return {ImportOutcome::OtherFormat};
    // Uses up `ahead`, while `list` stays at the titles for the pass that adds the items.
    const QHash<QString, QString> folders = catalogedFolders(ahead);
    if (ahead.isOfOtherProgram())
        return {ImportOutcome::OtherFormat};
    TabbedText dates(request.path, progress);
    const NumericDate order =
        orderOfDates(dates, NumericDate::DayFirst, {list.columns.created, list.columns.modified}, progress);
    ListedCatalog *last = nullptr;
    quint64 count = 0;
    while (list.next()) {
        const QString volume = list.place().volume(), folder = folders.value(volume);
        if (list.isAtDisk()) {
            volumes.beginVolume(volume);
            continue;
        }
        last = &volumes.volume(volume);
        // Without items the catalog is new, so its texts and folder are set before the first item
        // goes in.
        if (last->isEmpty())
            beginCatalog(*last, folder);
        addItem(list, folder, order, *last);
        if (!goesOn(progress, ++count, list.place().name))
            break;
    }
    // Replaces the comment from beginCatalog(), so this has to wait until no more items follow.
    if (last)
        last->setText(CatalogField::Comment, Text::LastFromDiskCatalogMaker());
    // A line without a path after some items means a list that breaks off. Before any item, it
    // means a different format.
    if (list.lacksPath())
        return {
            last ? ImportOutcome::Trouble : ImportOutcome::OtherFormat, Text::DiskCatalogMakerWithoutPath()};
    return list.line().outcome();
}
