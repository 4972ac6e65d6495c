/*
 * Gives readers a short way to ask the helper for records or a picture and to put the reply into
 * the result. If there is no usable reply, the result stays as it was.
 */
#include "metadata/readers/mediareader.h"

#include "metadata/client/helperclient.h"
#include "metadata/client/metadataprefs.h"

bool addRecords(FileReading &reading, quint32 command, const QString &path, quint32 parameter)
{
    const auto found = cgSimpleResult::decode(
        crashGuardGetInfo(reading.helper, command, path, parameter, longestHelperRecords));
    if (found)
        reading.result.add(*found);
    return found.has_value();
}

void addSidecar(FileReading &reading)
{
    addRecords(reading, HelperCommand::Sidecar, reading.path);
}

bool addPicture(FileReading &reading, const QString &path, quint32 size)
{
    cgSimpleResult found;
    // Here, 0 means success. On failure, a thumbnail found earlier isn't overwritten.
    if (crashGuardAddThumbnail(reading.helper, path, size, false, &found) != 0)
        return false;
    reading.result.thumbnail = found.visualThumbnail;
    return true;
}

quint32 excerptLength(const ReaderSettings &wanted)
{
    // A setting of 0 stands for the default length, not for an empty excerpt.
    return wanted.textPreviewBytes ? wanted.textPreviewBytes : quint32(Prefs::textPreviewBytes.byDefault());
}
