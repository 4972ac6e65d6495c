/*
 * Finds the volume of a catalog in steps: first among the mounted volumes, then on the catalog's
 * file server, and then by asking people to insert it. Before an update uses a volume or a catalog
 * gets a new place, doubts about its identity are put to people. Their answers about disks and
 * folders go through peopleAgree(), which drops them if the volumes have changed in the meantime.
 * A confirmed volume is noted in the mount cache or, by its disk ID, in the catalog itself.
 * Addresses in catalogs must pass fileServerAddress() before they are used to mount a share.
 */
#include "cataloging/volumes/reconnecting.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/sequenceframes.h"
#include "catalog/hooks/volumes.h"
#include "catalog/library/catalogactions.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/snapshot.h"
#include "catalog/storage/token.h"
#include "cataloging/request/catalogingprefs.h"
#include "cataloging/request/cloudcatalogs.h"
#include "cataloging/request/questions.h"
#include "cataloging/volumes/diskid.h"
#include "cataloging/volumes/knownservers.h"
#include "cataloging/volumes/mountcache.h"
#include "cataloging/volumes/volumeidentity.h"
#include "cataloging/volumes/volumes.texts.h"
#include "cataloging/volumes/watchedvolume.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/folderchooser.h"
#include "core/feedback/resulttext.texts.h"
#include "core/feedback/serverwork.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "core/text/common.texts.h"
#include "platform/volumes/volumes.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QUrl>
#include <memory>
#include <mutex>

static bool isLocked(const Catalog &catalog)
{
    return catalog.block().mCatalogStatus != CatalogStatus::Writable;
}

// Catalogs can come from anywhere, so only addresses of file servers are accepted.
QString fileServerAddress(const QString &text)
{
    static const QStringList servers{"smb", "nfs", "afp", "sftp", "ssh", "ftp", "ftps", "dav", "davs"};
    const QUrl address(text);
    if (!servers.contains(address.scheme()) || address.host().isEmpty())
        return {};
    // In "smb://ann:12/34@server", part of the password would be read as a port and a path, and then be
    // stored.
    if (address.port() >= 0 && address.userInfo().isEmpty() && text.contains('@'))
        return {};
    return address.toString(QUrl::FullyEncoded | QUrl::RemovePassword);
}

QString mountAddressOfCatalog(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return {};
    // The address that people have entered. Before that, the field only has the server's name.
    const QString typed =
        fileServerAddress(QString::fromUtf8(catalog->field(CatalogField::MountInformation)));
    // A bare server name such as "server" has no scheme, so it gives null above, and the address
    // stored when the catalog was bound to its volume is used instead.
    return typed.isNull() ? fileServerAddress(QString::fromUtf8(catalog->field(CatalogField::VolumeAlias)))
                          : typed;
}

namespace {
// After mounting a share, the desktop reports it a moment later and on another thread.
class SharesJustMounted {
public:
    void add(const QString &address)
    {
        const std::lock_guard lock(m_mutex);
        // Adding an address again replaces its timer, so the minute starts anew.
        m_until.insert(keyOf(address), QDeadlineTimer(std::chrono::minutes(1)));
    }
    void remove(const QString &address)
    {
        const std::lock_guard lock(m_mutex);
        m_until.remove(keyOf(address));
    }
    bool contains(const QString &address)
    {
        const std::lock_guard lock(m_mutex);
        // For an unknown address, value() returns a default QDeadlineTimer, which has already
        // expired, so the result is false.
        return !m_until.value(keyOf(address)).hasExpired();
    }

private:
    static QString keyOf(const QString &address)
    {
        return QUrl(address).toString(QUrl::RemoveUserInfo | QUrl::StripTrailingSlash).toLower();
    }

    std::mutex m_mutex;
    QHash<QString, QDeadlineTimer> m_until;
};
}

static SharesJustMounted &sharesJustMounted()
{
    static SharesJustMounted shares;
    return shares;
}

bool wasJustMountedForACatalog(const QString &mountPath)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(mountPath);
    return volume && sharesJustMounted().contains(volume->remountUrl);
}

int mountShareForACatalog(const QString &address, const QString &user, const QString &password)
{
    // Added before mounting, because another thread can ask about the share before mountShare()
    // returns. After a failure it's removed, so that a share which people then mount themselves
    // isn't mistaken for this one.
    sharesJustMounted().add(address);
    const int error = platform::mountShare(address, user, password);
    if (error)
        sharesJustMounted().remove(address);
    else
        sharesJustMounted().add(address); // mounting may have taken a while
    return error;
}

