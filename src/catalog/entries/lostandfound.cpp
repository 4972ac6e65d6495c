#include "catalog/entries/lostandfound.h"

#include "catalog/contents/arrivals.h"
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/knownfile.h"
#include "catalog/hooks/albums.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/foldernumber.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/versions/shot.h"
#include "core/base/bulkchange.h"
#include "core/feedback/panelprogress.h"
#include "core/files/fileengine.h"
#include "platform/files/othernames.h"

#include <QDateTime>
#include <QDir>
#include <map>
#include <ranges>

namespace {
constexpr qint64 second = 1'000'000'000; // in nanoseconds
constexpr qint64 timeToSave = second; // until a program has copied or replaced a document

// Finds lost items in a catalog.
class LostSearch {
public:
    LostSearch(const CatalogSnapshot &catalog, quint32 firstNew)
        : m_catalog(catalog)
        , m_firstNew(firstNew)
        , m_top(catalogStartPath(catalog.catalog()->id()))
    {
    }

    struct Found {
        const LostItem *lost;
        quint32 item;
    };
    std::vector<Found> run(const std::vector<LostItem> &lost)
    {
        for (const LostItem &item : lost) {
            if (!(item.heir && isOwn(item)) && mayBeHere(item)) // its catalog has already looked for it
                m_wanted[keyOf(item.identity)].push_back({&item});
        }
        if (m_wanted.empty())
            return {};
        memWalkDynArray(m_catalog.data().items, [this](quint64, const void *entry) {
            const auto &record = *static_cast<const ItemRecord *>(entry);
            const auto alike = m_wanted.find(keyOf(Identity::of(record)));
            if (alike != m_wanted.end())
                compare(ItemReader(m_catalog, record.id), alike->second);
            return true;
        });
        std::vector<Found> found;
        for (const auto &[_, alike] : m_wanted | std::views::reverse) { // files first
            for (const Wanted &wanted : alike) {
                if (wanted.inPlace && isSure(*wanted.item, found))
                    found.push_back({wanted.item, wanted.inPlace});
                else if (!wanted.inPlace && wanted.elsewhere.size() == 1)
                    found.push_back({wanted.item, wanted.elsewhere.front()});
            }
        }
        return found;
    }

private:
    struct Wanted {
        const LostItem *item;
        quint32 inPlace = 0; // the item that has its old path
        std::vector<quint32> elsewhere = {}; // items with its number, which may not be unique on exFAT
    };
    using Key = std::tuple<bool, quint64, TMTime, TMTime>;

    // Another time zone changes dates by quarters of an hour.
    static Key keyOf(const Identity &item)
    {
        constexpr TMTime zoneStep = 15;
        return {item.isFile, item.size, item.created % zoneStep, item.modified % zoneStep};
    }

    bool isOwn(const LostItem &lost) const
    {
        return lost.reference.uuid == m_catalog.fields().value(CatalogField::Uuid);
    }

    // People may have missed the item because they connected the catalog to the wrong disk, so its own
    // catalog always gets it back. If people have deleted that one, they don't expect its texts in another
    // catalog. Only an update can tell that an item has moved there: otherwise, the disk may be away.
    bool mayBeHere(const LostItem &lost) const
    {
        return isOwn(lost)
            || (m_firstNew && (lost.identity.number || lost.identity.isFile)
                && lost.isOnDiskOf(m_catalog.fields())
                && dbGetCatIDFromUUID(QString::fromUtf8(lost.reference.uuid)) != noID);
    }

    void compare(const ItemReader &item, std::vector<Wanted> &alike)
    {
        const Identity now = Identity::of(m_catalog.data(), item.id());
        for (Wanted &wanted : alike) {
            const LostItem &lost = *wanted.item;
            if (!lost.hasSizeAndDatesOf(now))
                continue;
            if (isOwn(lost) && mayBeInPlace(lost.identity, now) && pathOfLost(item) == lost.path)
                wanted.inPlace = item.id();
            else if (isOwn(lost) ? hasNumber(lost.identity, now, item)
                                 : hasMovedTo(item, now, lost) && !isInFolderOf(lost.reference.uuid, item)
                        && !isOtherName(item))
                wanted.elsewhere.push_back(item.id());
        }
    }

