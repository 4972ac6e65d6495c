/*
 * Passes file calls on to the real disk and keeps its own record, by inode, of what a power loss
 * would leave. Writes and cuts wait in a file's unflushed list until fsync applies them to its
 * flushed bytes; new, renamed and deleted names wait in m_nameChanges until a folder is flushed.
 * From this record alone, restart builds one possible outcome in another folder. Changing calls
 * can first ask fails, which counts them and decides whether they return -1.
 */
#include "unreliabledisk.h"

#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QDir>
#include <cerrno>
#include <fcntl.h>

// Returns 0 if there is no such file, which is how open finds out that it is about to create one.
static quint64 inodeOf(const QByteArray &path)
{
    platform::FileId id;
    return platform::fileId(path, &id) == 0 ? id.inode : 0;
}

static platform::FileId idOf(int file)
{
    platform::FileId id;
    platform::fileId(file, &id);
    return id;
}

void UnreliableDisk::Write::apply(QByteArray *content) const
{
    // Writing "XY" at offset 5 of "abcdef" gives an end of 7, so the content grows by a zero byte
    // and becomes "abcdeXY". A cut at 3 has no bytes, so its end is 3 and "abc" is left.
    const qsizetype end = qsizetype(offset) + bytes.size();
    if (cuts || content->size() < end)
        content->resize(end, '\0');
    content->replace(qsizetype(offset), bytes.size(), bytes);
}

UnreliableDisk::UnreliableDisk(const QString &folder)
{
    for (const QString &name : QDir(folder).entryList(QDir::Files | QDir::Hidden)) {
        const QString path = folder + '/' + name;
        m_names[path.toUtf8()] = inodeOf(path.toUtf8());
        feLoadFile(path, &m_files[inodeOf(path.toUtf8())].flushed);
    }
    // Comes last, so that loading the files above doesn't pass through this object.
    platform::setFileLayer(this);
}

UnreliableDisk::~UnreliableDisk()
{
    platform::setFileLayer(nullptr);
}

void UnreliableDisk::failAfter(int calls, Failure failure)
{
    m_callsLeft = calls;
    m_failure = failure;
}

bool UnreliableDisk::fails(int error)
{
    // Counts even when no failure is planned, so a first run can tell how many calls could fail.
    // With m_callsLeft at 2, two calls succeed and all later ones fail, because it then stays at
    // 0; below 0, none fails.
    ++m_calls;
    if (m_callsLeft < 0)
        return false;
    if (m_callsLeft > 0) {
        --m_callsLeft;
        return false;
    }
    errno = error;
    return true;
}

void UnreliableDisk::restart(const QString &folder, Unflushed unflushed, std::mt19937 &random) const
{
    // Renames reach the disk in order, so only the last ones can be missing.
    auto names = m_names;
    // With three changes, Mixed keeps the first 0, 1, 2 or 3 of them.
    size_t kept = unflushed == Unflushed::Lost ? 0 : m_nameChanges.size();
    if (unflushed == Unflushed::Mixed && kept > 0)
        kept = random() % (kept + 1);
    for (size_t i = 0; i < kept; ++i) {
        names.erase(m_nameChanges[i].path);
        if (m_nameChanges[i].inode)
            names[m_nameChanges[i].path] = m_nameChanges[i].inode;
    }
    for (const auto &[path, inode] : names) {
        const File &file = m_files.at(inode);
        QByteArray content = file.flushed;
        // Unlike names, each write is kept or lost on its own, so a later one can survive an
        // earlier one that is missing.
        for (const Write &write : file.unflushed) {
            if (unflushed == Unflushed::Kept || (unflushed == Unflushed::Mixed && random() % 2))
                write.apply(&content);
        }
        QFile copy(folder + '/' + QString::fromUtf8(path.sliced(path.lastIndexOf('/') + 1)));
        copy.open(QIODevice::WriteOnly);
        copy.write(content);
    }
}

int UnreliableDisk::open(const char *path, int flags, mode_t mode)
{
    // Must be found out before the real open, which makes the file. Opening an existing file
    // changes nothing and isn't counted.
    const bool creates = (flags & O_CREAT) && inodeOf(path) == 0;
    if (creates && fails(m_failure == Failure::Full ? ENOSPC : EIO))
        return -1;
    const int file = FileLayer::open(path, flags, mode);
    if (creates && file >= 0) {
        // The system may reuse the inode number of a deleted file, so any old record under it is
        // replaced by an empty one.
        m_files[idOf(file).inode] = {};
        m_nameChanges.push_back({path, idOf(file).inode});
    }
    return file;
}

ssize_t UnreliableDisk::pwrite(int file, const void *data, size_t length, off_t offset)
{
    if (fails(m_failure == Failure::Full ? ENOSPC : EIO))
        return -1;
    m_files[idOf(file).inode].unflushed.push_back(
        {quint64(offset), QByteArray(static_cast<const char *>(data), qsizetype(length)), false});
    return FileLayer::pwrite(file, data, length, offset);
}

int UnreliableDisk::ftruncate(int file, off_t length)
{
    // A file can be made shorter even on a full disk.
    if (m_failure == Failure::PowerCut && fails(EIO))
        return -1;
    m_files[idOf(file).inode].unflushed.push_back({quint64(length), {}, true});
    return FileLayer::ftruncate(file, length);
}

int UnreliableDisk::fsync(int file)
{
    // For a full disk, fails isn't asked at all, so this call neither counts nor brings the
    // failure closer.
    if (m_failure == Failure::PowerCut && fails(EIO))
        return -1;
    const platform::FileId id = idOf(file);
    // Flushing any folder settles the waiting names of all folders. The real fsync is not called
    // for files or folders; only the record changes.
    if (id.isFolder()) {
        for (const NameChange &change : m_nameChanges) {
            m_names.erase(change.path);
            if (change.inode)
                m_names[change.path] = change.inode;
        }
        m_nameChanges.clear();
        return 0;
    }
    File &state = m_files[id.inode];
    for (const Write &write : state.unflushed)
        write.apply(&state.flushed);
    state.unflushed.clear();
    return 0;
}

int UnreliableDisk::rename(const char *from, const char *to, unsigned flags)
{
    if (m_failure == Failure::PowerCut && fails(EIO))
        return -1;
    // Read before the rename, because afterwards the old name no longer leads to the file.
    const quint64 inode = inodeOf(from);
    const int result = FileLayer::rename(from, to, flags);
    if (result == 0) {
        m_nameChanges.push_back({from, 0});
        m_nameChanges.push_back({to, inode});
    }
    return result;
}

int UnreliableDisk::remove(const char *path)
{
    if (m_failure == Failure::PowerCut && fails(EIO))
        return -1;
    const int result = FileLayer::remove(path);
    if (result == 0)
        m_nameChanges.push_back({path, 0});
    return result;
}
