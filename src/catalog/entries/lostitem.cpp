/*
 * Copies what must outlive an item from its catalog into a LostItem, compares that with disks and
 * other items, and turns lists of them into bytes and back. The bytes are a magic number and a
 * chain of flexible records, in which the fields of one item share an ID. Encoding and decoding
 * must agree on field numbers and on the order of the packed facts, because nothing else describes
 * them.
 */
#include "catalog/entries/lostitem.h"

#include "catalog/contents/arrivals.h"
#include "catalog/versions/zonechange.h"
#include "core/base/bytes.h"
#include "core/stores/flexstore.h"
#include "core/values/dates.h"

namespace {
constexpr quint64 magic = 0x5441564C4F535431; // "TAVLOST1"
// These numbers are stored. Texts keep their ItemField numbers and disk identities are shifted by
// diskFields, so the ranges must not overlap.
constexpr quint32 factsField = 0x10000, pathField = 0x10001, referenceField = 0x10002,
                  sidecarsField = 0x10003, pathOfSidecarsField = 0x10004, diskFields = 0x20000;

// The most certain one first. Only its disk ID tells a clone from the original.
constexpr quint32 identities[] = {CatalogField::DiskId, CatalogField::VolumeUuid, CatalogField::VolumeAlias,
    CatalogField::DropboxId, CatalogField::BackblazeId};

bool isSameMoment(TMTime a, TMTime b)
{
    return a == b || zoneShiftBetween(a, b);
}
}

// Gives "a/b/c.jpg" without a leading slash, so callers add one where they compare whole names. It
// uses names on disk, because those in the catalog may have been changed by people.
QString pathOfLost(const ItemReader &item)
{
    QStringList names{item.nameOnDisk()};
    for (const quint32 folder : item.snapshot().ancestors(item.id()))
        names.prepend(ItemReader(item.snapshot(), folder).nameOnDisk());
    return names.join('/');
}

// The time of the loss, the heir and the sidecars aren't known here; LostAndFound::keep() adds
// them.
LostItem LostItem::of(const ItemReader &item)
{
    const CatalogSnapshot &catalog = item.snapshot();
    LostItem lost;
    lost.reference = ItemReference::to(catalog.catalog()->id(), item.id()).asLost();
    for (const quint32 field : identities) {
        if (const QByteArray value = catalog.fields().value(field); !value.isEmpty())
            lost.disk.insert(field, value);
    }
    lost.lastSeen = lastUpdate(catalog.block(), catalog.fields());
    lost.path = pathOfLost(item);
    lost.identity = Identity::of(catalog.data(), item.id());
    lost.label = item.record().flags & ItemFlag::Label;
    const bool isRenamed = item.hasFlag(ItemFlag::RenamedInCatalog);
    for (const quint32 field : {ItemField::Name, ItemField::Comment, ItemField::FinderTags}) {
        // Without a rename, the name is just that of the file, which the path already has.
        const QString text = field == ItemField::Name && !isRenamed ? QString() : item.text(field);
        if (!text.isEmpty())
            lost.texts.insert(field, text.toUtf8());
    }
    return lost;
}

bool LostItem::isOnDiskOf(const CatalogFields &catalog) const
{
    for (const quint32 field : identities) {
        // The first identity that both sides have decides, even if a later one would match:
        // different disk IDs mean false despite equal volume UUIDs. With none in common, the
        // result is false, too.
        if (const QByteArray other = catalog.value(field); disk.contains(field) && !other.isEmpty())
            return disk.value(field) == other;
    }
    return false;
}

// Ignores the number, which LostSearch checks separately.
bool LostItem::hasSizeAndDatesOf(const Identity &item) const
{
    return identity.isFile == item.isFile && identity.size == item.size
        && isSameMoment(identity.created, item.created) && isSameMoment(identity.modified, item.modified);
}

QByteArray encodeLostItems(const std::vector<LostItem> &items)
{
    flexDynArray fields;
    memNewFlexDynArray(fields, 0);
    quint32 id = 0;
    const auto add = [&](quint32 field, const QByteArray &value) {
        memAddFlexDataAtEnd(fields, id, field, quint64(value.size()), value.constData());
    };
    for (const LostItem &item : items) {
        ++id;
        for (const auto &[field, text] : item.texts.asKeyValueRange())
            add(field, text);
        const auto &[isFile, size, created, modified, number] = item.identity;
        ByteWriter facts;
        // Facts have no field numbers, so decodeLostItems() must read them in this order and with
        // these widths. New ones belong at the end, where older data simply stops.
        facts.u64(quint64(item.since)).u32(item.label).u8(isFile).u64(size);
        facts.u32(created).u32(modified).u32(number).u64(quint64(item.lastSeen)).u32(item.heir);
        facts.u8(item.hadOnlySidecars);
        add(factsField, facts.result());
        add(pathField, item.path.toUtf8());
        QByteArray reference;
        item.reference.appendTo(reference);
        add(referenceField, reference);
        if (!item.sidecars.isEmpty()) {
            add(sidecarsField, item.sidecars);
            // Must follow the path, because decoding that sets a default for this one.
            add(pathOfSidecarsField, item.pathOfSidecars);
        }
        for (const auto &[field, value] : item.disk.asKeyValueRange())
            add(diskFields + field, value);
    }
    return ByteWriter(ByteReader::BigEndian).u64(magic).bytes(memFlexChain(fields)).result();
}

std::optional<std::vector<LostItem>> decodeLostItems(QByteArrayView bytes)
{
    ByteReader reader(bytes, ByteReader::BigEndian);
    flexDynArray fields;
    if (reader.u64() != magic || memNewFlexFromChain(fields, reader.take(quint64(reader.left()))) != 0)
        return {};
    std::vector<LostItem> items;
    quint32 id = 0;
    for (const flexRecord &field : fields) {
        // A changed ID starts the next item: IDs 1, 1, 2 give two items. The check for an empty
        // list covers a first ID of 0, which equals the initial value.
        if (std::exchange(id, field.id) != field.id || items.empty())
            items.emplace_back();
        LostItem &item = items.back();
        if (field.field == factsField) {
            ByteReader facts(field.data);
            item.since = qint64(facts.u64());
            // addTexts() merges this into an item's flags, so other bits must not get through.
            item.label = facts.u32() & ItemFlag::Label;
            item.identity.isFile = facts.u8();
            item.identity.size = facts.u64();
            item.identity.created = facts.u32();
            item.identity.modified = facts.u32();
            item.identity.number = facts.u32();
            item.lastSeen = qint64(facts.u64());
            item.heir = facts.u32();
            item.hadOnlySidecars = facts.u8(); // older versions don't write this
        } else if (field.field == pathField) {
            item.path = QString::fromUtf8(field.data);
            item.pathOfSidecars = '/' + field.data.toByteArray(); // older versions don't write it
        } else if (field.field == referenceField) {
            QByteArrayView text = field.data;
            item.reference = ItemReference::takeFrom(text).value_or(ItemReference());
        } else if (field.field == sidecarsField) {
            item.sidecars = field.data.toByteArray();
        } else if (field.field == pathOfSidecarsField) {
            item.pathOfSidecars = field.data.toByteArray();
        } else if (field.field >= diskFields) {
            item.disk.insert(field.field - diskFields, field.data.toByteArray());
        } else {
            // A new kind of field needs its own branch above, or it ends up among the texts.
            item.texts.insert(field.field, field.data.toByteArray());
        }
    }
    return items;
}
