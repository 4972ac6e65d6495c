#pragma once

#include "core/base/results.h"
#include "mediatools/ingest/ingestdevice.h"

#include <QSet>

// Remembers which files were imported from a device, which is identified by IngestDevice::identity(). Can be
// used on any thread.
class ImportedFiles {
public:
    static ImportedFiles of(const QString &identity);
    static ImportedFiles ofAllDevices();
    static Result add(const QString &identity, const IngestFile &file);
    // Earlier versions stored only the date of the last import. Until a device has a list, that date decides
    // which of its files count as old. Call this when all files are known.
    static void beginList(const QString &identity, const QList<IngestFile> &allFiles);
    // Whether beginList() must still be called. Until then, no file is new, and the stored date must not
    // change.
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

    bool readList(const QString &path); // false if there is none

    QSet<quint64> m_keys;
};

// The date of the last complete import from a device; invalid if there was none. It is civil time, like the
// dates of files. Newer files weren't copied yet. Any thread.
QDateTime lastDownloadFrom(const QString &identity);
void rememberDownloadFrom(const QString &identity, const QDateTime &when);
