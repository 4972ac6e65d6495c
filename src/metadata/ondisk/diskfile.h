#pragma once

#include "metadata/readers/readercontext.h"

#include <functional>

// A file or folder on a mounted disk, described the way a catalog would.
struct DiskFile {
    QString path; // absolute
    ItemRecord record; // without IDs; folders have no size
    ItemValues values; // by ItemField

    // Reads size, dates, comment and tags (for a link, those of its target) without opening the file.
    static DiskFile at(const QString &path);

    QString name() const { return path.sliced(path.lastIndexOf('/') + 1); }

    // Adds what the media readers find and returns the thumbnail. It waits for the helper and calls
    // `isWanted` from time to time.
    QByteArray read(
        const ReaderSettings &wanted, crashGuardBlock &helper, const std::function<bool()> &isWanted);
};
