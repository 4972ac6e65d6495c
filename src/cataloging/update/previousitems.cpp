/*
 * Indexes the old catalog so that an update can find items by number, text, sidecar name, or name
 * and date. The constructor fills the tables for the first three; the index by hash waits for the
 * first call of files() or folders(). Names are compared by keys that make encodings and Unicode
 * spellings equal, so the key for a search must be made in the same way. Items are returned as
 * pointers to records in m_data, except by asItWas(), which makes a copy.
 */
#include "cataloging/update/previousitems.h"

#include "catalog/contents/itemvalues.h"
#include "catalog/records/foldernumber.h"
#include "cataloging/update/foundfolder.h"
#include "core/base/ascii.h"
#include "core/text/strings.h"
#include "metadata/readers/readers.h"

#include <algorithm>

QByteArray nameKey(QByteArrayView utf8)
{
    // An "e" with a combining accent (3 bytes) and a single "é" (2 bytes) both become the latter.
    // ASCII has only one spelling and skips the conversion.
    return isAscii(utf8) ? utf8.toByteArray()
                         : QString::fromUtf8(utf8).normalized(QString::NormalizationForm_C).toUtf8();
}

QByteArray keyOfDiskName(QByteArrayView name)
{
    const QByteArray other = otherCatalogName(name);
    return nameKey(other.isNull() ? name : QByteArrayView(other));
}

QByteArray sidecarKey(QByteArrayView utf8)
{
    return QString::fromUtf8(nameKey(utf8)).toLower().toUtf8();
}

PreviousItems::PreviousItems(const CatalogContents &contents)
    : m_data(contents.data)
    , m_isUtf8(contents.block.mMoreFlags & CatalogFlag::Utf8)
    , m_children(m_data.items)
{
    // A number that several items share identifies none of them. If items 7 and 9 both have number
    // 5, it leads to 0, and a third one doesn't change that.
    const auto addNumber = [](QHash<quint32, quint32> &items, quint32 number, quint32 item) {
        if (number)
            items.insert(number, items.contains(number) ? 0 : item);
    };
    for (const flexRecord &field : m_data.fields) {
        if (field.field == fileNumberField)
            addNumber(m_files, storedFileNumber(field.data), field.id);
        if (field.field == ItemField::Comment || field.field == ItemField::FinderTags)
            m_texts.insert({field.field, utf8(field.data)});
        const bool isName = field.field == ItemField::Name || field.field == ItemField::NameOnDisk;
        const ItemRecord *item = isName && isSidecarName(field.data) ? m_data.record(field.id) : nullptr;
        if (!item || item->isFolder())
            continue;
        // The key comes from the name on disk even if the other name looked like a sidecar's, so
        // both fields of a renamed item fill the same place.
        m_sidecars.insert({item->parent, sidecarKey(nameKey(*item))}, item);
        m_withSidecars.insert(item->parent);
    }
    memWalkDynArray(m_data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        addNumber(m_folders, folderNumber(item), item.id);
        return true;
    });
}

std::vector<quint32> PreviousItems::allBelow(quint32 folder) const
{
    std::vector<quint32> all(children(folder).begin(), children(folder).end());
    // The vector grows while it's read, so this goes by index: iterators would become invalid.
    for (size_t i = 0; i < all.size(); ++i)
        std::ranges::copy(children(all[i]), std::back_inserter(all));
    std::sort(all.begin(), all.end());
    return all;
}

QByteArray PreviousItems::text(quint32 item, quint32 field) const
{
    return utf8(fieldOfItem(m_data, item, field));
}

QByteArray PreviousItems::utf8(QByteArrayView stored) const
{
    return m_isUtf8 ? stored.toByteArray() : PMRStringFromMacRoman(stored).toUtf8();
}

QByteArrayView diskName(const ItemData &data, const ItemRecord &item)
{
    const QByteArrayView before = item.flags & ItemFlag::RenamedInCatalog
        ? fieldOfItem(data, item.id, ItemField::NameOnDisk)
        : QByteArrayView();
    return before.isEmpty() ? fieldOfItem(data, item.id, ItemField::Name) : before;
}

QByteArray PreviousItems::nameKey(const ItemRecord &item) const
{
    const QByteArrayView name = diskName(item);
    // ASCII bytes are the same in UTF-8 and Mac Roman, so they need no decoding.
    if (isAscii(name))
        return name.toByteArray();
    return ::nameKey((m_isUtf8 ? PMRStringFromUTF8(name) : PMRStringFromMacRoman(name)).toUtf8());
}

