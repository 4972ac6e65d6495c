#pragma once

#include "core/base/hook.h"

#include <QString>

// What exiftool can do with the files on a volume. Any thread.
class MetadataTool : public Hook<MetadataTool> {
public:
    virtual bool canWrite(const QString & /*fileName*/) { return false; }
    virtual int captureMilliseconds(const QString & /*path*/) { return 0; }

protected:
    MetadataTool() = default;
};
