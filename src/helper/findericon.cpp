/*
 * Finds a picture that stands for a file, folder or application and reduces it to a thumbnail. The
 * two finders return only raw icon bytes, and the custom icon comes first. An icon that is
 * missing, can't be opened or gives no thumbnail lets the next finder have its turn.
 */
#include "helper/findericon.h"

#include "core/files/fileengine.h"
#include "helper/documents/documentrecords.h"
#include "helper/resourcefork.h"
#include "metadata/images/photoreader.h"
#include "platform/files/attributes.h"

static QByteArray customIcon(const QString &path)
{
    constexpr qint16 customIconID = -16455;
    // A folder's icon is in the fork of a file inside it, whose name ends with a carriage return.
    const auto fork = platform::resourceFork(fileSystemPath(fePathIsFolder(path) ? path + "/Icon\r" : path));
    return fork ? resourceFromFork(*fork, "icns", customIconID) : QByteArray();
}

static QByteArray applicationIcon(const QString &path)
{
    constexpr quint64 largestIcon = 64 << 20;
    const QString name = dictionaryInFile(path + "/Contents/Info.plist").value("CFBundleIconFile").toString();
    // A slash could lead out of the Resources folder.
    if (name.isEmpty() || name.contains('/'))
        return {};
    QByteArray icon;
    // "App" is tried as "App.icns" and then "App"; "App.icns" is found on the second try.
    for (const char *suffix : {".icns", ""}) { // the suffix may be missing
        if (feLoadFile(path + "/Contents/Resources/" + name + suffix, &icon, largestIcon) == 0)
            return icon;
    }
    return {};
}

std::optional<cgSimpleResult> finderIconRecords(const QString &path, quint32 size)
{
    for (const auto find : {customIcon, applicationIcon}) {
        const QByteArray icon = find(path);
        cgSimpleResult result;
        if (const auto source = icon.isEmpty() ? nullptr : ImageSource::open(icon))
            result.visualThumbnail = thumbnailData(*source, size);
        if (!result.visualThumbnail.isEmpty())
            return result;
    }
    return {};
}
