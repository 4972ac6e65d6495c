#pragma once

#include "helper/archives/archivereply.h"

#include <QFile>

// Writes a disk or a file from a disk as a sparse file in the work folder.
class RawImage {
public:
    RawImage(const QString &path, ArchiveReply &reply);

    // Both return false if the disk is full.
    bool write(quint64 offset, QByteArrayView bytes);
    bool finish(quint64 size); // the file's minimum size

private:
    QFile m_file;
    const QString m_folder;
    ArchiveReply &m_reply;
    quint64 m_end = 0;
};
