/*
 * Changes items by running ChangeSteps for them: changeItem() does it at once for a single item,
 * while changeItems() hands the steps to an item job that can show progress and be stopped. Both
 * prepare and store each item, with the writing in between if files are to change. They collect
 * the replaced values and the wanted albums of the items, and use these at the end, so that a
 * command gives one undo step and adds to its albums just once.
 */
#include "catalog/changes/itemchange.h"

#include "catalog/changes/changesteps.h"
#include "catalog/changes/itemjob.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/hooks/albums.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/selectedfiles.h"
#include "catalog/items/vextalitem.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"

namespace {
// The items that a command adds to albums. Each album is a file, so it gets all of them at once.
class ItemsForAlbums {
public:
    void add(VextalItem &item, const ChangeSteps &steps)
    {
        // The list of albums is filled by ChangeSteps::store(), so this has to be called after it;
        // before, there would be nothing to add.
        for (const QString &album : steps.albums())
            m_items[album].add(item.shared_from_this());
    }
    void addToAlbums() const
    {
        QMap<QString, ItemList> items;
        for (auto album = m_items.begin(); album != m_items.end(); ++album) {
            items.insert(album.key(), album->find());
            // An item may have gone since it was remembered, and then leaves a null entry.
            items[album.key()].removeAll(nullptr);
        }
        if (!items.isEmpty())
            ask<Albums>()->addToAlbums(items);
    }

private:
    QMap<QString, RememberedItems> m_items; // the keys are the paths of the albums
};

// Adds to the names of failed items how many were changed all the same. With none changed, the
// names stay as they are.
QString withNumberOfChanged(const QString &names, qsizetype changed, qsizetype all)
{
    return changed == 0 ? names
        : changed == 1  ? Text::OneItemWasChanged(names, quint64(all))
                        : Text::ItemsWereChanged(names, quint64(changed), quint64(all));
}

void tellStopped(qsizetype changed, qsizetype all)
{
    if (changed == all)
        return;
    const UndoManager &history = UndoManager::singleton();
    // Undo is only offered in the message if there will be a step to undo, which isn't so while
    // undoing or redoing, or if nothing was changed.
    const bool canBeUndone = history.isRemembering() && !history.isUndoingOrRedoing();
    displayMessageAndInformation(changed == 1 ? Text::StoppedAfterOneItem(quint64(all))
                                              : Text::StoppedAfterItems(quint64(changed), quint64(all)),
        changed > 0 && canBeUndone ? Text::UndoRestoresThem() : QString());
}
}

QString renamedInItemsText(const QString &from, const QString &to, qsizetype items)
{
    return items == 0 ? Text::NoItemsWereChanged()
        : items == 1  ? Text::RenamedInOneItem(from, to)
                      : Text::RenamedInItems(from, to, quint64(items));
}

bool ItemChange::isEmpty() const
{
    return MetadataChange::isEmpty() && tags.isEmpty() && !comment && !labelIndex;
}

Result changeItem(VextalItem &item, const ItemChange &change, ChangeWhere where)
{
    // The flag makes store() collect the former values, which is extra work that is only worth it
    // if undo remembers commands.
    ItemChange remembered = change;
    remembered.isRemembered = UndoManager::singleton().isRemembering();
    ChangeSteps steps(item, remembered, where);
    if (steps.isEmpty())
        return Result::Ok;
    // If the file isn't required, the path is just that of an online volume. A label can so be set
    // while the volume is missing, and its name is still written if the file is at hand.
    if (const Result error = steps.prepare(steps.needsFile() ? item.POSIXPath() : item.POSIXPathIfOnline()))
        return error;
    {
        // No panel opens, because the event loop stands still. But what people press and click meanwhile then
        // waits until the windows show what they did before.
        PanelProgress writing({});
        writing.holdInput(true);
        steps.writeFile();
    }
    const Result error = steps.store();
    ReplacedValues replaced(where);
    // Added even after an error, since store() can have changed part of the item, for example if
    // just the tags couldn't be written.
    replaced.add(item, steps);
    std::move(replaced).offerToTakeBack();
    ItemsForAlbums forAlbums;
    forAlbums.add(item, steps);
    forAlbums.addToAlbums();
    return error;
}

