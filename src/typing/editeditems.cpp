#include "typing/editeditems.h"

#include "catalog/changes/itemchange.h"
#include "catalog/changes/itemjob.h"
#include "catalog/changes/replacedvalues.h"
#include "catalog/entries/changecheck.h"
#include "catalog/entries/knownfile.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "catalog/items/wakingdisks.h"
#include "catalog/storage/catalogfolders.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/replacedtexts.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/passingnotes.h"
#include "core/feedback/serverwork.h"
#include "core/feedback/serverwork.texts.h"
#include "core/files/fileengine.h"
#include "core/text/common.texts.h"
#include "metadata/ondisk/finderitem.h"
#include "typing/storededits.h"
#include "typing/typing.texts.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSet>
#include <QUrl>

#include <map>

struct EditedItems::Edit {
    EditedItems items;
    const EditKind &kind;
    QVariantList typed;
    QStringList before = {}; // what this replaces in each item; null if that isn't known
    bool isOfEarlierRun = false;
    QList<qsizetype> found = {}; // the places of the items to write to; see find()
    QString whyNotAll = {}; // a message if there were others
    // An edit is open until it took effect or people have read that it didn't. Those that are still open when
    // the program ends are left to the next start.
    enum class State { Open, Settled, Left } state = State::Open;
    bool isBeingWritten = false;
    quint64 moment = UndoManager::singleton().nextMoment(); // when people typed it
    std::unique_ptr<QObject> step = {}; // of its step to undo, as long as it waits

    void find();
    ItemList toWrite();
};

// Text of an earlier run is only for items that still say what they said when people typed, or that already
// say what people typed.
void EditedItems::Edit::find()
{
    const ManyItemReads reads;
    const ItemList all = items.now();
    found.clear();
    whyNotAll.clear();
    if (!isOfEarlierRun)
        before.clear();
    for (qsizetype i = 0; i < all.size(); ++i) {
        const QString now = all[i] ? QString("") + kind.value(all[i].get(), typed) : QString();
        if (!isOfEarlierRun)
            before << now;
        if (!all[i])
            whyNotAll = Text::EditedItemIsGone(items.m_remembered.name(i));
        else if (!before[i].isNull() && now != before[i] && now != kind.value(nullptr, typed))
            whyNotAll = Text::EditedItemHasNewerText(items.m_remembered.name(i));
        else
            found << i;
    }
}

// Looks again, because people may have read messages for a long time since find(), and an update may have
// given the items new IDs.
ItemList EditedItems::Edit::toWrite()
{
    const ItemList all = items.now();
    ItemList some;
    for (const qsizetype place : found) {
        if (all[place])
            some << all[place];
        else
            whyNotAll = Text::EditedItemIsGone(items.m_remembered.name(place));
    }
    return some;
}

EditedItems::Edits &EditedItems::waiting()
{
    static Edits edits;
    return edits;
}

EditedItems::Edits &EditedItems::unsaved()
{
    static Edits edits;
    return edits;
}

EditedItems::Edits &EditedItems::underWay()
{
    static Edits edits;
    return edits;
}

std::shared_ptr<EditedItems::Edit> EditedItems::editOf(
    const ItemRef &item, const EditKind &kind, const QVariantList &typed)
{
    // People may have typed this in the inspector, whose own edit has led to this one.
    for (const auto &edit : std::as_const(underWay())) {
        const ItemList &items = edit->items.m_items;
        if (edit->isBeingWritten && items.size() == 1 && items.first()->sameItem(*item)
            && edit->kind.text(edit->typed) == kind.text(typed))
            return edit;
    }
    const auto edit = std::make_shared<Edit>(EditedItems(), kind, typed);
    edit->items.m_items = {item};
    edit->items.m_remembered = RememberedItems({item});
    edit->find();
    return edit;
}

EditedItems::Attempt::Attempt(const ItemRef &item, const EditKind &kind, const QVariantList &typed)
    : Attempt(editOf(item, kind, typed))
{
}

EditedItems::Attempt::Attempt(const std::shared_ptr<Edit> &edit)
    : m_edit(edit)
{
    underWay().append(m_edit);
}

