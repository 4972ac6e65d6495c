#pragma once

#include "importers/request/importrequest.h"

// Databases of cataloging programs for the classic Mac. They are small, so each is read into memory.
using ReadDatabase = ImportOutcome (*)(
    QByteArrayView bytes, const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

ImportOutcome readDatabase(
    ReadDatabase read, const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// Has the signature that ImportFormat::read needs.
template <ReadDatabase read>
ImportOutcome readDatabaseFile(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    return readDatabase(read, request, volumes, progress);
}

// Adds the catalog of a database with a single disk, and names it after the file.
ListedCatalog &addOnlyDisk(
    const ImportRequest &request, ListedVolumes &volumes, QByteArrayView volumeName, const QString &comment);

bool isDiskTracker1(QByteArrayView beginning);
bool isDiskTracker2(QByteArrayView beginning);

ImportOutcome readDiskTracker1(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readDiskTracker2(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readCatFinder(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readDiskRecall(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readCatalogue(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readDiskWizard(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
ImportOutcome readNeometricCatalog(QByteArrayView, const ImportRequest &, ListedVolumes &, Progress &);
