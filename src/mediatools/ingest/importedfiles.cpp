#include "mediatools/ingest/importedfiles.h"

#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/lastdownloads.h"

#include <QCryptographicHash>
#include <QDir>
#include <mutex>

static const QString oldByDate = "old"; // files that may or may not have been imported

// There is one list per device, with a little-endian u64 for each file, see keyOf().
static QString pathOfList(const QString &identity)
{
    const QString folder = tavLogAppSupportFolderPath() + "/Imported Files";
    QDir().mkpath(folder);
    return folder + '/' + QCryptographicHash::hash(identity.toUtf8(), QCryptographicHash::Md5).toHex();
}

constexpr qint64 quarterOfAnHour = 15 * 60;

// Adds the number of quarter hours to the hash, so that contains() can also check neighboring times. Includes
// the folder, because cameras with two lenses give both videos the same name, date and often size.
quint64 ImportedFiles::keyOf(const IngestFile &file, const QString &kind)
{
    const qint64 modified = file.modified.toSecsSinceEpoch();
    const QByteArray facts =
        QString("%1/%2/%3/").arg(file.size).arg(modified % quarterOfAnHour).arg(kind).toUtf8() + file.path;
    const QByteArray hash = QCryptographicHash::hash(facts, QCryptographicHash::Md5);
    return ByteReader(hash).u64() + quint64(modified / quarterOfAnHour);
}

// Cards store local time, which changes by multiples of 15 minutes with daylight saving time and between time
// zones.
bool ImportedFiles::contains(const IngestFile &file, const QString &kind) const
{
    constexpr quint64 farthest = 26 * 4; // the largest difference between time zones, in quarter hours
    const quint64 first = keyOf(file, kind) - farthest;
    for (quint64 quarter = 0; quarter <= 2 * farthest; ++quarter) {
        if (m_keys.contains(first + quarter))
            return true;
    }
    return false;
}

ImportedFiles ImportedFiles::of(const QString &identity)
{
    ImportedFiles imported;
    QByteArray list;
    imported.m_isThere = feLoadFile(pathOfList(identity), &list) == Result::Ok;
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
    else if (!before.m_isThere && lastDownloadFrom(identity).isValid())
        all.insert(oldFilesAreMissing);
    ByteWriter writer;
    for (const quint64 key : std::as_const(all))
        writer.u64(key);
    return feSaveFileItself(pathOfList(identity), writer.result(), true);
}

// Appends to the list, so that this takes no time even if thousands of files are imported.
Result ImportedFiles::add(const QString &identity, const IngestFile &file)
{
    const QString path = pathOfList(identity);
    if (!feFileExists(path))
        return addKeys(identity, {keyOf(file)}, Adds::ImportedFiles);
    ByteWriter key;
    key.u64(keyOf(file));
    const std::lock_guard lock(changing());
    int list;
    if (const Result error = feOpenExistingFilePath(path, &list, true))
        return error;
    const quint64 size = key.result().size(), end = feGetEOF(list) / size * size; // skips half a key
    const Result error = feWriteToFile(list, end, size, key.result().data());
    feCloseFile(list);
    return error;
}

void ImportedFiles::beginList(const QString &identity, const QList<IngestFile> &allFiles)
{
    const QDateTime last = lastDownloadFrom(identity);
    const ImportedFiles imported = of(identity);
    if (!last.isValid() || (imported.m_isThere && !imported.needsOldFiles()))
        return;
    QSet<quint64> keys;
    for (const IngestFile &file : allFiles) {
        if (file.bestDate() <= last)
            keys.insert(keyOf(file, oldByDate));
    }
    addKeys(identity, keys, Adds::OldFiles).logFailure("starting a list of imported files");
}

bool ImportedFiles::isNew(const IngestFile &file) const
{
    return m_isThere && !contains(file) && !contains(file, oldByDate);
}
