/*
 * Carries out commands on the library and its catalogs: it creates catalog folders, adds catalog
 * files, updates catalogs and folders, and creates folders on disk along with their entries.
 * Adding a file takes the longest path. addCatalogFile() first looks for a catalog that the
 * library has already, asks people if versions differ, and then starts a copy that ends in
 * didFinishCopy(). If the copy replaces a catalog, trashReplacedCatalog() removes the old one and
 * leaves what it learned in a shared ReplacedCatalog, from which didFinishCopy() rescues edits and
 * informs the albums.
 */
#include "inspector/commands/librarycommands.h"

#include "catalog/database/database.h"
#include "catalog/entries/entries.texts.h"
#include "catalog/entries/formerversion.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "catalog/fileformat/storedcatalog.h"
#include "catalog/hooks/volumes.h"
#include "catalog/items/asseen.h"
#include "catalog/items/clouditems.h"
#include "catalog/items/filefinder.h"
#include "catalog/items/realitem.h"
#include "catalog/library/catalogactions.h"
#include "catalog/library/catalognames.h"
#include "catalog/library/folderactions.h"
#include "catalog/library/library.texts.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/givencatalog.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/cataloging.h"
#include "cataloging/folders/folderupdater.h"
#include "controls/dialogs/namedialog.h"
#include "core/base/results.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/panelprogress.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/resulttext.texts.h"
#include "core/files/fileengine.h"
#include "core/files/filelookups.h"
#include "core/text/textformats.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/givencatalogs.texts.h"
#include "organize/albums/albumsmanager.h"
#include "organize/copying/copyfileasync.h"

#include <QApplication>
#include <QDir>

