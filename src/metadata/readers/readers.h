#pragma once

#include "catalog/records/metadatachange.h"
#include "metadata/readers/mediareader.h"

#include <QByteArrayList>

// The functions that the rest of the program uses to read media files. mediareader.h describes the readers
// themselves.

// Pass a file or a folder to all readers that the settings switch on. Cancelled means that the scan must end.
ReaderAnswer caHandleMetaInfo(FileReading &);
ReaderAnswer readBundle(FileReading &);
// Marks the result with `diskHasFailed` if the disk can't deliver the file. Usually, the first and last bytes
// tell. Before new findings replace old ones, this reads more, because a picture that breaks off looks like a
// new one.
void lookForDiskError(FileReading &reading, bool readsAll = false);
// False if no reader would get a file with this name. Fast enough for millions of files.
bool readersMayTake(QByteArrayView name, const ItemRecord &record, const ReaderSettings &wanted);

// A file is read again if one of its sidecars was changed, added or removed.
bool isSidecarName(QByteArrayView name); // isSidecar(), or one that only cameras write; just as fast
// `name` must be in lowercase, and so are the results.
QByteArrayList sidecarNames(const QByteArray &name, const ItemRecord &record, const ReaderSettings &wanted);

// For a folder that is cataloged as one file: true if its size doesn't include its subfolders.
bool packageSizeIsOfTopFiles(const QString &name);

ReaderAnswer miReadFileFinderIcon(FileReading &); // for items with a custom icon and no other picture

// Reads a single file or folder outside of cataloging, for items on disk and to refresh an item. It waits for
// the helper and calls `isWanted` from time to time.
ReaderResult readOneFile(const MediaFile &file, const ReaderSettings &wanted, crashGuardBlock &helper,
    const std::function<bool()> &isWanted = {});

// Only what people, cameras and other programs have written about the file, without a thumbnail. Any thread.
MetadataRecords readMetadata(const QString &path, const QString &catalogedFolder = {});

// False for audio formats that no reader supports.
bool isSongThatCanBeRead(const QString &name);

// Reads the file that the tagging program has saved next to the media file.
void miReadVeridaneTaggerFile(const QString &path, ItemDetails &details);
