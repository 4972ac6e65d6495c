#pragma once

#include "core/base/results.h"
#include "core/files/sidecars.h"

#include <QByteArrayView>
#include <QString>

class XmpMeta;

// Files beside a media file that hold its XMP. Null for a name without an extension to replace.
QString sidecarFilePath(const QString &path); // photo.xmp
QString sidecarFilePathUPPER(const QString &path); // photo.XMP
QString sidecarFilePathAppend(const QString &path); // photo.nef.xmp
QString sidecarFilePathPhocusAppend(const QString &path); // photo.nef.phos

// The whole file; null when it cannot be read, is far too long for a sidecar or a link to elsewhere.
QByteArray readSidecar(const QString &path);

// The packet with these changes, options of exiftool that are used with "-E" and "-n"; empty on failure. The
// toolkit would lose translations, some dates and what it does not know.
QByteArray packetChangedByTool(const QByteArray &packet, const QStringList &changes);
// A packet names the program that made it, and exiftool would put itself there. This option for "-E" keeps
// what the packet says.
QString optionToKeepToolkit(const QByteArray &packet);

// A .phos sidecar is a property list. Null when it is none, or holds no XMP. The approval is Green, Yellow or
// Red; without one it stays as it was.
QByteArray extractPhocusXMP(const QByteArray &file, QString *approval = nullptr);

// The sidecars of a file that hold anything. Edits change the first; readers take from each next one what
// those before it lack, as long as it isn't another file's (xmpSidecarBelongs).
struct FoundSidecar {
    QString path = {};
    QByteArray packet = {};
    QString approval = {};
    bool isPhocus = false;
};
QList<FoundSidecar> findSidecars(const QString &mediaFile);
// Whether one would count if it were no link to elsewhere.
bool hasSidecarElsewhere(const QString &mediaFile);

// Puts other XMP into a .phos sidecar. 0 also when there is no such file.
Result writeXMPToPhocusFile(const QString &xmp, const QString &path);

// Cameras write IMG_1.CR2 and IMG_1.JPG, and both have the one sidecar IMG_1.xmp, which says whose it is.
// One that can't be read tells of no other owner.
bool xmpSidecarBelongs(const QString &mediaFile, const XmpMeta &sidecar);
bool xmpSidecarBelongs(const QString &mediaFile, const QByteArray &packet);
bool xmpSidecarBelongsToMediaFile(const QString &mediaFile, const QString &sidecar);
// After the media file has got another name. A sidecar that names no owner is not written.
void xmpAdjustBelongsMetadata(const QString &sidecar, const QString &mediaFile);

// Lets the file engine and the model ask, too.
class XmpSidecars : public Sidecars {
public:
    bool mayHaveOne(const QString &media) override;
    bool belongsTo(const QString &sidecar, const QString &media) override
    {
        return xmpSidecarBelongsToMediaFile(media, sidecar);
    }
    void renamed(const QString &sidecar, const QString &media) override
    {
        xmpAdjustBelongsMetadata(sidecar, media);
    }
    QString catalogedFolderOf(const QString &sidecar) override;
};
