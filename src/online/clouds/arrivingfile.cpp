#include "online/clouds/arrivingfile.h"

#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <cerrno>

ArrivingFile::ArrivingFile(const QString &folder)
    : m_folder(fileSystemPath(folder))
    , m_unfinished(platform::hiddenNameBeside(m_folder + "/download"))
    , m_path(m_unfinished.path())
{
    m_error = fileResult(platform::createFile(m_path, 0666, &m_file));
    if (m_error)
        m_path.clear();
}

ArrivingFile::~ArrivingFile()
{
    if (m_file >= 0)
        feCloseFile(m_file);
    if (!m_path.isEmpty())
        m_unfinished.giveUp();
}

void ArrivingFile::beginAnew()
{
    m_sha1.reset();
    m_size = 0;
    if (!m_error)
        m_error = feSetEOF(m_file, 0);
}

bool ArrivingFile::add(QByteArrayView bytes)
{
    if (!m_error)
        m_error = feWriteToFile(m_file, m_size, quint64(bytes.size()), bytes.data());
    m_sha1.addData(bytes);
    arrives(m_size, bytes);
    m_size += quint64(bytes.size());
    grows(m_size);
    return m_error == 0;
}

QByteArray ArrivingFile::sha1() const
{
    return m_sha1.result().toHex();
}

Result ArrivingFile::keepAs(const QString &name)
{
    constexpr qint64 nanoseconds = 1'000'000; // per millisecond
    if (!m_error)
        m_error = fileResult(platform::flushFile(m_file));
    if (!m_error)
        m_error = feCloseFile(std::exchange(m_file, -1));
    // May fail, because only the file's owner can do this, and on some volumes that is someone else.
    if (!m_error && m_modified)
        (void)platform::setModificationDate(m_path, m_modified * nanoseconds);
    const QString folder = fileNameText(m_folder);
    const qsizetype point = extensionStart(name);
    int error = m_error ? m_error : EEXIST;
    while (error == EEXIST) {
        const QString free = feGetUniqueFileName(folder, name.first(point), name.sliced(point));
        error = platform::renameNoReplace(m_path, m_folder + '/' + free.toUtf8());
    }
    if (error)
        return m_error ? m_error : fileResult(error);
    m_path.clear();
    return fileResult(platform::flushFolder(m_folder));
}
