/*
 * Opens a regular file once and serves reads at any offset, cut off at the size measured on
 * opening.
 */
#include "helper/archives/inputfile.h"

#include "core/files/fileengine.h"
#include "platform/files/files.h"

InputFile::InputFile(const QString &path, bool followsLinks)
{
    m_error = platform::openRegularFile(fileSystemPath(path), false, &m_file, followsLinks);
    if (m_error)
        m_file = -1;
    else
        m_size = feGetEOF(m_file);
}

InputFile::~InputFile()
{
    if (m_file >= 0)
        feCloseFile(m_file);
}

QByteArray InputFile::read(quint64 offset, quint64 length)
{
    // The size stays 0 if opening failed, so this also keeps the descriptor -1 from being read.
    if (offset >= m_size)
        return {};
    QByteArray bytes(qsizetype(qMin(length, m_size - offset)), Qt::Uninitialized);
    quint64 done = 0;
    if (const int error = platform::readAt(m_file, offset, bytes.data(), quint64(bytes.size()), &done))
        m_error = error;
    bytes.truncate(qsizetype(done));
    return bytes;
}
