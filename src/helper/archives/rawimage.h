#pragma once

#include "helper/archives/archivereply.h"

#include <QFile>

// A disk, or a file of one, as a plain file in the work folder, with holes where it holds nothing.
class RawImage {
public:
    RawImage(const QString &path, ArchiveReply &reply);

    // These are false when there is no room.
    bool write(quint64 offset, QByteArrayView bytes);
    bool finish(quint64 size); // at least

private:
    QFile m_file;
    const QString m_folder;
    ArchiveReply &m_reply;
    quint64 m_end = 0;
};
