/*
 * Turns entries found on the disk into folder records, and reads the information and icon files
 * inside the folders. Names that can't be shown are filtered out here. A link is described by its
 * target but keeps its own file name. When an information file is read, its values are compared
 * with those last seen in it, so that changes by others are told apart from own changes that
 * aren't saved yet.
 */
#include "catalog/library/folderentries.h"

#include "catalog/records/itemrecord.h"
#include "catalog/storage/announce.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/formats/imagedata.h"
#include "core/preferences/opendatabase.h"

#include <QSet>
#include <atomic>

// Returns a null string for entries to be passed over: hidden ones and those whose name can't be
// turned back into a path.
QString entryName(const platform::FolderItem &item)
{
    const QString name = fileNameText(item.name);
    return name.startsWith('.') || fileSystemPath(name).isNull() ? QString() : name;
}

void explainUnreadableName(const QString &folder, const platform::FolderItem &item)
{
    static QSet<QString> explained;
    const QString path = folder + '/' + fileNameText(item.name);
    // Hidden entries aren't shown in any case, so they need no explanation. Each path is reported
    // only once while the program runs.
    if (item.name.startsWith('.') || !fileSystemPath(path).isNull() || explained.contains(path))
        return;
    explained << path;
    TavForceLog(formatText("not shown, because its name isn't UTF-8: %@", {path}));
}

bool isDatabaseInformation(const QString &folderName)
{
    return folderName == databaseInformationFolder;
}

dbCatFolderRecord describeFolder(const QString &path, quint32 parent, const platform::FileId &file)
{
    dbCatFolderRecord folder;
    folder.parent = parent;
    // The path must not end with a slash, or the name would be empty.
    folder.name = path.sliced(path.lastIndexOf('/') + 1);
    folder.created = feGetFileCreationDate(path);
    folder.modified = feGetFileModificationDate(path);
    folder.locked = !feCanWrite(path);
    // Nothing of our own waits to be written yet, so lsSaveFolderInfos passes over this folder
    // until something changes.
    folder.infoSaved = true;
    folder.needsSync = true;
    folder.file = file;
    return folder;
}

std::optional<dbCatFolderRecord> describeLinkedFolder(const QString &link, quint32 parent)
{
    const QString target = feRealPath(link);
    platform::FileId file;
    if (fileSystemPath(target).isNull() || platform::fileId(fileSystemPath(target), &file) != 0)
        return {};
    dbCatFolderRecord folder = describeFolder(target, parent, file);
    // A link to "/" gives an empty name, because nothing follows the last slash. Links to hidden
    // folders or to the database information are dropped as well.
    if (folder.name.isEmpty() || folder.name.startsWith('.') || isDatabaseInformation(folder.name))
        return {};
    folder.isAlias = true;
    folder.aliasTarget = target;
    folder.aliasFileName = link.sliced(link.lastIndexOf('/') + 1);
    return folder;
}

bool isIconFile(const QString &name)
{
    return name == "folder.png";
}

QImage readFolderIcon(const QString &folder)
{
    // This is 32 MiB, or 33554432 bytes. A larger or unreadable file gives a null image.
    constexpr quint64 largestIcon = 32 << 20;
    QByteArray bytes;
    return feLoadFile(folder + "/folder.png", &bytes, largestIcon) == 0 ? storedPicture(bytes) : QImage();
}

bool takeFolderInformation(const QString &folder, const QString &fileName, dbCatFolderRecord *record)
{
    record->infoFileDate = feGetFileModificationDate(folder + '/' + fileName);
    const std::optional<FolderInformation> stored = FolderInformation::read(folder, fileName);
    if (!stored)
        return false;
    // Compares with the value last seen in the file, not with the current one. If that was 2 and
    // our unsaved label is 5, a file with 2 keeps the 5, while a file with 3 replaces it.
    const bool otherLabel = stored->label != record->labelInFile;
    // A file that has just the shortened form of the known comment doesn't count as changed, so
    // the full comment is kept.
    const bool otherComment = stored->comment != record->commentInFile
        && stored->comment != shortFolderComment(record->commentInFile);
    record->infoExtraByte = stored->extraByte;
    if (otherLabel)
        record->label = record->labelInFile = stored->label;
    if (otherComment)
        record->comment = record->commentInFile = stored->comment;
    return otherLabel || otherComment;
}

// Always reads the file, because its date is stored in seconds and may miss a change.
void syncCheckFolderInfoFile(quint32 id, const QString &fileName)
{
    std::optional<dbCatFolderRecord> folder = CatalogFolders::singleton().find(id);
    const QString path = lsGetCatFolderPath(id);
    if (!folder || path.isNull())
        return;
    const bool changed = takeFolderInformation(path, fileName, &*folder);
    // Copies only the fields that come from the file, so `infoSaved` and the rest of the record
    // stay as they are in the list.
    CatalogFolders::singleton().edit(id, [&](dbCatFolderRecord &record) {
        record.label = folder->label;
        record.labelInFile = folder->labelInFile;
        record.infoExtraByte = folder->infoExtraByte;
        record.comment = folder->comment;
        record.commentInFile = folder->commentInFile;
        record.infoFileDate = folder->infoFileDate;
    });
    if (changed)
        announce(Notify::LabelChanged, dbGetCatFolderToken(id));
}

void explainMacAlias(const QString &path)
{
    static std::atomic<bool> explained = false;
    quint32 type = 0, creator = 0;
    if (explained || feGetFileTypeAndCreator(path, &type, &creator) != 0)
        return;
    const bool isAlias =
        creator == fileCode("MACS") && (type == fileCode("fdrp") || type == fileCode("alis"));
    // The exchange lets only one thread write the message. Other files don't set the flag, so the
    // explanation waits for the first real alias.
    if (isAlias && !explained.exchange(true))
        TavLog(formatText("alias files of a Mac cannot be followed here, use symbolic links: %@", {path}));
}
