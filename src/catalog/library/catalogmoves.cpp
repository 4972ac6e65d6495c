/*
 * Renames and moves catalog files on disk and then tells the catalog its new place. Both
 * operations check what they can without touching the file, then do the file work inside
 * withCatalogFile. The catalog's place is set within that same hold, and only after the file work
 * succeeded, so list and disk don't drift apart. A filled FullPath field means that the catalog is
 * reached through a link: a move then carries only the link along, while a rename changes the
 * target and rewrites the link.
 */
#include "catalog/library/catalogmoves.h"

#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/results.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/filelayer.h"
#include "platform/files/unfinished.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>
#include <cerrno>

// Makes a new hold for each try. Only Busy from the hold leads to another try; any other error is
// returned without calling `work`, and whatever `work` returns is final, even Busy.
Result withCatalogFile(const CatalogRef &catalog, const std::function<int()> &work)
{
    constexpr int longestWait = 3000; // milliseconds
    const QDeadlineTimer deadline(longestWait);
    for (;;) {
        {
            // This inner scope ends the hold before the thread sleeps, so that others can finish
            // with the file between two tries.
            const CatalogFileHold hold(catalog);
            if (hold.result() != Result::Busy)
                return hold.result() ? hold.result() : work();
        }
        // Checked after a try, so the file is tried at least once. With pauses of 20 ms, 3000 ms
        // allow for at most about 150 tries.
        if (deadline.hasExpired())
            return Result::Busy;
        QThread::msleep(20);
    }
}

Result moveLink(const QString &from, const QString &to, const QString &target, bool replace)
{
    const QByteArray oldPath = fileSystemPath(from), newPath = fileSystemPath(to);
    const QByteArray leadsTo = fileSystemPath(target);
    if (oldPath.isNull() || newPath.isNull() || leadsTo.isNull())
        return Result::NoPath;
    // The new link is made before the old one is deleted. If making it fails, the old link is
    // untouched and the catalog can still be reached.
    const Result error = platform::makeLink(leadsTo, newPath, replace);
    return desktopResult(error ? error : feDeleteFileAtPath(from));
}

Result renameBehindLink(const QString &link, const QString &target, const QString &newTarget)
{
    int error = feMoveItem(target, newTarget);
    if (error)
        return error;
    // The target has its new name already, so the link leads nowhere until it is replaced here. If
    // that fails, the target gets its old name back; the caller receives the link's error, and a
    // failure of the undoing is only logged.
    error = platform::makeLink(fileSystemPath(newTarget), fileSystemPath(link), true);
    if (error)
        feMoveItem(newTarget, target).logFailure("restoring the old name of a linked catalog");
    return desktopResult(error);
}

namespace {
int renameFile(const CatalogRef &catalog, const QString &path, const QString &newName)
{
    const quint32 folder = catalog->block().mCatFolderID;
    // Keeps the folder with its slash: "/a/b.x" has its last slash at 2, so the first 3
    // characters, "/a/", stay.
    const QString newPath = path.first(path.lastIndexOf('/') + 1) + newName;
    const bool behindLink = !catalog->field(CatalogField::FullPath).isEmpty();
    if (!behindLink) {
        const int error = feMoveItem(path, newPath);
        if (!error)
            catalog->setPlace(folder, newName);
        return error;
    }
    const QString link = lsGetCatalogPathMayReturnAliasFile(catalog->id());
    const int error = renameBehindLink(link, path, newPath);
    // The link keeps its folder and file name; only the path it leads to is new.
    if (!error)
        catalog->setPlace(folder, lsGetCatFileNameCFString(catalog->id()), newPath);
    return error;
}

int copyFile(const QString &from, const QString &to)
{
    int source;
    int error = feOpenExistingFilePath(from, &source, false);
    if (error)
        return error;
    // The rights are copied only once all data has arrived. The source is closed below in either
    // case.
    error = feSaveFile(to, [&](int target) {
        const int error = feCopyFileData(source, 0, feGetEOF(source), target, 0);
        return error ? error : fileResult(platform::copyRights(fileSystemPath(from), target));
    });
    feCloseFile(source);
    return error;
}

// Returns 0 or an errno value. moveFile depends on getting a plain EXDEV from here.
int giveName(const QByteArray &from, const QByteArray &to, bool replace)
{
    if (!replace)
        return platform::renameNoReplace(from, to);
    return platform::fileLayer().rename(from.constData(), to.constData(), 0) == 0 ? 0 : errno;
}

Result moveFile(const QString &from, const QString &to, bool replace)
{
    const QByteArray source = fileSystemPath(from), target = fileSystemPath(to);
    if (source.isNull() || target.isNull())
        return Result::NoPath;
    int error = giveName(source, target, replace);
    if (error != EXDEV)
        return desktopResult(error);
    // The target is on another volume, so copy the file and then remove the old one. Another computer may
    // create a file with this name in the meantime.
    if (!replace && feFileExists(to))
        return Result::FileExistsAlready;
    // The copy grows under a hidden name in the target's folder. Nobody sees a half-written
    // catalog under the final name, and the last step is a rename within one folder. That rename
    // checks again for an existing file unless `replace` is set.
    platform::UnfinishedFile copy(platform::hiddenNameBeside(target));
    error = copyFile(from, QString::fromUtf8(copy.path()));
    if (!error)
        error = giveName(copy.path(), target, replace);
    if (error) {
        copy.giveUp();
        return desktopResult(error);
    }
    // The new name must be on disk before the old file goes, or a crash could lose both. If
    // flushing fails, the old file stays.
    error = platform::flushFolder(platform::folderOf(target));
    return desktopResult(error ? error : int(feDeleteFileAtPath(from)));
}
}