    // Photos of a burst can have the same size and dates, and exchange their names.
    static bool mayBeInPlace(const Identity &lost, const Identity &now)
    {
        return lost.number == now.number || (lost.isFile && !(lost.number && now.number));
    }

    // There is always a new folder "Scans", so its name isn't enough. If the disk tells nothing else, one of
    // the files that were missed together with it must be in it again.
    static bool isSure(const LostItem &lost, const std::vector<Found> &found)
    {
        const QString inside = lost.path + '/';
        return lost.identity.isFile || lost.identity.number || lost.identity.created
            || std::ranges::any_of(found, [&](const Found &file) {
                   return file.lost->lastSeen == lost.lastSeen
                       && file.lost->reference.uuid == lost.reference.uuid
                       && file.lost->path.startsWith(inside);
               });
    }

    // Some disks have no numbers, and catalogs get those of such files only with the next update. Until then,
    // a file's creation date or name must tell. A copy that was already here is another file.
    bool hasMovedTo(const ItemReader &item, const Identity &now, const LostItem &lost) const
    {
        if (lost.identity.number)
            return hasNumber(lost.identity, now, item);
        return (lost.identity.created || ('/' + lost.path).endsWith('/' + item.nameOnDisk()))
            && item.id() >= firstArrivalAfter(lost.lastSeen, m_catalog.fields(), m_firstNew);
    }

    bool hasNumber(const Identity &lost, const Identity &now, const ItemReader &item) const
    {
        if (now.number || !lost.number || !lost.isFile)
            return lost.number && lost.number == now.number;
        platform::FileId file; // most files have no number in the catalog
        const QString path = pathOf(item);
        return !path.isEmpty() && platform::fileId(fileSystemPath(path), &file) == 0
            && lost.hasNumberOf(file);
    }

    // Catalogs can overlap. Then the next update of the old one finds the item.
    bool isInFolderOf(const QByteArray &uuid, const ItemReader &item)
    {
        if (!m_folders.contains(uuid))
            m_folders.insert(uuid, catalogStartPath(dbGetCatIDFromUUID(QString::fromUtf8(uuid))));
        const QString folder = m_folders.value(uuid);
        return !folder.isNull() && (folder == "/" || pathOf(item).startsWith(folder + '/'));
    }

    // In a folder of backups, unchanged files can be hard links. They stay there if people delete the file,
    // and that may still be in the Trash.
    bool isOtherName(const ItemReader &item) const
    {
        return item.id() < m_firstNew && platform::namesOfFile(fileSystemPath(pathOf(item))).areSeveral;
    }

    // Finding the catalog's folder again for each item would take long.
    QString pathOf(const ItemReader &item) const
    {
        return m_top.isNull() ? QString() : m_top + (m_top == "/" ? "" : "/") + pathOfLost(item);
    }