EditedItems::Attempt::~Attempt()
{
    underWay().remove(underWay().lastIndexOf(m_edit));
    if (!underWay().contains(m_edit))
        settle(); // people have been told if it failed
}

void EditedItems::Attempt::settle()
{
    if (m_edit->state == Edit::State::Open)
        m_edit->state = Edit::State::Settled;
}

static bool isEnding = false;

EditedItems::LeftToNextStart::LeftToNextStart()
{
    isEnding = true;
    for (const auto &edit : std::as_const(underWay()))
        leave(edit);
}

EditedItems::LeftToNextStart::~LeftToNextStart()
{
    isEnding = false;
    unsaved().removeIf([](const auto &edit) { return edit->state == Edit::State::Left; });
}

void EditedItems::writingFails()
{
    if (isEnding && !underWay().isEmpty())
        leave(underWay().last());
}

std::shared_ptr<EditedItems::Attempt> EditedItems::currentAttempt()
{
    return underWay().isEmpty() ? nullptr : std::make_shared<Attempt>(underWay().last());
}

void EditedItems::leave(const std::shared_ptr<Edit> &edit)
{
    if (edit->state == Edit::State::Settled)
        return;
    edit->state = Edit::State::Left;
    if (!unsaved().contains(edit))
        unsaved().append(edit);
    keepUnsaved();
}

void EditedItems::writeLater()
{
    constexpr double secondsBetweenLooks = 0.5;
    static std::unique_ptr<QObject> looking;
    looking = std::make_unique<QObject>();
    RunLoop::after(secondsBetweenLooks, looking.get(), [] {
        writeWhatWaits();
        if (!waiting().isEmpty())
            writeLater();
    });
}

// The texts that people have written about a file, folder or catalog.
static QStringList writtenTexts(const ItemRef &item)
{
    const RealItem real(*item);
    const CatalogRef catalog = real.hasCatalog() ? CatalogList::singleton().find(real.catID) : nullptr;
    if (!catalog)
        return {};
    return real.isItem() ? writtenTextsOfItem(itemValues(catalog->contents().data.fields, real.catItemID))
                         : writtenTextsOfCatalog(catalog->fields());
}

EditedItems::EditedItems(const ItemList &items)
    : m_items(items)
    , m_remembered(items)
{
    if (items.size() == 1)
        m_texts = writtenTexts(items.first());
    readAgain();
}

void EditedItems::readAgain() const
{
    QSet<quint32> catalogs;
    for (const ItemRef &item : m_items) {
        if (const RealItem real(*item); real.hasCatalog())
            catalogs.insert(real.catID);
    }
    for (const quint32 id : std::as_const(catalogs)) {
        if (const CatalogRef catalog = CatalogList::singleton().find(id))
            CatalogStorage::reloadInBackground(catalog);
    }
    if (!m_items.isEmpty())
        wakeDiskOf(*m_items.first());
}

// The texts that were written here, and whether people typed them or a script set them. They are known, even
// if they are newer than those an EditedItems remembers.
static QHash<QString, bool> &writtenHere()
{
    static QHash<QString, bool> texts;
    return texts;
}

bool EditedItems::wasTyped(const QString &text)
{
    return writtenHere().value(text);
}

void EditedItems::whileWriting(const std::function<void()> &write) const
{
    const ItemRef item = m_texts.isEmpty() ? nullptr : now().first();
    const QStringList before = item ? writtenTexts(item) : QStringList();
    write();
    const ItemRef written = item ? now().first() : nullptr;
    if (!written)
        return;
    const QStringList after = writtenTexts(written);
    QStringList unseen;
    for (const auto &[name, text, newText] : replacedTexts(written->name(), m_texts, after, before)) {
        if (writtenHere().contains(text))
            continue;
        unseen << name + ": " + text;
        TavForceLog(formatText(
            "'%@' changed before an edit was written, and this text was replaced: %@", {name, text}));
    }
    const bool isTyped = UndoManager::singleton().isRemembering();
    for (qsizetype i = 0; i < after.size(); ++i) {
        if (after[i] != before.value(i))
            writtenHere()[after[i]] |= isTyped;
    }
    if (!unseen.isEmpty() && isTyped) // scripts only log it
        Notifications::center().post(Notify::UnseenTextsReplaced, unseen.join('\n'));
}

