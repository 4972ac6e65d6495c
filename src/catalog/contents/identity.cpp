#include "catalog/contents/identity.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/foldernumber.h"
#include "platform/files/files.h"

#include <algorithm>

Identity Identity::of(const ItemRecord &item)
{
    return item.isOneFile() ? Identity{true, item.size(), item.created, item.modified, 0}
                            : Identity{false, 0, item.created, 0, folderNumber(item)};
}

Identity Identity::of(const ItemData &data, quint32 item)
{
    const ItemRecord *record = data.record(item);
    Identity found = record ? of(*record) : Identity();
    if (record && found.isFile)
        found.number = storedFileNumber(fieldOfItem(data, item, fileNumberField));
    return found;
}

bool Identity::hasNumberOf(const Identity &other) const
{
    return number && number == other.number && isFile == other.isFile && (isFile || created == other.created);
}

bool Identity::hasNumberOf(const platform::FileId &file) const
{
    return number && file.birth && std::ranges::count(possibleNumbers(file), number);
}

bool Identity::isUnchanged(const Identity &other) const
{
    return isFile == other.isFile && size == other.size && modified == other.modified
        && (created == other.created || modified);
}

bool Identity::isUnchanged(const platform::FileId &file) const
{
    constexpr qint64 second = 1'000'000'000;
    return isFile && file.size == size && convDarwinTimeToTamblorTime(file.modified / second) == modified;
}

bool Identity::isItself(const Identity &other) const
{
    return isUnchanged(other) && (number && other.number ? number == other.number : created == other.created);
}
