#include "export/photos/picturepreset.h"

#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/xmpwriter.h"
#include "metadata/xmp/xmpsidecar.h"

// Into a copy that nobody sees, so that a picture appears only when it is whole.
Result addPresetToPicture(QByteArray &picture, const QString &extension, const QString &preset)
{
    if (preset.isEmpty())
        return Result::Ok;
    const TemporaryFolder folder;
    const QString file = folder.path() + "/picture." + extension;
    Result error = feSaveFile(file, picture);
    if (!error)
        error = xmpWriteMultiple(file, preset);
    // People may want all XMP beside their files, but an exported picture goes to others.
    if (const QString sidecar = sidecarFilePath(file); !error && feFileExists(sidecar))
        error = injectXMPDataToFile(sidecar, file);
    QByteArray changed;
    if (!error)
        error = feLoadFile(file, &changed);
    if (!error)
        picture = changed;
    return error;
}