// Returns true for an unknown catalog, because there is nothing to wait for; callers look it up
// again and report NotFound themselves. For a link, the server of the target's folder must respond
// as well.
bool awaitCatalogFile(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog || !awaitCatFolder(catalog->block().mCatFolderID))
        return !catalog;
    const QString linked = QString::fromUtf8(catalog->field(CatalogField::FullPath));
    return linked.isEmpty() || awaitHangingServer(QFileInfo(linked).path());
}

Result lsRenameCatalog(quint32 id, const QString &newName)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return Result::NotFound;
    const QString path = catalog->path();
    if (path.isNull())
        return Result::Failed;
    const QFileInfo file(path);
    const QString extension = catalogFileExtension(catalog->block().mCatalogIs64);
    const QString fileName = safeFileName(newName, extension);
    if (fileName == file.fileName())
        return Result::Ok;
    return withCatalogFile(catalog, [&] {
        const int error = renameFile(catalog, path, fileName);
        // The name is taken, so try once more with a unique one. The extension is cut off first:
        // "Music.tavrolind" without its 10 last characters is "Music".
        if (error != Result::FileExistsAlready)
            return error;
        return renameFile(
            catalog, path, feGetUniqueFileName(file.path(), fileName.chopped(extension.size()), extension));
    });
}

Result lsMoveCatalog(quint32 id, quint32 targetFolder, NameClash clash)
{
    // Wait before looking up the catalog, since it can disappear from the list in the meantime.
    if (!awaitCatalogFile(id) || !awaitCatFolder(targetFolder))
        return ETIMEDOUT;
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return Result::NotFound;
    if (catalog->block().mCatFolderID == targetFolder)
        return Result::Ok;
    const QString from = lsGetCatalogPathMayReturnAliasFile(id);
    const QString folder = lsGetCatFolderPath(targetFolder);
    if (from.isNull() || folder.isNull())
        return Result::Failed;

    QString name = lsGetCatFileNameCFString(id);
    CatalogRef replaced;
    const bool exists = feFileExists(folder + '/' + name);
    if (exists && clash == NameClash::Refuse)
        return Result::FileExists;
    if (exists && clash == NameClash::NewName)
        name = feGetUniqueFileName(folder, QFileInfo(name).completeBaseName(), QFileInfo(name).suffix());
    // Stays null if the existing file belongs to no catalog in the list. It is then replaced
    // without further steps.
    if (exists && clash == NameClash::Replace)
        replaced = CatalogList::singleton().findByPath(folder + '/' + name);
    if (replaced && lsCatalogIsBusy(replaced->id(), CatalogUse::Update))
        return Result::FileExists;

    // Set if the catalog is reached through a link.
    const QString target = QString::fromUtf8(catalog->field(CatalogField::FullPath));
    const auto move = [&]() -> Result {
        const QString to = folder + '/' + name;
        // Unless replacing was chosen, the move is told not to replace anything, because a file
        // can appear after the check above.
        const bool replace = clash == NameClash::Replace;
        const int error =
            target.isEmpty() ? moveFile(from, to, replace) : moveLink(from, to, target, replace);
        if (!error)
            catalog->setPlace(targetFolder, name, target);
        return error;
    };
    // When replacing, both files are held during the move, the moved one first.
    const int error =
        withCatalogFile(catalog, [&] { return replaced ? withCatalogFile(replaced, move) : move(); });
    if (error)
        return error;
    // Passes false to leave the file alone: at this path there is now the moved catalog.
    if (replaced)
        killCatalog(replaced->id(), false);
    announce(Notify::ItemMoved, dbGetCatalogToken(id));
    return Result::Ok;
}