QByteArray PreviousItems::pathOf(const ItemRecord &item) const
{
    QByteArray path;
    // Goes up from the item, so names are put in front. A slash within a name would split the
    // path: "a/b" in "docs" gives "/docs/a:b".
    for (const ItemRecord *at = &item; at; at = m_data.record(parent(*at)))
        path.prepend('/' + diskName(*at).toByteArray().replace('/', ':'));
    return path;
}

FoundEntry PreviousItems::asItWas(const ItemRecord &item) const
{
    FoundEntry entry{.record = item, .previousItem = item.id, .formerItem = item.id, .name = diskName(item)};
    const std::vector<flexRecord> fields = memGetFlexFields(m_data.fields, item.id);
    if (fields.size() == 1 && fields.front().field == ItemField::Name && isAscii(entry.name)
        && !(item.flags & ItemFlag::HasBlocks))
        entry.previousItem = 0; // like most members of archives: there is nothing else to keep
    // Once previousItem is 0, no values are copied; formerItem still tells which item it was.
    for (const flexRecord &field : fields) {
        if (entry.previousItem && field.field <= ItemField::SecondVersion) // these may have an old encoding
            entry.values.insert(field.field, text(item.id, field.field));
    }
    if (!item.isOneFile() && !children(item.id).empty())
        entry.record.setSize(0); // will be added up again
    return entry;
}

static quint32 hashOf(bool isFolder, const QByteArray &key, TMTime date)
{
    // Different items can get the same 32 bits, so find() compares the real values again.
    return quint32(qHashMulti(0, isFolder, key, date));
}

static bool hasAnnotatedItem(const ItemData &data)
{
    bool found = false;
    memWalkDynArray(data.items, [&](quint64, const void *item) {
        found = static_cast<const ItemRecord *>(item)->isAnnotated();
        return !found;
    });
    return found;
}

void PreviousItems::buildIndex() const
{
    const bool findsAnyName = hasAnnotatedItem(m_data);
    m_index.reserve(m_data.count() * (findsAnyName ? 2 : 1));
    memWalkDynArray(m_data.items, [&](quint64, const void *entry) {
        const auto &item = *static_cast<const ItemRecord *>(entry);
        // Leaves out what is inside archives, but not the archive files themselves.
        if (item.flags & ItemFlag::Archive && !(item.flags & ItemFlag::ArchiveFile))
            return true;
        const quint32 hash = !item.isOneFile() ? hashOf(true, nameKey(item), item.created)
                                               : hashOf(false, nameKey(item), item.modified);
        m_index.push_back({hash, item.isOneFile() ? item.sizeLow : 0, item.id});
        // A second element without the name lets files() find renamed files by size and date.
        if (findsAnyName && item.isOneFile())
            m_index.push_back({hashOf(false, anyName, item.modified), item.sizeLow, item.id});
        return true;
    });
    // The binary search in find() needs this order, which also makes files of the same size come
    // out by ID.
    std::sort(m_index.begin(), m_index.end());
}

std::vector<const ItemRecord *> PreviousItems::find(
    bool isFolder, const QByteArray &key, std::optional<quint64> size, TMTime date) const
{
    constexpr size_t most = 1000;
    // Threads that search at the same time wait here until one of them has built the index.
    std::call_once(m_isIndexed, [this] { buildIndex(); });
    const quint32 hash = hashOf(isFolder, key, date);
    std::vector<const ItemRecord *> found;
    // Without a size, this starts at 0 and takes all elements with the hash. Only the lower 32
    // bits of sizes are compared here, so 5 GiB and 1 GiB look the same; the full size below tells
    // them apart.
    for (auto at =
             std::lower_bound(m_index.begin(), m_index.end(), Indexed{hash, quint32(size.value_or(0)), 0});
         at != m_index.end() && at->hash == hash && (!size || at->size == quint32(*size))
         && found.size() < most;
         ++at) {
        const ItemRecord &item = *m_data.record(at->item);
        const bool hasFacts = isFolder ? item.created == date
                                       : item.size() == size.value_or(item.size()) && item.modified == date;
        if (item.isOneFile() != isFolder && hasFacts && (key.isEmpty() || nameKey(item) == key))
            found.push_back(&item);
    }
    return found;
}

std::vector<const ItemRecord *> PreviousItems::files(
    const QByteArray &nameKey, std::optional<quint64> size, TMTime modified) const
{
    return find(false, nameKey, size, modified);
}

std::vector<const ItemRecord *> PreviousItems::folders(const QByteArray &nameKey, TMTime created) const
{
    return find(true, nameKey, {}, created);
}

const ItemRecord *PreviousItems::sidecar(quint32 folder, const QByteArray &sidecarKey) const
{
    // Null if the folder has no such sidecar. The key must be in lower case, as ::sidecarKey()
    // makes it, or it won't match.
    return m_sidecars.value({folder, sidecarKey});
}
