#pragma once

#include "core/base/results.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QSet>

// Remembers which files were imported from a device, which is identified by IngestDevice::identity(). Can be
// used on any thread.
class ImportedFiles {
public:
    static ImportedFiles of(const QString &identity);
    static Result add(const QString &identity, const IngestFile &file);
    // Earlier versions stored only the date of the last import. Until a device has a list, that date decides
    // which of its files count as old. Call this when all files are known.
    static void beginList(const QString &identity, const QList<IngestFile> &allFiles);
    // Whether an import has started the list before beginList() could. Until that is called, the stored date
    // must not change.
    bool needsOldFiles() const { return m_keys.contains(oldFilesAreMissing); }

    bool contains(const IngestFile &file) const { return m_keys.intersects(keysOf(file)); }
    // If nothing was ever imported from a device, such as a newly formatted card, all of its files are new.
    bool isNew(const IngestFile &file) const;

    // For ImportedCopies, which keeps its list beside those of the devices.
    static QSet<quint64> keysOf(const IngestFile &file, const QString &kind = {});
    static QString pathOfList(const QString &name);
    // Continues after the last whole entry, since a crash can leave half of one.
    static Result append(const QString &list, const QByteArray &entries, quint64 sizeOfEntry = 1);

private:
    static constexpr quint64 oldFilesAreMissing = 0; // takes the place of a file in the list
    enum class Adds { ImportedFiles, OldFiles };

    static Result addKeys(const QString &identity, const QSet<quint64> &keys, Adds what);

    bool m_hasOnlyDate = false; // an earlier version imported, and beginList() hasn't been called yet
    QSet<quint64> m_keys;
};
