/*
 * Reads volumes and empty drives from a JSON file and changes that file when one is ejected or
 * mounted. The arrays at the top connect JSON keys with members of Volume, and volumeFromJson()
 * walks through them. Nothing is kept between calls: reading starts from the file again, and a
 * change reads, edits and replaces it under one lock.
 */
#include "platform/mounts/volumetable.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSaveFile>
#include <cerrno>
#include <mutex>

namespace platform {

// Each row pairs a key with a pointer to a member. A new text in Volume needs a row here, or it
// keeps its default whatever the file says.
static const struct {
    const char *name;
    QString Volume::*member;
} texts[] = {
    {"name", &Volume::name},
    {"device", &Volume::device},
    {"fileSystem", &Volume::fileSystem},
    {"medium", &Volume::medium},
    {"server", &Volume::server},
    {"remountUrl", &Volume::remountUrl},
    {"model", &Volume::model},
    {"serial", &Volume::serial},
    {"uuid", &Volume::uuid},
};
static const struct {
    const char *name;
    quint64 Volume::*member;
} numberKeys[] = {
    {"totalBytes", &Volume::totalBytes},
    {"freeBytes", &Volume::freeBytes},
    {"fileCount", &Volume::fileCount},
    {"mountId", &Volume::mountId},
};
static const struct {
    const char *name;
    qint64 Volume::*member;
} dates[] = {
    {"birth", &Volume::birth},
    {"modified", &Volume::modified},
};
static const struct {
    const char *name;
    bool Volume::*member;
} flags[] = {
    {"browsable", &Volume::browsable},
    {"ejectable", &Volume::ejectable},
    {"removable", &Volume::removable},
    {"internal", &Volume::internal},
    {"network", &Volume::network},
    {"optical", &Volume::optical},
    {"solidState", &Volume::solidState},
    {"readOnly", &Volume::readOnly},
    {"sizeUnknown", &Volume::sizeUnknown},
};

static Volume volumeFromJson(const QJsonObject &entry)
{
    Volume volume;
    volume.mountPath = QDir::cleanPath(entry["mountPath"].toString());
    // This must come before the loop, which passes the present value as the default. So
    // /some/folder is called "folder" unless the row has a "name".
    volume.name = QDir(volume.mountPath).dirName();
    for (const auto &text : texts)
        volume.*text.member = entry[QLatin1String(text.name)].toString(volume.*text.member);
    // A missing number becomes 0, which is also the default in Volume.
    for (const auto &number : numberKeys)
        volume.*number.member = quint64(entry[QLatin1String(number.name)].toInteger());
    for (const auto &date : dates)
        volume.*date.member = entry[QLatin1String(date.name)].toInteger();
    // The present value is the default, because `browsable` and `internal` start as true.
    for (const auto &flag : flags)
        volume.*flag.member = entry[QLatin1String(flag.name)].toBool(volume.*flag.member);
    return volume;
}

QString volumeTablePath()
{
    return qEnvironmentVariable("TAVROLIND_VOLUMES");
}

static QJsonArray entries()
{
    QFile file(volumeTablePath());
    // A file that can't be read or parsed counts as a table without rows.
    return file.open(QFile::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).array() : QJsonArray();
}

std::optional<QList<Volume>> volumeTable()
{
    // No value means that there is no table. A table without volumes gives an empty list instead.
    if (volumeTablePath().isEmpty())
        return {};
    QList<Volume> volumes;
    for (const QJsonValue &entry : entries()) {
        if (!entry["mountPath"].toString().isEmpty() && entry["mounted"].toBool(true))
            volumes.append(volumeFromJson(entry.toObject()));
    }
    return volumes;
}

QList<OpticalDrive> emptyDrivesOfTable()
{
    QList<OpticalDrive> drives;
    for (const QJsonValue &entry : entries()) {
        if (entry["emptyDrive"].isString())
            drives.append({entry["emptyDrive"].toString(), entry["model"].toString()});
    }
    return drives;
}

static std::mutex tableMutex; // several threads can eject volumes at once

static int writeTable(const QJsonArray &table)
{
    // QSaveFile replaces the old file only in commit(), so readers see either the old table or the
    // new one, never half of it.
    QSaveFile file(volumeTablePath());
    const bool isWritten = file.open(QFile::WriteOnly) && file.write(QJsonDocument(table).toJson()) > 0;
    return isWritten && file.commit() ? 0 : EIO;
}

int ejectFromTable(const QString &mountPathOrDrive)
{
    // The lock is held from reading to writing. Otherwise, two threads could start from the same
    // table, and the later one would bring back the row that the other removed.
    const std::lock_guard lock(tableMutex);
    QJsonArray table = entries();
    for (qsizetype i = 0; i < table.size(); ++i) {
        const QJsonObject entry = table[i].toObject();
        // A row without a mount path is compared by its drive. The path is cleaned as in
        // volumeFromJson(), so that it equals the one callers got from there.
        if (QDir::cleanPath(entry["mountPath"].toString(entry["emptyDrive"].toString())) != mountPathOrDrive)
            continue;
        // A missing "ejectError" is 0. With an error, the row stays in the table.
        if (const int error = entry["ejectError"].toInt())
            return error;
        table.removeAt(i);
        return writeTable(table);
    }
    return EINVAL;
}

int mountInTable(const QString &url)
{
    const std::lock_guard lock(tableMutex);
    QJsonArray table = entries();
    for (QJsonValueRef row : table) {
        QJsonObject entry = row.toObject();
        // take() also removes "mounted" from the copy, and a row without it counts as mounted.
        // Rows that are mounted already are passed over.
        if (entry.value("remountUrl") != url || entry.take("mounted").toBool(true))
            continue;
        // `entry` is a copy, so it has to be put back into the table.
        row = entry;
        return writeTable(table);
    }
    return ENODEV;
}
}
