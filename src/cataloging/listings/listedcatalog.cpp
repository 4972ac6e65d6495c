/*
 * Builds catalogs in memory from items that are passed in one at a time. Files and folders get
 * their ID and record in append(), and store() adds their values. Sizes are first counted only in
 * the folder that directly contains a file; take() sums them up, fills in the totals and hands the
 * catalog over, so it has to be the last call. The first error in m_error stops further additions,
 * while a thumbnail error only costs thumbnails. ListedVolumes owns the catalogs, finds them by
 * name and number, and gives them one common spool.
 */
#include "cataloging/listings/listedcatalog.h"

#include "catalog/storage/catalogfolders.h"
#include "cataloging/request/importertools.h"
#include "core/base/bytes.h"
#include "core/text/strings.h"
#include "core/values/conversions.h"

// In bytes. No file system or cloud store allows longer names. A damaged list could have names of any length,
// which would slow down every window that shows them.
static constexpr qsizetype longestName = 1024;

ThumbnailSpool::ThumbnailSpool(quint32 targetFolder)
    : m_folder(lsGetCatFolderPath(targetFolder))
{
}

// m_first stays here to open further stores in the same spool. If it can't be created, it remains
// null, and the next call tries again.
std::unique_ptr<BLOBWriterRef> ThumbnailSpool::open()
{
    if (!m_first)
        m_first = BLOBWriterRef::dbBlockStoreOpen(m_folder, true);
    return m_first ? m_first->anotherInSpool() : nullptr;
}

// m_folders starts with one entry, the top. It has ID 0 and no record, and makes index 0 valid
// from the beginning.
ListedCatalog::ListedCatalog(quint32 targetFolder, const std::shared_ptr<ThumbnailSpool> &spool)
    : m_spool(spool)
    , m_folders(1)
{
    m_error = importerToolsPrepareMemBlock(m_catalog, true);
    m_catalog.block.mCatFolderID = targetFolder;
    m_catalog.block.mFSType = otherFileSystem; // few lists name it
}

void ListedCatalog::setText(quint32 catalogField, const QString &text)
{
    const bool isName = catalogField == CatalogField::Name || catalogField == CatalogField::VolumeName;
    importerToolsAddCFString(isName ? QString::fromUtf8(cutUtf8(text.toUtf8(), longestName)) : text,
        catalogField, m_catalog.fields);
}

QString ListedCatalog::text(quint32 catalogField) const
{
    return QString::fromUtf8(m_catalog.fields.value(catalogField));
}

void ListedCatalog::setIdentity(const QString &uuid)
{
    // catalogOf() searches with m_identity. It may remove the field, but this copy stays.
    m_identity = uuid;
    setText(CatalogField::Uuid, uuid);
}

// Returns the index in m_folders, not an ID. The binary search works because append() gives out
// rising IDs. With the folder IDs 0, 1 and 4, ID 4 is at index 2, while 3, the ID of a file, isn't
// found and gives 0, the top. `leftOut` would end up at the top, too, so callers must check for it
// first.
quint32 ListedCatalog::placeOf(quint32 folder)
{
    if (m_folders[m_lastPlace].id == folder)
        return m_lastPlace;
    const auto found = std::ranges::lower_bound(m_folders, folder, {}, &Folder::id);
    const bool isKnown = found != m_folders.end() && found->id == folder;
    return m_lastPlace = isKnown ? quint32(found - m_folders.begin()) : 0;
}

bool ListedCatalog::isLeftOut(const QByteArray &name, quint32 parent) const
{
    return m_error || parent == leftOut || (m_ignoresInvisible && name.startsWith('.'));
}

// The name as the catalog stores it. Makes sure that no name in a list can lead out of its folder.
QByteArray ListedCatalog::storedName(QString name) const
{
    // Comes before the comparison, since a null character between two dots would otherwise hide a
    // "..".
    name.remove(QChar::Null);
    if (name == u"." || name == u"..")
        return {};
    // In other catalogs, "10:30" is stored as "10/30". The volume's type must therefore be set
    // before the first item is added.
    const bool hasTitles = m_catalog.block.mVolumeType == VolumeType::AudioCD; // titles stay unchanged
    return cutUtf8((hasTitles ? name : name.replace(':', '/')).toUtf8(), longestName);
}

quint32 ListedCatalog::addFile(const ListedItem &item, quint32 parent)
{
    const QByteArray name = storedName(item.name);
    if (name.isEmpty() || isLeftOut(name, parent))
        return 0;
    return append(item, name, parent, false);
}

quint32 ListedCatalog::addFolder(const ListedItem &folder, quint32 parent)
{
    const QByteArray name = storedName(folder.name);
    if (isLeftOut(name, parent))
        return leftOut;
    const quint32 place = placeOf(parent);
    // Names such as ".." also arrive here as empty, so folderOfPath() treats "a/../b" as "a/b".
    if (name.isEmpty())
        return m_folders[place].id;
    // 0 means that there is none, as the top is never in this table. The key has the ID from
    // m_folders, so an unknown parent counts as the top here, too.
    const quint32 known = m_foldersByName.value({m_folders[place].id, name});
    if (!known)
        return append(folder, name, parent, true);
    fillIn(folder, m_folders[placeOf(known)]);
    return known;
}

