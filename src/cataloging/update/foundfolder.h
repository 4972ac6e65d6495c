#pragma once

#include "catalog/contents/itemvalues.h"
#include "metadata/client/archiveprotocol.h"

#include <memory>
#include <optional>

struct FoundFolder;

// A file or folder that will become an item. It has everything that is known before a reader opens the file.
struct FoundEntry {
    ItemRecord record; // without its own ID and its parent's ID
    quint32 previousItem = 0; // the same item in the catalog being updated; 0: it is new or has changed
    quint32 formerItem = 0; // the item whose comment and label this one keeps; 0: it is new
    QByteArrayView name; // on disk; for an image sequence, the name of the file that represents it
    ItemValues values; // its fields; has a name only if that differs from the one on disk
    ItemValues ownTexts; // the comment and tags in the file itself; see Annotations::keepOwnTexts()
    std::shared_ptr<FoundFolder> contents; // null for files and for folders that aren't read
    quint64 sharedInode = 0; // for files with several names (hard links)
    qint64 touched = 0; // see platform::FolderEntry
    quint32 fileNumber = 0; // stays the same when people rename or move the file; 0 if that isn't certain
    quint32 labelledItem = 0; // if the label comes from the catalog being updated: that item
    bool isPlainFile = false; // a file on disk whose details could be read
    bool isOutOfReach = false; // the disk only gives its name, if anything
    bool isOnOtherDisk = false; // a folder where another disk is mounted, or a link to one elsewhere
    bool isForReaders = false;
    bool hasAttributes = false;
    bool wantsIcon = false;
    bool mayBeCopy = false; // whether the file may be a copy of `previousItem`; see MediaFile
    bool wasHidden = false;
    bool isDoubtful = false; // a file that may be another one than `formerItem`
    bool isNewHere = false; // the catalog had nothing with this name in its folder
    bool hasSidecar = false; // only known for files that are new here or doubtful

    ArchiveKind archiveKind = ArchiveKind::None; // the kind of archive to open it as
    quint32 previousArchive = 0; // the archive in the catalog being updated, if its contents can be reused
    bool hasSameMembers = false; // its contents are the same as in the catalog being updated

    bool isToBeListed() const { return archiveKind != ArchiveKind::None && !hasSameMembers; }
    bool isAnnotated() const { return record.isAnnotated() || values.contains(ItemField::Comment); }

    QByteArrayView catalogName() const
    {
        const auto own = values.constFind(ItemField::Name);
        return own == values.constEnd() ? name : QByteArrayView(*own);
    }
};

// The contents of an archive. In a record here, `parent` is the position of the folder in `entries`, counted
// from 1. 0 is the archive itself. Each folder comes before its contents.
struct FoundMembers {
    std::vector<FoundEntry> entries;
    quint32 count = 0; // as the archive's item shows it
};

// Stored as the creator of an archive's item if its members are outdated or incomplete. The next update then
// reads the archive again.
constexpr quint32 membersAreStale = fileCode("KVst");

// Stands in for the disk if folders exist only in a list, like those in a disk image.
class ListedFolders {
public:
    virtual bool holds(const QByteArray &path) const = 0;
    virtual quint64 sizeOfFolder(const QByteArray &path) const = 0;

protected:
    ~ListedFolders() = default;
};

// A folder that is being cataloged.
struct FoundFolder {
    QByteArray path;
    const ListedFolders *listed = nullptr; // null: it is on the disk
    quint32 level = 1; // the folder level of its entries
    bool ignoresInvisibles = false;
    bool isOutOfReach = false; // it can't be read, so its contents come from the catalog being updated
    qint64 renamed = 0; // when it or a folder around it was renamed or moved; 0 if that isn't known
    std::optional<quint32> previous; // the same folder in the catalog being updated; 0 is the top
    bool isNew = false; // the catalog has no folder here, so `previous` is another one that seems to be it
    std::vector<quint32> place; // the path from the top as numbers; sorts folders in the order of the walk

    // Set when the folder has been read:
    struct LeftOut {
        QByteArrayView name;
        int error = 0; // 0: it is neither a file nor a folder
    };
    int error = 0;
    std::vector<char> names; // the memory for all names on disk
    std::vector<FoundEntry> entries; // in the order of their items
    std::vector<LeftOut> leftOut;
    bool isOlder = false; // see PreviousVersion::isOlder()
    bool hasOtherFiles = false; // most files of `previous` aren't here, so it may be another folder

    QByteArray pathOf(QByteArrayView name) const;
    quint64 sizeOfSubfolder(QByteArrayView name) const; // with everything in it; this can take a while
    std::shared_ptr<FoundFolder> subfolder(QByteArrayView name) const;
};

// Whether this is "lost+found", which only the system can read. People needn't hear about that.
bool isReadableOnlyBySystem(const QByteArray &path, int error);

// A name on disk as catalogs store it: in UTF-8, and with "/" instead of ":". Null if that is the same name.
QByteArray otherCatalogName(QByteArrayView name);
