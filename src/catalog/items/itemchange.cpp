/*
 * Writes changed metadata to files and catalogs, and lets people take back changed positions. Both
 * changeItem() and changeItems() run ChangeSteps in a fixed order: prepare() may refuse,
 * writeFile() touches the file, and store() comes last and gives the result. Positions that were
 * replaced gather in a FormerPositions, which registers one undo step for the whole command. That
 * step calls changeItems() again with the old positions.
 */
#include "catalog/items/itemchange.h"

#include "catalog/items/asseen.h"
#include "catalog/items/changesteps.h"
#include "catalog/items/itemjob.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/exifrecord.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"

#include <QCoreApplication>
#include <QSet>

namespace {
// The same for all hits that lead to one item of a catalogue; 0: no such item.
quint64 idOf(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    // The catalog fills the upper 32 bits and the item the lower ones, so that item 5 of catalog 2
    // gives 8589934597 and equal item numbers in two catalogs stay apart.
    return real.theClass == ItemClass::Item ? quint64(real.catID) << 32 | real.catItemID : 0;
}

ItemList eachOnce(const ItemList &items)
{
    ItemList distinct;
    QSet<QString> seen;
    for (const ItemRef &item : items) {
        const quint64 id = idOf(*item);
        // Hits without an id are told apart by their path. The first of several equal hits is
        // kept, in its old place.
        const QString key = id ? QString::number(id) : item->realFinderPath();
        if (!seen.contains(key))
            distinct << item;
        seen.insert(key);
    }
    return distinct;
}

// Positions that a command changes, to be taken back in one step.
class FormerPositions {
public:
    void add(const VextalItem &item, const std::optional<ExifPosition> &position)
    {
        if (const quint64 id = idOf(item)) {
            // The item is looked up afresh from its real token, so that the undo step holds the
            // item itself and not the hit that led to it.
            m_items << VextalItem::itemWithPMRToken(item.realToken());
            m_positions.insert(id, position);
        }
    }

    void offerToTakeBack() const
    {
        if (m_items.isEmpty())
            return;
        // The step owns copies of the items and positions, because this object is gone when people
        // choose Undo. What the items look like now is recorded too, and the step does nothing if
        // that no longer holds.
        const auto takeBack = [items = m_items, positions = m_positions, seen = asSeen(m_items)] {
            if (!seen.stillHold())
                return;
            changeItems(
                items, {Text::WritingPositions, Text::ToWriteGeotag}, [&positions](const VextalItem &item) {
                    ItemChange change;
                    // Items that had no position get an empty one here, so for them the change
                    // just removes what was added.
                    change.position = positions.value(idOf(item));
                    change.removesPosition = true; // an altitude too that was added
                    return change;
                });
        };
        UndoManager::singleton().registerUndo(qApp, Text::ChangeOfPosition(), takeBack);
    }

private:
    ItemList m_items;
    QHash<quint64, std::optional<ExifPosition>> m_positions;
};

// Stores the change, and remembers the position that it takes away.
Result storeAndRemember(ChangeSteps &steps, const VextalItem &item, FormerPositions &former)
{
    // This must be read before store(), which replaces it. It is kept only if storing succeeds, so
    // Undo doesn't touch items that failed.
    const std::optional<ExifPosition> position =
        steps.changesPosition() ? steps.formerPosition() : std::nullopt;
    const Result error = steps.store();
    if (!error && steps.changesPosition())
        former.add(item, position);
    return error;
}
}

bool ItemChange::isEmpty() const
{
    return MetadataChange::isEmpty() && tags.isEmpty() && !comment && !labelIndex;
}

Result changeItem(VextalItem &item, const ItemChange &change, ChangeWhere where)
{
    ChangeSteps steps(item, change, where);
    if (steps.isEmpty())
        return Result::Ok;
    if (const Result error = steps.prepare(steps.needsFile() ? item.POSIXPath() : item.POSIXPathIfOnline()))
        return error;
    steps.writeFile();
    FormerPositions former;
    const Result error = storeAndRemember(steps, item, former);
    former.offerToTakeBack();
    return error;
}

bool changeItems(
    const ItemList &items, const ItemChangeJob &job, const std::function<ItemChange(VextalItem &)> &changeFor)
{
    constexpr qsizetype mostOneByOne = 200;
    const bool writes = job.where != ChangeWhere::CatalogOnly;
    const ItemJob itemJob = {.title = job.title,
        .operation = job.operation,
        .files = writes ? ItemJob::Files::Changed : ItemJob::Files::Untouched,
        .notification = Notify::MetadataChanged,
        .mostOneByOne = mostOneByOne,
        .secondsUntilPanel = job.secondsUntilPanel};
    FormerPositions former;
    QHash<QString, MetadataWritten> written; // a file may be in several catalogues
    const bool wereAllDone = runOnFiles(eachOnce(items), itemJob, [&](VextalItem &item, const QString &path) {
        // Shared, because both functions of the work need the same steps after this call has
        // returned.
        const auto steps = std::make_shared<ChangeSteps>(item, changeFor(item), job.where);
        if (steps->isEmpty())
            return FileWork();
        if (const Result error = steps->prepare(path)) {
            const bool isLocked = error == Result::Failed && !item.isEditable();
            return FileWork{.finish = [=] { return int(isLocked ? Result(Result::FileLocked) : error); }};
        }
        FileWork work;
        // The entry exists only after an earlier item with this path has finished. An empty path
        // is left out, as it would make unrelated items look like one file.
        if (const auto known = written.constFind(path); known != written.constEnd() && !path.isNull())
            steps->takeOver(*known);
        // The writing gets nothing but its own steps. The shared hash and the former positions are
        // left to the finishing function.
        work.change = [steps] { steps->writeFile(); };
        work.finish = [&, steps, path] {
            written.insert(path, steps->written());
            return int(storeAndRemember(*steps, item, former));
        };
        return work;
    });
    // Also reached when some items failed or were skipped, so the positions changed until then can
    // still be taken back.
    former.offerToTakeBack();
    Notifications::center().post(Notify::ItemsMetadataChanged);
    return wereAllDone;
}
