/*
 * Changes the names, comments, labels, types and icons of catalogs. Edits are functions passed to
 * Catalog::editFields(), which hands them the block and the fields; change() adds the lookup by
 * ID, and changeAndShow() also announces a success. Name and label are saved right after the edit,
 * while the other changes are left to a later save. The state of an icon is spread over several
 * fields, which have to be changed together in one edit.
 */
#include "catalog/library/catalogdata.h"

#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "core/formats/imagedata.h"

#include <cerrno>

namespace {
constexpr int labelCount = 16;

int change(quint32 catalog, const std::function<int(dbmemCatBlock &, CatalogFields &)> &edit)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    return found ? found->editFields(edit) : Result::NotFound;
}

int changeAndShow(quint32 catalog, const std::function<int(dbmemCatBlock &, CatalogFields &)> &edit)
{
    const int error = change(catalog, edit);
    if (!error)
        announce(Notify::CatalogDataChanged, dbGetCatalogToken(catalog));
    return error;
}

// Removes the field for an empty value, so that an empty field isn't kept as a second way of
// saying that there is none.
void store(CatalogFields &fields, quint32 field, const QByteArray &value)
{
    if (value.isEmpty())
        fields.remove(field);
    else
        fields.insert(field, value);
}

char makerOf(const dbmemCatBlock &block)
{
    // The top byte is a letter for the program that made the catalog: 0x4D010203 gives 0x4D, which
    // is 'M'.
    return char(block.mCreationVersionInfo >> 24);
}

// Whether the original icon isn't stored: audio CDs don't have one, and other programs don't keep it.
bool hasForeignIcon(const dbmemCatBlock &block)
{
    return block.mVolumeType == VolumeType::AudioCD || makerOf(block) != 'M';
}

bool hasChangedIcon(const dbmemCatBlock &block, const CatalogFields &fields)
{
    // ForeignIconChanged counts only for catalogs with a foreign icon. For others, IconChanged
    // alone decides.
    return !fields.value(CatalogField::IconChanged).isEmpty()
        || (hasForeignIcon(block) && !fields.value(CatalogField::ForeignIconChanged).isEmpty());
}
}

Result dbStoreCatExtras(quint32 catalog, CatalogField::Code field, const QByteArray &data)
{
    return change(catalog, [&](dbmemCatBlock &, CatalogFields &fields) {
        store(fields, field, data);
        return int(Result::Ok);
    });
}

Result dbSetCatalogName(quint32 catalog, const QString &name)
{
    constexpr qsizetype longestOldName = 255;
    // Renaming works on the file, so this wait comes before everything else.
    if (!awaitCatalogFile(catalog))
        return ETIMEDOUT;
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found || dbGetCatalogLocked(catalog))
        return found ? Result::WritePermission : Result::NotFound;
    // The comparison is exact, so a change from "photos" to "Photos" is still carried out.
    if (found->name() == name)
        return Result::Ok;
    QByteArray bytes;
    // Encoding comes before renaming, so a name that can't be encoded leaves the file as it was.
    // Without UTF-8, only the first 255 characters are stored: a name of 300 loses its last 45.
    int error = encodeForCatalog(*found, found->usesUtf8() ? name : name.left(longestOldName), &bytes);
    if (!error)
        error = lsRenameCatalog(catalog, name);
    if (error)
        return error;
    // The stored name changes only after the file was renamed. If renaming fails, the catalog
    // keeps its old name.
    error = found->editFields([&](dbmemCatBlock &block, CatalogFields &fields) {
        fields.insert(CatalogField::Name, bytes);
        // For audio CDs, the volume name is kept the same as the catalog's name.
        if (block.mVolumeType == VolumeType::AudioCD)
            fields.insert(CatalogField::VolumeName, bytes);
        return int(Result::Ok);
    });
    // A failure here doesn't undo the new name and isn't part of the result.
    if (!error)
        lsSaveOneCatalog(catalog).ignore("the periodic save tries again, and tells people");
    return error;
}

Result dbSetCatalogComment(quint32 catalog, const QString &comment)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    QByteArray bytes;
    if (const Result error = found ? encodeForCatalog(*found, comment, &bytes) : Result::NotFound)
        return error;
    const bool isSame = dbGetCatalogString(catalog, CatalogString::Comment) == comment;
    // This runs even if the comment is the same, so that editFields() can still report that the
    // catalog can't be changed.
    return found->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
        if (!isSame)
            store(fields, CatalogField::Comment, bytes);
        return int(Result::Ok);
    });
}

