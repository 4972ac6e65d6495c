#include "platform/files/filelayer.h"
#include "platform/files/files.h"
#include "platform/files/hangingservers.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QUrl>
#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

static int makeFolder(const QString &path)
{
    return ::mkdir(path.toUtf8().constData(), S_IRWXU) == 0 || errno == EEXIST ? 0 : errno;
}

// The Trash for files that aren't on the same disk as the home folder.
static QString trashOfDisk(const QDir &disk)
{
    const QString user = QString::number(::getuid());
    const QString shared = disk.filePath(".Trash"); // made by an administrator
    FileId id;
    const bool isShared = fileId(shared.toUtf8(), &id) == 0 && id.isFolder() && (id.mode & S_ISVTX);
    const QString own = shared + '/' + user;
    return isShared && makeFolder(own) == 0 ? own : shared + '-' + user;
}

// The file in which the Trash stores an item's old path.
static QString noteOf(const QString &inTrash)
{
    const QFileInfo item(inTrash);
    return item.path() + "/../info/" + item.fileName() + ".trashinfo";
}

static QByteArray textOfNote(const QString &oldPath)
{
    return "[Trash Info]\nPath=" + QUrl::toPercentEncoding(oldPath, "/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString("yyyy-MM-ddThh:mm:ss").toUtf8() + '\n';
}

// The name in the Trash can be shorter, because file managers show the one in the note.
static QString nameInTrash(QString name)
{
    constexpr qsizetype longest = 230; // in bytes; leaves room for a number and ".trashinfo"
    while (name.toUtf8().size() > longest)
        name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name;
}

// Writes the note first, because that reserves the name.
static int moveWithNote(const QByteArray &path, const QByteArray &note, const QString &inTrash)
{
    const QByteArray notePath = noteOf(inTrash).toUtf8();
    int file;
    if (const int error = createFile(notePath, S_IRUSR | S_IWUSR, &file))
        return error;
    int error = writeAt(file, 0, note.constData(), note.size());
    if (fileLayer().close(file) != 0 && !error) // some servers only now say that the disk is full
        error = errno;
    if (!error)
        error = renameNoReplace(path, inTrash.toUtf8());
    if (error)
        fileLayer().remove(notePath.constData());
    return error;
}

static int moveInto(const QDir &trash, const QByteArray &path, const QByteArray &note, QByteArray *inTrash)
{
    for (const QString &folder : {trash.path(), trash.filePath("files"), trash.filePath("info")}) {
        if (const int error = makeFolder(folder))
            return error;
    }
    const QString wanted =
        trash.filePath("files/" + nameInTrash(QFileInfo(QString::fromUtf8(path)).fileName()));
    int error = EEXIST;
    for (int n = 1; error == EEXIST; ++n) {
        const QString place = n == 1 ? wanted : wanted + ' ' + QString::number(n);
        error = moveWithNote(path, note, place);
        if (!error && inTrash)
            *inTrash = place.toUtf8();
    }
    return error;
}

// Follows the rules of freedesktop.org. Some versions of QFile::moveToTrash() try new names forever if the
// disk is full or write-protected.
int moveToTrash(const QByteArray &path, QByteArray *inTrash)
{
    FileId item;
    if (const int error = fileId(path, &item))
        return error;
    if (!mayChange(path))
        return errno;
    const QString home = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
    QDir().mkpath(home);
    const QFileInfo moved(QString::fromUtf8(path));
    const QString oldPath = QDir(moved.dir().canonicalPath()).filePath(moved.fileName());
    const QStorageInfo disk(moved.dir());
    const QDir top(disk.rootPath());
    // Other disks may be mounted elsewhere when people restore the item, so their notes have relative paths.
    const int error = disk == QStorageInfo(home)
        ? moveInto(home + "/Trash", path, textOfNote(oldPath), inTrash)
        : moveInto(trashOfDisk(top), path, textOfNote(top.relativeFilePath(oldPath)), inTrash);
    return error == ENOTDIR || error == EXDEV ? EACCES : error;
}

int putBackFromTrash(const QByteArray &inTrash, const QByteArray &path)
{
    if (const int error = renameNoReplace(inTrash, path))
        return error;
    QFile::remove(noteOf(QString::fromUtf8(inTrash)));
    return 0;
}
}
