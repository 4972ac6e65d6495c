#include "core/preferences/settingsfile.h"

#include "core/files/fileengine.h"
#include "platform/files/filelock.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

#include <QFileInfo>
#include <QLockFile>
#include <QSet>
#include <QSettings>
#include <QTemporaryDir>
#include <algorithm>
#include <filesystem>

std::optional<QVariantHash> readSettingsFile(const QString &path)
{
    const QSettings file(path, QSettings::IniFormat);
    QVariantHash values;
    for (const QString &key : file.allKeys())
        values.insert(key, file.value(key));
    return file.status() == QSettings::AccessError ? std::nullopt : std::optional(values);
}

static bool holdsAllValues(const QByteArray &text, qsizetype count)
{
    const auto isValue = [](const QByteArray &line) { return !line.isEmpty() && !line.startsWith('['); };
    return (text.isEmpty() || text.endsWith('\n'))
        && std::ranges::count_if(text.split('\n'), isValue) == count;
}

// A single quotation mark in the wrong place hides all values that follow. `copy` stays null if the file is
// all right.
static Result copyIfDamaged(const QString &path, qsizetype valuesRead, QString *copy)
{
    QByteArray text;
    feLoadFile(path, &text); // if there is no file, nothing is lost
    if (text.startsWith("\xEF\xBB\xBF")) // some editors begin files with this mark
        text.remove(0, 3);
    QSet<QByteArray> keys; // people who edit the file may write one twice, and add comments
    for (const QByteArray &line : text.split('\n')) {
        const QByteArray key = line.split('=').first().trimmed();
        if (!key.isEmpty() && !key.startsWith('[') && !key.startsWith(';') && !key.startsWith('#'))
            keys.insert(key);
    }
    if (keys.size() <= valuesRead)
        return Result::Ok;
    *copy = path + ".damaged";
    return feSaveFileItself(*copy, text, true);
}

// QSettings can only write to files, and doesn't notice if a full disk cut one short.
static Result encodeSettings(const QVariantHash &values, const QString &folder, QByteArray *text)
{
    const platform::UnfinishedFile unfinished(
        platform::hiddenNameBeside(fileSystemPath(folder + "/settings")));
    const QTemporaryDir drafts(fileNameText(unfinished.path()) + "-XXXXXX");
    if (!drafts.isValid())
        return feCanWrite(folder) ? Result::DiskFull : Result::AccessDenied;
    QSettings draft(drafts.filePath("settings"), QSettings::IniFormat);
    for (const auto &[key, value] : values.asKeyValueRange())
        draft.setValue(key, value);
    draft.sync();
    feLoadFile(draft.fileName(), text); // if this fails, values are missing
    return holdsAllValues(*text, draft.allKeys().size()) ? Result::Ok : Result::DiskFull;
}

Result changeSettingsFile(
    const QString &path, const std::function<void(QVariantHash &values)> &change, QString *damaged)
{
    const QString folder = QFileInfo(path).path();
    std::error_code noFolder;
    std::filesystem::create_directories(fileSystemPath(folder).toStdString(), noFolder);
    if (noFolder) // otherwise, the lock would report a disk error
        return fileResult(noFolder.value());
    QLockFile lock(path + ".lock");
    if (!lock.lock())
        return lock.error() == QLockFile::PermissionError ? Result::AccessDenied : Result::DiskFull;
    std::optional<QVariantHash> values = readSettingsFile(path);
    if (!values)
        return Result::AccessDenied;
    QString copy;
    if (const Result error = copyIfDamaged(path, values->size(), &copy))
        return error;
    change(*values);
    QByteArray text;
    if (const Result error = encodeSettings(*values, folder, &text))
        return error;

    // QSettings only reads a file again if its size or the milliseconds of its date have changed.
    constexpr qint64 millisecond = 1'000'000;
    platform::FileId old;
    platform::fileId(fileSystemPath(path), &old, true);
    const Result saved = feSaveFile(path, [&](int file) {
        const Result error = feWriteToFile(file, 0, quint64(text.size()), text.constData());
        platform::renewDate(file, old.modified + millisecond);
        return error;
    });
    if (!saved && damaged)
        *damaged = copy;
    return saved;
}
