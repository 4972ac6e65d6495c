#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/hook.h"
#include "core/base/results.h"

#include <QSize>
#include <QString>
#include <functional>

// By these a photo is known again after another program has edited it.
struct PhotoFacts {
    TMTime minute = 0; // in which it was taken
    TMLongDateTime exactDate = 0; // the same with seconds
    QSize size = {0, 0}; // in pixels

    bool isEmpty() const { return minute == 0 && size.isEmpty(); }
};

// What can be done with the metadata in files on a volume. Any thread.
class MetadataTool : public Hook<MetadataTool> {
public:
    virtual bool canWrite(const QString & /*fileName*/) { return false; } // EXIF values and positions
    virtual int captureMilliseconds(const QString & /*path*/) { return 0; }
    // Empty when the file is no photo, or can't be read.
    virtual PhotoFacts photoFacts(const QString & /*path*/) { return {}; }
    // Puts all of it into the file or its sidecar, or nothing. It asks only whether that can be written; what
    // people may change is the model's business.
    virtual MetadataWritten write(const QString & /*path*/, const MetadataChange &)
    {
        return {.error = Result::WritePermission};
    }
    // Takes all that a file says now into the catalog, after a turn or another program's edit: this reads
    // it, on any thread, and what it answers stores that on the main thread, while the IDs still hold.
    virtual std::function<Result()> readAgain(quint32 /*catalog*/, quint32 /*item*/, const QString & /*path*/)
    {
        return [] { return Result(Result::Failed); };
    }

protected:
    MetadataTool() = default;
};
