#include "mediatools/renaming/batchrename.h"

#include "catalog/entries/itemreads.h"
#include "catalog/items/asseen.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/itemjob.h"
#include "catalog/items/realitem.h"
#include "core/base/notificationnames.h"
#include "core/base/undo.h"
#include "core/feedback/job.h"
#include "mediatools/renaming/newnames.h"
#include "mediatools/renaming/renaming.texts.h"

#include <QCoreApplication>

namespace {
struct NewName {
    ItemRef item;
    QString name;
    QString onDisk; // differs where people had changed it in the catalogue alone
};
using NewNameList = std::vector<NewName>;

// Items get the names that others have had until then, as when photos are numbered anew: those others come
// first.
NewNameList inPossibleOrder(const NewNameList &wanted)
{
    using Place = std::pair<pmrToken, QString>; // a folder, and a name in it
    std::vector<pmrToken> folders;
    QHash<Place, size_t> holders;
    for (size_t i = 0; i < wanted.size(); ++i) {
        folders.push_back(wanted[i].item->parentToken());
        holders.insert({folders[i], wanted[i].item->fileName()}, i);
    }
    NewNameList ordered;
    std::vector<bool> isPlaced(wanted.size());
    for (size_t i = 0; i < wanted.size(); ++i) {
        NewNameList chain;
        for (std::optional<size_t> next = i; next && !isPlaced[*next];) {
            const size_t at = *next;
            isPlaced[at] = true;
            chain.push_back(wanted[at]);
            const auto holder = holders.constFind({folders[at], wanted[at].onDisk});
            next = holder == holders.cend() ? std::nullopt : std::optional(*holder);
        }
        ordered.insert(ordered.end(), chain.rbegin(), chain.rend());
    }
    return ordered;
}

Result renameWithFile(VextalItem &item, const NewName &to)
{
    const Result result = item.renameTo(to.onDisk, true);
    return result.tookEffect() && to.name != to.onDisk ? item.renameTo(to.name, false) : result;
}

// What this step has renamed is renamed back by the next one, the last item first.
void rename(const NewNameList &names)
{
    ItemList items;
    QHash<const VextalItem *, const NewName *> nameOf;
    for (const NewName &name : names) {
        items << name.item;
        nameOf.insert(name.item.get(), &name);
    }
    NewNameList former;
    // Their media are there already, and whether it is the right one is asked by the first file.
    const ItemJob job = {.title = Text::RenamingFiles,
        .operation = Text::ToRenameFile,
        .files = ItemJob::Files::Untouched,
        .thread = ItemJob::Thread::Main,
        .notification = Notify::ItemRenamed};
    runOnItems(items, job, [&](VextalItem &item, const QString &) {
        const NewName before = {VextalItem::itemWithPMRToken(item.realToken()), item.name(), item.fileName()};
        const Result result = renameWithFile(item, *nameOf.value(&item));
        if (result.tookEffect() && item.name() != before.name)
            former.push_back(before);
        return int(result);
    });
    if (former.empty())
        return;
    std::ranges::reverse(former);
    ItemList renamed;
    for (const NewName &name : former)
        renamed << name.item;
    UndoManager::singleton().registerUndo(qApp, Text::Rename(), [former, seen = asSeen(renamed)] {
        if (seen.stillHold())
            rename(former);
    });
}

// Without those whose medium does not come: they do not count, and nobody is asked for it again.
ItemList withinReach(const ItemList &items)
{
    FileFinder finder;
    ItemList reached = items;
    reached.removeIf([&](const ItemRef &item) {
        return !item->fileIsInsideArchive() && !finder.bringMedium(item->catalogID());
    });
    return reached;
}
}

bool canBeRenamedInBatch(const VextalItem &item)
{
    const RealItem real(item);
    return real.isItem() && !real.isOfAudioCD();
}

void renameInBatch(const ItemList &items, const QString &nameTemplate, const QString &startNumber)
{
    NewNameList wanted;
    const bool isWanted = askAbout(items, [&] {
        const ItemList reached = withinReach(items);
        QStringList names;
        const int result = runJob({Text::RenamingFiles(), Text::ReadingValues}, [&](Progress &progress) {
            names = NewNames(reached).made(
                nameTemplate, startNumber, [&progress] { return !progress.isCancelled(); });
            return progress.isCancelled() ? Result::Cancelled : Result::Ok;
        });
        for (qsizetype i = 0; i < reached.size(); ++i)
            wanted.push_back({VextalItem::itemWithPMRToken(reached[i]->realToken()), names[i], names[i]});
        return result == Result::Ok;
    });
    if (isWanted)
        rename(inPossibleOrder(wanted));
}
