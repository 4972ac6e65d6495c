#pragma once

#include "catalog/records/metadatachange.h"
#include "core/base/hook.h"
#include "core/base/results.h"

#include <QString>
#include <functional>

// What can be done with the metadata in files on a volume. Any thread.
class MetadataTool : public Hook<MetadataTool> {
public:
    virtual bool canWrite(const QString & /*fileName*/) { return false; } // EXIF values and positions
    virtual int captureMilliseconds(const QString & /*path*/) { return 0; }
    // Puts all of it into the file or its sidecar, or nothing. It asks only whether that can be written; what
    // people may change is the model's business.
    virtual MetadataWritten write(const QString & /*path*/, const MetadataChange &)
    {
        return {.error = Result::WritePermission};
    }
    // Takes all that a file says now into the catalogue, after a turn or another program's edit: this reads
    // it, on any thread, and what it answers stores that on the main thread, while the IDs still hold.
    virtual std::function<Result()> readAgain(quint32 /*catalog*/, quint32 /*item*/, const QString & /*path*/)
    {
        return [] { return Result(Result::Failed); };
    }

protected:
    MetadataTool() = default;
};
