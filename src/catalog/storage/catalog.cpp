/*
 * Keeps the contents of one catalog in memory and controls how they are read and changed. Readers
 * get copies made under the mutex, so later edits don't affect them. Changes go through edit(),
 * which loads the items first, or editFields(), which doesn't need them; both call apply() with
 * the mutex locked. It undoes failed changes, counts the others and sets the deadline for saving.
 * needsSave() compares that count with the one of the last save.
 */
#include "catalog/storage/catalogprivate.h"

#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/catalogstorage.h"
#include "core/text/strings.h"

#include <QDateTime>

Catalog::Catalog(const dbmemCatBlock &block, const CatalogFields &fields)
    : m_id(block.mCatID)
    , d(new Private)
{
    d->now.block = block;
    d->now.fields = fields;
}

Catalog::~Catalog() = default;

CatalogContents Catalog::contents() const
{
    const std::lock_guard lock(d->mutex);
    return d->now;
}

dbmemCatBlock Catalog::block() const
{
    const std::lock_guard lock(d->mutex);
    return d->now.block;
}

CatalogFields Catalog::fields() const
{
    const std::lock_guard lock(d->mutex);
    return d->now.fields;
}

QByteArray Catalog::field(quint32 code) const
{
    const std::lock_guard lock(d->mutex);
    return d->now.fields.value(code);
}

QString Catalog::name() const
{
    const QByteArray name = field(CatalogField::Name);
    return usesUtf8() ? PMRStringFromUTF8(name) : PMRStringFromMacRoman(name);
}

bool Catalog::usesUtf8() const
{
    return block().mMoreFlags & CatalogFlag::Utf8;
}

int Catalog::load(ItemData *data)
{
    {
        const std::lock_guard lock(d->mutex);
        if (d->now.itemsLoaded) {
            *data = d->now.data;
            return Result::Ok;
        }
    }
    // Runs without the lock, since loading may take long and others still need the block and
    // fields.
    return CatalogStorage::lsLoadTamblorData(*this, data);
}

// Copies contents and index under one lock so that they belong together. The index may be null if
// none has been built since the tree last changed. The loop repeats if the catalog is unloaded
// between loading and locking.
int Catalog::load(CatalogContents *contents, std::shared_ptr<const ChildrenIndex> *children)
{
    for (;;) {
        {
            const std::lock_guard lock(d->mutex);
            if (d->now.itemsLoaded) {
                *contents = d->now;
                *children = d->children;
                return Result::Ok;
            }
        }
        if (const int error = ensureLoaded())
            return error;
    }
}

// Doesn't keep a copy of the items, because then every edit would have to copy what it changes.
int Catalog::ensureLoaded()
{
    ItemData data;
    return isLoaded() ? int(Result::Ok) : load(&data);
}

bool Catalog::isLoaded() const
{
    const std::lock_guard lock(d->mutex);
    return d->now.itemsLoaded;
}

// The index is built without the lock and kept only if the catalog still has the same items.
// Otherwise, it serves just this caller, whose older copy it matches.
std::shared_ptr<const ChildrenIndex> Catalog::children(const ItemData &data)
{
    {
        const std::lock_guard lock(d->mutex);
        if (d->children && d->now.data.items.blocks.isCopyOf(data.items.blocks))
            return d->children;
    }
    const auto index = std::make_shared<const ChildrenIndex>(data.items);
    const std::lock_guard lock(d->mutex);
    if (d->now.itemsLoaded && d->now.data.items.blocks.isCopyOf(data.items.blocks))
        d->children = index;
    return index;
}

bool Catalog::Private::isSavingLate(qint64 time) const
{
    const qint64 since = lateSince;
    return since != 0 && since <= time;
}

// While saving is late, each item has its own time. Otherwise, an old text would count as newer than another
// computer's as soon as people edit some other item.
void Catalog::Private::noteEditTimes(const CatalogContents &before)
{
    const qint64 time = QDateTime::currentSecsSinceEpoch();
    if (!isSavingLate(time)) {
        editTimes.items.clear();
    } else {
        // The first late edit also gives a time to what was changed but not saved before. If the
        // last edit was at 100 s, saving is late since 103 s and people edit at 110 s, the earlier
        // changes get 100 and the new one 110.
        if (editTimes.items.isEmpty())
            editTimes.add(editTimes.last, stored.contents, before);
        editTimes.add(time, before, now);
    }
    editTimes.last = time;
}

