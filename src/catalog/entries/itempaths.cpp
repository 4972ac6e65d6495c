/*
 * Builds the path of an item, either on its mounted volume or inside the catalog from shown names.
 * For a path on disk, the volume comes first, then the cataloged folder on it, and then the names
 * of the item's ancestors from the top down. Names are joined by pathInFolder(), and a null from
 * any step makes the whole result null. Archives end the walk early, disk images can be extracted
 * on the way, and audio CDs skip the walk because their tracks are found by number.
 */
#include "catalog/entries/itempaths.h"

#include "catalog/entries/sequenceframes.h"
#include "catalog/hooks/diskimagemounter.h"
#include "catalog/hooks/volumes.h"
#include "catalog/media/mediainfo.h"
#include "catalog/records/archivekind.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"

#include <QRegularExpression>

namespace {
QString volumePath(quint32 catalog, int options)
{
    const auto volumes = ask<Volumes>();
    const QString path = volumes->mountedPath(catalog);
    // If the volume has a twin, a mounted path doesn't settle which of the two it is, so people
    // are asked even though there is a path.
    if ((options & PathOption::AskForMedium) && (path.isNull() || volumes->hasTwin(catalog)))
        return volumes->pleaseInsert(catalog); // this mounts file servers first
    if (path.isNull() && (options & PathOption::MountAutomatically)) {
        volumes->mountVolume(catalog);
        return volumes->mountedPath(catalog);
    }
    return path;
}

QString trackPath(const ItemReader &track, const QString &disc)
{
    // tmmiSortValue2 is the track number here. Without readable media info, the track has no path.
    const auto info = tmMediaInfo::decode(track.field(ItemField::MediaInfo));
    const QString name = info ? fileOfTrack(disc, info->tmmiSortValue2) : QString();
    return name.isEmpty() ? QString() : disc + '/' + name;
}

bool isArchiveFolder(const ItemReader &folder)
{
    return folder.hasFlag(ItemFlag::Archive) && archiveKindOf(folder.record()) != ArchiveKind::DiskImage;
}

QString pathBelow(QString path, const ItemReader &item, int options)
{
    QString image; // the disk image we are in, if its contents should be extracted
    // Outside a disk image, the place is returned unchanged. Inside one, the image's own path and
    // the slash are cut off: with the image "/V/a.dmg" (8 characters), the place
    // "/V/a.dmg/b/c.txt" becomes "b/c.txt".
    const auto reach = [&](const QString &place) {
        return image.isNull() || place.isNull() ? place
                                                : ask<DiskImageMounter>()->mountDiskImage(image,
                                                    firstFrameOfSequence(place.sliced(image.size() + 1)));
    };
    const std::vector<quint32> ancestors = item.snapshot().ancestors(item.id());
    // The list starts with the nearest folder, but the path has to grow from the top, so it is
    // read backwards.
    for (auto id = ancestors.rbegin(); id != ancestors.rend(); ++id) {
        const ItemReader folder(item.snapshot(), *id);
        path = pathInFolder(path, folder.nameOnDisk());
        // Inside an image, the path isn't a real place on the volume, so its existence can't be
        // checked there.
        if (path.isNull()
            || ((options & PathOption::CheckExistence) && image.isNull() && !feFileExists(path)))
            return {};
        if (isArchiveFolder(folder))
            return reach(path);
        if (!folder.hasFlag(ItemFlag::Archive) || !folder.hasFlag(ItemFlag::ArchiveFile))
            continue;
        // For an image inside another image, reach() extracts the inner one from the outer one.
        // The extracted copy then becomes the base for the names that follow.
        if (options & PathOption::MountDiskImages)
            image = path = reach(path);
        // A sparse bundle: the files in this folder aren't the contents of the image.
        else if (fePathIsFolder(path))
            return {};
    }
    return reach(pathInFolder(path, item.nameOnDisk()));
}
}

