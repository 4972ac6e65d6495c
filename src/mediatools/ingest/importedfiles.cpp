#include "mediatools/ingest/importedfiles.h"

#include "core/base/bytes.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"

#include <QCryptographicHash>
#include <QDir>
#include <mutex>

static Pref<QString> dateOf(const QString &identity)
{
    return Pref<QString>{"TICDT-" + identity};
}

QDateTime lastDownloadFrom(const QString &identity)
{
    QDateTime date = QDateTime::fromString(dateOf(identity).get(), Qt::ISODate);
    date.setTimeSpec(Qt::UTC);
    return date;
}

void rememberDownloadFrom(const QString &identity, const QDateTime &when)
{
    dateOf(identity).set(when.toString(Qt::ISODate));
}

static const QString oldByDate = "old"; // files that may or may not have been imported
static constexpr qsizetype lengthOfName = 32; // of a device's list, which is named after a hash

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

bool ImportedFiles::readList(const QString &path)
{
    QByteArray list;
    const bool isThere = feLoadFile(path, &list) == Result::Ok;
    for (ByteReader reader(list);
         reader.left() >= qsizetype(sizeof(quint64));) // a crash can leave half a key
        m_keys.insert(reader.u64());
    return isThere;
}

ImportedFiles ImportedFiles::of(const QString &identity)
{
    ImportedFiles imported;
    if (!imported.readList(listOf(identity)) && lastDownloadFrom(identity).isValid())
        imported.m_keys.insert(oldFilesAreMissing);
    return imported;
}

ImportedFiles ImportedFiles::ofAllDevices()
{
    ImportedFiles imported;
    const QDir lists(pathOfList({}));
    for (const QString &list : lists.entryList({QString(lengthOfName, '?')}, QDir::Files))
        imported.readList(lists.filePath(list));
    return imported;
}

// Both windows can import from the same disk.
static std::mutex &changing()
{
    static std::mutex mutex;
    return mutex;
}

Result ImportedFiles::append(const QString &list, const QByteArray &entries, quint64 sizeOfEntry)
{
    const std::lock_guard lock(changing());
    int file;
    if (const Result error = feCreateAndOpenFile(list, &file))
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
    ByteWriter writer;
    if (!feFileExists(list) && of(identity).needsOldFiles())
        writer.u64(oldFilesAreMissing);
    for (const quint64 key : keysOf(file))
        writer.u64(key);
    return append(list, writer.result(), sizeof(quint64));
}

void ImportedFiles::beginList(const QString &identity, const QList<IngestFile> &allFiles)
{
    const std::lock_guard lock(changing());
    ImportedFiles imported = of(identity);
    if (!imported.m_keys.remove(oldFilesAreMissing))
        return;
    const QDateTime last = lastDownloadFrom(identity);
    for (const IngestFile &file : allFiles) {
        if (file.bestDate() <= last)
            imported.m_keys += keysOf(file, oldByDate);
    }
    ByteWriter writer;
    for (const quint64 key : std::as_const(imported.m_keys))
        writer.u64(key);
    feSaveFileItself(listOf(identity), writer.result(), true).logFailure("starting a list of imported files");
}

bool ImportedFiles::isNew(const IngestFile &file) const
{
    return !needsOldFiles() && !contains(file) && !m_keys.intersects(keysOf(file, oldByDate));
}