// Call this with the mutex locked. `change` works on the members of `now` directly, so the copy
// made first is what brings them back after an error.
int Catalog::Private::apply(const std::function<int(Edit &)> &change)
{
    const CatalogContents before = now;
    Edit edit = {now.block, now.fields, now.data};
    if (const int error = change(edit)) {
        now = before;
        return error;
    }
    // Comes before the comparison, so that what this stores takes part in it.
    if (now.data.highestUsedID != before.data.highestUsedID)
        now.storeHighestUsedID();
    const bool changed =
        now.block != before.block || now.fields != before.fields || !now.data.isCopyOf(before.data);
    if (changed) {
        // An edit at 0 s sets the deadline to 5 s, and another at 4 s leaves it there.
        constexpr int delayOfSaving = 5000; // milliseconds
        // Only the first edit after a save notes the database file.
        if (edits == savedEdits)
            editedDatabase = CatalogFolders::singleton().databaseFile();
        ++edits;
        noteEditTimes(before);
        // Later edits don't delay this. If two people write the same text, the one who saves last wins.
        if (!saveSoon)
            saveSoon = QDeadlineTimer(delayOfSaving);
    }
    // A change that affects the tree must set this, or children() would go on returning the old
    // index.
    if (edit.treeChanged)
        children.reset();
    return Result::Ok;
}

Result Catalog::edit(const std::function<int(Edit &)> &change)
{
    for (;;) {
        if (block().mCatalogStatus != CatalogStatus::Writable)
            return Result::WritePermission;
        // Locks the mutex itself, so it has to come before the lock below. What was checked up to
        // here may have changed by then and is checked again.
        if (const int error = ensureLoaded())
            return error;
        const std::lock_guard lock(d->mutex);
        if (d->untoldUpdates > 0)
            return Result::UpdateOvertaken;
        // Otherwise, the catalog was unloaded or locked in the meantime.
        if (d->now.itemsLoaded && d->isWritable())
            return d->apply(change);
    }
}

Result Catalog::editFields(const std::function<int(dbmemCatBlock &, CatalogFields &)> &change)
{
    int result;
    {
        const std::lock_guard lock(d->mutex);
        if (!d->isWritable())
            return Result::WritePermission;
        result = d->apply([&](Edit &edit) { return change(edit.block, edit.fields); });
    }
    // Comes after the block, so the mutex is free while the list refreshes. This also happens if
    // `change` has failed.
    CatalogList::singleton().refresh(m_id);
    return result;
}

bool Catalog::needsSave() const
{
    const std::lock_guard lock(d->mutex);
    // A repair counts only while the catalog is writable, but unsaved edits and a missing file
    // always count.
    return d->edits != d->savedEdits || !d->stored.exists() || (d->stored.repaired && d->isWritable());
}

platform::FileId Catalog::file() const
{
    const std::lock_guard lock(d->mutex);
    return d->stored.file;
}

QString Catalog::path() const
{
    // Takes one copy, so that the folder and the file name come from the same moment. A full path
    // wins over both; without it, the result is null if either is missing.
    const CatalogContents now = contents();
    const QByteArray fullPath = now.fields.value(CatalogField::FullPath);
    if (!fullPath.isEmpty())
        return QString::fromUtf8(fullPath);
    const QString folder = lsGetCatFolderPath(now.block.mCatFolderID);
    const QByteArray fileName = now.fields.value(CatalogField::FileName);
    return folder.isNull() || fileName.isEmpty() ? QString() : folder + '/' + QString::fromUtf8(fileName);
}

void Catalog::setPlace(quint32 folder, const QString &fileName, const QString &fullPath)
{
    {
        // Waits for work on the file before locking the mutex. Keep this order wherever both are
        // needed, or two threads could wait for each other.
        const std::lock_guard work(d->fileWork);
        const std::lock_guard lock(d->mutex);
        // Changes the stored contents as well, so that a new place doesn't look like an edit when
        // the two are compared.
        for (CatalogContents *contents : {&d->now, &d->stored.contents}) {
            contents->block.mCatFolderID = folder;
            contents->fields.insert(CatalogField::FileName, fileName.toUtf8());
            contents->fields.remove(CatalogField::FullPath);
            if (!fullPath.isEmpty())
                contents->fields.insert(CatalogField::FullPath, fullPath.toUtf8());
        }
    }
    CatalogList::singleton().refresh(m_id);
}
