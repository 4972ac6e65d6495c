#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/hook.h"
#include "core/base/results.h"

#include <QSize>
#include <QString>
#include <functional>

// Values that help recognize a photo after another program has edited it.
struct PhotoFacts {
    TMTime minute = 0; // the capture date in minutes
    TMLongDateTime exactDate = 0; // the capture date in seconds
    QSize size = {0, 0}; // in pixels
    QByteArray thumbnail = {};

    bool isEmpty() const { return minute == 0 && size.isEmpty(); }
};

// Reads and writes metadata in files on a volume. Any thread.
class MetadataTool : public Hook<MetadataTool> {
public:
    // Whether EXIF values and positions can be written.
    virtual bool canWrite(const QString & /*fileName*/) { return false; }
    virtual int captureMilliseconds(const QString & /*path*/) { return 0; }
    // Empty if the file isn't a photo or can't be read.
    virtual PhotoFacts photoFacts(const QString & /*path*/) { return {}; }
    // Writes all changes to the file or its sidecar, or none. This only checks whether the file can be
    // written. Callers must check whether people may change it. Returns Result::ChangedMeanwhile if another
    // program changes the file at the same time. Then check whether it's still the same photo before trying
    // again.
    virtual MetadataWritten write(const QString & /*path*/, const MetadataChange &)
    {
        return {.error = Result::WritePermission};
    }
    // What cataloging would find in the file now, without a thumbnail. Empty if it can't be read.
    virtual MetadataRecords read(quint32 /*catalog*/, const QString & /*path*/) { return {}; }
    // Reads a file again after it was rotated or edited by another program. Call this on any thread. Then
    // call the returned function on the main thread to store the values in the catalog, as long as the item's
    // ID is still valid. The item keeps its comment and tags unless you read the file `withComment`: people
    // may have changed or deleted them while the disk was away.
    virtual std::function<Result()> readAgain(
        quint32 /*catalog*/, quint32 /*item*/, const QString & /*path*/, bool /*withComment*/ = false)
    {
        return [] { return Result(Result::Failed); };
    }

protected:
    MetadataTool() = default;
};