namespace {

// trashReplacedCatalog() fills this and didFinishCopy() reads it. If nothing is replaced, the
// defaults remain, so restoring is tried for a new file as well.
struct ReplacedCatalog {
    std::optional<FormerVersion> version; // only if it was listed
    bool mayBeRestored = true; // its file was damaged or missing, but keepEdits() may have kept everything
};

// A damaged copy must not replace a good catalog.
Result trashReplacedCatalog(const QString &path, const QString &replacement, ReplacedCatalog *replaced)
{
    StoredCatalog copy;
    // This comes before anything is moved, so the old catalog stays in place if its replacement
    // can't be read.
    if (const int error = readStoredCatalog(replacement, true, &copy))
        return isDamage(error) ? int(Result::DamagedChain) : error;
    const quint32 old = lsGetCatalogIDFromFilePath(path);
    // If the library doesn't list the old file, there is no snapshot to take edits from. The file
    // just goes to the Trash, and didFinishCopy() may try to restore what was kept.
    replaced->mayBeRestored = !old;
    if (!old)
        return feMovePathToTrash(path);
    // The snapshot must be taken before trashCatalog(), because didFinishCopy() needs the former
    // version after the catalog has gone.
    const CatalogRef catalog = replaced->version.emplace(CatalogSnapshot(old)).catalog.catalog();
    // What can't be saved in the old file goes to its replacement.
    const bool wasDamaged = catalog && hasDamagedFile(*catalog);
    const bool isKept =
        catalog && (wasDamaged || catalog->needsSave()) && CatalogStorage::keepEdits(*catalog);
    // Kept edits take one of two ways. Those of a damaged catalog are restored into the new file.
    // Those of an intact catalog with unsaved changes leave this false, and didFinishCopy() passes
    // them on after the new catalog has its ID.
    replaced->mayBeRestored = wasDamaged && isKept;
    const Result result = trashCatalog(old);
    // If the catalog couldn't be trashed, nothing is reported here, and the error goes back to the
    // copier.
    if (catalog && !result && !isKept)
        CatalogStorage::reportUnsavedEdits(*catalog);
    return result;
}

bool mayReplaceCatalog(const Catalog &catalog, MacSeconds modified)
{
    const Alert question = {Text::CatalogIsKnown(catalog.name()),
        Text::ReplacingCatalog(dbGetCatalogString(catalog.id(), CatalogString::Modified),
            PMRStringMakeDateTimeString(modified, true, true)),
        {Text::KeepExisting(), Text::Replace()}};
    // Any answer other than Replace keeps the existing catalog.
    return runAlert(question) == AlertAnswer::SecondButton;
}

void didFinishCopy(const TavCopyFileAsync &copy, ReplacedCatalog &replaced, const WaitingPeople &people,
    const std::function<void(const ItemRef &)> &show)
{
    // The copy ends later than the command, so the database may be gone by then.
    VXCoreDatabase *database = VXCoreDatabase::instance();
    if (!database)
        return;
    const auto restore = [&] { return int(restoreKeptCatalog(copy.targetPath())); };
    // Restoring works on the file at the target path, so it must be finished before the library
    // adds that file.
    const bool isRestored =
        replaced.mayBeRestored && runBehindPanel(Text::SavingCatalog, restore) == Result::Ok;
    std::optional<FormerVersion> &former = replaced.version;
    quint32 catalog = 0;
    // After an error, the albums aren't told and the kept edits aren't passed on, as there is no
    // new catalog for them.
    if (const Result error = database->addNewCatalogFile(copy.targetPath(), &catalog, people))
        return ioErrorNameRef(Text::ToImportCatalog, error, copy.sourcePath());
    if (VXAlbumsManager *albums = VXAlbumsManager::sharedManager(); albums && former)
        albums->catalogWasReplaced(*former, catalog);
    if (former && former->catalog.catalog() && !isRestored)
        CatalogStorage::passKeptEditsOn(*former->catalog.catalog());
    // The catalog has been added in any case; only showing it depends on whether people still
    // wait.
    if (people.stillWait())
        show(VextalItem::itemWithCatalog(catalog));
}

// Callers treat a null text differently: updateCatalogs() then shows nothing, while
// updateFolders() falls back on the general text for the result.
QString whyNotUpdated(int result, quint32 catalog)
{
    switch (result) {
    case VXFolderUpdater::CatalogIsLocked:
    case Result::UpdateLocked:
        return resultText(whyLocked(catalog));
    case Result::UpdateAudioDisc:
        return Text::AudioCDNeverChanges();
    case Result::UpdateRunning:
        return Text::BeingUpdatedAlready();
    case VXFolderUpdater::FolderStaysClosed:
        return Text::FolderStaysClosed();
    default:
        return {}; // people were asked or told already
    }
}

QString pathOfLocation(const RealItem &location)
{
    return location.isItem() ? dbGetCatalogItemPath(location.catID, location.catItemID)
                             : catalogStartPath(location.catID);
}

// Returns the ID of the folder, which may have existed before.
std::optional<quint32> addFolderEntry(quint32 catalog, quint32 parent, const QString &name)
{
    // An existing entry is reused, so creating "a/b" where "a" is listed already adds only "b". A
    // new entry gets size 0 and the current time for both dates.
    quint32 id = dbFindItemInFolder(catalog, parent, name);
    const TMTime now = convMacTime2TamblorTime(KVGetDateTime());
    if (id == noID && dbCatItemAddItem(catalog, parent, {name, true, 0, now, now}, &id) != Result::Ok)
        return {};
    return id;
}
}

// Here, 0 stands for the top level, while no value means that the item is neither a catalog nor a
// catalog folder. A catalog yields the folder that contains it.
std::optional<quint32> catalogFolderFor(const ItemRef &item)
{
    if (!item || item->itemClass() == ItemClass::Library || item->itemClass() == ItemClass::SourceListRoot)
        return 0;
    if (item->isCatalog())
        return item->parentToken().catID;
    return item->isCatalogFolder() ? std::optional(item->itemID()) : std::nullopt;
}

ItemRef newCatalogFolder(const ItemList &selection)
{
    // With several items selected, or one that yields no folder, the new folder goes to the top
    // level.
    const quint32 parent = selection.size() == 1 ? catalogFolderFor(selection.first()).value_or(0) : 0;
    Result error;
    if (const quint32 folder = lsCreateNewCatalogFolder(parent, {}, &error))
        return VextalItem::itemWithCatalogFolder(folder);
    ioError(Text::ToCreateCatalogFolder, error);
    return nullptr;
}

