#include "core/files/trash.h"

#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "platform/files.h"

#include <QDirIterator>

// For example, IMG_1.CR2 and IMG_1.JPG can share IMG_1.xmp.
static bool isUsedByAnother(const QString &sidecar, const QString &file)
{
    const QString folder = sidecar.first(sidecar.lastIndexOf('/') + 1);
    const QString sharedName = sidecar.first(sidecar.lastIndexOf('.'));
    QDirIterator other(folder, QDir::Files | QDir::Hidden | QDir::System);
    while (other.hasNext()) {
        other.next();
        const QString path = folder + other.fileName();
        if (path.startsWith(sharedName) && path != file && path != sidecar
            && ask<Sidecars>()->mayHaveOne(path) && sidecarsThatFollow(path).contains(sidecar))
            return true;
    }
    return false;
}

static QStringList sidecarsToTrash(const QString &path)
{
    if (fePathIsFolder(path) || !ask<Sidecars>()->mayHaveOne(path))
        return {};
    QStringList sidecars = sidecarsThatFollow(path);
    sidecars.removeIf([&](const QString &sidecar) { return isUsedByAnother(sidecar, path); });
    return sidecars;
}

Result trashWithSidecars(const QString &path, QList<TrashedItem> *trashed)
{
    QList<TrashedItem> done;
    for (const QString &item : QStringList(path) + sidecarsToTrash(path)) {
        QString inTrash;
        if (const Result error = feMovePathToTrash(item, &inTrash)) {
            putBackFromTrash(done).logFailure(
                "restoring a file whose sidecar couldn't be moved to the Trash");
            return error;
        }
        done.append({item, inTrash});
    }
    if (trashed)
        *trashed += done;
    return Result::Ok;
}

Result moveToTrash(const QString &path, TrashedItem *trashed)
{
    QString inTrash;
    const Result error = feMovePathToTrash(path, &inTrash);
    if (!error && trashed)
        *trashed = {path, inTrash};
    return error;
}

Result putBackFromTrash(const QList<TrashedItem> &trashed)
{
    for (auto item = trashed.begin(); item != trashed.end(); ++item) {
        const int error =
            platform::putBackFromTrash(fileSystemPath(item->inTrash), fileSystemPath(item->path));
        if (!error)
            continue;
        for (const TrashedItem &back : QList(trashed.begin(), item))
            feMovePathToTrash(back.path).logFailure("returning an item to the Trash");
        return desktopResult(error);
    }
    return Result::Ok;
}
