#pragma once

#include "catalog/library/folderinformation.h"
#include "catalog/storage/catalogfolders.h"

// Recognizes the files and folders in a database folder, for the scan and the synchronization.

// Null if the file isn't part of the database, because it's hidden or its name can't be read.
QString entryName(const platform::FolderItem &item);
// Explains why a file whose name can't be read isn't shown, but only once per run. Main thread.
void explainUnreadableName(const QString &folder, const platform::FolderItem &item);
// The folder for albums and other shared information, which is never shown as a catalog folder.
bool isDatabaseInformation(const QString &folderName);

dbCatFolderRecord describeFolder(const QString &path, quint32 parent, const platform::FileId &file);
// Describes the target of a link in the folder `parent`. Returns nothing if the target can't be shown.
std::optional<dbCatFolderRecord> describeLinkedFolder(const QString &link, quint32 parent);

bool isIconFile(const QString &name);
QImage readFolderIcon(const QString &folder);
// Reads label and comment from the folder's information file. Returns false if they haven't changed.
bool takeFolderInformation(const QString &folder, const QString &fileName, dbCatFolderRecord *record);
// The same for a folder in the list, and posts a notification. Also call this before writing the file,
// because others may have changed the label or comment.
void syncCheckFolderInfoFile(quint32 folder, const QString &fileName = FolderInformation::fileName());

// Links made by a Mac are files that we can't follow. Tells people about that once.
void explainMacAlias(const QString &path);