void addCatalogFile(const QString &path, quint32 folder, std::function<void(const ItemRef &)> show)
{
    const QFileInfo file(path);
    // The library may list the file by the path given or by the one with links resolved, so both
    // are tried before the file is examined.
    for (const QString &spelling : {file.absoluteFilePath(), feRealPath(path)}) {
        if (const quint32 known = lsGetCatalogIDFromFilePath(spelling))
            return show(VextalItem::itemWithCatalog(known));
    }
    GivenCatalog given;
    const QString folderPath = lsGetCatFolderPath(folder);
    if (const Result error =
            folderPath.isNull() ? int(Result::FileNotFound) : int(examineGivenCatalog(path, &given)))
        return ioErrorNameRef(Text::ToImportCatalog, error, path);
    // A damaged catalog is replaced without asking, and one of the same version never is, unless
    // it's damaged. People are only asked if an intact catalog has another version.
    const bool mayReplace = given.known
        && (hasDamagedFile(*given.known) // the library may go on listing it
            || (!given.isSameVersion && mayReplaceCatalog(*given.known, given.modified)));
    if (given.known && !mayReplace)
        return show(VextalItem::itemWithCatalog(given.known->id()));
    const auto replaced = std::make_shared<ReplacedCatalog>();
    const auto copier = std::make_shared<TavCopyFileAsync>(
        folder, [show, replaced, people = WaitingPeople()](const TavCopyFileAsync &copy) {
            didFinishCopy(copy, *replaced, people, show);
        });
    // A damaged file can be in the way even if it belongs to no known catalog. Either way, the
    // copy takes the path of the old file instead of a new one in the chosen folder.
    const QString old = given.known ? given.known->path() : given.damagedFile;
    if (!old.isEmpty())
        return copier->copyFileAtPath(
            path, old, Text::CopyingCatalog(), [path, replaced](const QString &target) {
                return trashReplacedCatalog(target, path, replaced.get());
            });
    QString name = file.fileName();
    if (name.startsWith('.'))
        name.front() = '-'; // the next update would skip a hidden file
    QString target = folderPath + '/' + name;
    // A new name is only needed if another file has this one. If both paths lead to the same file,
    // such as when it's in this folder already, the name stays.
    if (feFileExists(target) && feRealPath(target) != feRealPath(path)) // many disks have the same name
        target = folderPath + '/'
            + feGetUniqueFileName(folderPath, QFileInfo(name).completeBaseName(), file.suffix());
    copier->copyFileAtPath(path, target, Text::CopyingCatalog());
}

void updateCatalogs(const ItemList &items)
{
    std::vector<quint32> catalogs;
    // A catalog can be selected both by itself and through its folder. It's listed once, so that
    // it isn't updated twice.
    const auto add = [&](const ItemRef &item) {
        const RealItem real(*item);
        if (real.hasCatalog() && std::ranges::find(catalogs, real.catID) == catalogs.end())
            catalogs.push_back(real.catID);
    };
    for (const ItemRef &item : items) {
        add(item);
        if (item->isCatalogFolder())
            std::ranges::for_each(VextalItem::allCatalogsOfCatalogFolder(item), add);
    }
    bool mayAsk = true; // false once people haven't connected a disk
    for (quint32 catalog : catalogs) {
        // Example: A and B aren't connected, C is. If the update of A ends with UpdateNotMounted,
        // B is skipped without a further question, but C is still updated, as are cloud catalogs.
        if (!mayAsk && !isCloudCatalog(catalog) && ask<Volumes>()->mountedPath(catalog).isNull())
            continue;
        const Result result = caDoUpdate(catalog, false, false);
        mayAsk &= result != Result::UpdateNotMounted;
        if (const QString why = whyNotUpdated(result, catalog); !why.isNull()) {
            const QString name = dbGetCatalogString(catalog, CatalogString::Name);
            displayMessageAndInformation(Text::CannotBeUpdated(name), why);
        }
    }
}