quint32 ListedCatalog::folder(const QString &name, quint32 parent)
{
    ListedItem item;
    item.name = name;
    return addFolder(item, parent);
}

quint32 ListedCatalog::folderOfPath(QStringView path, QChar separator)
{
    // Lists often repeat the path for each file in a folder. The separator is compared as well,
    // because it decides how the same text is split.
    if (m_lastPath.path == path && m_lastPath.separator == separator)
        return m_lastPath.folder;
    quint32 folderID = 0;
    // Creates the folders that don't exist yet. Once one is left out, `leftOut` is passed on as
    // the parent, and so the rest of the path is left out, too.
    for (const QStringView name : path.tokenize(separator, Qt::SkipEmptyParts))
        folderID = folder(name.toString(), folderID);
    m_lastPath = {path.toString(), folderID, separator};
    return folderID;
}

// These bytes count for the folder and those above it, but not for m_totalSize or the number of
// files.
void ListedCatalog::countUnlisted(quint64 bytes, quint32 folder)
{
    if (folder != leftOut)
        m_folders[placeOf(folder)].size += bytes;
}

// The catalog sets the other flags itself.
static constexpr quint32 flagsOfList = ItemFlag::ContainerKind | ItemFlag::Label | ItemFlag::Package
    | ItemFlag::Invisible | ItemFlag::Archive | ItemFlag::ArchiveFile | ItemFlag::Alias;

quint32 ListedCatalog::append(const ListedItem &item, const QByteArray &name, quint32 parent, bool isFolder)
{
    if (m_error)
        return isFolder ? leftOut : 0;
    const quint32 place = placeOf(parent);
    ItemRecord record;
    // The record with ID n is at index n - 1 of the items, which fillIn() and sumUpFolders() rely
    // on. So each new ID needs exactly one appended record.
    record.id = ++m_count;
    record.parent = m_folders[place].id;
    record.flags = item.flags & flagsOfList;
    record.creator = item.creator;
    record.created = item.created;
    record.modified = item.modified;
    ++m_folders[place].children;
    if (isFolder) {
        record.flags |= ItemFlag::Folder;
        m_foldersByName.insert({record.parent, name}, record.id);
        m_folders.push_back({.id = record.id,
            .parent = place,
            .ownSize = item.hasOwnSize ? std::optional(item.size) : std::nullopt});
    } else {
        record.type = item.type;
        record.setSize(item.size);
        m_folders[place].size += item.size;
        m_totalSize += item.size;
    }
    store(record, name, item);
    return record.id;
}

static quint32 flagsOf(const ItemValues &values)
{
    const bool hasVersion = values.contains(ItemField::Version) || values.contains(ItemField::SecondVersion);
    return flagsOfValues(values) | (hasVersion ? quint32(ItemFlag::HasVersion) : 0)
        | (values.contains(ItemField::NameOnDisk) ? quint32(ItemFlag::RenamedInCatalog) : 0);
}

static ItemValues valuesOf(const ListedItem &item)
{
    ItemValues values = item.found.allValues();
    // store() writes the name itself, and fillIn() must not change it.
    values.remove(ItemField::Name);
    if (!item.comment.isEmpty())
        values.insert(ItemField::Comment, item.comment.toUtf8());
    return values;
}

static void setLabel(ItemRecord &record, int label)
{
    // 0 means no label and leaves the flags as they are. Otherwise the old bits have to go first:
    // label 2 on top of 5 would give 7.
    if (label)
        record.flags = (record.flags & ~ItemFlag::Label) | quint32(label) << ItemFlag::LabelShift;
}

void ListedCatalog::store(ItemRecord &record, const QByteArray &name, const ListedItem &item)
{
    const ItemValues values = valuesOf(item);
    const auto add = [&](quint32 field, const QByteArray &value) {
        if (!m_error)
            m_error = memAddFlexDataAtEnd(
                m_catalog.data.fields, record.id, field, quint64(value.size()), value.constData());
    };
    record.flags |= flagsOf(values);
    setLabel(record, item.found.label);
    // Must come before the record is appended, since it may set HasBlocks in it.
    if (!item.found.thumbnail.isEmpty())
        addThumbnail(record, item.found.thumbnail);
    m_error = memAppendItem(m_catalog.data.items, &record);
    add(ItemField::Name, name);
    for (const auto &[field, value] : values.asKeyValueRange())
        add(field, value);
}

