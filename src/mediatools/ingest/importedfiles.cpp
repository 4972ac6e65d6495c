#include "mediatools/ingest/importedfiles.h"

#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/lastdownloads.h"

#include <QCryptographicHash>
#include <QDir>
#include <algorithm>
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

// Adds the number of quarter hours to the hash, so that findShift() can also check other times. Includes the
// folder, because cameras with two lenses give both videos the same name, date and often size.
quint64 ImportedFiles::keyOf(const IngestFile &file, const QString &kind)
{
    const qint64 modified = file.modified.toSecsSinceEpoch();
    const QByteArray facts =
        QString("%1/%2/%3/").arg(file.size).arg(modified % quarterOfAnHour).arg(kind).toUtf8() + file.path;
    const QByteArray hash = QCryptographicHash::hash(facts, QCryptographicHash::Md5);
    return ByteReader(hash).u64() + quint64(modified / quarterOfAnHour);
}

bool ImportedFiles::contains(const IngestFile &file, const QString &kind) const
{
    const quint64 key = keyOf(file, kind);
    return m_keys.contains(key) || m_keys.contains(key - quint64(m_shift));
}

// Cards store local time, so daylight saving time and other time zones shift the dates of all their files
// alike, by a multiple of 15 minutes. But a new photo can fit such a shift by chance, because cameras use
// names again and raw files may all have the same size. People could lose it if it counted as imported. So
// the shift must explain most of the files up to the last one that fits. Those after it were taken since.
qint64 ImportedFiles::findShift(const QList<IngestFile> &allFiles) const
{
    // In quarter hours. Less than a day, because some cameras start at the same time each day.
    constexpr qint64 farthest = 20 * 4;
    constexpr qsizetype mostByChance = 2;
    QList<IngestFile> seemNew;
    std::ranges::copy_if(
        allFiles, std::back_inserter(seemNew), [this](const IngestFile &file) { return isNew(file); });
    std::ranges::sort(seemNew, {}, &IngestFile::path); // as the camera numbered them
    QList<std::pair<quint64, quint64>> keys;
    for (const IngestFile &file : seemNew)
        keys.append({keyOf(file), keyOf(file, oldByDate)});
    qint64 best = 0;
    qsizetype most = mostByChance;
    for (qint64 shift = -farthest; shift <= farthest; ++shift) {
        QSet<QDateTime> explained; // photos of a burst, which have the same date, would all fit by chance
        qsizetype files = 0, upToLast = 0;
        for (qsizetype i = 0; i < keys.size(); ++i) {
            const auto &[imported, old] = keys[i];
            if (!m_keys.contains(imported - quint64(shift)) && !m_keys.contains(old - quint64(shift)))
                continue;
            explained.insert(seemNew[i].modified);
            ++files;
            upToLast = i + 1;
        }
        if (explained.size() > most && files > upToLast / 2) {
            most = explained.size();
            best = shift;
        }
    }
    return best;
}

ImportedFiles ImportedFiles::of(const QString &identity, const QList<IngestFile> &allFiles)
{
    ImportedFiles imported;
    QByteArray list;
    imported.m_isThere = feLoadFile(pathOfList(identity), &list) == Result::Ok;
    for (ByteReader reader(list);
         reader.left() >= qsizetype(sizeof(quint64));) // a crash can leave half a key
        imported.m_keys.insert(reader.u64());
    imported.m_shift = imported.findShift(allFiles);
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