Result dbSetCatalogLabel(quint32 catalog, int label)
{
    if (dbGetCatalogLocked(catalog))
        return Result::Failed;
    if (label == dbGetCatalogLabel(catalog))
        return Result::Ok;
    // Labels go from 0 to 15, so 16 gives BadLabel. The check for the same label comes first, so a
    // catalog's present label is accepted whatever it is.
    if (label < 0 || label >= labelCount)
        return Result::BadLabel;
    const int error = change(catalog, [label](dbmemCatBlock &block, CatalogFields &) {
        block.mTheLabel = quint16(label);
        block.mModificationVersionInfo = thisVersionInfo;
        return int(Result::Ok);
    });
    if (!error)
        lsSaveOneCatalog(catalog).ignore("the periodic save tries again, and tells people");
    return error;
}

Result dbSetCatalogMediaType(quint32 catalog, quint32 type)
{
    // For a locked or unknown catalog, this shortcut is skipped even if the type is the same, so
    // that the edit below returns the error.
    if (!dbGetCatalogLocked(catalog) && dbGetCatalogMediaType(catalog) == type)
        return Result::Ok;
    return changeAndShow(catalog, [type](dbmemCatBlock &block, CatalogFields &) {
        block.mVolumeType = type;
        block.mModificationVersionInfo = thisVersionInfo;
        return int(Result::Ok);
    });
}

QImage dbGetEmbeddedCatalogIcon(quint32 catalog)
{
    return storedPicture(dbCopyCatExtras(catalog, CatalogField::Icon));
}

QString dbGetCatalogIconName(quint32 catalog)
{
    static constexpr std::pair<quint32, const char *> names[] = {
        {VolumeType::Floppy, "DiskIconFloppy"},
        {VolumeType::Server, "DiskIconServer"},
        {VolumeType::BluRay, "BRdisc"},
        {VolumeType::Backblaze, "DiskIconBackBlaze"},
        {VolumeType::Dropbox, "DiskIconDropbox"},
    };
    static constexpr quint32 opticalDiscs[] = {4, 5, 6, 7, 8, 11, 16, 17, 18, 21};
    const CatalogRef found = CatalogList::singleton().find(catalog);
    if (!found)
        return {};
    const dbmemCatBlock block = found->block();
    // The table comes before the check of the maker, so a floppy has its own icon even if its
    // catalog was made by 'W'.
    for (const auto &[type, name] : names) {
        if (type == block.mVolumeType)
            return name;
    }
    if (makerOf(block) == 'W')
        return "morvathe";
    if (std::ranges::find(opticalDiscs, block.mVolumeType) != std::end(opticalDiscs))
        return "DiskIconCD";
    return block.mVolumeType == VolumeType::Canister ? "Hedge.Canister" : "DiskIconHardDisk";
}

bool dbCatalogHasChangedIcon(quint32 catalog)
{
    const CatalogRef found = CatalogList::singleton().find(catalog);
    return found && hasChangedIcon(found->block(), found->fields());
}

// If the icon was changed before, the stored original is still that of the volume, so don't replace it.
Result dbCatalogChangeIconToData(quint32 catalog, const QByteArray &image)
{
    if (image.isEmpty())
        return Result::Failed;
    return changeAndShow(catalog, [&](dbmemCatBlock &block, CatalogFields &fields) {
        // If icon A is replaced by B and then by C, the first change stores A as the original, and
        // the second finds IconChanged set and leaves A alone. If there was no icon, store() keeps
        // no original either.
        if (!hasChangedIcon(block, fields))
            store(fields, CatalogField::OriginalIcon, fields.value(CatalogField::Icon));
        fields.insert(CatalogField::Icon, image);
        fields.insert(CatalogField::IconChanged, "\1");
        return int(Result::Ok);
    });
}

Result dbCatalogRestoreOriginalIcon(quint32 catalog)
{
    return changeAndShow(catalog, [](dbmemCatBlock &block, CatalogFields &fields) {
        // take() also removes the stored original, so the next change can store a new one. A
        // foreign icon isn't put back: its field is removed, and the program's icon is used again.
        const QByteArray original = fields.take(CatalogField::OriginalIcon);
        store(fields, CatalogField::Icon, hasForeignIcon(block) ? QByteArray() : original);
        fields.remove(CatalogField::IconChanged);
        return int(Result::Ok);
    });
}