    const CatalogSnapshot &m_catalog;
    const quint32 m_firstNew;
    const QString m_top; // of the catalog; null if it's away
    std::map<Key, std::vector<Wanted>> m_wanted;
    QHash<QByteArray, QString> m_folders; // of other catalogs, by their UUIDs
};

// For leftSidecarsField, so that its sidecars follow the file. Empty if none must. `top` is the folder of its
// old catalog, and `here` that of the new one.
QByteArray noteOfSidecars(
    const LostItem &lost, const QString &top, const ItemReader &file, const QString &here)
{
    const QString before = QDir::cleanPath(top + fileNameText(lost.pathOfSidecars));
    if (lost.sidecars.isEmpty() || top.isNull() || here.isNull() || before == here + '/' + pathOfLost(file))
        return {};
    const QDir around(QDir::cleanPath(here + "/.."));
    return LeftSidecarsNote{"/../" + fileSystemPath(around.relativeFilePath(before)), lost.sidecars}.encode();
}

int addTexts(ItemEditor &editor, const LostItem &lost)
{
    const auto text = [&](quint32 field) { return QString::fromUtf8(lost.texts.value(field)); };
    int error = Result::Ok;
    if (!(editor.record.flags & ItemFlag::Label))
        editor.record.flags |= lost.label;
    if (const QString name = text(ItemField::Name);
        !name.isEmpty() && !(editor.record.flags & ItemFlag::RenamedInCatalog)) {
        const QByteArray stored = editor.encoded(name); // this may change the encoding of all texts
        error = editor.setField(ItemField::NameOnDisk, editor.field(ItemField::Name));
        editor.setFlag(ItemFlag::RenamedInCatalog, true);
        if (!error)
            error = editor.setField(ItemField::Name, stored);
    }
    if (const QString comment = text(ItemField::Comment);
        !error && !comment.isEmpty() && editor.field(ItemField::Comment).isEmpty())
        error = editor.setComment(comment);
    if (const QByteArray tags = lost.texts.value(ItemField::FinderTags);
        !error && !tags.isEmpty() && editor.field(ItemField::FinderTags).isEmpty())
        error = editor.setField(ItemField::FinderTags, tags);
    return error;
}

QByteArray pathOf(const ItemReader &item)
{
    return fileSystemPath(dbGetCatalogItemPath(item.snapshot().catalog()->id(), item.id()));
}

// Programs rarely change more than the tags of songs and films. Everything else can look new after an edit.
bool looksEdited(const ItemReader &heir, const ItemReader &old)
{
    const auto shotOf = [](const ItemReader &item) {
        const ItemData &data = item.snapshot().data();
        return Shot::of(data, item.id(), storedThumbnails(data).size(item.id()));
    };
    const Shot a = shotOf(heir), b = shotOf(old);
    return !(fileKinds(heir.nameOnDisk()) & (FileKind::Song | FileKind::Movie)) || a.hasSoundOf(b)
        || showTheSame(a, b);
}

// Whether the heir is an edited version that has replaced the old file, which was found by another name (a
// hard link), such as in a folder of backups. The new one may already have other names there, too. Otherwise,
// programs have put the old file aside when they began to write the new one, had written it or gave it its
// name, but people have moved it at another time. Without creation dates, the old file may also be a copy. If
// people save several times, only the first version replaces the old file: that loses a name then, but its
// folder doesn't change.
bool mayBeEdited(quint32 catalog, quint32 item, const ItemReader &old)
{
    const CatalogSnapshot before(catalog);
    const ItemReader heir(before, item);
    const QByteArray path = heir ? pathOf(heir) : QByteArray();
    platform::FileId file;
    if (path.isEmpty() || platform::fileId(path, &file) != 0)
        return false;
    if (!file.birth)
        return looksEdited(heir, old);
    const platform::FileNames now = platform::namesOfFile(path);
    const QByteArray there = pathOf(old);
    const qint64 moved = platform::namesOfFile(there).changed;
    platform::FileId folder;
    const bool wasLink = moved < file.birth
        && hasLastingInodes(fileNameText(there)) // FAT has no links, and may not date folders
        && platform::fileId(platform::folderOf(there), &folder) == 0 && folder.modified + timeToSave < moved;
    const auto wasAlso = [moved](qint64 date) { return std::abs(date - moved) < timeToSave; };
    return !Identity::of(heir.record()).isUnchanged(file) || now.areSeveral || wasLink || wasAlso(file.birth)
        || wasAlso(file.modified) || wasAlso(now.changed);
}

// Nobody knew that the file had moved to another catalog, so a new one with its name has its texts and its
// places in albums. Takes them back, unless people have changed them since. Returns what albums call the old
// file then.
ItemReference disinherit(quint32 catalog, const LostItem &lost)
{
    const CatalogSnapshot before(catalog);
    const ItemReader heir(before, lost.heir);
    const LostItem now = heir ? LostItem::of(heir) : LostItem();
    if (!heir || now.texts != lost.texts || now.label != lost.label)
        return lost.reference;
    ask<Albums>()->filesAreGone(catalog, {lost.heir});
    editItem(catalog, lost.heir, [](ItemEditor &editor) {
        editor.record.flags &= ~ItemFlag::Label;
        int error = editor.setComment({});
        if (!error)
            error = editor.setField(ItemField::FinderTags, {});
        if (!error && editor.record.flags & ItemFlag::RenamedInCatalog)
            error = editor.setField(ItemField::Name, editor.field(ItemField::NameOnDisk));
        editor.setFlag(ItemFlag::RenamedInCatalog, false);
        return error ? error : editor.setField(ItemField::NameOnDisk, {});
    }).logFailure("taking texts back from a new file");
    announce(Notify::LabelChanged, dbGetCatItemToken(catalog, lost.heir));
    announce(Notify::CommentChanged, dbGetCatItemToken(catalog, lost.heir));
    return now.reference;
}

// Tells lost items apart. A file can be lost again after it was found. Of those with an heir, only the last
// one is kept, because most of them were just edited.
QByteArray nameOf(const LostItem &lost)
{
    const auto &[isFile, size, created, modified, number] = lost.identity;
    return lost.reference.uuid + '/' + lost.path.toUtf8() + '/'
        + (lost.heir ? QByteArray("heir") : QByteArray::number(created) + ' ' + QByteArray::number(modified));
}

QSet<QByteArray> namesOf(const std::vector<LostItem> &items)
{
    QSet<QByteArray> names;
    for (const LostItem &item : items)
        names.insert(nameOf(item));
    return names;
}

bool sharesItsDisk(const CatalogSnapshot &catalog, quint32 item)
{
    const LostItem any = LostItem::of(ItemReader(catalog, item));
    return std::ranges::any_of(CatalogList::singleton().all(), [&](const CatalogRef &other) {
        return other != catalog.catalog() && any.isOnDiskOf(other->fields());
    });
}

QByteArray textOf(const ItemReference &reference)
{
    QByteArray text;
    reference.appendTo(text);
    return text;
}
}

