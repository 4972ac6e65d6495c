/*
 * Turns a gzipped property list into one catalog. The file is loaded whole, unpacked and parsed,
 * and the first entry under "Contents" is taken as the disc. describeDisc() fills the catalog's
 * own fields from it. Then walkLaterFolders() goes through the disc with ToastFolder as the unit
 * of work: each folder is added to the catalog first, and its contents wait together with the ID
 * it received.
 */
#include "catalog/database/serialnumbers.h"
#include "catalog/records/fieldcodes.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/formats/propertylist.h"
#include "core/formats/zlibdata.h"
#include "core/values/conversions.h"
#include "importers/markup/markup.h"
#include "importers/values/laterfolders.h"

namespace {

// `id` is the catalog's ID of the folder, or 0 for the disc itself, and becomes the parent of
// everything in `contents`.
struct ToastFolder {
    quint32 id = 0;
    QVariantList contents;
};

bool isFolder(const QVariantMap &item)
{
    constexpr quint32 folderKind = 2;
    return convGetUInt32(item, "Kind") == folderKind;
}

ListedItem listedItem(const QVariantMap &from)
{
    constexpr qsizetype codeLength = 4;
    ListedItem item;
    item.name = convCopyPMRStringRef(from, "Name");
    item.size = convGetUInt64(from, "Size");
    item.hasOwnSize = true;
    item.created = convGetTMTime(from, "Created");
    item.modified = convGetTMTime(from, "Modified");
    if (convGetBoolean(from, "Invisible"))
        item.flags = ItemFlag::Invisible;
    // Only a signature of exactly eight characters counts: "TEXTttxt" gives the type "TEXT" and
    // the creator "ttxt". With any other length, both keep their defaults.
    if (const QString codes = from.value("TypeSignature").toString(); codes.size() == 2 * codeLength) {
        item.type = convStringToOSType(codes.first(codeLength));
        item.creator = convStringToOSType(codes.last(codeLength));
    }
    return item;
}

void describeDisc(const QVariantMap &disc, ListedCatalog &catalog)
{
    constexpr quint32 cd = 4, dvd = 6, dvdFormat = 1;
    constexpr quint64 largestCD = 720 << 20;
    catalog.keepEmpty();
    catalog.setText(CatalogField::Name, convCopyPMRStringRef(disc, "Name"));
    catalog.setText(CatalogField::VolumeName, convCopyPMRStringRef(disc, "Name"));
    catalog.setText(CatalogField::OwnSerialNumber, newSerialNumber());

    dbmemCatBlock &block = catalog.block();
    block.mSizeOfVolume = convGetUInt64(disc, "Size");
    block.mVolumeCreated = convCFDateRefToMacTime(disc.value("Created").toDateTime());
    block.mVolumeModified = convCFDateRefToMacTime(disc.value("Modified").toDateTime());
    // The size alone decides. The limit is 720 * 1,048,576 = 754,974,720 bytes, so a disc of
    // 734,003,200 bytes is a CD and one of 4,700,000,000 bytes a DVD.
    const bool isDvd = block.mSizeOfVolume >= largestCD;
    block.mVolumeType = isDvd ? dvd : cd;
    block.mFSType = isDvd ? dvdFormat : 0;
}
}

// Reads the contents of a disc burned with Toast: a property list compressed with gzip.
ImportOutcome readToast(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    constexpr qsizetype largestList = 1 << 30;
    QByteArray packed;
    if (const int error = feLoadFile(request.path, &packed))
        return {ImportOutcome::Trouble, resultText(error)};
    if (!packed.startsWith("\x1F\x8B"))
        return {ImportOutcome::OtherFormat};
    const QVariantMap list = readPropertyList(zlibUnpacked(packed, largestList)).toMap();
    // A missing key, a value of another type or an empty list gives an empty value at each step,
    // so the single test below catches them all.
    const QVariantMap disc = list.value("Contents").toList().value(0).toMap();
    if (disc.isEmpty())
        return {ImportOutcome::Trouble};

    ListedCatalog &catalog = volumes.add();
    catalog.setText(CatalogField::Comment, convCopyPMRStringRef(list, "Toast Version"));
    describeDisc(disc, catalog);
    walkLaterFolders(ToastFolder{0, disc.value("Contents").toList()}, progress,
        [&](const ToastFolder &folder, std::vector<ToastFolder> &found) {
            for (const QVariant &each : folder.contents) {
                const QVariantMap from = each.toMap();
                const ListedItem item = listedItem(from);
                // This comes before the item is added. After Stop, the catalog keeps what it has
                // so far, and the outcome is still Imported.
                if (!goesOn(progress, catalog.count(), item.name))
                    return;
                if (isFolder(from))
                    found.push_back({catalog.addFolder(item, folder.id), from.value("Contents").toList()});
                else
                    catalog.addFile(item, folder.id);
            }
        });
    return {};
}
