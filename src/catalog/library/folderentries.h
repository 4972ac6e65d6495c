#pragma once

#include "catalog/library/folderinformation.h"
#include "catalog/storage/catalogfolders.h"

// What the files and folders of a database folder mean, for the scan and for the synchronization.

// Null for what is no part of the database: hidden, or with a name that cannot be read.
QString entryName(const platform::FolderItem &item);
// Tells why a file with a name that cannot be read isn't there, once a run. Main thread.
void explainUnreadableName(const QString &folder, const platform::FolderItem &item);
bool isDatabaseInformation(const QString &folderName); // albums and the like, never shown as a folder

dbCatFolderRecord describeFolder(const QString &path, quint32 parent, const platform::FileId &file);
// Behind a link that lies in the folder `parent`. Empty when the target cannot be shown.
std::optional<dbCatFolderRecord> describeLinkedFolder(const QString &link, quint32 parent);

bool isIconFile(const QString &name);
QImage readFolderIcon(const QString &folder);
// Label and comment, if they have changed.
bool takeFolderInformation(const QString &folder, const QString &fileName, dbCatFolderRecord *record);
// The same for a folder of the list, and people are told. Also before the file is written, which has both.
void syncCheckFolderInfoFile(quint32 folder, const QString &fileName = FolderInformation::fileName());

// Files that a Mac uses as links cannot be followed here; that is said once.
void explainMacAlias(const QString &path);
