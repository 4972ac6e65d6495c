#pragma once

#include "helper/archives/inputfile.h"

// An image of a CD, DVD, Blu-ray, memory card or an old Mac's disk. In some images of CDs, each sector has
// 2352 bytes instead of 2048, because they include what drives need to find and correct errors. Some images
// of floppy disks start with a header. read() and size() leave that out.
class DiscImage {
public:
    static constexpr quint64 sectorSize = 2048;

    explicit DiscImage(const QString &path);

    int error() const { return m_file.error(); }
    quint64 size() const;
    QByteArray read(quint64 position, quint64 length); // returns fewer bytes at the end of the disc

private:
    InputFile m_file;
    quint64 m_start = 0;
    qsizetype m_rawHeader = 0; // what precedes the 2048 bytes; 0 if the image has nothing else
};
