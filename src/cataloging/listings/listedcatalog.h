#pragma once

#include "catalog/storage/cataloglist.h"
#include "metadata/readers/readerresult.h"

#include <QHash>
#include <QSet>
#include <span>

// Makes catalogs from a list of a medium's contents, without the medium itself. Used for files of other
// catalog programs and for cloud stores. Any thread, but only one at a time. cataloging/listedhandover.h adds
// these catalogs to the database.

struct ListedItem {
    QString name; // as it would be on Linux
    quint64 size = 0; // a folder's size is that of its files, unless `hasOwnSize` is set
    bool hasOwnSize = false;
    TMTime created = 0, modified = 0;
    quint32 type = 0, creator = 0; // in the format of fileCode()
    // ItemFlag: label, invisible, alias, archive. The catalog sets the flags that follow from other values.
    quint32 flags = 0;
    QString comment;
    ReaderResult found; // values, media information, details, label and thumbnail
};

// The temporary file for thumbnails, which many catalogs share. It is created with the first thumbnail.
class ThumbnailSpool {
public:
    explicit ThumbnailSpool(quint32 targetFolder);

    std::unique_ptr<BLOBWriterRef> open(); // null if it couldn't be created

private:
    const QString m_folder;
    std::unique_ptr<BLOBWriterRef> m_first;
};

// A catalog made from a list. It takes care of IDs, counts, folder sizes and flags. Parents have lower IDs
// than their children.
class ListedCatalog {
public:
    // The ID of a folder that was left out. Everything added to it is left out, too.
    static constexpr quint32 leftOut = ~quint32(0);

    ListedCatalog(quint32 targetFolder, const std::shared_ptr<ThumbnailSpool> &spool);

    void setText(quint32 catalogField, const QString &text); // a CatalogField; ignores empty texts
    QString text(quint32 catalogField) const;
    // Set the volume's type, dates and size here if the list has them.
    dbmemCatBlock &block() { return m_catalog.block; }
    CatalogFields &fields() { return m_catalog.fields; }

    // For a medium with its own ID, such as a tape. If the database has a catalog with this UUID and the same
    // kind of volume, the new catalog replaces it, but keeps what people wrote about its items. If the list
    // wasn't read completely, the old catalog stays unchanged. If there is no such catalog, the new one gets
    // this UUID, unless something else already has it.
    void setIdentity(const QString &uuid);
    const QString &identity() const { return m_identity; }

    // These return the item's ID. IDs count from 1 in the order of the calls. If `parent` isn't a folder of
    // this catalog, the item is added to the top.

    quint32 addFile(const ListedItem &item, quint32 parent = 0); // 0: left out, such as one without a name
    // If the folder already exists, fills in its missing values instead of adding a second one. A thumbnail
    // is used only in the first call for a folder. Without a name, this means the parent folder itself.
    quint32 addFolder(const ListedItem &folder, quint32 parent = 0);
    quint32 folder(const QString &name, quint32 parent = 0); // finds or creates it
    quint32 folderOfPath(QStringView path, QChar separator); // "a//b/" is "a/b"
    void countUnlisted(quint64 bytes, quint32 folder); // adds the size of a file that isn't listed itself

    // Leaves out names that begin with a dot, together with everything in such folders.
    void ignoreInvisible(bool ignores) { m_ignoresInvisible = ignores; }

    quint32 count() const { return m_count; }
    // Keeps this catalog even if it has no items. For a medium of which the list has only the name.
    void keepEmpty() { m_isKeptEmpty = true; }
    bool isEmpty() const { return m_count == 0 && !m_isKeptEmpty; }
    quint64 totalSize() const { return m_totalSize; } // the size of all files
    int error() const { return m_error; } // after an error, nothing more is added
    int thumbnailError() const { return m_thumbnailError; } // why some are missing

    // Moves the finished catalog to the caller and leaves this object empty.
    NewCatalog take();

private:
    struct Folder {
        quint32 id = 0;
        quint32 parent = 0; // the index of its parent in m_folders
        quint32 children = 0;
        quint64 size = 0; // the size of its contents
        std::optional<quint64> ownSize;
    };

    QByteArray storedName(QString name) const;
    quint32 placeOf(quint32 folder);
    bool isLeftOut(const QByteArray &name, quint32 parent) const;
    quint32 append(const ListedItem &item, const QByteArray &name, quint32 parent, bool isFolder);
    void fillIn(const ListedItem &item, Folder &folder);
    void store(ItemRecord &record, const QByteArray &name, const ListedItem &item);
    void addThumbnail(ItemRecord &record, const QByteArray &jpeg);
    void sumUpFolders();

    NewCatalog m_catalog;
    QString m_identity;
    bool m_ignoresInvisible = false;
    std::shared_ptr<ThumbnailSpool> m_spool;
    std::vector<Folder> m_folders; // sorted by ID; the first is the top
    QHash<std::pair<quint32, QByteArray>, quint32> m_foldersByName; // the key is the parent's ID and the name
    quint32 m_lastPlace = 0; // a shortcut, since most files are listed folder by folder
    struct {
        QString path;
        quint32 folder = 0;
        QChar separator;
    } m_lastPath;
    quint32 m_count = 0;
    bool m_isKeptEmpty = false;
    quint64 m_totalSize = 0;
    int m_error = 0;
    int m_thumbnailError = 0;
};

// One catalog for each volume that a list names, in the order in which they appear. There can be thousands.
class ListedVolumes {
public:
    explicit ListedVolumes(quint32 targetFolder); // a folder of the database; 0 is its top

    // Finds or creates the catalog of a volume. The catalog and the volume get this name. If several volumes
    // can have the same name and the list numbers them, pass the number, too.
    ListedCatalog &volume(const QString &name, const QString &number = {});
    // For lists with an entry for each volume: a second entry with the same name is a different volume.
    void beginVolume(const QString &name, const QString &number = {});
    ListedCatalog &add(); // adds another catalog, even if the name exists already
    void removeLast(); // for formats in which an incomplete volume doesn't count

    bool isEmpty() const; // true if none has items
    void clear();
    std::span<const std::unique_ptr<ListedCatalog>> all() const { return m_all; }

private:
    const quint32 m_targetFolder;
    std::shared_ptr<ThumbnailSpool> m_spool;
    std::vector<std::unique_ptr<ListedCatalog>> m_all;
    using Key = std::pair<QString, QString>; // the name and the number
    QHash<Key, ListedCatalog *> m_known;
    QSet<Key> m_begun;
};
