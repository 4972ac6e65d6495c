/*
 * Finds the XMP files beside a media file and decides which of several files with the same base
 * name each one describes. findSidecars() returns the candidates in order of priority.
 * xmpSidecarBelongs() then looks at the names inside the packet and, if there are none, at which
 * neighbour needs the sidecar more. Changes to these names are made by exiftool in a temporary
 * copy, which replaces the sidecar only if that succeeded. A preference turns off both the
 * decision and these changes.
 */
#include "metadata/xmp/xmpsidecar.h"

#include "catalog/entries/itempaths.h"
#include "catalog/media/filekinds.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/results.h"
#include "core/files/fileengine.h"
#include "core/files/temporaryfolder.h"
#include "core/formats/propertylist.h"
#include "core/text/stringutils.h"
#include "metadata/client/metadataprefs.h"
#include "metadata/tags/exiftool.h"
#include "metadata/xmp/xmpmeta.h"
#include "platform/files/files.h"
#include "platform/mounts/mountinfo.h"

#include <QRegularExpression>

// 64 MiB, the limit for each file loaded here.
static constexpr quint64 largestSidecar = 64 << 20;
static constexpr char xmpKey[] = "XMPData", approvalKey[] = "Approval";

static QStringView nameOf(const QString &path)
{
    // Without a slash, lastIndexOf() returns -1 and the whole path is the name. The view points
    // into `path`, which must outlive it.
    return QStringView(path).sliced(path.lastIndexOf('/') + 1);
}

static QStringView extensionOf(const QString &path)
{
    const QStringView name = nameOf(path);
    const qsizetype point = name.lastIndexOf('.');
    // A point at the very start doesn't count, so ".hidden" has no extension.
    return point > 0 ? name.sliced(point + 1) : QStringView();
}

QString sidecarFilePath(const QString &path)
{
    return extensionOf(path).isEmpty() ? QString() : feCreateSidecarFilePath(path, "xmp");
}

QString sidecarFilePathUPPER(const QString &path)
{
    return extensionOf(path).isEmpty() ? QString() : feCreateSidecarFilePath(path, "XMP");
}

QString sidecarFilePathAppend(const QString &path)
{
    return path + ".xmp";
}

QString sidecarFilePathPhocusAppend(const QString &path)
{
    return path + ".phos";
}

QByteArray readSidecar(const QString &path)
{
    QByteArray content;
    // The link is checked before anything is loaded. An empty file and a failure look the same to
    // callers.
    return !leadsElsewhere(path) && feLoadFile(path, &content, largestSidecar) == 0 ? content : QByteArray();
}

QByteArray extractPhocusXMP(const QByteArray &file, QString *approval)
{
    static const QStringList approvals = {"Green", "Yellow", "Red"};
    const QVariantMap values = readPropertyList(file).toMap();
    const QVariant number = values.value(approvalKey);
    // A missing value would convert to 0 and pass for Green, hence isValid(). A 2 gives Red, while
    // 3 or -1 leaves `approval` unchanged.
    if (approval && number.isValid() && number.toInt() >= 0 && number.toInt() < approvals.size())
        *approval = approvals[number.toInt()];
    return values.value(xmpKey).toString().toUtf8();
}

QList<FoundSidecar> findSidecars(const QString &mediaFile)
{
    QList<FoundSidecar> found;
    QList<platform::FileId> files;
    // Filled from the .phos file even if that has no XMP, and then handed on to the .xmp sidecars
    // found after it.
    QString approval;
    const QString phocus = sidecarFilePathPhocusAppend(mediaFile);
    if (const QByteArray packet = extractPhocusXMP(readSidecar(phocus), &approval); !packet.isEmpty())
        found.append({phocus, packet, approval, true});
    for (const QString &path :
        {sidecarFilePathAppend(mediaFile), sidecarFilePath(mediaFile), sidecarFilePathUPPER(mediaFile)}) {
        platform::FileId file;
        // On a disk that ignores case, such as exFAT, photo.XMP is photo.xmp again. Some drivers give each
        // spelling its own number, but the folder lists only one.
        const auto isSame = [&](const platform::FileId &other) {
            return file.sameFile(other)
                || (file.size == other.size && file.modified == other.modified
                    && !FilesInFolder::singleton().beginningWith(path).contains(path));
        };
        // The order counts: fileId() must fill `file` before isSame compares it with the earlier
        // ones.
        if (path.isNull() || platform::fileId(fileSystemPath(path), &file, true) != 0
            || std::ranges::any_of(files, isSame))
            continue;
        // Remembered even if it turns out to have no content, so another spelling of the same file
        // isn't read again.
        files.append(file);
        if (const QByteArray packet = readSidecar(path); !packet.isEmpty())
            found.append({path, packet, approval});
    }
    return found;
}