bool EditedItems::areBeingUpdated() const
{
    return std::ranges::any_of(m_items, [](const ItemRef &item) {
        const RealItem real(*item);
        return real.isItem() && real.isBeingUpdated();
    });
}

ItemList EditedItems::now() const
{
    ItemList items = m_remembered.find();
    for (qsizetype i = 0; i < items.size(); ++i) {
        if (items[i] && sameToken(items[i]->realToken(), m_items[i]->realToken()))
            // Keep the original item, which may be a search result or belong to an album.
            items[i] = m_items[i];
    }
    return items;
}

QString EditedItems::missing() const
{
    const qsizetype gone = now().indexOf(nullptr);
    return gone < 0 ? QString() : m_remembered.name(gone);
}

void EditedItems::write(const EditKind &kind, const QVariantList &typed) const
{
    writeWhatWaits(); // otherwise an older edit of the same value would be written later
    if (leaveForLater(kind, typed))
        return;
    const auto edit = std::make_shared<Edit>(*this, kind, typed);
    edit->find();
    writeNow(edit);
}

bool EditedItems::leaveForLater(const EditKind &kind, const QVariantList &typed) const
{
    if (!areBeingUpdated() || !mustWait(kind.change(typed)))
        return false;
    const auto edit = std::make_shared<Edit>(*this, kind, typed);
    edit->find();
    wait(edit);
    tellInPassing(Text::SavedAfterUpdate());
    return true;
}

// If the file has been moved or replaced since it was cataloged, the update may find it.
static bool isWhereCataloged(const VextalItem &item)
{
    const RealItem real(item);
    const QString path = item.POSIXPathIfOnline();
    return feFileExists(path) && CatalogedFile(real.catID, real.catItemID).check(path) == Result::Ok;
}

// Call this during an update.
bool EditedItems::mustWait(const TypedChange &change) const
{
    const bool isLocked = change.comment || change.labelIndex;
    const bool isOfFile = !change.MetadataChange::isEmpty() || !change.tags.isEmpty();
    const ItemRef item = m_items.size() == 1 ? now().first() : nullptr;
    return isLocked || !isOfFile || !item || CatalogStorage::hasUntoldUpdate(RealItem(*item).catID)
        || !waitingChanges({item}).isEmpty() || !isWhereCataloged(*item);
}

static QSet<std::pair<quint32, quint32>> idsOf(const ItemList &items)
{
    QSet<std::pair<quint32, quint32>> ids;
    for (const ItemRef &item : items) {
        const pmrToken real = item ? item->realToken() : pmrToken();
        if (real.theClass == ItemClass::Item)
            ids.insert({real.catID, real.catItemID});
    }
    return ids;
}

QList<TypedChange> EditedItems::waitingChanges(const ItemList &items)
{
    if (waiting().isEmpty())
        return {};
    const auto ids = idsOf(items);
    QList<TypedChange> changes;
    for (const auto &edit : std::as_const(waiting())) {
        if (!ids.isEmpty() && idsOf(edit->items.now()).contains(ids))
            changes << edit->kind.change(edit->typed);
    }
    return changes;
}

void EditedItems::wait(const std::shared_ptr<Edit> &edit)
{
    waiting().append(edit);
    unsaved().append(edit);
    keepUnsaved();
    writeLater();
    offerToTakeBack(edit);
    Notifications::center().post(Notify::WaitingEditsChanged);
}

// Once the edit is written, this step is replaced by one that restores the old values.
void EditedItems::offerToTakeBack(const std::shared_ptr<Edit> &edit)
{
    UndoManager &history = UndoManager::singleton();
    if (!history.isRemembering())
        return;
    edit->step = std::make_unique<QObject>();
    const TypedChange change = edit->kind.change(edit->typed);
    const QString name = change.name ? Text::Rename()
        : change.excerpt             ? Text::EditOfExcerpt()
                                     : nameOfStep(change);
    history.registerUndo(edit->step.get(), edit->items.m_remembered.nameOfStep(name), [=] {
        waiting().removeOne(edit);
        unsaved().removeOne(edit);
        keepUnsaved();
        Notifications::center().post(Notify::WaitingEditsChanged);
        UndoManager::singleton().registerUndo(
            qApp, {}, [edit] { edit->items.write(edit->kind, edit->typed); });
    });
}

