#pragma once

#include "catalog/storage/cataloglist.h"
#include "metadata/readers/readerresult.h"

#include <QHash>
#include <QSet>
#include <span>

// Catalogues made of what a list says of a medium, without the medium: for the files of other cataloguing
// tools, and for cloud stores. Any thread, one at a time. cataloging/listedhandover.h puts them into the
// database.

struct ListedItem {
    QString name; // as on Linux
    quint64 size = 0; // of a file; a folder has that of all files in it, unless `hasOwnSize`
    bool hasOwnSize = false;
    TMTime created = 0, modified = 0;
    quint32 type = 0, creator = 0; // as fileCode()
    // ItemFlag: label, invisible, alias, archive. Those that follow from values are set by the catalogue.
    quint32 flags = 0;
    QString comment;
    ReaderResult found; // values, media information, details, label and thumbnail
};

// The spool file that the thumbnails of many catalogues share. It is opened with the first of them.
class ThumbnailSpool {
public:
    explicit ThumbnailSpool(quint32 targetFolder);

    std::unique_ptr<BLOBWriterRef> open(); // null when it cannot be made

private:
    const QString m_folder;
    std::unique_ptr<BLOBWriterRef> m_first;
};

// It keeps IDs, counts, sizes of folders and flags by itself. Parents have smaller IDs than their children.
class ListedCatalog {
public:
    // Stands for a folder that was left out: what is put into it is left out too.
    static constexpr quint32 leftOut = ~quint32(0);

    ListedCatalog(quint32 targetFolder, const std::shared_ptr<ThumbnailSpool> &spool);

    void setText(quint32 catalogField, const QString &text); // CatalogField; an empty text changes nothing
    QString text(quint32 catalogField) const;
    // For the volume's type, dates and size, where the list has them.
    dbmemCatBlock &block() { return m_catalog.block; }
    CatalogFields &fields() { return m_catalog.fields; }

    // For a medium that names itself, as tapes do. When the database has a catalogue with this UUID, of the
    // same kind of volume, it is replaced, once the whole list was read, and keeps what people wrote about
    // its items; a list that ends early changes nothing there. Otherwise the new catalogue gets the UUID, if
    // it is free.
    void setIdentity(const QString &uuid);
    const QString &identity() const { return m_identity; }

    // These answer the item's ID, from 1 in the order of the calls. A parent that is no folder of this
    // catalogue is the top.

    quint32 addFile(const ListedItem &item, quint32 parent = 0); // 0: left out, as one without a name is
    // One that is there already is filled in and not made twice; its thumbnail has to come the first time.
    // One without a name is the folder that it would lie in.
    quint32 addFolder(const ListedItem &folder, quint32 parent = 0);
    quint32 folder(const QString &name, quint32 parent = 0); // found or made
    quint32 folderOfPath(QStringView path, QChar separator, quint32 root = 0); // "a//b/" is "a/b"
    void countUnlisted(quint64 bytes, quint32 folder); // of a file that takes room there and is not added

    // Names that begin with a dot are left out, with all that lies in them.
    void ignoreInvisible(bool ignores) { m_ignoresInvisible = ignores; }

    quint32 count() const { return m_count; }
    // For a medium that the list only names. Others are not saved without an item.
    void keepEmpty() { m_isKeptEmpty = true; }
    bool isEmpty() const { return m_count == 0 && !m_isKeptEmpty; }
    quint64 totalSize() const { return m_totalSize; } // of the files
    int error() const { return m_error; } // nothing is added after one
    int thumbnailError() const { return m_thumbnailError; } // why some are missing

    // For whoever saves it; nothing is left here.
    NewCatalog take();

private:
    struct Folder {
        quint32 id = 0;
        quint32 parent = 0; // its place among the folders
        quint32 children = 0;
        quint64 size = 0; // of what lies in it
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
    std::vector<Folder> m_folders; // in the order of their IDs; the first is the top
    QHash<std::pair<quint32, QByteArray>, quint32> m_foldersByName; // and parent
    quint32 m_lastPlace = 0; // most files come folder by folder
    struct {
        QString path;
        quint32 root = 0, folder = 0;
        QChar separator;
    } m_lastPath;
    quint32 m_count = 0;
    bool m_isKeptEmpty = false;
    quint64 m_totalSize = 0;
    int m_error = 0;
    int m_thumbnailError = 0;
};

// One for each volume that a list names, in the order in which they were first met. There can be thousands.
class ListedVolumes {
public:
    explicit ListedVolumes(quint32 targetFolder); // of the database; 0 is its top

    // Found or made; the catalog and the volume get the name. Several can have the same one: a list with
    // numbers for them passes both.
    ListedCatalog &volume(const QString &name, const QString &number = {});
    // For a list that also has an entry for each volume: the second one of that name is about another volume.
    void beginVolume(const QString &name, const QString &number = {});
    ListedCatalog &add(); // one more, whatever its name
    void removeLast(); // for a format in which half a volume is none

    bool isEmpty() const; // none has an item
    void clear();
    std::span<const std::unique_ptr<ListedCatalog>> all() const { return m_all; }

private:
    const quint32 m_targetFolder;
    std::shared_ptr<ThumbnailSpool> m_spool;
    std::vector<std::unique_ptr<ListedCatalog>> m_all;
    using Key = std::pair<QString, QString>; // name and number
    QHash<Key, ListedCatalog *> m_known;
    QSet<Key> m_begun;
};