void ListedCatalog::addThumbnail(ItemRecord &record, const QByteArray &jpeg)
{
    // The store is opened with the first thumbnail of this catalog. After an error no more
    // thumbnails are tried, but those already stored remain and items are still added.
    if (!m_catalog.blocks && !m_thumbnailError) {
        m_catalog.blocks = m_spool->open();
        m_thumbnailError = m_catalog.blocks ? 0 : int(Result::AccessDenied);
    }
    if (!m_thumbnailError)
        m_thumbnailError = m_catalog.blocks->dbBlockStoreAddBlock(record.id, BlockType::Thumbnail, jpeg);
    if (!m_thumbnailError)
        record.flags |= ItemFlag::HasBlocks;
}

// New values in the list replace old ones. Values that the list leaves out stay.
void ListedCatalog::fillIn(const ListedItem &item, Folder &folder)
{
    const ItemValues values = valuesOf(item);
    ItemRecord record = *m_catalog.data.record(folder.id);
    if (item.hasOwnSize)
        folder.ownSize = item.size;
    // 0 means that the list doesn't have the value. Flags are only added, apart from the label,
    // which is replaced.
    record.created = item.created ? item.created : record.created;
    record.modified = item.modified ? item.modified : record.modified;
    record.creator = item.creator ? item.creator : record.creator;
    record.flags |= (item.flags & flagsOfList) | flagsOf(values);
    setLabel(record, item.found.label);
    m_error = m_error ? m_error : memSetItem(m_catalog.data.items, record.id - 1, &record);
    // Unlike in store(), the field may exist already, so it is changed and not appended.
    for (const auto &[field, value] : values.asKeyValueRange()) {
        if (!m_error)
            m_error = memChangeFlexData(
                m_catalog.data.fields, record.id, field, quint64(value.size()), value.constData());
    }
}

// From last to first, so that the size of each folder is complete before it is added to its parent.
void ListedCatalog::sumUpFolders()
{
    for (size_t place = m_folders.size() - 1; place > 0; --place) {
        const Folder &folder = m_folders[place];
        ItemRecord record = *m_catalog.data.record(folder.id);
        record.type = folder.children;
        // A size given by the list takes the place of the sum, and also counts for the parent. If
        // a folder holds 5 bytes of files and a subfolder with 10, it gets 15; if the list says 12
        // for that subfolder, it gets 17.
        record.setSize(folder.ownSize.value_or(folder.size));
        m_folders[folder.parent].size += record.size();
        memSetItem(m_catalog.data.items, folder.id - 1, &record);
    }
}

// Call this only once: sumUpFolders() adds to the sizes in m_folders, and needs the records that
// are moved away here.
NewCatalog ListedCatalog::take()
{
    sumUpFolders();
    dbmemCatBlock &block = m_catalog.block;
    // The top isn't counted. With two files in one folder, m_folders has 2 entries and m_count is
    // 3, which gives 1 folder and 2 files.
    block.mNumberOfFolders = m_folders.size() - 1;
    block.mNumberOfFiles = m_count - block.mNumberOfFolders;
    block.mRealContentSize = m_totalSize;
    // Needs sumUpFolders(), and includes what countUnlisted() has added.
    if (!block.mSizeOfVolume)
        block.mSizeOfVolume = m_folders.front().size;
    block.mCatalogModified = block.mCatalogCreated;
    m_catalog.fields.insert(CatalogField::ContentSize, ByteWriter().u64(m_totalSize).u64(0).result());
    return std::move(m_catalog);
}

ListedVolumes::ListedVolumes(quint32 targetFolder)
    : m_targetFolder(targetFolder)
    , m_spool(std::make_shared<ThumbnailSpool>(targetFolder))
{
}

// The reference stays valid when more volumes are added, because m_all holds pointers.
// removeLast() and clear() end that.
ListedCatalog &ListedVolumes::volume(const QString &name, const QString &number)
{
    if (ListedCatalog *known = m_known.value({name, number}))
        return *known;
    ListedCatalog &added = add();
    added.setText(CatalogField::Name, name);
    added.setText(CatalogField::VolumeName, name);
    m_known.insert({name, number}, &added);
    return added;
}

void ListedVolumes::beginVolume(const QString &name, const QString &number)
{
    // Only forgets the name. The earlier catalog stays in m_all, and the next volume() with this
    // name creates another one.
    if (m_begun.contains({name, number}))
        m_known.remove({name, number});
    m_begun.insert({name, number});
}

ListedCatalog &ListedVolumes::add()
{
    return *m_all.emplace_back(std::make_unique<ListedCatalog>(m_targetFolder, m_spool));
}

void ListedVolumes::removeLast()
{
    // Has to happen while the catalog still exists. Otherwise volume() could return one that is
    // already deleted. There must be at least one catalog.
    m_known.removeIf([this](const auto &entry) { return entry.value() == m_all.back().get(); });
    m_all.pop_back();
}

bool ListedVolumes::isEmpty() const
{
    return std::ranges::all_of(m_all, [](const auto &catalog) { return catalog->isEmpty(); });
}

void ListedVolumes::clear()
{
    m_all.clear();
    m_known.clear();
    m_begun.clear();
}
