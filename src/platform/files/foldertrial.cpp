/*
 * Finds out what works in a folder by doing it with two hidden files: creating one, creating it
 * again, replacing it by renaming, and writing into it. A failed creation or replacement ends the
 * trial, but the files are removed in any case.
 */
#include "platform/files/foldertrial.h"

#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"
#include "platform/mounts/mountinfo.h"

#include <QFile>
#include <QFileInfo>
#include <cerrno>

namespace platform {

static int createWith(const QByteArray &path, QByteArrayView content)
{
    int file;
    if (const int error = createFile(path, 0666, &file))
        return error;
    const int error = writeAt(file, 0, content.data(), quint64(content.size()));
    // Closes the file even after a failed write, whose error then takes precedence.
    return fileLayer().close(file) != 0 && !error ? errno : error;
}

static int replace(const QByteArray &old, const QByteArray &fresh, QByteArrayView content)
{
    if (const int error = createWith(fresh, content))
        return error;
    if (fileLayer().rename(fresh.constData(), old.constData(), 0) != 0)
        return errno;
    int file;
    if (const int error = openRegularFile(old, false, &file))
        return error;
    // If the file is too short, zero bytes remain here, so that counts as EIO, just like finding
    // the old content.
    QByteArray found(content.size(), '\0');
    quint64 done = 0;
    const int error = readAt(file, 0, found.data(), quint64(found.size()), &done);
    fileLayer().close(file);
    return error || found == content ? error : EIO;
}

// Some cloud stores that are mounted without a cache can only write whole files.
static int changeInPlace(const QByteArray &path)
{
    int file;
    if (const int error = openRegularFile(path, true, &file))
        return error;
    // Overwrites only the second byte, so "new" becomes "nxw".
    const int error = writeAt(file, 1, "x", 1);
    return fileLayer().close(file) != 0 && !error ? errno : error;
}

// On these file systems, two computers can create the same file, and notice it only when their copies are
// uploaded.
static bool keepsCopiesOfItsOwn(const QByteArray &folder)
{
    const QByteArray path = QFile::encodeName(QFileInfo(QFile::decodeName(folder)).canonicalFilePath());
    const std::optional<PlaceOnVolume> place = placeOf(path, currentMounts());
    return place && (place->volume.type == "fuse.rclone" || place->volume.type == "fuse.s3fs");
}

FolderAbilities tryFolder(const QByteArray &folder)
{
    const UnfinishedFile old(hiddenNameBeside(folder + '/')), fresh(hiddenNameBeside(folder + '/'));
    FolderAbilities abilities;
    abilities.creating = createWith(old.path(), "old");
    if (!abilities.creating) {
        // Here, an error is the good result, because the name is already taken. If creating
        // failed, `exclusive` stays true and `changing` stays 0, so look at `creating` first.
        abilities.exclusive = createWith(old.path(), "twice") != 0 && !keepsCopiesOfItsOwn(folder);
        abilities.changing = replace(old.path(), fresh.path(), "new");
        if (!abilities.changing)
            abilities.changing = changeInPlace(old.path());
    }
    // Errors don't matter here, because either file may be missing, such as `fresh` after its
    // renaming.
    fileLayer().remove(old.path().constData());
    fileLayer().remove(fresh.path().constData());
    return abilities;
}
}
