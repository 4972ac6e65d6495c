/*
 * Describes a file or folder in two steps. `at` collects what the file system and the Finder store
 * about it, and `read` runs the media readers on the contents and merges their findings into the
 * same record and values. `read` hands the record from `at` to the readers, so `at` has to come
 * first.
 */
#include "metadata/ondisk/diskfile.h"

#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "metadata/readers/readers.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"
#include "platform/files/folderreading.h"

namespace {
TMTime minutesOf(qint64 nanoseconds)
{
    // A time of 0 stays 0, so that a missing date isn't converted into a real one.
    return nanoseconds ? convDarwinTimeToTamblorTime(nanoseconds / 1'000'000'000) : 0;
}

// Opening a named pipe would block forever.
bool canBeRead(const QString &path)
{
    platform::FileId id;
    return platform::fileId(fileSystemPath(path), &id, true) == 0 && (id.isRegular() || id.isFolder());
}
}

DiskFile DiskFile::at(const QString &path)
{
    DiskFile file{path};
    platform::FileId id;
    // On failure, the caller gets a DiskFile with only its path filled in.
    if (platform::fileId(fileSystemPath(path), &id, true) != 0)
        return file;
    file.record.created =
        minutesOf(platform::storedCreationDate(fileSystemPath(path), true).value_or(id.birth));
    file.record.modified = minutesOf(id.modified);
    if (!id.isFolder())
        file.record.setSize(id.size);
    else
        file.record.flags =
            ItemFlag::Folder | (platform::isPackage(fileSystemPath(path)) ? ItemFlag::Package : 0u);
    if (const QString comment = feCopyFinderComment(path); !comment.isEmpty())
        file.values.insert(ItemField::Comment, comment.toUtf8());
    if (const QString tags = feCopyItemTags(path, false); !tags.isEmpty())
        file.values.insert(ItemField::FinderTags, tags.toUtf8());
    return file;
}

QByteArray DiskFile::read(
    const ReaderSettings &wanted, crashGuardBlock &helper, const std::function<bool()> &isWanted)
{
    if (!canBeRead(path))
        return {};
    ReaderResult found = readOneFile({path, feCopyDisplayName(name()), record}, wanted, helper, isWanted);
    // Puts the Finder comment and tags among the readers' values first, because the next line
    // replaces `values` as a whole.
    found.values.insert(values);
    values = found.allValues();
    record.flags |= flagsOfValues(values);
    found.setLabelOf(record);
    return found.thumbnail;
}
