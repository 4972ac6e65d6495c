#pragma once

#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"
#include "platform/files/unfinished.h"

#include <QString>
#include <optional>

// Changes one of people's files without ever writing into it. A tool makes a changed copy with a hidden name
// in the same folder. Only when the copy is complete and on the disk does it take the file's name. So
// whatever happens, the name leads to either the old or the new file, and a failure leaves everything as it
// was. A file that another program is still writing isn't replaced (Result::BeingWritten).
//
// If the path is a link, its target is replaced. If the file has several names (hard links), only this one
// gets the new content.
class FileReplacement {
public:
    explicit FileReplacement(const QString &path);
    ~FileReplacement(); // deletes the copy unless finish() has succeeded
    FileReplacement(const FileReplacement &) = delete;

    // Checks that the file exists, is complete and may be changed, and sets original() and copy().
    Result begin();
    const QString &original() const { return m_original; }
    const QString &copy() const { return m_copy; } // doesn't exist yet; its suffix fits the content

    Result copyOriginal(); // for tools that change an existing file

    // Copies permissions, dates and other attributes of the file to the copy, and flushes it to the disk.
    Result prepare();
    // Replaces the file with the copy, unless the file has changed since begin().
    Result finish();

private:
    QString m_path, m_original, m_copy;
    std::optional<platform::UnfinishedFile> m_unfinished;
    platform::FileId m_before, m_new; // the file, and its copy
};