LostAndFound &LostAndFound::singleton()
{
    static auto *const lostAndFound = new LostAndFound; // never deleted, because it observes notifications
    return *lostAndFound;
}

LostAndFound::LostAndFound()
{
    Notifications::center().observe(Notify::DatabaseWillLoad, this, [this] { m_unsaved.clear(); });
}

SharedFile::Take LostAndFound::take()
{
    return [this](const QByteArray &content) {
        m_items = decodeLostItems(content).value_or(Items());
        return true;
    };
}

Result LostAndFound::replace(const Items &old, const Items &lost)
{
    constexpr qint64 year = 366 * 24 * 60 * 60;
    const QSet<QByteArray> replaced = namesOf(old) + namesOf(lost);
    Items changed;
    const Result error = m_file.change(take(), [&] {
        const qint64 oldest = QDateTime::currentSecsSinceEpoch() - year;
        changed = m_items;
        std::erase_if(changed,
            [&](const LostItem &item) { return item.since < oldest || replaced.contains(nameOf(item)); });
        changed.insert(changed.end(), lost.begin(), lost.end());
        return encodeLostItems(changed);
    });
    if (!error)
        m_items = std::move(changed);
    return error;
}

Result LostAndFound::keep(quint32 catalog, const std::vector<quint32> &items,
    const QHash<quint32, quint32> &heirs, const QHash<quint32, QString> &movedFolders)
{
    if (items.empty() && heirs.isEmpty())
        return Result::Ok;
    const CatalogSnapshot now(catalog);
    const bool mayBeInOthers = !heirs.isEmpty() && sharesItsDisk(now, heirs.cbegin().key());
    std::vector<quint32> files = items;
    if (mayBeInOthers)
        files.insert(files.end(), heirs.keyBegin(), heirs.keyEnd());
    QHash<quint32, LeftSidecarsNote> sidecars;
    const int searched = runBehindPanel(Text::LookingForSidecars, [&, snapshot = now] {
        sidecars = leftSidecarsOf(files, snapshot, movedFolders);
        return int(Result::Ok);
    });
    if (searched)
        return searched;
    const QMultiHash<quint32, QString> albums = ask<Albums>()->albumsByItem(catalog);
    QSet<quint32> inAlbums;
    const auto keepOne = [&](const ItemReader &item, quint32 heir) {
        const bool isInAlbum = albums.contains(item.id());
        if (!isInAlbum && !item.record().isAnnotated() && !sidecars.contains(item.id()))
            return;
        m_unsaved.push_back(LostItem::of(item));
        m_unsaved.back().since = QDateTime::currentSecsSinceEpoch();
        m_unsaved.back().sidecars = sidecars.value(item.id()).sidecars;
        m_unsaved.back().pathOfSidecars = sidecars.value(item.id()).formerPath;
        m_unsaved.back().heir = heir;
        m_unsaved.back().hadOnlySidecars = !isInAlbum && !item.record().isAnnotated();
        if (isInAlbum && !heir)
            inAlbums.insert(item.id());
    };
    for (auto heir = heirs.cbegin(); mayBeInOthers && heir != heirs.cend(); ++heir)
        keepOne(ItemReader(now, heir.key()), heir.value());
    for (const quint32 id : items) {
        if (const ItemReader item(now, id); item)
            keepOne(item, 0);
    }
    const Result error = saveUnsaved();
    if (!inAlbums.isEmpty())
        ask<Albums>()->filesAreGone(catalog, inAlbums);
    return error;
}

