#pragma once

#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "platform/files.h"
#include "platform/unfinished.h"

#include <QString>
#include <optional>

// Changes one of people's files without ever writing into it. A tool makes a changed copy, which has a hidden
// name in the same folder; only when it is whole and on the disk it takes the file's name. So whatever
// happens, the name leads to the old file or to the new one, and a failure leaves everything as it was.
//
// Of a link, what it leads to is replaced. Of a file with several names, only this one gets the new content.
class FileReplacement {
public:
    explicit FileReplacement(const QString &path);
    ~FileReplacement(); // the copy goes, unless finish() has made it the file
    FileReplacement(const FileReplacement &) = delete;

    // Whether the file is there and may be changed. Then original() and copy() are known.
    Result begin();
    const QString &original() const { return m_original; }
    const QString &copy() const { return m_copy; } // no such file yet; its suffix fits the content

    Result copyOriginal(); // for a tool that works on a whole file

    // Gives the copy what belongs to the file beside its content, and has it on the disk.
    Result prepare();
    // Puts it in the file's place, unless the file has changed since begin().
    Result finish();

private:
    QString m_path, m_original, m_copy;
    std::optional<platform::UnfinishedFile> m_unfinished;
    platform::FileId m_before;
};
