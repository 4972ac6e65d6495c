#pragma once

#include "platform/files/files.h"

#include <QString>

// A folder that many files are written to, one after another. If its volume isn't mounted, now or later, the
// empty mount folder may be there, and files written to it would be hidden when the volume is mounted again.
// So create this when people choose the folder, and ask isThere() before each file.
class TargetFolder {
public:
    explicit TargetFolder(const QString &folder);

    const QString &path() const { return m_path; }
    bool isThere() const;

private:
    int findAtFirst();
    int find(platform::FileId *id) const; // returns errno

    const QString m_path;
    platform::FileId m_atFirst;
    const int m_errorAtFirst;
};
