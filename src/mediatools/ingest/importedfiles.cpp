#include "mediatools/ingest/importedfiles.h"

#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/lastdownloads.h"

#include <QCryptographicHash>
#include <QDir>
#include <mutex>

static const QString oldByDate = "old"; // files that may or may not have been imported

QString ImportedFiles::pathOfList(const QString &name)
{
    const QString folder = tavLogAppSupportFolderPath() + "/Imported Photos";
    QDir().mkpath(folder);
    return folder + '/' + name;
}

// There is one list per device, with two little-endian u64s for each file, see keysOf().
static QString listOf(const QString &identity)
{
    return ImportedFiles::pathOfList(
        QCryptographicHash::hash(identity.toUtf8(), QCryptographicHash::Md5).toHex());
}

// Cameras reuse names, and raw files may all have the same size. So only the exact date tells an imported
// photo from a new one, and there is a key for each way in which the device may store it. The folder counts,
// too, because cameras with two lenses give both videos the same name, date and often size.
QSet<quint64> ImportedFiles::keysOf(const IngestFile &file, const QString &kind)
{
    const auto key = [&](const QString &clock, qint64 modified) {
        const QString facts = QString("%1/%2/%3/%4/").arg(file.size).arg(modified).arg(clock, kind);
        return ByteReader(QCryptographicHash::hash(facts.toUtf8() + file.path, QCryptographicHash::Md5))
            .u64();
    };
    return {key("Unix", file.modified), key("local", file.modifiedLocally)};
}

ImportedFiles ImportedFiles::of(const QString &identity)
{
    ImportedFiles imported;
    QByteArray list;
    const bool isThere = feLoadFile(listOf(identity), &list) == Result::Ok;
    imported.m_hasOnlyDate = !isThere && lastDownloadFrom(identity).isValid();
    for (ByteReader reader(list);
         reader.left() >= qsizetype(sizeof(quint64));) // a crash can leave half a key
        imported.m_keys.insert(reader.u64());
    return imported;
}

// Both windows can import from the same disk.
static std::mutex &changing()
{
    static std::mutex mutex;
    return mutex;
}

Result ImportedFiles::addKeys(const QString &identity, const QSet<quint64> &keys, Adds what)
{
    const std::lock_guard lock(changing());
    const ImportedFiles before = of(identity);
    QSet<quint64> all = before.m_keys + keys;
    if (what == Adds::OldFiles)
        all.remove(oldFilesAreMissing);
    else if (before.m_hasOnlyDate)
        all.insert(oldFilesAreMissing);
    ByteWriter writer;
    for (const quint64 key : std::as_const(all))
        writer.u64(key);
    return feSaveFileItself(listOf(identity), writer.result(), true);
}

Result ImportedFiles::append(const QString &list, const QByteArray &entries, quint64 sizeOfEntry)
{
    const std::lock_guard lock(changing());
    int file;
    if (const Result error = feOpenExistingFilePath(list, &file, true))
        return error;
    const quint64 end = feGetEOF(file) / sizeOfEntry * sizeOfEntry;
    const Result error = feWriteToFile(file, end, entries.size(), entries.data());
    feCloseFile(file);
    return error;
}

// Appends to the list, so that this takes no time even if thousands of files are imported.
Result ImportedFiles::add(const QString &identity, const IngestFile &file)
{
    const QString list = listOf(identity);
    if (!feFileExists(list))
        return addKeys(identity, keysOf(file), Adds::ImportedFiles);
    ByteWriter writer;
    for (const quint64 key : keysOf(file))
        writer.u64(key);
    return append(list, writer.result(), sizeof(quint64));
}

void ImportedFiles::beginList(const QString &identity, const QList<IngestFile> &allFiles)
{
    const ImportedFiles imported = of(identity);
    if (!imported.m_hasOnlyDate && !imported.needsOldFiles())
        return;
    const QDateTime last = lastDownloadFrom(identity);
    QSet<quint64> keys;
    for (const IngestFile &file : allFiles) {
        if (file.bestDate() <= last)
            keys += keysOf(file, oldByDate);
    }
    addKeys(identity, keys, Adds::OldFiles).logFailure("starting a list of imported files");
}

bool ImportedFiles::isNew(const IngestFile &file) const
{
    return !m_hasOnlyDate && !contains(file) && !m_keys.intersects(keysOf(file, oldByDate));
}
