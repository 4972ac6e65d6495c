/*
 * Resolves paths in the open database to folder IDs, adds folders and catalogs to the lists, and
 * reads and writes the annotation field names stored beside the catalogs. Paths for the shared
 * information start from databasePath(), and makeFolder() guards the creation of its folders. New
 * folders and catalogs first need the ID of their parent, which findCatFolderID() looks up. They
 * are announced only after they are in the lists, because the announcement carries their ID.
 */
#include "catalog/database/databaseprivate.h"
#include "catalog/database/serialnumbers.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderentries.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/folderplace.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/formats/xmlscanning.h"
#include "core/preferences/opendatabase.h"
#include "core/preferences/preferences.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>

// The folders and files of the database, and the shared information beside its catalogs.

QString VXCoreDatabase::databasePath() const
{
    const QString path = CatalogFolders::singleton().databasePath();
    return feMayLeadToFolder(path) ? path : VXPrefsManager::singleton().prefGetDatabaseFolderPath();
}

// Creates no folder while the database's volume is away, because it would end up in the empty mount point.
static bool makeFolder(const QString &path)
{
    // An existing folder is enough, wherever it is. The database folder has to be in place only if
    // something must be created.
    return feLeadsToFolder(path) || (placeOf(0) == FolderPlace::There && feMakeFolder(path) == 0);
}

QString VXCoreDatabase::sharedDatabaseInfoFolder(bool create)
{
    const QString path = databasePath() + '/' + databaseInformationFolder;
    // Without `create`, the path is returned unchecked, so it may lead nowhere. Null means that
    // creating the folder failed.
    return !create || makeFolder(path) ? path : QString();
}

QString VXCoreDatabase::sharedDatabaseInfoSubFolder(const QString &name)
{
    const QString path = sharedDatabaseInfoFolder(false) + '/' + name;
    return makeFolder(path) ? path : QString();
}

Result VXCoreDatabase::whyNoInfoFolder()
{
    // The failure wasn't recorded, so the reason is deduced from the present state. If the
    // database folder is in place, makeFolder() did try, and any error counts as missing
    // permission.
    return placeOf(0) == FolderPlace::There ? Result::WritePermission : Result::NoPath;
}

QString VXCoreDatabase::annotationFieldNamesFilePath()
{
    // Called only to create the folder. Its result may be null, which would turn the path below
    // into a file at the root of the disk, so the path is asked for again without creating.
    sharedDatabaseInfoFolder(true);
    return sharedDatabaseInfoFolder(false) + "/XMPAnnotationFieldNames.xml";
}

QStringList VXCoreDatabase::annoationsFieldNames()
{
    constexpr quint64 largestFile = 1 << 20;
    QByteArray text;
    // Builds the path itself, because annotationFieldNamesFilePath() would create the folder just
    // for reading.
    const int error =
        feLoadFile(sharedDatabaseInfoFolder(false) + "/XMPAnnotationFieldNames.xml", &text, largestFile);
    // Locked only after loading, so a slow server doesn't make other threads wait for the mutex.
    const std::lock_guard lock(d->annotationFieldsMutex); // exports ask on their own threads
    // Only a timeout returns the names last read. After another error, the list parsed below
    // replaces them.
    if (error == ETIMEDOUT)
        return d->annotationFields;
    QStringList names;
    PMRStringSimpleXMLParserForEachItem(
        QString::fromUtf8(text), "name", [&](const QString &name) { names << name; });
    d->annotationFields = names;
    return names;
}

// All versions write the misspelled tag and the extra end tag, so keep them.
Result VXCoreDatabase::setAnnotationFieldNames(const QStringList &names)
{
    QString text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<annoationFieldNames>\n";
    for (const QString &name : names)
        text += "<name>" + name + "</name>\n";
    text += "</annoationFieldNames>\n</xml>\n";
    const Result error = feSaveFileItself(annotationFieldNamesFilePath(), text.toUtf8(), true);
    if (error)
        TavLog(formatText("setAnnotationFieldNames failed: %@", {int(error)}));
    return error;
}

static quint32 addFolder(const dbCatFolderRecord &folder, bool notify)
{
    const quint32 id = CatalogFolders::singleton().add(folder);
    if (notify)
        announce(Notify::ItemAdded, dbGetCatFolderToken(id));
    return id;
}

quint32 VXCoreDatabase::addCatFolderPath(const QString &path, quint32 parent, bool notify, quint32 formerID)
{
    platform::FileId file;
    const QByteArray bytes = fileSystemPath(path);
    const bool isFolder = !bytes.isNull() && platform::fileId(bytes, &file) == 0 && file.isFolder();
    // For "/db/Trips", the last slash is at 3, so "Trips" is compared. The information folder must
    // not be listed as a catalog folder.
    if (!isFolder || isDatabaseInformation(path.sliced(path.lastIndexOf('/') + 1)))
        return 0;
    dbCatFolderRecord folder = describeFolder(path, parent, file);
    folder.id = formerID;
    return addFolder(folder, notify);
}

quint32 VXCoreDatabase::addCatFolderAliasPath(const QString &link, quint32 parent, bool notify)
{
    const std::optional<dbCatFolderRecord> folder = describeLinkedFolder(link, parent);
    return folder ? addFolder(*folder, notify) : 0;
}

std::optional<quint32> VXCoreDatabase::findCatFolderID(const QString &path) const
{
    const QString wanted = QDir::cleanPath(path);
    // 0 is a valid result here, so callers must test the optional and not its value.
    if (wanted == QDir::cleanPath(CatalogFolders::singleton().databasePath()))
        return 0;
    for (const dbCatFolderRecord &folder : CatalogFolders::singleton().all()) {
        if (lsGetCatFolderPath(folder.id) == wanted)
            return folder.id;
    }
    return {};
}

Result VXCoreDatabase::addNewFolder(const QString &path)
{
    const std::optional<quint32> parent = findCatFolderID(QFileInfo(path).path());
    // A parent of 0 passes, because the optional is tested. A folder that is already listed counts
    // as success and isn't added again.
    return parent && (findCatFolderID(path) || addCatFolderPath(path, *parent, true)) ? int(Result::Ok)
                                                                                      : int(Result::Failed);
}

Result VXCoreDatabase::addNewCatalogFile(const QString &path, quint32 *id, const WaitingPeople &people)
{
    quint32 added = lsGetCatalogIDFromFilePath(path); // the synchronization may have added it already
    const bool isNew = added == 0;
    const std::optional<quint32> folder = findCatFolderID(QFileInfo(path).path());
    if (!folder)
        return Result::Failed;
    if (isNew) {
        // On an error, nothing is announced and `*id` stays as it was.
        if (const int error = lsReadTamblorHeader(path, *folder, &added))
            return error;
        announce(Notify::ItemAdded, dbGetCatalogToken(added));
        if (people.stillWait())
            announce(Notify::CatalogCreated, dbGetCatalogToken(added));
    }
    setMadeElsewhere(added, false);
    if (id)
        *id = added;
    return Result::Ok;
}
