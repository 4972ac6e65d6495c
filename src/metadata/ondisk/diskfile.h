#pragma once

#include "metadata/readers/readercontext.h"

#include <functional>

// A file or folder on a mounted disk, told as a catalogue would tell it.
struct DiskFile {
    QString path; // absolute
    ItemRecord record; // without IDs; a folder has no size
    ItemValues values; // ItemField

    // With its size, dates, comment and tags, behind a link those of its target. Opens nothing.
    static DiskFile at(const QString &path);

    QString name() const { return path.sliced(path.lastIndexOf('/') + 1); }

    // Adds what the readers find, and answers the thumbnail. It waits for the helper; `isWanted` is asked
    // now and then.
    QByteArray read(
        const ReaderSettings &wanted, crashGuardBlock &helper, const std::function<bool()> &isWanted);
};
