/*
 * Builds the identity of a file or folder from its record, and a file's number from its fields,
 * then compares identities by number, by size and dates, or by both. A number of 0 is unknown and
 * never matches by number.
 */
#include "catalog/contents/identity.h"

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
    if (!record) // its fields may still be there
        return {};
    Identity found = of(*record);
    const auto end = data.fields.end();
    // The item's fields lie together, so this stops at the next item or at the first number found.
    for (auto field = data.fields.from(item); !found.number && field != end && field->id == item; ++field)
        found.number = numberIn(*field);
    return found;
}

bool Identity::hasNumberOf(const Identity &other) const
{
    // For a folder, the number alone isn't enough; its creation date must agree too.
    return number && number == other.number && isFile == other.isFile && (isFile || created == other.created);
}

bool Identity::hasNumberOf(const platform::FileId &file) const
{
    return number && file.birth && std::ranges::count(possibleNumbers(file), number);
}

bool Identity::isUnchanged(const Identity &other) const
{
    // Different creation dates are accepted only if there is a modification date to rely on.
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
