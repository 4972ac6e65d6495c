#pragma once

#include "core/base/results.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QMultiHash>

// Remembers where the copies of imported files were saved. People may have deleted them since, and must know
// that before they erase the card. Can be used on any thread.
class ImportedCopies {
public:
    ImportedCopies(); // reads the list

    static Result add(const IngestFile &file, const QString &copy);
    // Looks for them on their disks. False if nothing is known about them, because earlier versions of the
    // program didn't remember where they were saved.
    bool areGone(const IngestFile &file) const;

private:
    QByteArray m_list;
    // The paths in the list, by ImportedFiles::keysOf(). Empty if another copy has taken the name.
    QMultiHash<quint64, QByteArrayView> m_paths;
};
