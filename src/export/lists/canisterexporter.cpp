/*
 * Mirrors catalogs on disk, one at a time. exportOneCatalog() makes or reuses the top folder,
 * finds out whether the export may change it, lets exportEntireFolder() walk down the tree, and
 * then adds the icon and the dates. make() creates single entries and tells names that are merely
 * left out from errors that end the export. Along the way, m_made collects what goes to the Trash
 * on Stop, and m_isOurs decides whether existing entries get new dates.
 */
#include "export/lists/canisterexporter.h"

#include "catalog/entries/itempaths.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/snapshot.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/progress.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <cerrno>
#include <sys/stat.h>

// True if this volume doesn't allow the name. Other volumes may allow longer names or other characters.
static bool isBadName(int error)
{
    // make() leaves such items out and goes on, while other errors end the export.
    return error == ENAMETOOLONG || error == EINVAL || error == EILSEQ;
}

// Catalogs store dates as local (civil) time. If the file system can't store a date, the file keeps its own.
static void setDates(const QString &path, const QDateTime &created, const QDateTime &modified)
{
    constexpr qint64 second = 1'000'000'000;
    const QByteArray bytes = fileSystemPath(path);
    if (created.isValid())
        (void)platform::storeCreationDate(bytes, unixTimeFromCivil(created) * second);
    if (modified.isValid())
        (void)platform::setModificationDate(bytes, unixTimeFromCivil(modified) * second);
}

// Gives the folder an icon on the desktop. It also tells later exports that they may change this folder,
// unlike people's own.
static constexpr QByteArrayView iconOfFolder("[Desktop Entry]\nIcon=tavrolind-canister\n");

static QString iconFileOf(const QString &folder)
{
    return folder + "/.directory";
}

static bool hasIcon(const QString &folder)
{
    QByteArray icon;
    // The whole content must match, so a folder whose icon people have changed counts as theirs.
    return feLoadFile(iconFileOf(folder), &icon) == 0 && icon == iconOfFolder;
}

Result TavCanisterExporter::answer(int error, const QString &path, bool isFolder)
{
    m_failedPath = path;
    TavLog(isFolder ? formatText("Canister Export failed with error %i creating folder %@", {error, path})
                    : formatText("Canister Export failed to create file %@", {path}));
    return fileResult(error);
}

static int makeEmptyFile(const QByteArray &path)
{
    int file = -1;
    const int error = platform::createFile(path, 0666, &file);
    return error ? error : feCloseFile(file);
}

// Sets the path to null if the name is taken or not allowed.
Result TavCanisterExporter::make(Place &place, bool isFolder)
{
    const QByteArray path = fileSystemPath(place.path);
    const int error = path.isNull() ? EINVAL
        : !isFolder                 ? makeEmptyFile(path)
                                    : (::mkdir(path.constData(), 0777) == 0 ? 0 : errno);
    // After Result::Ok, the place is new, reused (isNew is false) or left out (the path is null).
    // If there is a "notes.txt" with 12 bytes, creating it fails with EEXIST, its size isn't 0,
    // and the item is left out.
    place.isNew = !error;
    if (!error)
        return Result::Ok;
    platform::FileId there;
    const bool isTaken = error == EEXIST && platform::fileId(path, &there) == 0;
    if (isTaken && (isFolder ? there.isFolder() : there.isRegular() && there.size == 0))
        return Result::Ok;
    if (!isTaken && !isBadName(error))
        return answer(error, place.path, isFolder);
    ++m_leftOut;
    place.path = QString();
    return Result::Ok;
}

