#include "metadata/writing/editedmetadata.h"

#include "catalog/media/filekinds.h"
#include "metadata/writing/riffpacket.h"
#include "metadata/xmp/xmpfields.h"

#include <QFileInfo>

static constexpr char digestTag[] = "Photoshop:IPTCDigest";

Result EditedMetadata::read(XmpInside inside, const XmpPlace *onlyPlace)
{
    file = ToolFile::read(path);
    if (file.error)
        return file.error;
    file.lookBehindPicture(path);
    constexpr int unitOfTiff = 4;
    const bool isTiff = fileKinds(file.name) & (FileKind::Tiff | FileKind::CameraRaw);
    iptc.emplace(file.iptc, isTiff ? unitOfTiff : 1, file.hasOtherIptc);
    place = onlyPlace ? *onlyPlace : findXmpPlace(path, file, inside);
    if (place.kind == XmpPlace::SidecarElsewhere)
        return Result::SidecarElsewhere;
    if (place.kind == XmpPlace::InsideRiff) {
        if (const Result error = readXmpInRiff(path, meta))
            return error;
    } else if (place.packet.isEmpty()) {
        meta = std::move(file.xmp); // a new sidecar hides the file's XMP, so start with a copy of that
    } else if (meta.parse(place.packet) != 0) {
        return Result::UnreadableSidecar;
    }
    if (place.kind == XmpPlace::NewSidecar)
        meta.setProperty(XmpSchema::photoshop, "SidecarForExtension", QFileInfo(path).suffix());
    if (place.kind == XmpPlace::NewSidecar && place.packet.isEmpty()) // not a copy of a shared one
        removals = removeEmptyTexts(meta);
    // Videos have the same values under other keys, which readers check first, so an empty value in XMP must
    // hide them.
    const bool isPicture = place.isInside() && !file.isMovie;
    xmp.emplace(meta, isPicture || onlyPlace ? XmpEdit::Emptied::Removed : XmpEdit::Emptied::Kept);
    return Result::Ok;
}

QStringList EditedMetadata::seenList(const std::optional<QStringList> &seen, const QStringList &inFile)
{
    constexpr qsizetype roomInCatalog = 65'535 - 4; // in bytes; a letter can have four
    return seen && !seen->isEmpty() && seen->join('\n').toUtf8().size() <= roomInCatalog ? *seen : inFile;
}

bool EditedMetadata::isIptcPreferred() const
{
    return file.tags.contains(digestTag) && file.value(digestTag) != IptcEdit::digestOf(file.iptc);
}

ListChange EditedMetadata::changeOf(const QString &list, const ListChange &usual) const
{
    const auto back = change.listsInFile.constFind(list);
    if (back == change.listsInFile.constEnd())
        return usual;
    ListChange own = *back;
    own.remove += usual.remove;
    return own;
}

void EditedMetadata::setIptc(const char *tag, const QString &text)
{
    if (place.isInside() && !iptc->setTexts(tag, {text}))
        isOnlyInXmp = true;
}

void EditedMetadata::editDigest()
{
    const bool isPng = fileKinds(file.name) & FileKind::Png; // in PNG files, XMP always has priority
    const bool mustFit = file.tags.contains(digestTag) && !isIptcPreferred() && !iptc->isEmpty();
    const QByteArray block = iptc->block();
    const QString digest = IptcEdit::digestOf(block);
    // If there are several blocks, programs may compare the checksum with any of them, so don't write a new
    // one.
    const bool hasDigest = !block.isEmpty() && (!file.hasOtherIptc || file.value(digestTag) == digest);
    if (!isPng && (isOnlyInXmp || mustFit))
        tags.set(digestTag, hasDigest ? QStringList{digest} : QStringList());
}