bool hasSidecarElsewhere(const QString &mediaFile)
{
    const QStringList sidecars = {sidecarFilePathPhocusAppend(mediaFile), sidecarFilePathAppend(mediaFile),
        sidecarFilePath(mediaFile), sidecarFilePathUPPER(mediaFile)};
    return std::ranges::any_of(
        sidecars, [](const QString &path) { return !path.isNull() && leadsElsewhere(path); });
}

Result writeXMPToPhocusFile(const QString &xmp, const QString &path)
{
    if (!feFileExists(path))
        return Result::Ok;
    QByteArray file;
    if (const int error = feLoadFile(path, &file, largestSidecar))
        return error;
    // Anything but a dictionary is refused before saving, so such a file stays as it is.
    const QVariant list = readPropertyList(file);
    if (list.userType() != QMetaType::QVariantMap)
        return Result::Failed;
    QVariantMap values = list.toMap();
    values.insert(xmpKey, xmp);
    // The other entries are kept, and a binary list stays binary.
    const QByteArray changed = writePropertyList(values, file.startsWith("bplist"));
    return changed.isEmpty() ? Result::Failed : feSaveFile(path, changed);
}

QString optionToKeepToolkit(const QByteArray &packet)
{
    // Accepts both spellings, xmpmeta and xapmeta, and either kind of quote. The \1 makes the name
    // end at the same quote it began with, so it may contain the other one.
    static const QRegularExpression toolkit("<x:x[ma]pmeta[^>]*\\sx:x[ma]ptk\\s*=\\s*([\"'])(.*?)\\1");
    constexpr qsizetype longestBeginning = 2000;
    // The packet may be in UTF-16.
    const QByteArray beginning = packet.left(longestBeginning).replace('\0', "");
    const QString name = toolkit.match(QString::fromUtf8(beginning)).captured(2);
    return "-XMP-x:XMPToolkit=" + exifToolEntities(name);
}

QByteArray packetChangedByTool(const QByteArray &packet, const QStringList &changes)
{
    const TemporaryFolder folder;
    const QString copy = folder.path() + "/copy.xmp";
    const QStringList options = {"-E", "-n", "-overwrite_original", optionToKeepToolkit(packet)};
    // exiftool runs only if the copy was written, and the copy is read back while `folder` still
    // exists.
    const bool isChanged = feSaveFileItself(copy, packet, false) == 0
        && ExifTool::singleton().ask(options + changes, copy).status == 0;
    return isChanged ? readSidecar(copy) : QByteArray();
}

static bool ownersCount()
{
    return Prefs::sidecarOwnersCount.get() == 1;
}

// Unlike Adobe's SidecarForExtension, this property leaves a sidecar to several photos, such as a raw photo
// and its JPEG.
static bool isLeftToOthers(const XmpMeta &sidecar, const QString &mediaFile)
{
    return sidecar.items(XmpSchema::tavrolind, "NotSidecarForExtension")
        .contains(extensionOf(mediaFile), Qt::CaseInsensitive);
}

static bool mayHaveSidecar(const QString &media)
{
    constexpr quint32 kinds = FileKind::AnyPhoto | FileKind::Pdf | FileKind::Movie | FileKind::Song;
    return (fileKinds(media) & kinds) || media.endsWith(".indd", Qt::CaseInsensitive);
}

