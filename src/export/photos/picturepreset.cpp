#include "export/photos/picturepreset.h"

#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/xmp/xmpsidecar.h"

// Works on a temporary copy, so an unfinished picture never appears in the export folder.
Result addPresetToPicture(QByteArray &picture, const QString &extension, const QString &preset)
{
    if (preset.isEmpty())
        return Result::Ok;
    const TemporaryFolder folder;
    const QString file = folder.path() + "/picture." + extension;
    Result error = feSaveFile(file, picture);
    if (!error)
        error = xmpWriteMultiple(file, preset);
    // Preferences may put XMP into sidecar files, but an exported picture is meant for others and must
    // include it.
    if (const QString sidecar = sidecarFilePath(file); !error && feFileExists(sidecar))
        error = injectXMPDataToFile(sidecar, file);
    QByteArray changed;
    if (!error)
        error = feLoadFile(file, &changed);
    if (!error)
        picture = changed;
    return error;
}
