/*
 * Writes a file in one go without flushing it, and deletes it again if it is incomplete.
 */
#include "core/files/unflushedfile.h"

#include "core/files/fileengine.h"

Result saveUnflushed(const QString &path, const QByteArray &content)
{
    feDeleteFileAtPath(path).ignore("there is none, or it cannot be created either");
    int file;
    if (const Result error = feCreateAndOpenFile(path, &file))
        return error;
    const Result error = feWriteToFile(file, 0, quint64(content.size()), content.constData());
    // The file is closed even if writing failed, and closing can report an error of its own.
    const Result closeError = feCloseFile(file);
    if (error || closeError)
        feDeleteFileAtPath(path).logFailure("deleting an incomplete file");
    return error ? error : closeError;
}