static void tellUnwritten(const QString &message, const QString &text)
{
    if (text.isEmpty())
        displayMessage(message);
    else
        offerToCopy(message, text, text);
}

void EditedItems::writeNow(const std::shared_ptr<Edit> &edit)
{
    const Attempt attempt(edit);
    edit->isBeingWritten = true;
    if (const ItemList items = edit->toWrite(); !items.isEmpty()) {
        const OnlyKnownFiles onlyKnown(edit->isOfEarlierRun ? items : ItemList());
        edit->items.whileWriting([&] { edit->kind.write(items, edit->typed); });
    }
    edit->isBeingWritten = false;
    if (edit->whyNotAll.isNull())
        return;
    if (edit->state == Edit::State::Settled) // only for some of the items
        edit->state = Edit::State::Open;
    tellUnwritten(edit->whyNotAll, edit->kind.text(edit->typed));
}

void EditedItems::writeWhatWaits()
{
    Edits ready, written;
    for (const auto &edit : std::exchange(waiting(), {}))
        (edit->items.areBeingUpdated() ? waiting() : ready).append(edit);
    for (const auto &edit : std::as_const(ready))
        edit->find(); // before writing the first edit, which may rename an item or change the same value
    bool mustWait = false; // because an update began while people read a message about an earlier one
    for (const auto &edit : std::as_const(ready)) {
        mustWait = mustWait || edit->items.areBeingUpdated();
        if (mustWait) {
            waiting().append(edit);
            writeLater();
        } else {
            const UndoScope step(edit->moment);
            edit->step.reset();
            writeNow(edit);
            written.append(edit);
        }
    }
    if (written.isEmpty())
        return;
    saveThenForget(written);
    Notifications::center().post(Notify::WaitingEditsChanged); // also if people see the old values again
}

// If saving fails, people are told when the database tries again.
void EditedItems::saveThenForget(const Edits &written)
{
    QSet<quint32> catalogs;
    for (const auto &edit : written) {
        for (const ItemRef &item : edit->items.asBegun())
            catalogs.insert(item->realToken().catID);
    }
    const auto left = std::make_shared<qsizetype>(catalogs.size());
    const auto saved = [left, written](int) {
        if (--*left > 0)
            return;
        unsaved().removeIf(
            [&](const auto &edit) { return edit->state != Edit::State::Left && written.contains(edit); });
        keepUnsaved();
    };
    for (const quint32 id : std::as_const(catalogs)) {
        const CatalogRef catalog = CatalogList::singleton().find(id);
        catalog ? CatalogStorage::saveInBackground(catalog, saved) : saved(0);
    }
}

void EditedItems::allIsSaved()
{
    unsaved().removeIf([](const auto &edit) { return edit->state == Edit::State::Settled; });
    keepUnsaved();
}

// What stays in the files of earlier runs once the file of this run contains the rest.
static std::map<QString, QList<StoredEdit>> &earlierFiles()
{
    static std::map<QString, QList<StoredEdit>> files;
    return files;
}

void EditedItems::keepUnsaved()
{
    QList<StoredEdit> edits;
    for (const auto &edit : std::as_const(unsaved()))
        edits.append({edit->kind.name, edit->items.m_remembered.toStore(), edit->before, edit->typed});
    if (const Result error = saveEdits(fileOfUnsavedEdits(), edits))
        return error.logFailure("keeping text that isn't saved yet");
    for (const auto &[path, others] : std::exchange(earlierFiles(), {}))
        saveEdits(path, others).logFailure("removing text that was left to this start");
}

// With its metadata, so that edits can be compared with it and undone. Null if the file can't be read now: if
// its folder is missing, too, its disk may only be away.
static ItemRef looseFileAt(const QString &path)
{
    const auto item = std::make_shared<ItemRef>();
    const auto read = [path, item](Progress &progress) {
        if (feFileExists(path) || feFileExists(QFileInfo(path).path()))
            *item = VextalFinderItem::itemWithURL(
                QUrl::fromLocalFile(path), [&] { return !progress.isCancelled(); });
        return 0;
    };
    const int error = runJob({.title = Text::WaitingForServer(path)},
        [&](Progress &progress) { return runAbandonable(progress, read); });
    return error ? nullptr : *item;
}

