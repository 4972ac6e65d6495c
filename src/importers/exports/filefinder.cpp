/*
 * Imports a tabbed list that can contain several catalogs, each with header lines such as its name
 * and location before its items. readFileFinder() passes the headers and the items in file order
 * to FileFinderList, which keeps the open catalog and its folder between calls. The number of
 * fields tells the two kinds of lines apart. A separate reader goes over the file beforehand to
 * find the order of day and month in the dates.
 */
#include "importers/exports/exports.h"

#include "importers/exports/exports.texts.h"
#include "importers/exports/tabbedtext.h"
#include "importers/lines/columnvalues.h"
#include "importers/values/listedfolder.h"

#include <QFileInfo>
#include <QSet>

namespace {
struct FileFinderColumns {
    const TabbedText &titles;

    const qsizetype name = titles.column({u"Name"});
    const qsizetype location = titles.column({u"Location"}); // the full path
    const qsizetype size = titles.column({u"Size"});
    const qsizetype kind = titles.column({u"Kind"});
    const qsizetype created = titles.column({u"Date Created"});
    const qsizetype modified = titles.column({u"Date Modified"});
    const qsizetype comment = titles.column({u"Comment"});

    // The comment column is left out because a list is accepted without it.
    bool areComplete() const { return std::min({name, location, size, kind, created, modified}) >= 0; }
};

bool isFolderKind(const QString &kind)
{
    static const QSet<QString> kinds{
        "folder", "logic x project", "advanced authoring format", "rich text with attachments (rtfd)"};
    return kinds.contains(kind.toLower());
}

class FileFinderList {
public:
    FileFinderList(ListedVolumes &volumes, const QString &fileName)
        : m_volumes(volumes)
        , m_fileName(fileName)
    {
    }

    void readHeader(const QString &line)
    {
        const auto valueOf = [&line](QStringView name) { return line.sliced(name.size()).trimmed(); };
        if (line.startsWith(u"Catalog:")) {
            // Closes the previous catalog, so that the next call of catalog() adds a new one. The
            // other headers apply to the catalog that is already open.
            m_catalog = nullptr;
            catalog().setText(CatalogField::Name, valueOf(u"Catalog:"));
            catalog().setText(CatalogField::VolumeName, valueOf(u"Catalog:"));
        } else if (line.startsWith(u"Location:")) {
            // Has to come before m_folder is set, because opening a catalog clears m_folder.
            ListedCatalog &open = catalog();
            m_folder = MacFolder::of(valueOf(u"Location:"));
            setListedFolder(open, m_folder);
        } else if (line.startsWith(u"Comment: ")) {
            catalog().setText(CatalogField::Comment, valueOf(u"Comment: "));
        }
    }

    void add(const TabbedText &line, const FileFinderColumns &columns, NumericDate order)
    {
        const QString kind = line[columns.kind];
        QStringList names = namesInside(line[columns.location]);
        // No names remain if the item is the cataloged folder itself.
        if (names.isEmpty() || kind.compare(u"Volume", Qt::CaseInsensitive) == 0)
            return;
        // The last name is the item's own, and the rest is its parent. In a catalog of "Docs", the
        // names "Docs", "A", "a.txt" have become "A", "a.txt", which leaves "A" as the folder.
        names.removeLast();
        ListedItem item;
        item.name = line[columns.name];
        item.size = listedSize(line[columns.size]);
        item.hasOwnSize = item.size > 0;
        item.created = listedDate(line[columns.created], order);
        item.modified = listedDate(line[columns.modified], order);
        item.comment = line[columns.comment];
        ListedCatalog &open = catalog();
        const quint32 parent = open.folderOfPath(names.join('/'), '/');
        isFolderKind(kind) ? open.addFolder(item, parent) : open.addFile(item, parent);
    }

private:
    // Returns the path inside the cataloged folder. Items outside of it keep their whole path.
    QStringList namesInside(const QString &location) const
    {
        const QStringList names = MacFolder::of(location).names;
        const qsizetype outside = m_folder.names.size();
        // first() must not ask for more names than there are, hence qMin(). A location shorter
        // than the cataloged folder then compares as different and is kept whole.
        return names.first(qMin(outside, names.size())) == m_folder.names ? names.sliced(outside) : names;
    }

    // Opens a catalog when something first needs one, so items without any header also find a
    // place. The name of the file is a default that a "Catalog:" line overwrites. The folder is
    // cleared so that a catalog without a location doesn't inherit the previous one.
    ListedCatalog &catalog()
    {
        if (m_catalog)
            return *m_catalog;
        m_catalog = &m_volumes.add();
        m_catalog->setText(CatalogField::Name, m_fileName);
        m_catalog->setText(CatalogField::Comment, Text::FromFileFinder());
        m_folder = {};
        return *m_catalog;
    }

    ListedVolumes &m_volumes;
    const QString m_fileName; // for catalogs without a name
    ListedCatalog *m_catalog = nullptr;
    MacFolder m_folder; // the cataloged folder
};
}

ImportOutcome readFileFinder(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    TabbedText file(request.path, progress);
    FileFinderList list(volumes, QFileInfo(request.path).completeBaseName());
    // Stops at the first line with several fields and stays there, since that line should be the
    // titles.
    while (file.next() && file.size() < 2)
        list.readHeader(file.line());
    const FileFinderColumns columns{file};
    if (!columns.areComplete()) {
        // The headers may already have added catalogs, and a rejected file must not leave them
        // behind.
        volumes.clear();
        return {ImportOutcome::OtherFormat, Text::FileFinderWithoutFields()};
    }
    TabbedText ahead(request.path, progress);
    const NumericDate order =
        orderOfDates(ahead, NumericDate::MonthFirst, {columns.created, columns.modified}, progress);
    // Both are kept for comparison, because `file` moves on to other lines.
    const QString titles = file.line();
    const qsizetype fields = file.size();
    quint64 count = 0;
    while (file.next()) {
        if (file.line() == titles)
            continue; // the titles are repeated for each catalog
        // A line with fewer fields than the titles is a header, possibly of the next catalog.
        if (file.size() < fields) {
            list.readHeader(file.line());
            continue;
        }
        list.add(file, columns, order);
        if (!goesOn(progress, ++count, file[columns.name]))
            break;
    }
    return file.outcome();
}
