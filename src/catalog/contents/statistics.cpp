/*
 * Counts a catalog's files and adds up their sizes by kind, and converts the result to bytes and
 * back. All three go through `groups`, a table of member pointers, so its order is the stored
 * order as well as the one that GroupIndex refers to. While counting, a position in the fields
 * moves along with the walk through the items, which avoids most lookups if both have the same
 * order.
 */
#include "catalog/contents/statistics.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"

namespace {
struct Group {
    quint32 tmCatalogStatsRecord::*count;
    quint64 tmCatalogStatsRecord::*size;
};

// Moving a row would change the meaning of bytes that are already stored, and GroupIndex would
// have to follow.
constexpr Group groups[] = {
    {&tmCatalogStatsRecord::numApps, &tmCatalogStatsRecord::sizeOfApps},
    {&tmCatalogStatsRecord::numSongs, &tmCatalogStatsRecord::sizeOfSongs},
    {&tmCatalogStatsRecord::numVideos, &tmCatalogStatsRecord::sizeOfVideos},
    {&tmCatalogStatsRecord::numPhotos, &tmCatalogStatsRecord::sizeOfPhotos},
    {&tmCatalogStatsRecord::numBackup, &tmCatalogStatsRecord::sizeOfBackup},
    {&tmCatalogStatsRecord::numArchives, &tmCatalogStatsRecord::sizeOfArchives},
    {&tmCatalogStatsRecord::numPDFs, &tmCatalogStatsRecord::sizeOfPDFs},
    {&tmCatalogStatsRecord::numOtherFiles, &tmCatalogStatsRecord::sizeOfOtherFiles},
};
// Positions in `groups`: Videos is 2, Photos 3 and OtherFiles 7. Rows 0, 4 and 5 have no name
// because groupOf() doesn't choose them.
enum GroupIndex { Songs = 1, Videos, Photos, Pdfs = 6, OtherFiles };

GroupIndex groupOf(QByteArrayView name)
{
    const quint32 kinds = fileKinds(name);
    // The order decides if a name has several kinds: one that is both Movie and Song counts as a
    // video.
    if (kinds & FileKind::Movie)
        return Videos;
    if (kinds & FileKind::Song)
        return Songs;
    if (kinds & FileKind::Photo)
        return Photos;
    constexpr QByteArrayView pdf = ".pdf";
    // qMin() keeps last() within short names: of "a.b", three characters are compared with ".pdf",
    // which can't match.
    const bool isPdf = name.last(qMin(name.size(), pdf.size())).compare(pdf, Qt::CaseInsensitive) == 0;
    return isPdf ? Pdfs : OtherFiles;
}

// `next` follows the fields of the previous item. This item's fields are usually there, and looking them up
// would take several times as long.
QByteArrayView nameOnDisk(const flexDynArray &fields, quint32 item, flexDynArray::const_iterator &next)
{
    // Folders are skipped without reading their fields, so `next` can still be at a folder's
    // fields when the next file comes.
    if (next->id != item)
        next = fields.from(item);
    QByteArrayView name;
    for (; next != fields.end() && next->id == item; ++next) {
        // NameOnDisk wins whether it comes before or after Name. The loop doesn't stop at a match,
        // because `next` must end up behind the item's fields.
        if (next->field == ItemField::NameOnDisk || (next->field == ItemField::Name && name.isEmpty()))
            name = next->data;
    }
    return name;
}
}

QByteArray tmCatalogStatsRecord::encode() const
{
    ByteWriter writer;
    for (const Group &group : groups)
        writer.u32(this->*group.count);
    for (const Group &group : groups)
        writer.u64(this->*group.size);
    return writer.result();
}

std::optional<tmCatalogStatsRecord> tmCatalogStatsRecord::decode(QByteArrayView bytes)
{
    ByteReader reader(bytes);
    tmCatalogStatsRecord record;
    for (const Group &group : groups)
        record.*group.count = reader.u32();
    for (const Group &group : groups)
        record.*group.size = reader.u64();
    // One check after all reads is enough, so a record that was only partly filled is not
    // returned.
    return reader.ok() ? std::optional(record) : std::nullopt;
}

tmCatalogStatsRecord countCatalogStatistics(const ItemData &data)
{
    tmCatalogStatsRecord record;
    auto nextField = data.fields.begin();
    memWalkDynArray(data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (item.isFolder())
            return true;
        const Group &group = groups[groupOf(nameOnDisk(data.fields, item.id, nextField))];
        record.*group.count += 1;
        record.*group.size += item.size();
        return true;
    });
    return record;
}
