#include "catalog/contents/statistics.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/media/filekinds.h"
#include "core/base/bytes.h"

namespace {
struct Group {
    quint32 tmCatalogStatsRecord::*count;
    quint64 tmCatalogStatsRecord::*size;
};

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
enum GroupIndex { Songs = 1, Videos, Photos, Pdfs = 6, OtherFiles };

GroupIndex groupOf(const QString &name)
{
    const quint32 kinds = fileKinds(name);
    if (kinds & FileKind::Movie)
        return Videos;
    if (kinds & FileKind::Song)
        return Songs;
    if (kinds & FileKind::Photo)
        return Photos;
    return name.endsWith(QLatin1String(".pdf"), Qt::CaseInsensitive) ? Pdfs : OtherFiles;
}

// Only the extension matters, and it's the same in every encoding.
QString nameOf(const ItemData &data, quint32 item)
{
    return QString::fromLatin1(itemNameOnDisk(data, item));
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
    return reader.ok() ? std::optional(record) : std::nullopt;
}

tmCatalogStatsRecord countCatalogStatistics(const ItemData &data)
{
    tmCatalogStatsRecord record;
    memWalkDynArray(data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        if (item.isFolder())
            return true;
        const Group &group = groups[groupOf(nameOf(data, item.id))];
        record.*group.count += 1;
        record.*group.size += item.size();
        return true;
    });
    return record;
}
