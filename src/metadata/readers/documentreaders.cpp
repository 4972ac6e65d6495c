#include "catalog/media/filekinds.h"
#include "core/base/log.h"
#include "metadata/client/helperclient.h"
#include "metadata/readers/readers.h"
#include "metadata/xmp/xmpreading.h"

#include <QHash>

namespace {
// Documents that no other reader knows, by the ends of their names.
struct DocumentKind {
    const char *suffixes;
    bool hasSidecar; // with XMP, as photos have it
};
constexpr DocumentKind documentKinds[] = {
    {"pps ppt ppsx pptx key pages qxp", false},
    {"afdesign afphoto afpub af", true},
    {"ezdraw ezddata c4d x3f clip lip svg", false},
    {"reb fpa amb", true},
    {"rif riff ari", false},
};
constexpr DocumentKind otherDocument = {"", false};

QHash<QString, const DocumentKind *> kindsBySuffix()
{
    QHash<QString, const DocumentKind *> kinds;
    for (const DocumentKind &kind : documentKinds) {
        for (const QString &suffix : QString::fromLatin1(kind.suffixes).split(' '))
            kinds.insert(suffix, &kind);
    }
    return kinds;
}

const DocumentKind *kindByName(const QString &name, const ReaderSettings &wanted)
{
    static const auto kinds = kindsBySuffix();
    const qsizetype dot = name.lastIndexOf('.');
    if (const DocumentKind *kind = dot < 0 ? nullptr : kinds.value(name.mid(dot + 1).toLower()))
        return kind;
    const auto isEnd = [&](const QString &end) { return name.endsWith(end, Qt::CaseInsensitive); };
    const QStringList &chosen = wanted.quickLookSuffixes;
    return std::any_of(chosen.begin(), chosen.end(), isEnd) ? &otherDocument : nullptr;
}

const DocumentKind *kindOf(const FileReading &reading)
{
    if (reading.name.endsWith(".xmp", Qt::CaseInsensitive))
        return nullptr;
    if (reading.sniffedType)
        return &otherDocument;
    if (const DocumentKind *kind = kindByName(reading.name, reading.settings))
        return kind;
    return reading.record.creator == fileCode("XPR3") ? &otherDocument : nullptr;
}

void addSidecar(FileReading &reading)
{
    iptcFullData iptc;
    exifDataRecord exif;
    XmpTargets targets;
    targets.iptc = &iptc;
    targets.exif = &exif;
    if (catalogAddXMPDataFromPath(reading.path, targets, EmbeddedXmp::Ignore) != 0)
        return;
    reading.result.add(iptc);
    reading.result.add(exif);
}

bool addPicture(FileReading &reading, quint32 size)
{
    cgSimpleResult found;
    if (crashGuardAddThumbnail(reading.helper, reading.path, size, false, &found) != 0)
        return false;
    reading.result.thumbnail = found.visualThumbnail;
    return true;
}
}

bool hasQuickLookName(const QString &name, const ReaderSettings &wanted)
{
    return kindByName(name, wanted);
}

ReaderAnswer miReadQuickLookThumbnail(FileReading &reading)
{
    const DocumentKind *kind = kindOf(reading);
    if (!kind)
        return ReaderAnswer::NotTaken;
    if (catalogingQuickUpdate(reading, {BlockType::Thumbnail}, {ItemField::Iptc, ItemField::Exif}).block)
        return ReaderAnswer::Taken;
    if (kind->hasSidecar)
        addSidecar(reading);
    if (reading.settings.logMediaPaths)
        debugLogCFString(reading.path, "QuickLook thumb for", 0);
    return addPicture(reading, reading.settings.photoThumbSize) ? ReaderAnswer::Taken
                                                                : ReaderAnswer::NotTaken;
}

ReaderAnswer miReadFontInfos(FileReading &reading)
{
    constexpr quint32 size = 256;
    if (!miIsFontSuffix(reading.name))
        return ReaderAnswer::NotTaken;
    if (!catalogingQuickUpdate(reading, {BlockType::Thumbnail}, {}).block)
        addPicture(reading, size);
    return ReaderAnswer::Taken;
}
