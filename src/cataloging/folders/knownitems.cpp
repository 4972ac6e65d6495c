#include "cataloging/folders/knownitems.h"

#include "catalog/contents/readagain.h"
#include "cataloging/update/archivekinds.h"
#include "cataloging/update/previousversion.h"
#include "cataloging/update/scansource.h"
#include "cataloging/walk/sequences.h"
#include "core/base/ascii.h"

#include <algorithm>

using platform::FolderEntry;

// Settings can change, but a folder that a reader once turned into one file stays one.
static ReaderSettings withAllReaders(ReaderSettings settings)
{
    settings.photoMeta = settings.videoMeta = settings.textPreviews = true;
    return settings;
}

bool isSameKind(const ScanSource &source, const ItemRecord &item, const FolderEntry &entry)
{
    const bool isFolder = entry.kind == FolderEntry::Folder;
    if (entry.error)
        return true;
    if (item.flags & ItemFlag::ArchiveFile)
        return !isFolder || isSparseBundleName(entry.name);
    if (isFolder && !item.isFolder())
        return becomesOneFile(entry.name, {.flags = ItemFlag::Folder}, withAllReaders(source.settings));
    return isFolder == item.isFolder() && entry.kind != FolderEntry::Other
        && !(entry.kind == FolderEntry::Link && source.settings.ignoreAliases);
}

// Nearly all names are their own keys, which then needn't be copied.
static QByteArray keyFor(QByteArrayView name, const auto &makeKey)
{
    return isAscii(name) && !name.contains(':') ? QByteArray::fromRawData(name.data(), name.size())
                                                : makeKey(name);
}

KnownItems::KnownItems(const CatalogSnapshot &catalog, const FoundFolder &folder, const ScanSource &source)
    : m_catalog(catalog)
    , m_source(source)
    , m_folder(folder)
{
    const std::span<const quint32> items =
        folder.previous && !folder.isNew ? catalog.children(*folder.previous) : std::span<const quint32>();
    m_items.reserve(items.size());
    m_byKey.reserve(items.size());
    for (const quint32 id : items) {
        const ItemRecord *item = catalog.data().record(id);
        const QByteArrayView name = diskName(catalog.data(), *item);
        if (item->type == sequenceCode && item->creator == sequenceCode)
            m_sequences.emplace_back(m_items.size(), SequenceFrames(catalog.text(name)));
        const QByteArray key =
            keyFor(name, [&](QByteArrayView text) { return nameKey(catalog.text(text).toUtf8()); });
        m_byKey.emplace_back(qHash(key), m_items.size());
        m_items.push_back({item, name, key});
    }
    std::ranges::sort(m_byKey);
}

const ItemRecord *KnownItems::take(const FolderEntry &entry)
{
    const QByteArray key = keyFor(entry.name, keyOfDiskName);
    Known *best = nullptr;
    for (const auto &[hash, place] :
        std::ranges::equal_range(m_byKey, qHash(key), {}, &std::pair<size_t, size_t>::first)) {
        Known &known = m_items[place];
        // Two spellings of a name have the same key.
        if (known.key == key && !known.isThere
            && (isSameKind(m_source, *known.item, entry) || isElsewhere(*known.item, entry))
            && (!best || known.name == entry.name))
            best = &known;
    }
    if (!best)
        return entry.kind == FolderEntry::File ? takeSequenceWith(key) : nullptr;
    best->isThere = true;
    return best->item;
}

void KnownItems::giveBack(quint32 item)
{
    for (Known &known : m_items)
        known.isThere &= known.item->id != item;
}

// Whether people have moved the folder to another disk and left a link.
bool KnownItems::isElsewhere(const ItemRecord &item, const FolderEntry &entry) const
{
    return entry.kind == FolderEntry::Link && !item.isOneFile()
        && m_source.isLinkToOtherPlace(m_folder.pathOf(entry.name));
}

const ItemRecord *KnownItems::takeSequenceWith(const QByteArray &frame)
{
    for (const auto &[place, frames] : m_sequences) {
        if (!frames.contain(frame))
            continue;
        m_items[place].isThere = true;
        return m_items[place].item;
    }
    return nullptr;
}

std::vector<quint32> KnownItems::left() const
{
    std::vector<quint32> items;
    for (const Known &known : m_items) {
        // The next update of the whole catalog asks again about items that it kept.
        if (!known.isThere && !isKnownToBeMissing(m_catalog.data(), *known.item))
            items.push_back(known.item->id);
    }
    return items;
}