void updateFolders(const ItemList &folders)
{
    FileFinder finder;
    for (const ItemRef &folder : folders) {
        // If the disk isn't brought, the remaining folders are given up as well, just as after a
        // cancel below. Other failures only affect one folder, and the loop goes on.
        if (!askAbout({folder}, [&] { return finder.bringMedium(RealItem(*folder).catID); }))
            return;
        const Result result = VXFolderUpdater::updateFolder(folder);
        if (result == Result::Cancelled)
            return;
        // When several folders are selected, one that stays closed is passed over without a
        // message. If it's the only one, people are told why nothing happened.
        const bool isOneOfMany = result == VXFolderUpdater::FolderStaysClosed && folders.size() > 1;
        if (result == Result::Ok || isOneOfMany)
            continue;
        const QString why = result == VXFolderUpdater::FolderIsNotOnDisk
            ? resultText(Result::FileNotFound)
            : whyNotUpdated(result, RealItem(*folder).catID);
        displayMessageAndInformation(
            Text::CannotBeUpdated(folder->name()), why.isNull() ? resultText(result) : why);
    }
}

QString ejectableVolume(const VextalItem &item)
{
    const RealItem real(item);
    const QString path = real.isCatalog() ? ask<Volumes>()->mountedPath(real.catID) : QString();
    // Null if the item isn't a catalog, its volume isn't mounted or the volume can't be ejected.
    return !path.isNull() && canEjectVolume(path) ? path : QString();
}

// Empty if people canceled or were told why no folder can be created.
static QString nameOfNewFolder(const ItemRef &location)
{
    const RealItem real(*location);
    const bool isLocked = dbGetCatalogLocked(real.catID);
    // People aren't asked for the disk of a locked catalog, since no folder could be created there
    // anyway.
    if (!isLocked && !FileFinder().bringMedium(real.catID))
        return {};
    if (isLocked || !feCanWrite(pathOfLocation(real))) {
        QApplication::beep();
        displayMessage(resultText(whyLocked(real.catID)));
        return {};
    }
    const QString title = Text::NewFolder();
    const QString prompt =
        (real.isCatalog() ? Text::NewFolderInCatalog : Text::NewFolderInFolder)(location->name());
    NameDialog dialog(title, prompt, title);
    // The volume is checked after the dialog, because a disk can be disconnected while the dialog
    // is open.
    const bool isWanted =
        dialog.exec() == QDialog::Accepted && ask<Volumes>()->volumeIsCertain(real.catID, true);
    return isWanted ? dialog.name() : QString();
}

void askForNewFolder(const ItemRef &location)
{
    QString name;
    // The name is set inside the callback, so it's only valid if askAbout() returns true.
    // createFolder() reports its own errors, which is why its result isn't used.
    if (askAbout({location}, [&] { return !(name = nameOfNewFolder(location)).isEmpty(); }))
        createFolder(name, *location);
}

bool createFolder(const QString &name, const VextalItem &location)
{
    const RealItem real(location);
    // A name can describe nested folders: "Photos//2024/" becomes "Photos" and "2024". A name of
    // slashes alone leaves no parts and is refused.
    const QStringList names = name.split('/', Qt::SkipEmptyParts);
    const QString start = real.hasCatalog() ? pathOfLocation(real) : QString();
    const QString path = start + '/' + names.join('/');
    // The first check that fails decides the error. Making the folder on disk comes last, so
    // nothing is created unless all the others have passed.
    int error = Result::Ok;
    if (names.isEmpty())
        error = Result::BadParameter;
    else if (std::ranges::any_of(names, [](const QString &part) { return part.startsWith('.'); }))
        error = Result::HiddenName;
    else if (start.isNull() || !fePathIsFolder(start))
        error = Result::FileNotFound;
    else if (feFileExists(path))
        error = Result::FileExists;
    else if (dbGetLastUsedCatItemID(real.catID) == noID || feMakeFolder(path))
        error = Result::WritePermission;
    // Each new entry becomes the parent of the next. For "a/b" in item 7, "a" is added to 7, and
    // if it gets ID 12, "b" is added to 12. In a catalog itself, this starts at 0. The loop ends
    // at the first failure, so the parent always has a value when it's used.
    std::optional<quint32> folder = real.isItem() ? real.catItemID : 0;
    for (auto part = names.begin(); !error && part != names.end(); ++part) {
        folder = addFolderEntry(real.catID, *folder, *part);
        error = folder ? Result::Ok : Result::Failed;
    }
    if (error)
        ioErrorNameRef(Text::ToCreateFolder, error, name);
    return !error;
}