// Text of an earlier run is compared with the catalog, which doesn't know yet what other programs have
// written into the files since.
static void readChangedFiles(ItemList items)
{
    items.removeIf([](const ItemRef &item) {
        const bool canBeRead = item && item->canXMP() && (item->isPhoto() || item->isMovie());
        // An update reads them anyway.
        return !canBeRead || !item->isOnlineNow() || RealItem(*item).isBeingUpdated();
    });
    const auto workFor = [](const VextalItem &item, const QString &path) {
        const auto store = std::make_shared<std::function<Result()>>([] { return Result(Result::Ok); });
        const auto read = [=, real = item.realToken()] {
            if (!isFileAsKnown(real.catID, real.catItemID, path))
                *store = ask<MetadataTool>()->readAgain(real.catID, real.catItemID, path);
        };
        return FileWork{.change = read, .finish = [=] { return int((*store)()); }};
    };
    const ItemJob job = {.title = Text::UpdatingMetadata,
        .operation = Text::ToUpdateMetadata,
        .tellFailures = [](TextID, int, const QString &) {}}; // see OnlyKnownFiles
    std::ignore = runOnFiles(items, job, workFor);
}

// Moves the items whose catalog or file can't be read now from `edit` to `away`. Returns the others, and a
// message if some of them are gone.
static ItemList findReadable(StoredEdit &edit, StoredEdit *away, QString *message)
{
    const RememberedItems remembered = RememberedItems::fromStored(edit.items, looseFileAt);
    readChangedFiles(remembered.find());
    const ItemList found = remembered.find();
    const QStringList before = std::exchange(edit.before, {});
    ItemList readable;
    for (qsizetype i = 0; i < found.size(); ++i) {
        const qsizetype size = edit.items.size() / found.size();
        if (!remembered.canBeRead(i)) {
            away->items += edit.items.sliced(i * size, size);
            away->before << before.value(i);
        } else if (!found[i] || (found[i]->isLooseFile() && !feFileExists(found[i]->realFinderPath()))) {
            *message = Text::EditedItemIsGone(remembered.name(i));
        } else {
            readable << found[i];
            edit.before << before.value(i);
        }
    }
    return readable;
}

void EditedItems::writeAfterCrash()
{
    Edits left;
    QList<std::pair<QString, QString>> unwritten; // a message, and what people typed
    std::map<QString, QList<StoredEdit>> files; // what stays in each
    for (const QString &path : filesOfEarlierRuns()) {
        QList<StoredEdit> stored, unreadable;
        if (const Result error = loadEdits(path, &stored)) {
            error.logFailure("reading text that an earlier run left");
            continue;
        }
        for (StoredEdit &edit : stored) {
            const EditKind &kind = *EditKind::named(edit.kind);
            StoredEdit away = {edit.kind, {}, {}, edit.typed};
            QString message;
            const ItemList items = findReadable(edit, &away, &message);
            if (!message.isNull())
                unwritten.append({message, kind.text(edit.typed)});
            if (!away.items.isEmpty())
                unreadable.append(away);
            if (!items.isEmpty())
                left.append(std::make_shared<Edit>(EditedItems(items), kind, edit.typed, edit.before, true));
        }
        files[path] = unreadable;
    }
    if (files.empty())
        return;
    unsaved() = left + unsaved();
    waiting() = left + waiting();
    for (const auto &[message, text] : std::as_const(unwritten))
        tellUnwritten(message, text);
    earlierFiles() = files; // only now, because the program may end before people have read the messages
    keepUnsaved();
    // Asks people for a missing disk now, because files on it would be skipped if there are several.
    for (const auto &edit : std::as_const(waiting())) {
        const ItemList &items = edit->items.asBegun();
        if (items.size() > 1 && !items.first()->isOnlineNow() && items.first()->POSIXPath().isNull())
            break;
    }
    writeWhatWaits();
    if (!waiting().isEmpty())
        writeLater();
}