// How much a file needs a sidecar that the other one could use, too. Most programs keep the text of a JPEG
// inside the JPEG, but that of raw photos and videos beside them.
static int needForSidecar(const QString &mediaFile, const QString &other)
{
    // The order is the ranking, as needsSidecarMore() compares the numbers: IMG_1.CR2 comes before
    // IMG_1.dng, that before IMG_1.mp4, and a JPEG comes last.
    enum { Little, Video, Dng, Raw };
    const auto hasSuffix = [&](const char *suffix) {
        return mediaFile.endsWith(QLatin1String(suffix), Qt::CaseInsensitive);
    };
    if (isUndevelopedPhoto(mediaFile))
        return hasSuffix(".dng") ? Dng : Raw;
    // Beside a photo, a .mov is usually the moving part of a Live Photo, whose sidecar describes both.
    const bool isPartOfPhoto = hasSuffix(".mov") && !fteIsMovieSuffix(other);
    return fteIsMovieSuffix(mediaFile) && !isPartOfPhoto ? Video : Little;
}

static bool needsSidecarMore(const QString &media, const QString &other)
{
    // Each file is rated against the other, because the rank of a .mov depends on its neighbour.
    const int need = needForSidecar(media, other), othersNeed = needForSidecar(other, media);
    const auto hasOwn = [](const QString &file) { return feFileExists(sidecarFilePathAppend(file)); };
    // In a tie, the shared sidecar goes to the file without an appended one of its own. If both or
    // neither have one, the result is false in both directions, so they share it.
    return need == othersNeed ? hasOwn(other) && !hasOwn(media) : need > othersNeed;
}

// Decides about a sidecar that names no file.
static bool isForAnother(const QString &mediaFile, const QString &sidecar, const XmpMeta &content)
{
    const QString ownEnd = '.' + extensionOf(mediaFile).toString();
    // The appended form names its owner by itself: without ".xmp", photo.jpg.xmp ends in ".jpg",
    // so photo.jpg gets it without a look at the neighbours.
    if (sidecar.first(sidecar.lastIndexOf('.')).endsWith(ownEnd, Qt::CaseInsensitive)) // photo.jpg.xmp
        return false;
    const QStringList others = othersWithNameOf(feCreateSidecarFilePath(mediaFile, "xmp"), mediaFile);
    // A neighbour takes the sidecar only if it can have one, needs it more and isn't excluded by
    // the content.
    return std::ranges::any_of(others, [&](const QString &other) {
        return mayHaveSidecar(other) && needsSidecarMore(other, mediaFile) && !isLeftToOthers(content, other);
    });
}

bool xmpSidecarBelongs(const QString &mediaFile, const QString &sidecar, const XmpMeta &content)
{
    if (!ownersCount())
        return true;
    // An empty extension says nothing and so contradicts nothing.
    const auto isOther = [own = extensionOf(mediaFile).toString()](const QString &extension) {
        return !extension.isEmpty() && !reallySameName(extension, own);
    };
    // This name can be an old one, because many programs rename a photo and its sidecar without changing what
    // is in the sidecar. But its extension still tells a raw photo from its JPEG.
    const QString rawFile = content.property(XmpSchema::cameraRaw, "RawFileName").value_or(QString());
    const QString ofRawFile = extensionOf(rawFile).toString();
    const QString named = content.property(XmpSchema::photoshop, "SidecarForExtension").value_or(QString());
    // One contradiction is enough, even if the other name fits. With RawFileName IMG_1.CR2, the
    // sidecar is refused for IMG_1.JPG.
    if (isOther(ofRawFile) || isOther(named) || isLeftToOthers(content, mediaFile))
        return false;
    // Reached without a contradiction, so a name that is present confirms the file. Neighbours
    // matter only if both are silent.
    return !ofRawFile.isEmpty() || !named.isEmpty() || !isForAnother(mediaFile, sidecar, content);
}

