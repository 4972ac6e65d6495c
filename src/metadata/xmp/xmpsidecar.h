#pragma once

#include "core/base/results.h"
#include "core/files/sidecars.h"

#include <QByteArrayView>
#include <QString>

class XmpMeta;

// Paths of files next to a media file that may have its XMP. Null if the name has no extension to replace.
QString sidecarFilePath(const QString &path); // photo.xmp
QString sidecarFilePathUPPER(const QString &path); // photo.XMP
QString sidecarFilePathAppend(const QString &path); // photo.nef.xmp
QString sidecarFilePathPhocusAppend(const QString &path); // photo.nef.phos

// Returns the whole file, or null if it cannot be read, is far too large for a sidecar, or is a link that
// leads elsewhere.
QByteArray readSidecar(const QString &path);

// Has exiftool change a packet, because the toolkit would lose translations, some dates and anything it
// doesn't know. `changes` are options that need "-E" and "-n". Empty on failure.
QByteArray packetChangedByTool(const QByteArray &packet, const QStringList &changes);
// A packet names the program that made it, and exiftool would replace that with its own name. This option
// keeps the original name. It needs "-E".
QString optionToKeepToolkit(const QByteArray &packet);

// A .phos sidecar is a property list. Returns null if it isn't one or has no XMP. `approval` becomes Green,
// Yellow or Red, or stays unchanged if there is none.
QByteArray extractPhocusXMP(const QByteArray &file, QString *approval = nullptr);

// The sidecars of a file that have any content. Edits change the first one. Readers use the others to fill in
// missing values, but skip sidecars that belong to another file (see xmpSidecarBelongs()).
struct FoundSidecar {
    QString path = {};
    QByteArray packet = {};
    QString approval = {};
    bool isPhocus = false;
};
QList<FoundSidecar> findSidecars(const QString &mediaFile);
// Whether the file has a sidecar that is ignored only because it is a link that leads elsewhere.
bool hasSidecarElsewhere(const QString &mediaFile);

// Replaces the XMP in a .phos sidecar. Returns 0 even if there is no such file.
Result writeXMPToPhocusFile(const QString &xmp, const QString &path);

// Cameras write IMG_1.CR2 and IMG_1.JPG, and both would have the sidecar IMG_1.xmp, which may say which file
// it belongs to, or to which it doesn't. If it says nothing, it belongs to the raw photo, because other
// programs keep the text of a JPEG inside the JPEG. Files that need it equally share it until one is edited,
// which then gets its own. All commands ask these functions, also through Sidecars.
bool xmpSidecarBelongs(const QString &mediaFile, const QString &sidecar, const XmpMeta &content);
bool xmpSidecarBelongs(const QString &mediaFile, const FoundSidecar &sidecar);
bool xmpSidecarBelongsToMediaFile(const QString &mediaFile, const QString &sidecar);
// Call this after the media file was renamed. Sidecars that don't name a file stay unchanged.
void xmpAdjustBelongsMetadata(const QString &sidecar, const QString &mediaFile);

// Gives the file engine and the model access to these functions.
class XmpSidecars : public Sidecars {
public:
    bool mayHaveOne(const QString &media) override;
    bool belongsTo(const QString &sidecar, const QString &media) override
    {
        return xmpSidecarBelongsToMediaFile(media, sidecar);
    }
    bool needsItMore(const QString &media, const QString &other) override;
    void renamed(const QString &sidecar, const QString &media) override
    {
        xmpAdjustBelongsMetadata(sidecar, media);
    }
    void setBelongsTo(const QString &sidecar, const QString &media, bool belongs) override;
    QString catalogedFolderOf(const QString &sidecar) override;
};