QString pathInFolder(const QString &folder, const QString &shownName)
{
    // The checks below look at the converted name, because that is what becomes part of the path.
    // "." would lead to the folder itself and ".." to its parent.
    const QString name = feCopyPathComponentString(shownName);
    if (folder.isNull() || name.isEmpty() || name == u"." || name == u".." || name.contains(QChar::Null))
        return {};
    // The root "/" already ends with a slash, so "/" and "a" give "/a" and not "//a".
    return folder.endsWith('/') ? folder + name : folder + '/' + name;
}

bool answersPathOfArchive(const ItemReader &item)
{
    return std::ranges::any_of(item.snapshot().ancestors(item.id()),
        [&](quint32 id) { return isArchiveFolder(ItemReader(item.snapshot(), id)); });
}

QString dbGetVolumeStartPath(quint32 catalog, const QString &mountPath)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found || mountPath.isEmpty())
        return {};
    if (!(found->block().mMoreFlags & CatalogFlag::FolderCatalog))
        return mountPath;
    // Without a stored folder path the result is null, not the mount path. Otherwise the names of
    // items would be looked up from the wrong folder.
    const QByteArray folder = found->field(CatalogField::FolderPath);
    return folder.isEmpty() ? QString() : feFindFolderForPath(mountPath, folder);
}

QString fileOfTrack(const QString &disc, quint32 track)
{
    static const QRegularExpression number("\\d+");
    for (const QString &name : feFileNames(disc)) {
        // Just the first group of digits counts: "02 Part 7.aiff" is track 2, not track 7.
        if (number.match(name).captured().toUInt() == track)
            return name;
    }
    return {};
}

QString catalogStartPath(quint32 catalog, int options)
{
    return dbGetVolumeStartPath(catalog, volumePath(catalog, options));
}

QString dbGetCatalogItemPath(quint32 catalog, quint32 item, int options)
{
    const QString volume = volumePath(catalog, options);
    if (volume.isNull())
        return {};
    // Created after volumePath(), which may have waited for a dialog or a server, so that it reads
    // the catalog as it is afterwards.
    const ItemReader reader(catalog, item);
    const auto fail = [&](const char *message) {
        const CatalogRef &found = reader.snapshot().catalog();
        if (options) // without options, this is called for every row of a list and would flood the log
            TavLog(formatText(message, {found ? found->name() : QString()}));
        return QString();
    };
    if (!reader)
        return fail("dbGetCatItemShortInfo failed (1) for '%@'!");
    if (reader.snapshot().isAudioCD())
        return trackPath(reader, volume);
    const QString start = dbGetVolumeStartPath(catalog, volume);
    return start.isNull() ? fail("dbGetVolumeStartPath empty for '%@'!") : pathBelow(start, reader, options);
}

QString pathInCatalog(const ItemReader &item, QChar separator, bool withOwnName, bool withCatalogName)
{
    if (!item)
        return {};
    const CatalogSnapshot &catalog = item.snapshot();
    QStringList names;
    if (withOwnName)
        names.append(item.name());
    for (quint32 folder : catalog.ancestors(item.id()))
        names.prepend(ItemReader(catalog, folder).name());
    // A colon in a name would look like a separator, so "a:b" becomes "a/b" in such paths. The
    // title of the catalog isn't in this list and is converted by storedName() below.
    if (separator == u':')
        names.replaceInStrings(":", "/");
    const QString path = names.join(separator);
    if (!withCatalogName)
        return path;
    const QString title = catalog.text(catalog.fields().value(CatalogField::Name));
    return (separator == u':' ? catalog.storedName(title) : title) + separator + path;
}

QString dbGetCatItemPathRef(
    quint32 catalog, quint32 item, QChar separator, bool withOwnName, bool withCatalogName)
{
    return pathInCatalog(ItemReader(catalog, item), separator, withOwnName, withCatalogName);
}
