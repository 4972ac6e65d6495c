#include "mediatools/renaming/batchrename.h"

#include "catalog/changes/itemjob.h"
#include "catalog/changes/remembereditems.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/itemrenaming.h"
#include "catalog/items/asseen.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "catalog/items/selectedfiles.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/job.h"
#include "core/feedback/leftalone.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/text/strings.h"
#include "mediatools/renaming/newnames.h"
#include "mediatools/renaming/renameorder.h"
#include "mediatools/renaming/renaming.texts.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSet>

namespace {
using Register = decltype(&UndoManager::registerUndo);
void offerToRename(const NewNameList &former, Register how);

// Renames many items in one go. Undo uses another instance to restore the old names.
class BatchRename {
public:
    explicit BatchRename(const NewNameList &wanted);
    void run();

private:
    Result rename(VextalItem &item);
    Result stepAside(VextalItem &item);
    Result give(VextalItem &item, const NewName &to);
    Result renameFile(VextalItem &item, const QString &name);
    void closeCircle();
    void registerUndo() const;

    QHash<const VextalItem *, NewName> m_newNames;
    ItemList m_items; // in renaming order
    qsizetype m_reached = 0;
    QHash<const VextalItem *, NewName> m_former; // the names before
    // Items with a temporary name, and the message to show if they have to keep it.
    QMap<const VextalItem *, QString> m_aside;
    QStringList m_notes;
    QSet<quint32> m_updated; // catalogs that were updated, so their IDs may belong to other items
    QSet<const VextalItem *> m_failedForNow; // see mayWorkLater()
    QSet<quint32> m_withoutMedium; // catalogs whose medium people didn't connect or confirm when asked
    QObject m_observer;
};

BatchRename::BatchRename(const NewNameList &wanted)
{
    for (const NewName &name : inPossibleOrder(wanted)) {
        m_items << name.item;
        m_newNames.insert(name.item.get(), name);
        m_former.insert(name.item.get(), namesOf(name.item));
    }
    Notifications &center = Notifications::center();
    center.observe(
        Notify::CatalogUpdated, &m_observer, [this](const pmrToken &catalog) { m_updated << catalog.catID; });
    center.observe(Notify::Quitting, &m_observer, [this] { closeCircle(); });
}

void BatchRename::run()
{
    QHash<pmrToken, QList<pmrToken>> sameFile;
    for (const ItemList &file : selectedFiles(m_items)) {
        QList<pmrToken> items;
        std::ranges::transform(file, std::back_inserter(items), &VextalItem::realToken);
        for (const pmrToken &item : std::as_const(items))
            sameFile.insert(item, items);
    }
    // The media are already connected, and the first file checks that they are the right ones.
    const ItemJob job = {.title = Text::RenamingFiles,
        .operation = Text::ToRenameFile,
        .files = ItemJob::Files::Untouched,
        .thread = ItemJob::Thread::Main,
        .notification = Notify::ItemRenamed,
        .keepsOrder = true, // a name may be free only after another file was renamed
        .failedForNow = [this](const VextalItem &item) { m_failedForNow << &item; }};
    const ManyRenames many(sameFile);
    runOnItems(m_items, job, [this](VextalItem &item, const QString &) { return int(rename(item)); });
    closeCircle();
    registerUndo();
    if (!m_notes.isEmpty())
        displayMessageAndInformation(Text::NamesNotExchanged(), m_notes.join('\n'));
}

Result BatchRename::rename(VextalItem &item)
{
    ++m_reached;
    const NewName to = m_newNames.value(&item);
    Result madeRoom;
    for (const ItemRef &other : to.inTheWay) {
        const bool isAside = nameInTheWay(*other) != m_former.value(other.get()).onDisk;
        const Result result = isAside ? Result(Result::Ok) : stepAside(*other);
        if (!result.tookEffect())
            return result;
        madeRoom = madeRoom ? madeRoom : result;
    }
    const Result result = give(item, to);
    const QString note = m_aside.take(&item);
    if (!note.isNull() && !result.tookEffect() && !give(item, m_former.value(&item)).tookEffect())
        m_notes << note;
    return result == Result::Ok ? madeRoom : result;
}

// Gives the item a temporary name. That name says what happened, in case the program never gets to change it.
Result BatchRename::stepAside(VextalItem &item)
{
    constexpr qsizetype longestBase = 180; // in bytes, out of the 255 that a name can have
    const QString folder = QFileInfo(item.realFinderPath()).path();
    const QFileInfo file(nameInTheWay(item));
    const QString base = QString::fromUtf8(cutUtf8(file.completeBaseName().toUtf8(), longestBase));
    const QString suffix = file.suffix().isEmpty() ? QString() : '.' + file.suffix();
    QString name = Text::BeingRenamed(base) + suffix;
    for (int n = 2; feFileExists(folder + '/' + name); ++n)
        name = Text::BeingRenamed(base) + ' ' + QString::number(n) + suffix;
    const Result result = give(item, {{}, name, name});
    if (result.tookEffect())
        m_aside.insert(&item, Text::NowCalled(file.fileName(), name));
    return result;
}

Result BatchRename::give(VextalItem &item, const NewName &to)
{
    const bool fileHasName = nameInTheWay(item) == to.onDisk; // then the medium isn't needed
    const Result result = fileHasName ? Result(Result::Ok) : renameFile(item, to.onDisk);
    if (!result.tookEffect())
        return result;
    return to.name == item.name() ? result : item.renameTo(to.name, false);
}

// Asks people only once for each missing medium.
Result BatchRename::renameFile(VextalItem &item, const QString &name)
{
    const quint32 catalog = item.realToken().catID;
    if (m_withoutMedium.contains(catalog))
        return Result::MediumMissing;
    const Result result = item.renameTo(name, true);
    if (result == Result::MediumMissing || result == Result::Cancelled)
        m_withoutMedium << catalog;
    return result;
}

// After Stop, finishes renaming items that swap their names. Otherwise, one of them could get neither its new
// nor its old name.
void BatchRename::closeCircle()
{
    while (!m_aside.isEmpty() && m_reached < m_items.size()) {
        VextalItem &item = *m_items[m_reached];
        if (m_updated.contains(item.realToken().catID) || rename(item) == Result::Cancelled)
            break;
    }
    m_notes << std::exchange(m_aside, {}).values();
}

// If this is an undo, the items that weren't reached stay a step of their own.
void BatchRename::registerUndo() const
{
    NewNameList former, missed;
    for (qsizetype i = 0; i < m_items.size(); ++i) {
        const ItemRef &item = m_items[i];
        const quint32 catalog = item->realToken().catID;
        if (m_updated.contains(catalog))
            continue;
        const NewName before = m_former.value(item.get());
        if (item->name() != before.name || nameInTheWay(*item) != before.onDisk)
            former.push_back(before);
        else if (i >= m_reached || m_withoutMedium.contains(catalog) || m_failedForNow.contains(item.get()))
            missed.push_back(m_newNames.value(item.get()));
    }
    offerToRename(former, &UndoManager::registerUndo);
    offerToRename(missed, &UndoManager::registerRest);
}

// Removes items whose medium people didn't connect, so that they don't get a number and people aren't asked
// again.
ItemList withinReach(const ItemList &items)
{
    FileFinder finder;
    ItemList reached = items;
    reached.removeIf([&](const ItemRef &item) {
        return !item->fileIsInsideArchive() && !finder.bringMedium(item->catalogID());
    });
    return reached;
}

// Removes the sidecars of selected photos. They follow their photos, so a name or number of their own would
// only separate them.
ItemList withoutFollowers(const ItemList &items, const Progress &progress)
{
    const auto isSidecarItem = [](const ItemRef &item) { return isSidecar(item->fileName().toUtf8()); };
    QSet<QString> followers; // without case, which memory cards usually ignore
    if (std::ranges::none_of(items, isSidecarItem))
        return items;
    for (const ItemRef &item : items) {
        const QString path = item->isFolder() || isSidecarItem(item) ? QString() : item->realFinderPath();
        if (progress.isCancelled() || !feFileExists(path) || !ask<Sidecars>()->mayHaveOne(path))
            continue;
        for (const QString &sidecar : sidecarsThatFollow(path))
            followers << sidecar.toCaseFolded();
    }
    ItemList others = items;
    others.removeIf([&](const ItemRef &item) {
        return isSidecarItem(item) && followers.contains(item->realFinderPath().toCaseFolded());
    });
    return others;
}

void offerToRename(const NewNameList &former, Register how)
{
    struct Names {
        QString former, formerOnDisk, now;
    };
    constexpr qint64 bytesOfNames = 200;
    if (former.empty())
        return;
    ItemList items;
    std::vector<Names> names;
    for (const NewName &before : former) {
        items << before.item;
        names.push_back({before.name, before.onDisk, before.item->name()});
    }
    const RememberedItems renamed(items);
    const auto takeBack = [renamed, names] {
        UndoManager::singleton().keepStepIfNothingChanges();
        const ItemList found = renamed.find();
        NewNameList wanted;
        for (qsizetype i = 0; i < found.size(); ++i) {
            const Names &name = names[size_t(i)];
            if (found[i] && found[i]->name() == name.now)
                wanted.push_back({found[i], name.former, name.formerOnDisk});
        }
        tellLeftAlone(found.size() - qsizetype(wanted.size()));
        BatchRename(wanted).run();
    };
    (UndoManager::singleton().*how)(
        qApp, renamed.nameOfStep(Text::Rename()), takeBack, items.size() * bytesOfNames);
}
}