bool changeItems(
    const ItemList &items, const ItemChangeJob &job, const std::function<ItemChange(VextalItem &)> &changeFor)
{
    constexpr qsizetype mostOneByOne = 200;
    // People who have changed only a few items are often quicker than the disk, so their panel opens later.
    // But while their keys and clicks wait, the window seems to be dead.
    constexpr qsizetype fewItems = 10;
    // In seconds. With 10 items the panel waits this long; from 11 on, it opens after the usual
    // delay.
    constexpr double patience = 3;
    const bool writes = job.where != ChangeWhere::CatalogOnly;
    // Asked once for the whole command, so that all its items are treated alike.
    const bool isRemembered = UndoManager::singleton().isRemembering();
    ReplacedValues replaced(job.where);
    ItemsForAlbums forAlbums;
    const ItemJob itemJob = {.title = job.title,
        .operation = job.operation,
        .files = writes ? ItemJob::Files::Changed : ItemJob::Files::Untouched,
        .thread = ItemJob::Thread::Main,
        .notification = job.notification,
        .use = job.use,
        .mostOneByOne = mostOneByOne,
        .secondsUntilPanel = items.size() > fewItems ? PanelProgress::usualDelay : patience,
        .givesInputBack = true,
        .stopped = [&] { tellStopped(replaced.count(), items.size()); },
        .tellFailures =
            [&](TextID operation, int error, const QString &names) {
                job.tellFailures(
                    operation, error, withNumberOfChanged(names, replaced.count(), items.size()));
            },
        .failedForNow = job.failedForNow};
    // Shared, because the steps must live on in the functions that the job calls later, partly on
    // another thread.
    const auto stepsFor = [&](VextalItem &item) {
        ItemChange change = changeFor(item);
        change.isRemembered = isRemembered;
        return std::make_shared<ChangeSteps>(item, change, job.where);
    };
    // Turns a result into what the job reports. If the caller counts items that have changed in
    // the meantime, these go into its counter and not into the list of failures. A general failure
    // of an item that can't be edited is reported as a locked file, which tells people more.
    const auto answer = [&](const VextalItem &item, Result error) {
        if (error == Result::ChangedMeanwhile && job.changedSince) {
            ++*job.changedSince;
            return int(Result::Ok);
        }
        return int(error == Result::Failed && !item.isEditable() ? Result(Result::FileLocked) : error);
    };
    const auto store = [&](VextalItem &item, ChangeSteps &steps) {
        const Result error = steps.store();
        replaced.add(item, steps);
        forAlbums.add(item, steps);
        return answer(item, error);
    };

    bool wereAllDone = false;
    if (writes) {
        // Results by path. If a file has been written for an item of one catalog, the item of
        // another catalog takes the result over and just stores it. The values must be the same
        // for both, as the second change isn't written.
        QHash<QString, MetadataWritten> written; // the same file can be in several catalogs
        wereAllDone = runOnFiles(eachItemOnce(items), itemJob, [&](VextalItem &item, const QString &path) {
            const std::shared_ptr<ChangeSteps> steps = stepsFor(item);
            if (steps->isEmpty())
                return FileWork();
            // The refusal is returned as a finishing step without any change to the file, so the
            // job reports it like other failures.
            if (const Result error = steps->prepare(path))
                return FileWork{.finish = [&, error] { return answer(item, error); }};
            if (const auto known = written.constFind(path); known != written.constEnd() && !path.isNull())
                steps->takeOver(*known);
            // `steps` is captured by value, which keeps the object alive for both functions. The
            // others are references to variables that outlast the call of runOnFiles().
            return FileWork{.change = [steps] { steps->writeFile(); },
                .finish =
                    [&, steps, path] {
                        written.insert(path, steps->written());
                        return store(item, *steps);
                    }};
        });
    } else {
        // No file is written here, so both steps run directly after one another for each item.
        wereAllDone = runOnItems(eachItemOnce(items), itemJob, [&](VextalItem &item, const QString &path) {
            const std::shared_ptr<ChangeSteps> steps = stepsFor(item);
            if (steps->isEmpty())
                return int(Result::Ok);
            const Result error = steps->prepare(path);
            return error ? answer(item, error) : store(item, *steps);
        });
    }
    // Also reached after Stop, so that the items changed until then can be undone and still get
    // into their albums.
    std::move(replaced).offerToTakeBack();
    forAlbums.addToAlbums();
    Notifications::center().post(Notify::ItemsMetadataChanged);
    return wereAllDone;
}