bool mayConnectForACatalog(quint32 catalog, const QString &address, bool mayAsk)
{
    if (isKnownServer(address))
        return true;
    const QString server = QUrl(address).host(QUrl::FullyEncoded); // some letters look alike
    const QString name = dbGetCatalogString(catalog, CatalogString::Name);
    if (!mayAsk
        || !confirm(
            Text::ConnectToServerQuestion(server), Text::FilesAreOnServer(name), Text::ConnectToServer))
        return false;
    // Stored as soon as people agree, before any connection. If mounting then fails, they aren't
    // asked about this server again.
    rememberServer(address);
    return true;
}

bool mountAVolumeFromCatalog(quint32 catalog)
{
    const QString address = mountAddressOfCatalog(catalog);
    // True here means that the caller can go on, not that something was mounted. bringVolume()
    // then searches again and, if need be, asks people to insert the volume.
    if (address.isNull() || Prefs::ignoreAutoMount.get())
        return true;
    if (!mayConnectForACatalog(catalog, address, true))
        return false;
    // An error is only logged, for the same reason: people can still connect the volume by hand.
    // Only their refusal returns false.
    if (const int error = mountShareForACatalog(address, {}, {}))
        TavLog(formatText(" error in mountAVolumeFromCatalog: %@", {qt_error_string(error)}));
    return true;
}

// People's answer counts only for the disk they were asked about. Before they answer, another one may take
// its place, or they may connect the catalog's own disk as well.
static bool peopleAgree(quint32 catalog, const QString &path, const std::function<bool()> &question)
{
    // Both are recorded before the question appears, because they describe what people see while
    // they answer.
    const VolumeOfCatalog found = cachedVolumeOfCatalog(catalog);
    const WatchedVolume volume(path);
    if (!question())
        return false;
    const VolumeOfCatalog now = cachedVolumeOfCatalog(catalog);
    // The twin counts too. If it was null and a clone was mounted during the question, the path is
    // the same but the answer no longer says which of the two disks was meant.
    if (volume.isStillThere() && now.path == found.path && now.twin == found.twin)
        return true;
    displayMessageAndInformation(Text::VolumesHaveChanged(), Text::CheckVolumesAndTryAgain());
    return false;
}

// A disk and its clone look the same, but the files on one of them may be older.
static bool peopleChooseDisk(quint32 catalog, const VolumeOfCatalog &found)
{
    // Set by the question below, which peopleAgree() calls before it returns. It must outlive that
    // call, because it tells which of the two disks was chosen.
    int answer = AlertAnswer::NobodyThere;
    const bool isChosen = peopleAgree(catalog, found.path, [&] {
        answer =
            runAlert({.message = Text::WhichDiskQuestion(dbGetCatalogString(catalog, CatalogString::Name)),
                .information = Text::DisksAreIdentical(),
                .buttons = {Text::Cancel(), found.path, found.twin}});
        // The buttons are in the order of the list: the first cancels, the second is found.path
        // and the third is found.twin.
        return answer == AlertAnswer::SecondButton || answer == AlertAnswer::ThirdButton;
    });
    // The chosen disk is the first argument and the rejected one the second, so the two calls
    // differ only in their order.
    if (isChosen && answer == AlertAnswer::SecondButton)
        soMountCacheChooseDisk(found.path, found.twin);
    else if (isChosen)
        soMountCacheChooseDisk(found.twin, found.path);
    return isChosen;
}

static VolumeOfCatalog bringVolume(quint32 catalog, bool mayAsk)
{
    if (isCloudCatalog(catalog))
        return {};
    // A server that doesn't respond is dealt with first, before the search below. If waiting for
    // it fails, the catalog has no volume for now. Without mayAsk, this isn't checked.
    if (const QString hanging = mayAsk ? hangingVolumeOf(catalog) : QString();
        !hanging.isNull() && !awaitHangingServer(hanging))
        return {};
    VolumeOfCatalog found = findVolumeOfCatalog(catalog);
    if (found.path.isNull() && mayAsk) {
        // People have refused to connect, so they aren't asked to insert the volume either.
        if (!mountAVolumeFromCatalog(catalog))
            return {};
        // Mounting doesn't tell where the volume is, and it may have failed, so only a new search
        // shows whether the catalog's volume is there.
        found = findVolumeOfCatalog(catalog);
    }
    if (found.path.isNull() && mayAsk) {
        ask<CatalogingQuestions>()->insertVolume(catalog);
        found = findVolumeOfCatalog(catalog);
    }
    // Without mayAsk, a disk with a twin is returned as it is, and the caller must look at
    // isCertain.
    if (found.twin.isNull() || !mayAsk)
        return found;
    // Searches once more, so that the result takes the choice into account that was just stored in
    // the mount cache.
    return peopleChooseDisk(catalog, found) ? findVolumeOfCatalog(catalog) : VolumeOfCatalog();
}