NewName namesOf(const ItemRef &item)
{
    return {item, item->name(), nameInTheWay(*item)};
}

void offerToRenameBack(const NewNameList &former)
{
    offerToRename(former, &UndoManager::registerUndo);
}

bool canBeRenamedInBatch(const VextalItem &item)
{
    const RealItem real(item);
    return real.isItem() && !real.isOfAudioCD() && !isInCloud(item);
}

void renameInBatch(const ItemList &items, const QString &nameTemplate, const QString &startNumber)
{
    NewNameList wanted;
    const bool isWanted = askAbout(items, [&] {
        const ItemList reached = withinReach(items);
        std::vector<ItemList> files;
        QStringList names;
        const int result = runJob({Text::RenamingFiles(), Text::ReadingValues}, [&](Progress &progress) {
            const ItemList ordered = withoutFollowers(reached, progress);
            files = selectedFiles(ordered);
            names = NewNames(eachFileOnce(ordered)).made(nameTemplate, startNumber, [&progress] {
                return !progress.isCancelled();
            });
            return progress.isCancelled() ? Result::Cancelled : Result::Ok;
        });
        for (size_t i = 0; i < files.size(); ++i) {
            const QString name = names.value(qsizetype(i));
            for (const ItemRef &item : files[i])
                wanted.push_back({VextalItem::itemWithPMRToken(item->realToken()), name, name});
        }
        return result == Result::Ok;
    });
    if (isWanted)
        BatchRename(wanted).run();
}
