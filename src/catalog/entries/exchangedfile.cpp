/*
 * Decides whether the file or folder now at an item's path is a different one from the one its
 * catalog knows. The item itself is tested first, then the folders around it, from the nearest
 * upward. A mismatch alone isn't enough: what is there now must have belonged to another item that
 * has left its own place, or the item's own file must lie beside it under a new name. Numbers on
 * the disk decide this where they exist, otherwise sizes and dates do.
 */
#include "catalog/entries/exchangedfile.h"

#include "catalog/contents/identity.h"
#include "catalog/entries/itempaths.h"
#include "catalog/records/foldernumber.h"
#include "core/files/backupnames.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QFileInfo>

static std::vector<quint32> itemsWithNumberOf(const platform::FileId &file, const ItemData &data)
{
    const std::array numbers = possibleNumbers(file);
    std::vector<quint32> found;
    const auto add = [&](quint32 item, quint32 number) {
        // A number of 0 stands for none and must not match, or items without a number could pass
        // for the same file.
        if (number && std::ranges::count(numbers, number))
            found.push_back(item);
    };
    if (file.isFolder()) {
        memWalkDynArray(data.items, [&](quint64, const void *item) {
            const auto &folder = *static_cast<const ItemRecord *>(item);
            add(folder.id, folderNumber(folder));
            return true;
        });
        return found;
    }
    for (const flexRecord &field : data.fields) {
        if (field.field == fileNumberField)
            add(field.id, storedFileNumber(field.data));
    }
    return found;
}

static std::vector<quint32> filesLike(const platform::FileId &file, const ItemData &data)
{
    std::vector<quint32> found;
    memWalkDynArray(data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (Identity::of(item).isUnchanged(file))
            found.push_back(item.id);
        return true;
    });
    return found;
}

// Whether the file was one of these other items. If that is a copy that a program had kept of this one,
// people have only restored it.
static bool wasOneOf(const std::vector<quint32> &items, const ItemReader &item,
    const std::function<bool(const platform::FileId &there, quint32 other)> &isStillThere)
{
    const CatalogSnapshot &catalog = item.snapshot();
    const QByteArray name = item.nameOnDisk().toUtf8();
    return std::ranges::any_of(items, [&](quint32 id) {
        const QByteArray other = ItemReader(catalog, id).nameOnDisk().toUtf8();
        platform::FileId there;
        const QString path = dbGetCatalogItemPath(catalog.catalog()->id(), id);
        // A place that can't be read counts as left, and so does one that now holds something
        // else. If A and B have swapped names, B's file lies at A and A's file at B, so B counts.
        // If B was only copied over A, B is still in its place and doesn't count.
        const bool isThere = platform::fileId(fileSystemPath(path), &there) == 0 && isStillThere(there, id);
        return !isThere && !areFileAndBackup(other, name);
    });
}

// Whether the item's own file or folder has a new name now. If a file's new name looks like that of a backup,
// the new file is the edited one.
static bool isBeside(const QString &path, const Identity &known)
{
    const QFileInfo place(path);
    const QByteArray name = fileSystemPath(place.fileName());
    std::vector<platform::FolderItem> contents;
    return platform::listFolder(fileSystemPath(place.path()), &contents) == 0
        && std::ranges::any_of(contents, [&](const platform::FolderItem &other) {
               return !other.isLink && known.hasNumberOf(other.file)
                   && (other.file.isFolder() || !areFileAndBackup(other.name, name));
           });
}

static bool isItselfExchanged(const ItemReader &item, const QString &path)
{
    const CatalogSnapshot &catalog = item.snapshot();
    const Identity known = Identity::of(catalog.data(), item.id());
    platform::FileId now;
    if (platform::fileId(fileSystemPath(path), &now) != 0)
        return false;
    if (known.number && now.birth) {
        const auto isStillThere = [&](const platform::FileId &there, quint32) { return there.sameFile(now); };
        // With the same number it is the same file, even if its size or date has changed, and
        // neither search runs.
        return !known.hasNumberOf(now)
            && (wasOneOf(itemsWithNumberOf(now, catalog.data()), item, isStillThere)
                || isBeside(path, known));
    }
    const auto isStillThere = [&](const platform::FileId &there, quint32 other) {
        return Identity::of(*catalog.data().record(other)).isUnchanged(there);
    };
    // Without numbers, a folder gives false here. The item's own record doesn't match the file at
    // this point, so filesLike() can't return the item itself.
    return known.isFile && !known.isUnchanged(now)
        && wasOneOf(filesLike(now, catalog.data()), item, isStillThere);
}

bool isExchanged(const ItemReader &item, const QString &path)
{
    if (isItselfExchanged(item, path))
        return true;
    const CatalogSnapshot &catalog = item.snapshot();
    QString place = path;
    return std::ranges::any_of(catalog.ancestors(item.id()), [&](quint32 folder) {
        // Goes up one level per ancestor, so they must come nearest first: for /a/b/c.jpg, the
        // first is compared with /a/b and the next with /a.
        place = QFileInfo(place).path();
        return isItselfExchanged(ItemReader(catalog, folder), place);
    });
}
