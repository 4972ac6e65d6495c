#pragma once

#include "metadata/readers/mediareader.h"

#include <QByteArrayList>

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

// A file or folder outside of cataloguing: for items on disk, and to refresh an item. It waits for the
// helper; `isWanted` is asked now and then.
ReaderResult readOneFile(const MediaFile &file, const ReaderSettings &wanted, crashGuardBlock &helper,
    const std::function<bool()> &isWanted = {});

// Some songs count as such, and yet no reader knows their format.
bool isSongThatCanBeRead(const QString &name);

// What the tagging program has written beside the file.
void miReadVeridaneTaggerFile(const QString &path, ItemDetails &details);
