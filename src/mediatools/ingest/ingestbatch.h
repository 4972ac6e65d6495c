#pragma once

#include "core/feedback/progress.h"
#include "mediatools/ingest/datedfolders.h"
#include "mediatools/ingest/ingestdevice.h"
#include "mediatools/ingest/lastdownloads.h"

// One batch: what is copied from a device, to where, and what is changed about each copy.
struct IngestOrder {
    IngestDevice::Ref device;
    QList<IngestFile> files;
    QDateTime listed = civilTimeNow(); // when the device was opened: what is newer may not be among the files
    QString destination;
    int subFolders = DatedFolders::None; // a DatedFolders::Scheme
    QString xmpPreset = {}; // its text; null: none
    bool addsImageIds = false;
    QString nameTemplate = {}; // null: the files keep their names
    QString startNumber = {};
};

struct IngestReport {
    // Ok also when single files have failed. All else ended the batch early: Cancelled by people, a full
    // disk, or a device that was taken away.
    Result result = Result::Ok;
    qsizetype missing = 0; // files that were not copied
    QString reason; // why the first of them was not
    qsizetype unchanged = 0; // copies without their new name or some of the metadata
    QString whyUnchanged; // of the first of them
    QString lastFile; // the path of the last copy
    QString nextStartNumber; // null: no names were given

    bool isComplete() const { return result == Result::Ok && missing == 0; }
};

// Copies the files, and calls `arrived` with each that is whole and on the disk, after it was changed. A copy
// that cannot be changed as wished counts all the same. When all have come, the date of the last download is
// kept. The progress gets the number of bytes. It waits for the device and the disk, so it wants a thread of
// its own.
IngestReport ingest(
    const IngestOrder &order, Progress &progress, const std::function<void(const IngestFile &file)> &arrived);