// Sets the dates of folders last, because creating a file in a folder changes its date.
Result TavCanisterExporter::exportEntireFolder(quint32 catalog, const Place &top)
{
    struct Folder {
        quint32 id = 0;
        Place place;
        QDateTime created, modified;
    };
    constexpr quint64 betweenReports = 256;
    const ItemReader root(catalog, 0);
    const CatalogSnapshot &snapshot = root.snapshot();
    if (snapshot.result()) {
        m_failedPath = top.path;
        return snapshot.result();
    }
    // Works as a queue: subfolders join at the end, so each folder is made before its content. The
    // top has no dates here, because exportOneCatalog() sets them after it has written the icon.
    std::vector<Folder> folders = {{0, top, {}, {}}};
    for (size_t i = 0; i < folders.size(); ++i) {
        // A copy, because push_back() below can move the elements of the vector.
        const Folder folder = folders[i];
        for (const quint32 id : snapshot.children(folder.id)) {
            const VextalItem item({ItemClass::Item, catalog, id});
            const QString name = item.name();
            Place place;
            if (!folder.place.path.isNull())
                place.path = feAcceptedPath(pathInFolder(folder.place.path, name));
            // In a folder that was left out, the paths stay null, so a bad folder name with three
            // files in it adds 4 to the count.
            if (place.path.isNull())
                ++m_leftOut;
            else if (const Result error = make(place, item.isFolder()))
                return error;
            // The content of a new folder goes to the Trash along with it, so just the topmost new
            // paths are needed.
            if (place.isNew && !folder.place.isNew)
                m_made << place.path;
            if (item.isFolder()) // even without a path, to count the items in it
                folders.push_back({id, place, item.creationDate(), item.modificationDate()});
            else if (!place.path.isNull() && (place.isNew || m_isOurs))
                setDates(place.path, item.creationDate(), item.modificationDate());
            // The count runs on through all catalogs. Reports come at 1, 257, 513 and so on.
            if (m_done++ % betweenReports == 0) {
                m_progress.setItemName(name);
                m_progress.setDone(m_done);
            }
            if (m_progress.isCancelled())
                return Result::Cancelled;
        }
    }
    for (const Folder &folder : folders) {
        if (!folder.place.path.isNull() && (folder.place.isNew || m_isOurs))
            setDates(folder.place.path, folder.created, folder.modified);
    }
    return Result::Ok;
}

Result TavCanisterExporter::exportOneCatalog(quint32 id, const QString &folder)
{
    const ManyItemReads reads;
    const VextalItem catalog({ItemClass::Catalog, id, 0});
    // Catalogs finished earlier stay if people cancel this one.
    m_made.clear();
    Place top = {feAcceptedPath(pathInFolder(folder, catalog.name()))};
    if (top.path.isNull())
        return answer(EINVAL, folder + '/' + catalog.name(), true);
    // make() clears the path if the name is taken, but the message needs it.
    const QString wanted = top.path;
    if (const Result error = make(top, true))
        return error;
    if (top.path.isNull())
        return answer(EEXIST, wanted, true);
    if (top.isNew)
        m_made << top.path;
    // Must be known before the walk. In people's own folders, only new entries get dates, and no
    // icon is added.
    m_isOurs = top.isNew || hasIcon(top.path);
    const Result error = exportEntireFolder(id, top);
    // After other errors, everything made so far stays in place.
    if (error == Result::Cancelled) {
        moveMadeToTrash();
        TavLog(formatText("Canister export of catalog %@\u00a0cancelled by user", {catalog.name()}));
    }
    if (error)
        return error;
    if (m_isOurs) {
        // Writing the icon changes the folder's date, so it comes before setDates().
        feSaveFileItself(iconFileOf(top.path), iconOfFolder, false)
            .ignore("it already has one, or gets the usual icon");
        setDates(top.path, catalog.creationDate(), catalog.modificationDate());
    }
    return Result::Ok;
}

void TavCanisterExporter::moveMadeToTrash()
{
    for (const QString &path : std::as_const(m_made))
        feMovePathToTrash(path).logFailure("moving an unfinished export to the Trash");
}

Result TavCanisterExporter::exportCatalogs(const std::vector<quint32> &catalogs, const QString &folder)
{
    for (const quint32 catalog : catalogs) {
        if (const Result error = exportOneCatalog(catalog, folder))
            return error;
    }
    return Result::Ok;
}
