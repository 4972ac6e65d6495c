#include "helper/archives/discimage.h"

DiscImage::DiscImage(const QString &path)
    : m_file(path)
{
}

QByteArray DiscImage::read(quint64 position, quint64 length)
{
    return m_file.read(position, length);
}
