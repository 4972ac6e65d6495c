#pragma once

#include "core/base/hook.h"
#include "core/base/results.h"
#include "core/files/filesinfolder.h"

#include <QStringList>
#include <functional>

// The sidecars that a file uses, and its companionOfMac(), which is all that folders have. Whoever moves,
// copies or deletes the file must do the same with them: see SidecarsToMove, SidecarsToCopy,
// trashWithSidecars() and deleteWithSidecars().
QStringList sidecarsOf(const QString &file);
// Those that it could use by their names. Another file may need them more.
QStringList sidecarsThatFollow(const QString &path);
// Only those whose values catalogs take over. The others hold edits of the picture: photo.jpg.dop those of
// DxO PhotoLab, for example, and photo_01.jpg.xmp those of its first duplicate in darktable, unless there is
// a photo_01.jpg.
QStringList sidecarsWithValues(const QString &path);
bool isOfDarktableDuplicate(const QString &sidecar, const QString &file); // decided by the names alone

// On disks that can't store attributes, Macs keep the tags and comments of photo.jpg in ._photo.jpg.
QString companionOfMac(const QString &path);

// The path of a sidecar that still belongs to its file after that was renamed or moved.
QString sidecarAfterRenaming(const QString &sidecar, const QString &file, const QString &renamed);

// Whether a sidecar is called photo.xmp, so that photo.cr2 and photo.jpg can share it, and not photo.cr2.xmp.
bool canBeShared(const QString &sidecar, const QString &file);

// For example, IMG_1.JPG and IMG_1.TIF can share IMG_1.xmp.
bool isUsedByAnother(const QString &sidecar, const QString &file);
QStringList othersThatUse(const QString &sidecar, const QString &file);
// Nobody knows whether photo.xmp is for photo.txt or for a photo.jpg that people have moved. It may go along
// with photo.txt, but not to the Trash.
bool mayBeForMissingPhoto(const QString &sidecar, const QString &file);
// Other files that can have a sidecar of this name.
QStringList othersWithNameOf(const QString &sidecar, const QString &file);

// Decided by the extension alone. Fast enough for millions of files.
bool isSidecar(QByteArrayView name);

// Moves one sidecar, unless its copy is already there: then one of them is enough.
Result moveSidecar(const QString &from, const QString &to);
bool sidecarHasCopy(const QString &sidecar, const QString &copy);
Result copySidecar(const QString &from, const QString &to);

// Where a sidecar such as photo.xmp goes when its file is copied to this path: photo.cr2.xmp if another photo
// there would use photo.xmp.
QString placeForSidecar(const QString &sidecar, const QString &file);

// Call this after a file has arrived without a sidecar. If photo.nef would now use the photo.xmp of photo.cr2
// or photo.jpg, writes into that sidecar that it doesn't belong to photo.nef. SidecarsToMove does this
// itself, and takes it out again when photo.nef moves on.
void leaveSidecarToOwners(const QString &newFile);

// Renames or moves the sidecars of a file along with it, or after it. If another file uses a sidecar too,
// each gets its own copy, until they have the same name again. The file and others that are already there
// don't get each other's sidecars.
class SidecarsToMove {
public:
    using Move = std::function<Result(const QString &from, const QString &to)>;

    SidecarsToMove() = default; // for a file that leaves them behind
    // Create this before you rename or move the file. If somebody else has done that, `mayFollow` tells which
    // sidecars are still those of this file, and not of a new one that has its old name.
    SidecarsToMove(const QString &file, const QString &movedFile,
        const std::function<bool(const QString &sidecar)> &mayFollow = {});
    // `move` is for callers who also change a catalog. Returns the sidecars that couldn't follow.
    [[nodiscard]] QStringList follow(const Move &move = moveSidecar);

private:
    struct Sidecar {
        QString path;
        bool keepsBothExtensions; // as in photo.cr2.xmp, because photo.jpg may have its own sidecar
        bool isShared;
        bool isXmp; // of the file itself, not of a duplicate in darktable
    };
    static QList<Sidecar> findAll(const QString &file);

    QString m_file, m_movedFile;
    QList<Sidecar> m_sidecars;
    FilesInFolder::OwnChange m_change{{}};
};

// Whether a sidecar is a link to a file outside the cataloged folder. Such links on someone else's disk could
// point to your own files, so never read or change them. Outside of catalogs, the target must be in the
// sidecar's own folder.
bool leadsElsewhere(const QString &sidecar);

// What an XMP sidecar's content says about the file it belongs to. Any thread.
class Sidecars : public Hook<Sidecars> {
public:
    // Whether readers look for a sidecar of this file. Decided by the file's name alone.
    virtual bool mayHaveOne(const QString & /*media*/) { return true; }
    virtual bool belongsTo(const QString & /*sidecar*/, const QString & /*media*/) { return true; }
    // Whether a photo.xmp that names no file is for `media` and not for `other`, if both have its name.
    virtual bool needsItMore(const QString & /*media*/, const QString & /*other*/) { return false; }
    // Called after a sidecar got the new name of its file.
    virtual void renamed(const QString & /*sidecar*/, const QString & /*media*/) { }
    // Writes into a sidecar that it doesn't belong to a file of its name, or takes that out again.
    virtual void setBelongsTo(const QString & /*sidecar*/, const QString & /*media*/, bool /*belongs*/) { }
    // Null if the sidecar isn't in a cataloged folder.
    virtual QString catalogedFolderOf(const QString & /*sidecar*/) { return {}; }

protected:
    Sidecars() = default;
};
