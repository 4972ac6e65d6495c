#pragma once

#include "core/feedback/progress.h"
#include "core/values/dates.h"
#include "mediatools/ingest/datedfolders.h"
#include "mediatools/ingest/ingestdevice.h"

// One import: what to copy from a device, where to, and what to change in each copy.
struct IngestOrder {
    IngestDevice::Ref device;
    QList<IngestFile> files;
    // When the device was opened. Newer files may be missing from `files`.
    QDateTime listed = civilFromUnixTime(QDateTime::currentSecsSinceEpoch());
    QString destination;
    int subFolders = DatedFolders::None; // a DatedFolders::Scheme
    QString xmpPreset = {}; // the XML of the preset; null for none
    bool addsImageIds = false;
    QString nameTemplate = {}; // if null, the files keep their names
    QString startNumber = {};

    bool writesMetadata() const { return addsImageIds || !xmpPreset.isEmpty(); }
};

struct IngestReport {
    // Ok even if single files failed. Other values mean that the import ended early, because people canceled
    // it, the disk was full, or the device was removed.
    Result result = Result::Ok;
    qsizetype missing = 0; // the number of files that weren't copied
    QString reason; // why the first of them wasn't copied
    qsizetype unchanged = 0; // copies that lack their new name or some metadata
    QString whyUnchanged; // the reason for the first of them
    QString lastFile; // the path of the last copy
    QString nextStartNumber; // null if the files weren't renamed
    QStringList unread; // what the device couldn't read when it listed its files

    bool isComplete() const { return result == Result::Ok && missing == 0 && unread.isEmpty(); }
};

// Copies the files. Calls `arrived` for each copy once it is complete, on the disk and changed as ordered. A
// copy also counts if a change failed. If all files were copied, stores the date of this import. Reports
// progress in bytes. Waits for the device and the disk, so call this on a worker thread.
IngestReport ingest(
    const IngestOrder &order, Progress &progress, const std::function<void(const IngestFile &file)> &arrived);
