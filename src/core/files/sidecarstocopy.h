#pragma once

#include "core/base/results.h"
#include "core/files/filesinfolder.h"
#include "core/files/trash.h"

#include <QStringList>
#include <functional>
#include <vector>

// Copies the sidecars of a file beside its copy, under the names that programs expect there. Other photos
// there keep their own. Any thread.
class SidecarsToCopy {
public:
    // Create this before you copy the file. With `replaces`, there is already a file at `copy`. Its sidecars
    // then go to the Trash, except if `file` has none but is the same photo. Others that share them keep
    // them.
    SidecarsToCopy(
        const QStringList &sidecars, const QString &file, const QString &copy, bool replaces = false,
        const std::function<bool(quint64 bytesCompared)> &goesOn = [](quint64) { return true; });

    struct Copy {
        QString sidecar, path;
        Result result; // Result::FileExistsAlready if a different sidecar has this name and stays
    };
    // Call this after the file has arrived. `copy` copies a sidecar to a free name. After an error, the
    // others are still copied, unless the disk is full.
    std::vector<Copy> follow(const std::function<Result(const QString &sidecar, const QString &path)> &copy);

private:
    QString placeFor(const QString &sidecar) const;
    Result trash(const QString &old, TrashedItem *trashed);
    Result replace(const QString &place, const std::function<Result(const QString &path)> &copy);
    void trashOldOnes(std::vector<Copy> *copies);

    const QStringList m_sidecars;
    const QString m_file, m_copy;
    const bool m_replaces;
    QStringList m_old; // those of the file that is replaced
    bool m_isSamePhoto = true;
    FilesInFolder::OwnChange m_change;
};
