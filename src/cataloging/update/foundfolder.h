#pragma once

#include "catalog/contents/itemvalues.h"
#include "metadata/client/archiveprotocol.h"

#include <memory>
#include <optional>

struct FoundFolder;

// A file or folder that is to become an item, with all that is known before a reader has seen it.
struct FoundEntry {
    ItemRecord record; // without its own ID and its parent's
    quint32 previousItem = 0; // in the version that is being updated; 0: new, or changed since
    quint32 formerItem = 0; // what it was there, whose comment and label it keeps; 0: it is new
    QByteArrayView name; // on disk; of a sequence, that of the file that stands for it
    ItemValues values; // its fields; the name only where that is not the one on disk
    std::shared_ptr<FoundFolder> contents; // null for what is not walked
    quint64 sharedInode = 0; // of a file with several names
    quint32 labelledItem = 0; // in the version that is being updated, when the label is that one's
    bool isPlainFile = false; // a file on disk that could be looked at
    bool isOutOfReach = false; // the disk tells its name at most
    bool isForReaders = false;
    bool wantsIcon = false;
    bool mayBeCopy = false; // of `previousItem`; see MediaFile
    bool wasHidden = false;

    ArchiveKind archiveKind = ArchiveKind::None; // as which it is wanted
    quint32 previousArchive = 0; // what it was in the previous version, when it had members that count still
    bool hasSameMembers = false; // as it had there

    bool isToBeListed() const { return archiveKind != ArchiveKind::None && !hasSameMembers; }

    QByteArrayView catalogName() const
    {
        const auto own = values.constFind(ItemField::Name);
        return own == values.constEnd() ? name : QByteArrayView(*own);
    }
};

// All that an archive holds. The parent in a record is the place of that folder in this list, from 1 and
// before its own; 0 is the archive.
struct FoundMembers {
    std::vector<FoundEntry> entries;
    quint32 count = 0; // as the archive's item tells it
};

// In the word that a folder keeps for us, of an archive's item: its members are older than the file, or only
// a part of them, and the next update tries again.
constexpr quint32 membersAreStale = fileCode("KVst");

// Answers in place of the disk for folders that are only a listing, as those of a disk image are.
class ListedFolders {
public:
    virtual bool holds(const QByteArray &path) const = 0;
    virtual quint64 sizeOfFolder(const QByteArray &path) const = 0;

protected:
    ~ListedFolders() = default;
};

// A folder on its way into a catalogue.
struct FoundFolder {
    QByteArray path;
    const ListedFolders *listed = nullptr; // null: it lies on the disk
    quint32 level = 1; // of its entries
    bool ignoresInvisibles = false;
    bool isOutOfReach = false; // is not read: only the version that is being updated knows it
    std::optional<quint32> previous; // what it was in the version that is being updated; 0 is the top
    std::vector<quint32> place; // the way from the top: orders folders as they are walked

    // Once it was read:
    struct LeftOut {
        QByteArrayView name;
        int error = 0; // 0: neither file nor folder
    };
    int error = 0;
    std::vector<char> names; // what all names on disk point into
    std::vector<FoundEntry> entries; // in the order of their items
    std::vector<LeftOut> leftOut;

    QByteArray pathOf(QByteArrayView name) const;
    quint64 sizeOfSubfolder(QByteArrayView name) const; // with all in it, which takes its time
    std::shared_ptr<FoundFolder> subfolder(QByteArrayView name) const;
};

// How a catalogue keeps a name on disk: in UTF-8, and with "/" for ":". Null when that is the name itself.
QByteArray otherCatalogName(QByteArrayView name);
