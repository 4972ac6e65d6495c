/*
 * Serves a song's bytes from a file on disk or from memory through one QIODevice, whose size is
 * taken once, at construction.
 */
#include "metadata/audio/songfile.h"

#include "core/files/fileengine.h"

#include <QBuffer>
#include <QFile>

static std::unique_ptr<QIODevice> deviceOver(const QByteArray &content)
{
    auto buffer = std::make_unique<QBuffer>();
    buffer->setData(content);
    buffer->open(QIODevice::ReadOnly);
    return buffer;
}

static std::unique_ptr<QIODevice> deviceAt(const QString &path)
{
    int descriptor = -1;
    // An empty buffer stands in for a file that can't be opened, so m_device is never null.
    if (feOpenExistingFilePath(path, &descriptor, false) != 0)
        return deviceOver({});
    auto file = std::make_unique<QFile>();
    file->open(descriptor, QIODevice::ReadOnly, QFile::AutoCloseHandle);
    return file;
}

SongFile::SongFile(const QString &path)
    : m_path(path)
    , m_device(deviceAt(path))
    , m_size(quint64(m_device->size()))
{
}

SongFile::SongFile(const QByteArray &content)
    : m_device(deviceOver(content))
    , m_size(quint64(content.size()))
{
}

QByteArray SongFile::read(quint64 position, quint64 length)
{
    // Comparing with left() avoids the sum of position and length, which could overflow, and
    // refuses oversized requests before memory is taken.
    if (length == 0 || length > left(position) || length > longestRead || !m_device->seek(qint64(position)))
        return {};
    const QByteArray bytes = m_device->read(qint64(length));
    return quint64(bytes.size()) == length ? bytes : QByteArray();
}
