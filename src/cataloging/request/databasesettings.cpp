/*
 * Loads, saves and applies the lists of names and suffixes that a database has for cataloging. One
 * table ties the stored keys to the members, and decoding, editing and writing all walk through
 * it. The settings of the open database are one shared object behind a mutex. A load reads the
 * file without the lock, then replaces the object as a whole, and databaseSettings() hands out
 * copies. Loads are numbered, so a slow one can't replace the result of a newer one.
 */
#include "cataloging/request/databasesettings.h"

#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "core/text/strings.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cerrno>
#include <mutex>
#include <thread>

// A new list needs a member in DatabaseSettings and a line here; the loops below then handle it.
// `list` is a pointer to a member, so it works with whichever settings object is at hand.
static const struct {
    const char *key;
    QStringList DatabaseSettings::*list;
} lists[] = {
    {"pmrIgnoreFolders", &DatabaseSettings::ignoredFolders},
    {"pmrIgnoreMetadataFolderSuffixes", &DatabaseSettings::ignoredFolderSuffixes},
    {"pmrIgnoreMetadataFileSuffixes", &DatabaseSettings::unreadFileSuffixes},
    {"ignoreFileWithSuffixes", &DatabaseSettings::ignoredFileSuffixes},
    {"possibleSequenceFileSuffixes", &DatabaseSettings::sequenceFileSuffixes},
    {"quicklookThumbailFileSuffixes", &DatabaseSettings::quickLookSuffixes},
    {"textFileSuffixes", &DatabaseSettings::textFileSuffixes},
};

static QStringList stringsOf(const QVariant &value)
{
    QStringList strings;
    for (const QVariant &entry : value.toList()) {
        // One entry of another type makes the whole list empty: "a", 5, "b" gives nothing here,
        // while dbSettingsRead() keeps "a" and "b".
        if (entry.typeId() != QMetaType::QString)
            return {};
        strings.append(entry.toString());
    }
    return strings;
}

DatabaseSettings DatabaseSettings::decode(QByteArrayView propertyList)
{
    // Anything but a dictionary becomes an empty map here, and then all lists are empty.
    const QVariantMap root = readPropertyList(propertyList).toMap();
    DatabaseSettings settings;
    for (const auto &[key, list] : lists)
        settings.*list = stringsOf(root.value(QLatin1String(key)));
    return settings;
}

static bool endsWithOneOf(const QString &name, const QStringList &suffixes)
{
    // With an empty list the answer is false, so a list that isn't filled in has no effect.
    return std::any_of(suffixes.begin(), suffixes.end(),
        [&](const QString &suffix) { return PMRStringEndsWith(name, suffix, false); });
}

bool DatabaseSettings::dbSettingsIgnoreFolder(const QString &name) const
{
    // The name "Cache" in this list matches "cache" but not "MyCache". As a suffix, it would match
    // both.
    const bool isListed = std::any_of(ignoredFolders.begin(), ignoredFolders.end(),
        [&](const QString &ignored) { return PMRStringCompare(name, ignored, false) == 0; });
    return isListed || endsWithOneOf(name, ignoredFolderSuffixes);
}

bool DatabaseSettings::dbSettingsIgnoreFileNamed(const QString &name) const
{
    return endsWithOneOf(name, ignoredFileSuffixes);
}

bool DatabaseSettings::dbSettingsIgnoreMetadataFileName(const QString &name) const
{
    return endsWithOneOf(name, unreadFileSuffixes);
}

bool DatabaseSettings::dbSettingsCanBeSequenceName(const QString &name) const
{
    // The database's own list replaces the built-in one; they aren't combined.
    if (!sequenceFileSuffixes.isEmpty())
        return endsWithOneOf(name, sequenceFileSuffixes);
    static const QStringList pictures{
        ".tif", ".tiff", ".exr", ".jpg", ".jpeg", ".vdb", ".dpx", ".dng", ".ari"};
    return std::any_of(pictures.begin(), pictures.end(),
        [&](const QString &suffix) { return name.endsWith(suffix) || name.endsWith(suffix.toUpper()); });
}

