#pragma once

#include "core/base/results.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QMultiHash>

// Remembers where the copies of imported files were saved, and how to recognize them. People may have deleted
// a copy since, or a different file may have its name, and they must know that before they erase the card.
// Can be used on any thread.
class ImportedCopies {
public:
    ImportedCopies(); // reads the list

    // Call this just before the copy gets its final path, so that a crash in between does no harm.
    static Result add(const IngestFile &file, const QString &copy, const QString &finalPath);
    // These look for the copies on their disks. People may have changed their metadata since.
    QString copyIn(const QString &folder, const IngestFile &file) const; // null if there is none
    // False if nothing is known about them, because earlier versions of the program didn't remember where
    // they were saved.
    bool areGone(const IngestFile &file) const;

private:
    struct Copy {
        quint64 size, modified, middle; // see middleOf()
        QByteArrayView path;

        bool isThere() const;
    };
    QList<Copy> copiesOf(const IngestFile &file) const;

    QByteArray m_list;
    QMultiHash<quint64, Copy> m_copies; // by ImportedFiles::keysOf()
};
