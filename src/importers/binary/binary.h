#pragma once

#include "importers/request/importrequest.h"

// The databases of cataloguers from the classic Mac. They were small, and are read whole.
using ReadDatabase = ImportOutcome (*)(
    QByteArrayView bytes, const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

ImportOutcome readDatabase(
    ReadDatabase read, const ImportRequest &request, ListedVolumes &volumes, Progress &progress);

// As a row of the table of formats wants it.
template <ReadDatabase read>
ImportOutcome readDatabaseFile(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    return readDatabase(read, request, volumes, progress);
}

// The catalogue of a database that holds one disk: it has the name of the file.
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
