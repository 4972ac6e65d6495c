/*
 * Reads an SQLite library in which disks, folders and files are all rows of ZSTORAGEITEM. Each row
 * without ZPARTOFCATALOG becomes a catalog: read() describes it, and readItems() then finds the
 * rows below it, folder by folder, by their parent's key. Items don't go straight into the catalog
 * but into m_waiting, which addWaiting() empties in batches so that thumbnails are loaded
 * together. A folder's catalog ID therefore doesn't exist yet when its contents are read, so items
 * refer to their parent by its index in m_folders.
 */
#include "importers/sqlite/sqlite.h"

#include "cataloging/listings/listedcatalog.h"
#include "core/formats/since2001.h"
#include "core/values/conversions.h"
#include "importers/sqlite/disklibrarymetadata.h"
#include "importers/sqlite/sqlite.texts.h"
#include "importers/sqlite/sqlitefile.h"
#include "importers/values/laterfolders.h"
#include "importers/values/listedfolder.h"
#include "importers/values/listedpictures.h"

#include <QFileInfo>
#include <QSet>

namespace {
// Returns an invalid date for 0.
QDateTime libraryDate(qint64 seconds)
{
    return seconds ? dateSince2001(double(seconds)) : QDateTime();
}

quint32 codeOf(const QString &text)
{
    // A code has exactly four characters; text of any other length gives 0.
    return text.size() == sizeof(quint32) ? convStringToOSType(text) : 0;
}

quint32 volumeTypeNamed(const QString &description)
{
    static const QHash<QString, quint32> types{{"CD-ROM", 4}, {"CD-R", 4}, {"CD-RW", 4}, {"Hard Drive", 0},
        {"Network Volume", VolumeType::Server}, {"Disk Image", 13}, {"Remote Drive", VolumeType::Server},
        {"DVD-ROM", 6}, {"DVD-R", 6}, {"DVD+R", 17}, {"DVD+RW", 16}, {"DVD-RAM", 7}, {"DVD-RW", 14}};
    // The description has to match exactly. An unknown one gives 0, the same as "Hard Drive".
    return types.value(description);
}

// The picture "1A2B3C..." is in 26/43/60: its first bytes, modulo 100.
QString pictureName(const QString &uuid)
{
    constexpr qsizetype levels = 3, digits = 2;
    constexpr int foldersOfLevel = 100;
    QString path;
    for (qsizetype level = 0; level < levels; ++level) {
        // Bytes from 100 on wrap around: "FF" is 255 and gives "55". Small ones are padded, so
        // "05" stays "05", and text that isn't hexadecimal gives "00".
        const int number = uuid.mid(level * digits, digits).toInt(nullptr, 16) % foldersOfLevel;
        path += QStringLiteral("%1/").arg(number, digits, 10, QLatin1Char('0'));
    }
    return path + uuid;
}

class DiskLibrary {
public:
    DiskLibrary(const QString &path, SqliteFile &file, ListedVolumes &volumes, Progress &progress)
        : m_file(file)
        , m_volumes(volumes)
        , m_progress(progress)
        , m_pictures(QFileInfo(path).path() + "/images")
        , m_hasPictures(QFileInfo(m_pictures).isDir())
        , m_children(file, "ZSTORAGEITEM", "ZPARENT",
              "Z_PK,ZNAME,ZTOTALBYTES,ZISCONTAINER,ZLASTMODIFIEDDATE,ZCREATIONDATE,ZCREATORCODE,"
              "ZFILETYPECODE,ZCOMMENTTEXT,ZUUID")
        , m_metadata(file, "ZMETADATA", "Z4METADATA", "ZKEYNAME,ZKEYVALUE")
    {
    }

    void read()
    {
        m_progress.setTotal(m_file.countRows("ZSTORAGEITEM"));
        // The keys of all top items are entered before anything is read, so none of them can also
        // turn up as a child in one of the catalogs.
        SqliteQuery keys(m_file, "select Z_PK from ZSTORAGEITEM where ZPARTOFCATALOG is NULL");
        while (keys.next())
            m_seen.insert(keys.number(0));
        SqliteQuery tops(m_file,
            "select Z_PK,ZNAME,ZTOTALBYTES,ZCOMMENTTEXT,ZLOCATION,ZMEDIATYPEDESCRIPTION,ZLASTMODIFIEDDATE,"
            "ZCREATIONDATE,ZFREEBYTES,ZFULLPATH from ZSTORAGEITEM where ZPARTOFCATALOG is NULL");
        while (!m_progress.isCancelled() && tops.next()) {
            ListedCatalog &catalog = m_volumes.add();
            describe(tops, catalog);
            readItems(tops.number(0), catalog);
            // The total includes the top rows, so each is counted here; addWaiting() counts the
            // rest.
            ++m_done;
            // Stop leaves this catalog incomplete, so it is dropped. Those finished before it
            // stay.
            if (m_progress.isCancelled())
                m_volumes.removeLast();
        }
    }

private:
    struct OpenFolder {
        qint64 key = 0;
        size_t place = 0; // index in m_folders; the first one is the top level
    };
    // An item that waits until there are enough pictures to decode several at the same time.
    struct Waiting {
        ListedItem item;
        size_t folder = 0;
        bool isFolder = false;
        QString picture;
    };

