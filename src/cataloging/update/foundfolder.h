#pragma once

#include "catalog/contents/itemvalues.h"

#include <memory>
#include <optional>

struct FoundFolder;

// A file or folder that is to become an item, with all that is known before a reader has seen it.
struct FoundEntry {
    ItemRecord record; // without its own ID and its parent's
    quint32 previousItem = 0; // in the version that is being updated; 0: new, or changed since
    QByteArrayView name; // on disk; of a sequence, that of the file that stands for it
    ItemValues values; // its fields; the name only where that is not the one on disk
    std::shared_ptr<FoundFolder> contents; // null for what is not walked
    quint64 sharedInode = 0; // of a file with several names
    bool isPlainFile = false; // a file on disk that could be looked at
    bool isOutOfReach = false; // the disk tells its name at most
    bool isForReaders = false;
    bool wantsIcon = false;
    bool wasHidden = false;

    QByteArrayView catalogName() const
    {
        const auto own = values.constFind(ItemField::Name);
        return own == values.constEnd() ? name : QByteArrayView(*own);
    }
};

// A folder on its way into a catalogue.
struct FoundFolder {
    QByteArray path;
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
    std::shared_ptr<FoundFolder> subfolder(QByteArrayView name) const;
};

// How a catalogue keeps a name on disk: in UTF-8, and with "/" for ":". Null when that is the name itself.
QByteArray otherCatalogName(QByteArrayView name);
