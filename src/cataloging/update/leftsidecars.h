#pragma once

#include "catalog/contents/identity.h"
#include "catalog/entries/knownfile.h"
#include "catalog/versions/moveditems.h"
#include "cataloging/update/clockshifts.h"
#include "cataloging/update/formerplaces.h"

// Where an item of a version that isn't finished is on the disk: "/" and its path in the cataloged folder.
QByteArray itemPath(const ItemData &data, quint32 item);

// Files that may have been moved or replaced without their sidecars. Only the catalog then knows what is
// written there. `hasLeft` tells which files aren't in their places any more.
QSet<quint32> mayHaveLeftSidecars(const ItemData &data, const std::function<bool(quint32 item)> &isThere,
    const std::function<bool(const ItemRecord &file)> &hasLeft);

// People rename and move films and raw photos in the file manager, but often forget their sidecars. Then an
// update keeps what the catalog knew about the files.
class LeftSidecars {
public:
    LeftSidecars(const ScanSource &source, const PreviousItems &items, const ClockShifts &shifts,
        const FormerPlaces &places);

    struct Newcomer { // a file that wasn't in its place before
        quint32 item;
        bool hasSidecar; // which may be that of another file
    };
    int keepValues(const std::vector<Newcomer> &newcomers, const std::function<MovedItems()> &movedItems,
        ItemData &now) const;
    // Returns what the item must remember as leftSidecarsField: empty if the file had no sidecars or they
    // have moved along. None may follow later if `now` may be another file, or if those in the old folder
    // have changed since the last update. `path` is where the file is now, `folderBefore` is what the folder
    // there used to be (noID if it's new), and `oldFolder` is where the file's old folder seems to be.
    QByteArray noteFor(const ItemRecord &file, const Identity &now, const QByteArray &path,
        quint32 folderBefore, const QByteArray &oldFolder) const;

    // Whether the catalog knows what is in this sidecar, although it doesn't list it.
    bool isReadButNotListed(const QByteArray &path, quint32 folder) const;

private:
    struct Moved {
        quint32 before, now;
        QByteArray note;
    };

    std::vector<const ItemRecord *> filesThatLeft(
        const std::vector<Newcomer> &newcomers, const ItemData &now) const;
    bool hadSidecars(const ItemRecord &file) const;
    Identity inFormerZone(Identity file, const ItemRecord &before) const;
    QByteArrayList sidecarNamesOf(const ItemRecord &file) const;
    QByteArray unlistedSidecarsOf(quint32 file) const; // see knownSidecars
    bool isUnchanged(const ItemRecord &listed, const platform::FileId &now) const;
    bool isAsKnown(const ItemRecord &file, const QString &sidecar) const;
    bool isOfAnother(const ItemRecord &file, const QString &sidecar, quint32 folderBefore) const;
    // By folder and sidecarKey()
    using Unlisted = QHash<std::pair<quint32, QByteArray>, QByteArray>;
    const Unlisted &unlistedSidecars() const;
    int keepValues(const Moved &file, ItemData &now) const;

    const ScanSource &m_source;
    const PreviousItems &m_items;
    const ClockShifts &m_shifts;
    const FormerPlaces &m_places;
    mutable std::optional<Unlisted> m_unlisted;
};