bool DatabaseSettings::dbSettingsCanQuickLook(const QString &name) const
{
    return endsWithOneOf(name, quickLookSuffixes);
}

bool DatabaseSettings::dbSettingsIsTextFile(const QString &name) const
{
    return endsWithOneOf(name, textFileSuffixes);
}

// 16 * 1,048,576 = 16,777,216 bytes.
static constexpr quint64 largestSettingsFile = 16 << 20;

static Result loadDictionary(const QString &databaseFolder, QVariantMap *root)
{
    if (databaseFolder.isEmpty())
        return Result::NoPath;
    const QString path = databaseFolder + '/' + databaseSettingsFileName;
    // Only ENOENT counts as a missing file. After other errors, loading goes on, so that
    // feLoadFile() can report them and dbSettingsWrite() doesn't mistake an unreadable file for an
    // empty one.
    if (platform::FileId file; platform::fileId(fileSystemPath(path), &file) == ENOENT)
        return Result::Ok;
    QByteArray content;
    if (const int error = feLoadFile(path, &content, largestSettingsFile))
        return error;
    const QVariant value = readPropertyList(content);
    *root = value.toMap();
    // Content that isn't a dictionary is an error, which keeps dbSettingsWrite() from replacing
    // it.
    return value.typeId() == QMetaType::QVariantMap ? Result::Ok : Result::EndOfFile;
}

Result dbSettingsRead(const QString &databaseFolder, DatabaseSettings *settings)
{
    QVariantMap root;
    const Result error = loadDictionary(databaseFolder, &root);
    // Runs after an error too, so the caller's lists are emptied and don't keep older values.
    for (const auto &[key, list] : lists) {
        (settings->*list).clear();
        for (const QVariant &entry : root.value(QLatin1String(key)).toList()) {
            if (entry.typeId() == QMetaType::QString)
                (settings->*list).append(entry.toString());
        }
    }
    return error;
}

Result dbSettingsWrite(const QString &databaseFolder, const DatabaseSettings &settings)
{
    QVariantMap root;
    // Has to come before the changes: the new file is built from the old dictionary, and without
    // it, the keys of other programs would be lost.
    if (const Result error = loadDictionary(databaseFolder, &root))
        return error;
    for (const auto &[key, list] : lists)
        root.insert(QLatin1String(key), QVariant(settings.*list).toList());
    const QByteArray content = writePropertyList(root, false);
    if (content.isEmpty())
        return Result::BadParameter;
    return feSaveFileItself(databaseFolder + '/' + databaseSettingsFileName, content, true);
}

static std::mutex mutex;
// Created at the first use. Callers must hold the mutex for as long as they use the reference.
static DatabaseSettings &loadedSettings()
{
    static DatabaseSettings settings;
    return settings;
}

static int lastLoad = 0; // its number

// Changes nothing if a later load has begun.
static void load(const QString &databaseFolder, int number)
{
    QByteArray content;
    // The error isn't passed on. Without content, the lists become empty, so those of a database
    // that was open before don't stay.
    feLoadFile(databaseFolder + '/' + databaseSettingsFileName, &content, largestSettingsFile);
    const DatabaseSettings settings = DatabaseSettings::decode(content);
    // Locked only now, so that databaseSettings() doesn't have to wait for a slow disk or server.
    const std::lock_guard lock(mutex);
    // If load 1 hangs and load 2 begins, lastLoad is 2, and the late result of load 1 is dropped.
    if (number == lastLoad)
        loadedSettings() = settings;
}

void dbSettingsLoadSettings(const QString &databaseFolder)
{
    std::unique_lock lock(mutex);
    const int number = ++lastLoad;
    // load() locks the same mutex, which isn't recursive, so keeping the lock would block this
    // thread forever.
    lock.unlock();
    // std::thread copies the folder and the number, so the detached load doesn't depend on the
    // caller's string.
    if (awaitHangingServer(databaseFolder))
        load(databaseFolder, number);
    else // people have stopped waiting, but another thread can go on
        std::thread(load, databaseFolder, number).detach();
}

DatabaseSettings databaseSettings()
{
    // The copy is made under the lock, and a later load doesn't change it.
    const std::lock_guard lock(mutex);
    return loadedSettings();
}
