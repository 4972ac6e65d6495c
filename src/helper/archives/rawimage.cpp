/*
 * Writes an image in pieces at given offsets. Pieces of zeros are skipped, so finish() must set
 * the length at the end.
 */
#include "helper/archives/rawimage.h"

#include "core/files/temporaryfolder.h"

#include <QFileInfo>

RawImage::RawImage(const QString &path, ArchiveReply &reply)
    : m_file(path)
    , m_folder(QFileInfo(path).path())
    , m_reply(reply)
{
    m_file.open(QFile::WriteOnly | QFile::Unbuffered);
}

bool RawImage::write(quint64 offset, QByteArrayView bytes)
{
    m_reply.getsOn();
    m_end = qMax(m_end, offset + quint64(bytes.size()));
    // Right only where nothing was written before, as old bytes would stay.
    if (std::all_of(bytes.begin(), bytes.end(), [](char byte) { return byte == 0; }))
        return true;
    return hasRoomFor(quint64(bytes.size()), m_folder) && m_file.seek(qint64(offset))
        && m_file.write(bytes.data(), bytes.size()) == bytes.size();
}

bool RawImage::finish(quint64 size)
{
    return m_file.resize(qint64(qMax(size, m_end)));
}