    static void describe(const SqliteQuery &top, ListedCatalog &catalog)
    {
        // The numbers are column positions in the second query of read(), so a change to its
        // column list has to be made here too.
        const QString name = top.text(1), comment = top.text(3), description = top.text(5);
        dbmemCatBlock &block = catalog.block();
        block.mVolumeModified = convCFDateRefToMacTime(libraryDate(top.number(6)));
        block.mVolumeCreated = convCFDateRefToMacTime(libraryDate(top.number(7)));
        // A negative number would turn into a huge one: -1 becomes 18,446,744,073,709,551,615.
        block.mFreeSpaceOnVolume = quint64(std::max<qint64>(0, top.number(8)));
        catalog.setText(CatalogField::Name, name);
        catalog.setText(CatalogField::Comment, comment.isNull() ? Text::FromDiskLibrary() : comment);
        catalog.setText(CatalogField::Location, top.text(4));
        // Such a catalog lists a folder instead of a whole volume, so it gets no volume size, type
        // or name here.
        if (description == QLatin1String("Folder")) {
            setListedFolder(catalog, MacFolder::of(top.text(9)));
            return;
        }
        block.mSizeOfVolume = quint64(std::max<qint64>(0, top.number(2)));
        block.mVolumeType = volumeTypeNamed(description);
        catalog.setText(CatalogField::VolumeName, name);
    }

    void readItems(qint64 top, ListedCatalog &catalog)
    {
        m_folders = {0};
        // `places` numbers the folders in the order they are found, and addWaiting() appends their
        // IDs in the same order, so both have to stay in step. If A is the first folder found, it
        // gets place 1, and its ID later lands in m_folders[1].
        size_t places = 1;
        const auto readFolder = [&](const OpenFolder &folder, std::vector<OpenFolder> &found) {
            m_children.find(folder.key);
            while (!m_progress.isCancelled() && m_children.next()) {
                const qint64 key = m_children.row().number(0);
                // A key seen before is skipped entirely, so it takes no place and a cycle of
                // folders ends.
                if (!isNew(key))
                    continue;
                readItem(m_children.row(), folder.place);
                if (m_waiting.back().isFolder)
                    found.push_back({key, places++});
                if (m_waiting.size() >= mostWaiting)
                    addWaiting(catalog);
            }
        };
        walkLaterFolders(OpenFolder{top, 0}, m_progress, readFolder);
        // Adds the last batch, which is usually smaller than mostWaiting.
        addWaiting(catalog);
    }

    // In a damaged library, folders could contain each other.
    bool isNew(qint64 key)
    {
        // QSet::insert() doesn't tell whether the key was new, but the size does.
        const qsizetype before = m_seen.size();
        m_seen.insert(key);
        return m_seen.size() > before;
    }

    void readItem(const SqliteQuery &row, size_t folder)
    {
        Waiting waiting;
        waiting.folder = folder;
        waiting.isFolder = row.number(3) != 0;
        ListedItem &item = waiting.item;
        item.name = row.text(1);
        item.size = quint64(std::max<qint64>(0, row.number(2)));
        item.hasOwnSize = waiting.isFolder;
        item.modified = convCFDateRefToTamblorTime(libraryDate(row.number(4)));
        item.created = convCFDateRefToTamblorTime(libraryDate(row.number(5)));
        item.creator = codeOf(row.text(6));
        item.type = codeOf(row.text(7));
        item.comment = row.text(8);
        if (!waiting.isFolder) {
            if (const QString uuid = row.text(9); m_hasPictures && !uuid.isEmpty())
                waiting.picture = pathInside(m_pictures, pictureName(uuid));
            // Selects the rows of this item, which readDiskLibraryMetadata() then goes through.
            m_metadata.find(row.number(0));
            readDiskLibraryMetadata(m_metadata, item.name, item.found);
        }
        m_waiting.push_back(std::move(waiting));
    }

    void addWaiting(ListedCatalog &catalog)
    {
        QStringList pictures;
        // Items without a picture add an empty path, so that thumbnails[i] belongs to
        // m_waiting[i].
        for (const Waiting &waiting : m_waiting)
            pictures.append(waiting.picture);
        std::vector<QByteArray> thumbnails = listedThumbnails(pictures, m_progress);
        for (size_t i = 0; i < m_waiting.size(); ++i) {
            Waiting &waiting = m_waiting[i];
            waiting.item.found.thumbnail = std::move(thumbnails[i]);
            // The parent's ID is already there, even if it is in the same batch: a folder enters
            // m_waiting before its contents, and its ID is appended below before their turn comes.
            const quint32 parent = m_folders[waiting.folder];
            if (waiting.isFolder)
                m_folders.push_back(catalog.addFolder(waiting.item, parent));
            else
                catalog.addFile(waiting.item, parent);
        }
        if (!m_waiting.empty())
            m_progress.setItemName(m_waiting.back().item.name);
        m_done += m_waiting.size();
        m_progress.setDone(m_done);
        m_waiting.clear();
    }

    static constexpr size_t mostWaiting = 256;

    SqliteFile &m_file;
    ListedVolumes &m_volumes;
    Progress &m_progress;
    const QString m_pictures;
    const bool m_hasPictures;
    SqliteRows m_children;
    SqliteRows m_metadata;
    // Keys of the top items and of all items read so far, in every catalog.
    QSet<qint64> m_seen;
    std::vector<Waiting> m_waiting;
    std::vector<quint32> m_folders; // IDs of the catalog's folders
    quint64 m_done = 0;
};
}

ImportOutcome readDiskLibrary(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    SqliteFile file(request.path, progress);
    if (!file.hasTables({"ZSTORAGEITEM", "ZMETADATA"}))
        return file.withoutTables();
    DiskLibrary(request.path, file, volumes, progress).read();
    return file.outcome();
}