QString pleaseInsert(quint32 catalog)
{
    return bringVolume(catalog, true).path;
}

static bool peopleKnowVolume(const Catalog &catalog, const VolumeOfCatalog &found, TextID risk, TextID action)
{
    return peopleAgree(catalog.id(), found.path, [&] {
        return confirm(
            Text::ReallyTheVolumeQuestion(found.path, catalog.name()), risk(), action, Stakes::High);
    });
}

// If the catalog's folder was in a home folder that this computer doesn't have: the same folder in the
// current user's home.
static QString standInFor(const Catalog &catalog, const QString &volume)
{
    const bool isInMissingHome = (catalog.block().mMoreFlags & CatalogFlag::FolderCatalog)
        && feIsInMissingHome(volume, catalog.field(CatalogField::FolderPath));
    return isInMissingHome ? dbGetVolumeStartPath(catalog.id(), volume) : QString();
}

static bool peopleKnowFolder(const Catalog &catalog, const QString &folder, TextID action)
{
    // Watches the folder instead of the root of the volume, as the question is about the folder.
    return peopleAgree(catalog.id(), folder, [&] {
        return confirm(Text::ReallyTheFolderQuestion(folder, catalog.name()), Text::OwnersHomeIsMissing(),
            action, Stakes::High);
    });
}

bool volumeIsCertain(quint32 id, bool mayAsk)
{
    // Uses the cached result and doesn't search, which is why other threads can call this without
    // mayAsk.
    const VolumeOfCatalog found = cachedVolumeOfCatalog(id);
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (found.path.isNull() || !catalog)
        return false;
    const QString standIn = found.isConfirmed ? QString() : standInFor(*catalog, found.path);
    const bool isCertain = found.isCertain && standIn.isNull();
    if (isCertain || !mayAsk)
        return isCertain;
    const bool isRight = standIn.isNull()
        ? peopleKnowVolume(*catalog, found, Text::WrongVolumeChangesWrongFiles, Text::Continue)
        : peopleKnowFolder(*catalog, standIn, Text::Continue);
    // Stored in the mount cache only, and not in the catalog as learnDiskID() does. Opening files
    // changes nothing in the catalog, so a lasting decision isn't needed.
    if (isRight)
        soMountCacheAddCatalog(id, found.path);
    return isRight;
}

// If a copy has replaced the catalog's disk, the disk's other catalogs can then follow: see hasReplaced().
static void rememberReplacedDisk(const CatalogRef &catalog, const QString &newPlace)
{
    const std::optional<platform::Volume> volume = platform::volumeOf(newPlace);
    if (!volume)
        return;
    const VolumeIdentity old = identityOf(*catalog);
    const Likeness found = likeness(old, identityOf(*volume));
    // Any other likeness means that the catalog already recognizes this disk. Only a copied ID or
    // no likeness at all can point to a replacement.
    if (found != Likeness::CopiedDiskID && found != Likeness::None)
        return; // it's the same disk
    // If the disk had no ID, its copy has the catalog's folder in the same place. Otherwise, people may have
    // moved only this folder.
    const bool isCopy = found == Likeness::CopiedDiskID
        || (old.diskID.isEmpty() && newPlace == dbGetVolumeStartPath(catalog->id(), volume->mountPath));
    catalog
        ->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
            // Removed in any case, so that a record of an earlier replacement doesn't survive when
            // the new place isn't a copy.
            fields.remove(CatalogField::FormerVolume);
            if (isCopy)
                rememberAsFormer(old, fields);
            return 0;
        })
        .logFailure("storing which disk was replaced");
}

