#pragma once

#include "metadata/readers/mediareader.h"

#include <QByteArrayList>

struct cgSimpleParam;

// What the rest of the program asks of the readers of media files, whose rows mediareader.h describes.

// Hands a file, or a folder, to all readers that the settings ask for; Cancelled ends the scan.
ReaderAnswer caHandleMetaInfo(FileReading &);
ReaderAnswer readBundle(FileReading &);
// False when no reader would be asked for a file of this name on disk. Quick enough for millions.
bool readersMayTake(QByteArrayView name, const ItemRecord &record, const ReaderSettings &wanted);

// A file is read again when one of its sidecars has changed, come or gone.
bool isSidecarName(QByteArrayView name); // in any case; quick enough for millions
// Of a name in lower case, and in lower case themselves.
QByteArrayList sidecarNames(const QByteArray &name, const ItemRecord &record, const ReaderSettings &wanted);

// Of a folder that is catalogued as one file: true when its size leaves out the folders in it.
bool packageSizeIsOfTopFiles(const QString &name);

ReaderAnswer miReadFileFinderIcon(FileReading &); // for what has an icon of its own, and no other picture

// Read one file outside of cataloguing: for items on disk, and to refresh an item. 0, or a negative code.
int miReadAllPhotoInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miSimpleReadVideoFileInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
int miReadAllAudioInfos(
    crashGuardBlock &helper, const QString &path, const cgSimpleParam &param, cgSimpleResult *result);
// A song to look at, with a large cover. 0 whenever its suffix is a known one, also when nothing was read.
int miGetAudioMetadata(crashGuardBlock &helper, const QString &path, cgSimpleResult *result);

// What the tagging program has written beside the file.
void miReadVeridaneTaggerFile(const QString &path, ItemDetails &details);
