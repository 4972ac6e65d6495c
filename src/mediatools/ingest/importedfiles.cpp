#include "mediatools/ingest/importedfiles.h"

#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "mediatools/ingest/lastdownloads.h"

#include <QCryptographicHash>
#include <QDir>
#include <mutex>

static const QString oldByDate = "old"; // perhaps imported, perhaps not

// One file for each device: a little-endian u64 for each of its files, see keyOf().
static QString pathOfList(const QString &identity)
{
    const QString folder = tavLogAppSupportFolderPath() + "/Imported Files";
    QDir().mkpath(folder);
    return folder + '/' + QCryptographicHash::hash(identity.toUtf8(), QCryptographicHash::Md5).toHex();
}

// Cards have the time of a clock, which summer time and journeys move by quarters of an hour.
quint64 ImportedFiles::keyOf(const IngestFile &file, const QString &kind)
{
    constexpr qint64 quarterOfAnHour = 15 * 60;
    const qint64 seconds = file.modified.toSecsSinceEpoch() % quarterOfAnHour;
    const QString facts = QString("%1/%2/%3/").arg(file.size).arg(seconds).arg(kind) + file.name;
    const QByteArray hash = QCryptographicHash::hash(facts.toUtf8(), QCryptographicHash::Md5);
    return ByteReader(hash).u64();
}

ImportedFiles ImportedFiles::of(const QString &identity)
{
    ImportedFiles imported;
    QByteArray list;
    imported.m_isThere = feLoadFile(pathOfList(identity), &list) == Result::Ok;
    for (ByteReader reader(list); reader.ok() && !reader.atEnd();)
        imported.m_keys.insert(reader.u64());
    return imported;
}

Result ImportedFiles::addKeys(const QString &identity, const QSet<quint64> &keys)
{
    static std::mutex mutex; // both windows can import from one disk
    const std::lock_guard lock(mutex);
    ByteWriter writer;
    for (const quint64 key : of(identity).m_keys + keys)
        writer.u64(key);
    return feSaveFileItself(pathOfList(identity), writer.result(), true);
}

Result ImportedFiles::add(const QString &identity, const QList<IngestFile> &files)
{
    QSet<quint64> keys;
    for (const IngestFile &file : files)
        keys.insert(keyOf(file));
    return addKeys(identity, keys);
}

void ImportedFiles::beginList(const QString &identity, const QList<IngestFile> &allFiles)
{
    const QDateTime last = lastDownloadFrom(identity);
    if (!last.isValid() || of(identity).m_isThere)
        return;
    QSet<quint64> keys;
    for (const IngestFile &file : allFiles) {
        if (file.bestDate() <= last)
            keys.insert(keyOf(file, oldByDate));
    }
    addKeys(identity, keys).logFailure("beginning a list of imported files");
}

bool ImportedFiles::isNew(const IngestFile &file) const
{
    return m_isThere && !contains(file) && !m_keys.contains(keyOf(file, oldByDate));
}