void learnDiskID(quint32 id, const QString &volume)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // Must happen before the new disk ID is stored, because it compares the volume with the ID
    // that the catalog has until now.
    if (catalog)
        rememberReplacedDisk(catalog, volume);
    const QString diskID = catalog ? soWriteOrGetDiskID(volume) : QString();
    // Without an ID, the catalog keeps what it had and stays in the mount cache.
    if (diskID.isNull())
        return;
    catalog
        ->editFields([&](dbmemCatBlock &, CatalogFields &fields) {
            fields.insert(CatalogField::DiskId, diskID.toUtf8());
            return 0;
        })
        .logFailure("storing the disk ID");
    // What the cache knows about this catalog was found with the old ID, so it must be looked up
    // again.
    soMountCacheRemoveCatalog(id);
}

QString volumeForUpdate(quint32 id, bool mayAsk)
{
    const VolumeOfCatalog found = bringVolume(id, mayAsk);
    // A null path is returned too, so null means that there is nothing to update from. A certain
    // volume needs no question.
    if (found.path.isNull() || found.isCertain)
        return found.path;
    // Without mayAsk, this is null on purpose, so an uncertain volume is turned down below.
    const CatalogRef catalog = mayAsk ? CatalogList::singleton().find(id) : nullptr;
    if (!catalog || !peopleKnowVolume(*catalog, found, Text::WrongVolumeEmptiesCatalog, Text::Update))
        return {};
    // An update ties the catalog to this volume, so the answer is stored for good and later
    // updates needn't ask.
    learnDiskID(id, found.path);
    return found.path;
}

QString folderForUpdate(quint32 id, const QString &volume)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    return catalog && standInFor(*catalog, volume).isNull() ? dbGetVolumeStartPath(id, volume) : QString();
}

bool soAskForReconnect(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // False means that no message was shown, so the caller has to report the problem in another
    // way.
    if (!catalog || isLocked(*catalog) || isCloudCatalog(id))
        return false;
    Alert alert;
    alert.message = Text::VolumeOfCatalogNotFound(catalog->name());
    alert.information = Text::ReconnectAdvice();
    alert.buttons = {Text::OK(), Text::Reconnect()};
    alert.style = AlertStyle::Critical;
    if (runAlert(alert) == AlertAnswer::SecondButton)
        soReconnectCatalog(id);
    // Also true if people only chose OK: they have been told.
    return true;
}

// The deepest folder in the catalog's old path that exists on the volume. Null if `volume` is null.
static QString nearOldPlace(const Catalog &catalog, const QString &volume)
{
    QByteArray path = volume.isNull() ? QByteArray() : catalog.field(CatalogField::FolderPath);
    // The path has colons. For "Users:ann:Photos", this tries the whole path, then "Users:ann",
    // then "Users". After that, lastIndexOf() returns -1, and qMax() turns it into 0, which
    // empties the path and ends the loop.
    for (; !path.isEmpty(); path.truncate(qMax(0, path.lastIndexOf(':')))) {
        if (const QString folder = feFindFolderForPath(volume, path); !folder.isNull())
            return folder;
    }
    return volume;
}

static bool isIn(const QString &folder, const ItemReader &item)
{
    const QString path = folder + '/' + item.nameOnDisk();
    // If the item stands for a sequence of frames, finding its first frame is enough.
    return feFileExists(path) || feFileExists(firstFrameOfSequence(path))
        || fileSystemPath(path).isNull(); // nobody can look for a name that isn't UTF-8
}

// Looks only as long as people are ready to wait, because slow servers need minutes for a large catalog.
static bool isComplete(const CatalogSnapshot &catalog, quint32 item, const QString &folder,
    const Progress &progress, const QDeadlineTimer &patience)
{
    const std::span<const quint32> inside = catalog.children(item);
    // When time is up, the remaining items count as present, so a slow server doesn't cause a
    // warning. Cancelling counts as missing, which ends the search at once.
    const auto isHere = [&](quint32 id) {
        return !progress.isCancelled() && (patience.hasExpired() || isIn(folder, ItemReader(catalog, id)));
    };
    const auto isFull = [&](quint32 id) {
        const ItemReader reader(catalog, id);
        const QString path = folder + '/' + reader.nameOnDisk();
        return patience.hasExpired() || reader.record().isOneFile() || fileSystemPath(path).isNull()
            || isComplete(catalog, id, path, progress, patience);
    };
    // Checks all names in this folder before it opens any subfolder. So a wrong folder is usually
    // noticed after a few lookups, before the time is spent on deep folders.
    return std::ranges::all_of(inside, isHere) && std::ranges::all_of(inside, isFull);
}

