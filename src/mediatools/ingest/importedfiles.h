#pragma once

#include "core/base/results.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QSet>

// Which files of one device were imported, by IngestDevice::identity(). Any thread.
class ImportedFiles {
public:
    static ImportedFiles of(const QString &identity);
    static Result add(const QString &identity, const QList<IngestFile> &files);
    // Earlier versions of this program kept only the date of the last batch. It still decides which of the
    // files on the device aren't new, until there is a list.
    static void beginList(const QString &identity, const QList<IngestFile> &allFiles);

    bool contains(const IngestFile &file) const { return contains(file, {}); }
    // A device that nothing was ever imported from has no new files, only files.
    bool isNew(const IngestFile &file) const;

private:
    static quint64 keyOf(const IngestFile &file, const QString &kind = {});
    bool contains(const IngestFile &file, const QString &kind) const;
    static Result addKeys(const QString &identity, const QSet<quint64> &keys);

    bool m_isThere = false;
    QSet<quint64> m_keys;
};
