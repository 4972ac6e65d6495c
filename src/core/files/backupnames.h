#pragma once

#include <QByteArray>

// Programs and people put an old version of a file aside before they save a new one in its place. Only its
// name tells that: it still contains that of the file, and adds something like "~", "_original" or "Backup
// of".

// The file's name, such as "a.jpg" for "a.jpg~", "a_original.jpg" or "Backup of a.jpg". Empty if this isn't
// the name of a backup.
QByteArray nameInBackup(const QByteArray &backup);
bool isBackupName(const QByteArray &name); // of any file
bool isNameOfBackup(const QByteArray &backup, const QByteArray &name);
bool areFileAndBackup(const QByteArray &name, const QByteArray &other); // in any order