// The next update removes everything from the catalog that isn't in the folder, along with its comments.
static bool peopleAcceptLosses(const Catalog &catalog, const QString &folder)
{
    if (CatalogSnapshot(catalog.id()).isAudioCD()) // its tracks are found by their numbers
        return true;
    struct Found {
        bool something = false, everything = false, isStillThere = false;
    };
    // Owned jointly with the work below, so the results stay valid for as long as either side
    // needs them.
    const auto found = std::make_shared<Found>();
    const auto look = [found, folder, id = catalog.id()](Progress &progress) {
        progress.setIndeterminate(true);
        // Created before the search, so that isThere() can tell afterwards whether the folder was
        // replaced or went offline meanwhile. Its files would then seem to be missing.
        const TargetFolder place(folder);
        const CatalogSnapshot snapshot(id);
        constexpr std::chrono::seconds patience(20);
        found->everything = isComplete(snapshot, 0, folder, progress, QDeadlineTimer(patience));
        // Looks only at the top level. If 2 of 3 items are there, people are warned that items get
        // lost, and if none is, that the catalog will be emptied.
        found->something = std::ranges::any_of(
            snapshot.children(0), [&](quint32 item) { return isIn(folder, ItemReader(snapshot, item)); });
        found->isStillThere = place.isThere();
        return progress.isCancelled() ? int(Result::Cancelled) : int(Result::Ok);
    };
    // The search is part of the question, so a volume that changes while it runs also voids the
    // answer.
    return peopleAgree(catalog.id(), folder, [&] {
        if (lookBehindPanel({.title = Text::Reconnect()}, look) != Result::Ok)
            return false;
        if (!found->isStillThere) {
            displayMessageAndInformation(Text::ReasonFolderIsGone(folder), Text::FolderMayBeOffline());
            return false;
        }
        // If nothing is missing, people aren't asked. This includes a catalog without items.
        return found->everything
            || confirm(Text::ReallyTheFolderQuestion(folder, catalog.name()),
                found->something ? Text::WrongFolderLosesItems() : Text::WrongFolderEmptiesCatalog(),
                Text::Reconnect, Stakes::High);
    });
}

static void reconnectTo(const CatalogRef &catalog, const QString &path)
{
    // Must come first: it compares the new place with the identity and folder in the catalog,
    // which reconnecting can change.
    rememberReplacedDisk(catalog, path);
    if (const int error = lsReconnectCatalog(catalog->id(), path))
        TavLog(formatText("Error %i reconnecting catalog %@ to new path %@", {error, catalog->name(), path}));
    else
        Notifications::center().post(Notify::CatalogReconnected, dbGetCatalogToken(catalog->id()));
}

static void reconnectToChosenFolder(const CatalogRef &catalog, const QString &volume)
{
    const QString reconnect = Text::Reconnect();
    const QString path = ask<FolderChooser>()->chooseFolder(
        formatText("%@ '%@'", {reconnect, catalog->name()}), reconnect, nearOldPlace(*catalog, volume));
    if (!path.isNull() && peopleAcceptLosses(*catalog, path))
        reconnectTo(catalog, path);
}

void soReconnectCatalog(quint32 id)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    // The path may be null if the volume isn't mounted. The folder chooser then gets no folder to
    // start in.
    if (catalog && !isLocked(*catalog))
        reconnectToChosenFolder(catalog, ask<Volumes>()->mountedPath(id));
}

void reconnectCatalogToVolume(quint32 id, const QString &mountPath)
{
    const CatalogRef catalog = CatalogList::singleton().find(id);
    if (!catalog)
        return;
    const QString folder = dbGetVolumeStartPath(id, mountPath);
    if (folder.isNull())
        return reconnectToChosenFolder(catalog, mountPath);
    // In this case, the folder found above is the one in the current user's home.
    const bool isInMissingHome = !standInFor(*catalog, mountPath).isNull();
    // Another user's files would differ anyway, so people are asked directly. Otherwise, the
    // contents are compared, and people are asked only if something is missing.
    if (isInMissingHome ? peopleKnowFolder(*catalog, folder, Text::Reconnect)
                        : peopleAcceptLosses(*catalog, folder))
        reconnectTo(catalog, folder);
}
