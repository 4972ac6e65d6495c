/*
 * Translates between paths on disk, which use slashes, and stored paths, which use colons, by
 * swapping the two characters inside each name. feBuildPathForFolder() goes from disk to storage.
 * For the way back, namesOnDisk() splits the stored path, and feFindFolderForPath() walks down
 * from the base folder one name at a time, so that existing() can settle the spelling of each.
 * feIsInMissingHome() relies on the same helpers, so both agree on what a home folder is.
 */
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/text/strings.h"
#include "platform/volumes/volumes.h"

#include <QDir>
#include <QFileInfo>

QString feCopyPathComponentString(const QString &displayName)
{
    return QString(displayName).replace('/', ':');
}

QString feCopyDisplayName(const QString &fileSystemName)
{
    return QString(fileSystemName).replace(':', '/');
}

Result feRenameItem(const QString &path, const QString &newName)
{
    const QString name = feCopyPathComponentString(newName);
    const QString target = QFileInfo(path).path() + '/' + name;
    // The name is already converted here, so "a/b" has become "a:b" and stays one name instead of
    // leading into a folder "a". An empty name, the folder itself and its parent are still
    // refused.
    if (path.isEmpty() || name.isEmpty() || name == "." || name == "..") {
        TavLog("Error renaming " + path + "   to  " + target + ' ');
        return Result::Failed;
    }
    const int error = feMoveItem(path, target);
    if (error)
        TavLog("Error  " + QString::number(error) + "  renaming " + path + "   to  " + target);
    return error;
}

Result feBuildPathForFolder(const QString &path, dynArray &bytes, bool withVolume)
{
    QString inside;
    const std::optional<platform::Volume> volume = platform::volumeOf(path, &inside);
    if (!volume)
        return Result::FileNotFound;
    // For the root of the volume, this list is empty, so the result is the volume's name, or no
    // bytes without it.
    QStringList names = inside.split('/', Qt::SkipEmptyParts);
    if (withVolume)
        names.prepend(volume->name);
    // This must come before the join, or the separators would be swapped too. On a volume "Disk",
    // the folder "Photos/a:b" is stored as "Disk:Photos:a/b".
    for (QString &name : names)
        name = feCopyDisplayName(name);
    const QByteArray stored = names.join(':').toUtf8();
    return memNewDynArrayFromPointer(bytes, stored.constData(), quint64(stored.size()));
}

// Names stored on a Mac are decomposed. On this system, they usually aren't.
static QString existing(const QString &folder, const QString &name)
{
    const QString start = folder.endsWith('/') ? folder : folder + '/';
    // The exact spelling wins if a folder holds the same name in two spellings.
    for (const QString &spelling : {name, name.normalized(QString::NormalizationForm_C),
             name.normalized(QString::NormalizationForm_D)}) {
        if (feFileExists(start + spelling))
            return start + spelling;
    }
    return {};
}

// Looks in the folders for home folders of both systems. Null if this user has none here.
static QString homeFolder(const QString &user)
{
    for (const char *homes : {"/Users", "/home"}) {
        const QString folder = existing(homes, user);
        if (!folder.isNull())
            return folder;
    }
    return {};
}

// Empty if the path would lead out of its volume.
static std::optional<QStringList> namesOnDisk(QByteArrayView storedPath)
{
    QStringList names;
    for (const QString &name : PMRStringFromUTF8(storedPath).split(':', Qt::SkipEmptyParts)) {
        names.append(feCopyPathComponentString(name));
        if (name == "." || name == "..")
            return {};
    }
    return names;
}

static bool isInHome(const QString &basePath, const QStringList &names)
{
    return names.size() > 1 && (names[0] == "Users" || names[0] == "home")
        && QDir::cleanPath(basePath) == "/";
}

bool feIsInMissingHome(const QString &basePath, QByteArrayView storedPath)
{
    const std::optional<QStringList> names = namesOnDisk(storedPath);
    return names && isInHome(basePath, *names) && homeFolder(names->at(1)).isNull();
}

QString feFindFolderForPath(const QString &basePath, QByteArrayView storedPath)
{
    std::optional<QStringList> names = namesOnDisk(storedPath);
    if (!names)
        return {};
    QString path = basePath;
    if (isInHome(basePath, *names)) {
        const QString home = homeFolder(names->at(1));
        // If "anna" has no home folder here, "Users:anna:Music" leads to "Music" in the current
        // user's home. `path` then covers the first two names, so they are removed.
        path = home.isNull() ? QDir::homePath() : home;
        names->remove(0, 2);
    }
    for (const QString &name : std::as_const(*names)) {
        path = existing(path, name);
        if (path.isNull())
            return {};
    }
    // existing() has checked each folder on the way, but if there were no names to follow, `path`
    // is still unchecked.
    return feFileExists(path) ? path : QString();
}
