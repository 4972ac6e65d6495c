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
    bool areThere(const IngestFile &file) const; // looks for at least one of them on its disk

private:
    QByteArray m_list;
    QMultiHash<quint64, QByteArrayView> m_paths; // in the list, by ImportedFiles::keysOf()
};
