/*
 * Replaces a file in steps that must run in this order: begin() checks it and picks a hidden name
 * beside it, the caller fills the copy, prepare() gives the copy the attributes of the original
 * and flushes it, and finish() renames it over the original. begin() records the identity of the
 * file in m_before, and finish() compares it again to notice changes made in between. While m_copy
 * isn't null, the destructor gives up the copy, and only a successful rename clears it.
 */
#include "metadata/writing/filereplacement.h"

#include "core/files/fileengine.h"
#include "metadata/tags/contentname.h"
#include "platform/files/attributes.h"
#include "platform/files/copying.h"
#include "platform/files/filelayer.h"
#include "platform/files/otherwriters.h"

#include <QDateTime>
#include <QFileInfo>
#include <cerrno>

namespace {
qint64 now()
{
    // Milliseconds become nanoseconds, the unit of the file dates that this is compared with.
    return QDateTime::currentMSecsSinceEpoch() * 1'000'000;
}

// Deletes copies that a crash or a power failure has left behind. A copy that somebody is still working on
// can't be older than a day.
void removeOldCopies(const QByteArray &folder)
{
    constexpr qint64 day = 24ll * 3600 * 1'000'000'000;
    std::vector<platform::FolderItem> items;
    if (platform::listFolder(folder, &items) != 0)
        return;
    for (const platform::FolderItem &item : items) {
        if (platform::isUnfinishedFile(item.name, platform::Unfinished::Edit) && !item.isLink
            && item.file.isRegular() && item.file.modified < now() - day)
            platform::fileLayer().remove((folder + '/' + item.name).constData());
    }
}

// Checks each folder only once while the program runs, because it may have a hundred thousand files.
void removeOldCopiesOnce(const QByteArray &folder)
{
    static std::mutex mutex;
    static QSet<QByteArray> known;
    {
        const std::lock_guard lock(mutex);
        if (known.contains(folder))
            return;
        // The folder is entered before it is cleaned, so a second thread neither cleans it again
        // nor waits for the slow part outside the lock.
        known.insert(folder);
    }
    removeOldCopies(folder);
}

// On a file system without extended attributes, the copy would get a new creation date.
void keepCreationDate(const QByteArray &original, const platform::FileId &before, const QByteArray &copy)
{
    // A creation date already stored with the original takes precedence over the one from the file
    // system, and a `birth` of 0 is never stored.
    if (before.birth != 0 && !platform::storedCreationDate(original))
        (void)platform::storeCreationDate(copy, before.birth);
}
}

FileReplacement::FileReplacement(const QString &path)
    : m_path(path)
{
}

FileReplacement::~FileReplacement()
{
    // begin() sets m_copy last, right after m_unfinished. So m_unfinished has a value here, and a
    // begin() that failed leaves nothing to give up.
    if (!m_copy.isNull())
        m_unfinished->giveUp();
}

Result FileReplacement::begin()
{
    // The write bits of owner, group and others. A file with 0444 is refused, while 0644 or 0464
    // passes, because one of the bits is enough.
    constexpr quint32 anybodyWrites = 0222;
    // Links are resolved first, so the copy lies in the folder of the target, and the rename
    // replaces the target instead of the link.
    const QString original = QFileInfo(m_path).canonicalFilePath();
    const QByteArray bytes = fileSystemPath(original);
    if (bytes.isNull() || platform::fileId(bytes, &m_before) != 0)
        return Result::FileNotFound;
    if (!m_before.isRegular())
        return Result::Failed;
    // The superuser could write anyway, but may have protected the file on purpose.
    if (platform::isLocked(bytes) || !(m_before.mode & anybodyWrites))
        return Result::AccessDenied;
    const QByteArray folder = platform::folderOf(bytes);
    if (platform::isLocked(folder))
        return Result::WritePermission;
    if (platform::isBeingWritten(bytes, m_before, now()))
        return Result::BeingWritten;
    removeOldCopiesOnce(folder);
    m_original = original;
    const QByteArray suffix = QFileInfo(nameByContent(original)).suffix().toUtf8();
    m_unfinished.emplace(platform::hiddenNameBeside(bytes, platform::Unfinished::Edit)
        + (suffix.isEmpty() ? suffix : '.' + suffix));
    m_copy = fileNameText(m_unfinished->path());
    return Result::Ok;
}

Result FileReplacement::copyOriginal()
{
    // The copy starts with the rights of a new file. Those of the original follow in prepare().
    platform::CopyObserver observer;
    return fileResult(platform::copyItem(fileSystemPath(m_original), fileSystemPath(m_copy),
        {.rights = platform::CopyOptions::Rights::AsNew}, observer));
}

Result FileReplacement::prepare()
{
    const QByteArray original = fileSystemPath(m_original), copy = fileSystemPath(m_copy);
    int file;
    if (const int error = platform::openRegularFile(copy, true, &file, false))
        return fileResult(error);
    // Recorded before the attributes are copied, so that m_new.modified is the time when the copy
    // was written. finish() uses it as the reference time for isBeingWritten().
    int error = platform::fileId(file, &m_new);
    if (!error)
        error = platform::copyRights(original, file);
    if (!error) {
        keepCreationDate(original, m_before, copy);
        error = platform::flushFile(file);
    }
    // The file is closed after a failure too, but an earlier error takes precedence over one from
    // closing.
    const Result closing = feCloseFile(file);
    return error ? Result(fileResult(error)) : closing;
}

Result FileReplacement::finish()
{
    const QByteArray original = fileSystemPath(m_original), copy = fileSystemPath(m_copy);
    if (platform::isBeingWritten(original, m_before, m_new.modified))
        return Result::BeingWritten;
    platform::FileId current;
    // This comparison comes right before the rename, because the rename discards whatever the
    // original's name leads to at that moment.
    if (platform::currentFileId(original, &current) != 0 || current != m_before)
        return Result::ChangedMeanwhile;
    if (platform::fileLayer().rename(copy.constData(), original.constData(), 0) != 0)
        return fileResult(errno);
    m_copy.clear();
    platform::wroteFile(original);
    // Ignore errors from here on, because the name already leads to the new file.
    if (const int error = platform::flushFolder(platform::folderOf(original))) {
        // prepare() has already flushed the content, so only the change of the name may not have
        // reached the disk.
        Result(fileResult(error)).logFailure("flushing a folder");
        m_unfinished->wasNotFlushed();
    }
    return Result::Ok;
}