bool xmpSidecarBelongs(const QString &mediaFile, const FoundSidecar &sidecar)
{
    XmpMeta content;
    content.parse(sidecar.packet);
    return xmpSidecarBelongs(mediaFile, sidecar.path, content);
}

bool xmpSidecarBelongsToMediaFile(const QString &mediaFile, const QString &sidecar)
{
    const bool isXmp = sidecar.endsWith(".xmp", Qt::CaseInsensitive); // others may be very large
    return XmpMeta::initialize()
        && xmpSidecarBelongs(mediaFile, {sidecar, isXmp ? readSidecar(sidecar) : QByteArray()});
}

static void saveChanged(const QString &sidecar, const QByteArray &before, const QStringList &changes)
{
    const QByteArray packet = packetChangedByTool(before, changes);
    // An empty packet means that the tool failed, and then the sidecar isn't touched. Callers
    // don't learn of errors, which only go to the log.
    if (const int error = packet.isEmpty() ? Result(Result::ToolFailed) : feSaveFile(sidecar, packet))
        TavLog(formatText("Error %i writing the new file name into %@", {error, sidecar}));
}

void xmpAdjustBelongsMetadata(const QString &sidecar, const QString &mediaFile)
{
    if (!ownersCount() || !XmpMeta::initialize())
        return;
    const QByteArray before = readSidecar(sidecar);
    XmpMeta meta;
    meta.parse(before);
    QStringList changes;
    const auto adjust = [&](const char *schema, const char *name, const QString &tag, QStringView value) {
        const std::optional<QString> told = meta.property(schema, name);
        // Corrects what the sidecar already says but adds nothing. After IMG_1.CR2 becomes
        // Trip.CR2, RawFileName changes, while SidecarForExtension with CR2 already fits and
        // stays.
        if (told && *told != value)
            changes.append('-' + tag + name + '=' + exifToolEntities(value.toString()));
    };
    adjust(XmpSchema::cameraRaw, "RawFileName", "XMP-crs:", nameOf(mediaFile));
    adjust(XmpSchema::xmpMM, "PreservedFileName", "XMP-xmpMM:", nameOf(mediaFile));
    adjust(XmpSchema::photoshop, "SidecarForExtension", "XMP-photoshop:", extensionOf(mediaFile));
    // Without a difference, exiftool isn't started and the file isn't rewritten.
    if (!changes.isEmpty())
        saveChanged(sidecar, before, changes);
}

bool XmpSidecars::mayHaveOne(const QString &media)
{
    return mayHaveSidecar(media);
}

void XmpSidecars::setBelongsTo(const QString &sidecar, const QString &media, bool belongs)
{
    const QByteArray before = readSidecar(sidecar);
    XmpMeta meta;
    // parse() has to come before isLeftToOthers(), which reads its result. The last condition
    // stops if the sidecar already says what is wanted, so an extension isn't added twice.
    if (!ownersCount() || !feCanWrite(sidecar) || !XmpMeta::initialize() || meta.parse(before) != 0
        || isLeftToOthers(meta, media) != belongs)
        return;
    // The property is a list, so "-=" removes just this extension and "+=" adds it, leaving those
    // of other files in place.
    const QString change = QString("-XMP-tavrolind:NotSidecarForExtension") + (belongs ? "-=" : "+=");
    saveChanged(sidecar, before, {change + exifToolEntities(extensionOf(media).toString())});
}

bool XmpSidecars::needsItMore(const QString &media, const QString &other)
{
    return needsSidecarMore(media, other);
}

// A cataloged folder may be inside another one, so use the closest.
QString XmpSidecars::catalogedFolderOf(const QString &sidecar)
{
    QString closest;
    for (const CatalogRef &catalog : CatalogList::singleton().all()) {
        const QString folder = catalogStartPath(catalog->id());
        // Folders that contain the same sidecar lie inside each other, so the longest path is the
        // closest. The result stays null if none contains it.
        if (folder.size() > closest.size()
            && platform::pathInside(fileSystemPath(sidecar), fileSystemPath(folder)))
            closest = folder;
    }
    return closest;
}