Result LostAndFound::forget(const Items &found)
{
    const auto isFound = [names = namesOf(found)](
                             const LostItem &item) { return names.contains(nameOf(item)); };
    std::erase_if(m_unsaved, isFound);
    return std::ranges::any_of(m_items, isFound) ? replace(found, {}) : Result();
}

Result LostAndFound::saveUnsaved()
{
    const Result error = m_unsaved.empty() ? Result() : replace({}, m_unsaved);
    if (!error)
        m_unsaved.clear();
    return error;
}

void LostAndFound::giveBack(quint32 catalog, quint32 firstNew)
{
    constexpr size_t mostOneByOne = 5;
    saveUnsaved().ignore("unsaved items can be found, too");
    Items lost = m_file.read(take()) ? Items() : m_items; // after an error, the next update tries again
    lost.insert(lost.end(), m_unsaved.begin(), m_unsaved.end());
    const CatalogSnapshot now(catalog);
    if (lost.empty() || now.result())
        return;
    const std::vector<LostSearch::Found> found = LostSearch(now, firstNew).run(lost);
    if (found.empty())
        return;
    Items back;
    QMap<quint32, Albums::References> places; // by the catalogs in which they were
    const BulkChange bulk(found.size() > mostOneByOne);
    const QString here = catalogStartPath(catalog);
    QHash<quint32, QString> tops;
    for (const auto &[item, id] : found) {
        const quint32 former = dbGetCatIDFromUUID(QString::fromUtf8(item->reference.uuid));
        if (!tops.contains(former))
            tops.insert(former, catalogStartPath(former));
        const ItemReader file(now, id);
        // An edited version keeps its sidecars, and both have the texts.
        const bool wasEdited = item->heir && mayBeEdited(former, item->heir, file);
        const QByteArray sidecars =
            wasEdited ? QByteArray() : noteOfSidecars(*item, tops.value(former), file, here);
        const Result error = editItem(catalog, id, [&](ItemEditor &editor) {
            const int unchanged = addTexts(editor, *item);
            return unchanged || sidecars.isEmpty() ? unchanged : editor.setField(leftSidecarsField, sidecars);
        });
        if (error)
            return error.logFailure("giving items back what people wrote about them");
        announce(Notify::LabelChanged, dbGetCatItemToken(catalog, id));
        announce(Notify::CommentChanged, dbGetCatItemToken(catalog, id));
        const bool mustTakeBack = item->heir && !wasEdited && !item->hadOnlySidecars;
        places[former].insert(textOf(mustTakeBack ? disinherit(former, *item) : item->reference), id);
        back.push_back(*item);
    }
    for (const auto &[former, references] : places.asKeyValueRange())
        ask<Albums>()->filesAreBack(former, catalog, references);
    Result error = lsCatalogNeedsSave(catalog) ? lsSaveOneCatalog(catalog) : Result();
    if (!error)
        error = forget(back);
    error.logFailure("saving what people wrote about items that are back"); // the next update tries again
}
