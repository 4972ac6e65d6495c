#include "catalog/database/database.texts.h"
#include "catalog/library/catalogdata.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/storage/catalogstorage.h"
#include "cataloging/cataloging.texts.h"
#include "cataloging/handover.h"
#include "cataloging/listedhandover.h"
#include "cataloging/request/questions.h"
#include "cataloging/request/updaterlog.h"
#include "cataloging/volumes/volumefacts.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/alerts.h"
#include "core/feedback/resulttext.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/cloudservice.h"

namespace {
// Lists a store to create or update a catalog.
class CloudRun : public std::enable_shared_from_this<CloudRun> {
public:
    CloudRun(
        CloudService &service, const std::shared_ptr<CloudStore> &store, quint32 catalog, bool unattended)
        : m_service(service)
        , m_store(store)
        , m_identity(store->identity())
        , m_name(m_identity.catalogName)
        , m_unattended(unattended)
        , m_outcome{{}, 0, catalog, catalog != 0}
    {
    }

    void begin();

private:
    void list(Progress &progress);
    void listOnce(Progress &progress);
    void finish(bool isQuitting);
    bool keepsWhatWasListed();
    int save();
    void tell();

    CloudService &m_service;
    const std::shared_ptr<CloudStore> m_store;
    const CloudIdentity m_identity;
    QString m_name;
    const bool m_unattended;
    const WaitingPeople m_people;
    const quint64 m_startTick = KVTickCount();
    CatalogingOutcome m_outcome;
    int m_saved = 0;
    quint64 m_leftOut = 0, m_unreadFolders = 0;
    CloudOutcome m_listed = CloudOutcome::cancelled(); // until the listing starts
    ScanResult m_scan;
    std::optional<CatalogInUse> m_beingUpdated;
};

quint32 findByPath(const CatalogSnapshot &catalog, const QStringList &names)
{
    quint32 folder = 0;
    for (const QString &name : names) {
        const auto children = catalog.children(folder);
        const auto found = std::ranges::find_if(children, [&](quint32 id) {
            const ItemReader item(catalog, id);
            return item.record().isFolder() && item.nameOnDisk() == name;
        });
        if (found == children.end())
            return 0;
        folder = *found;
    }
    return folder;
}

void copyFolder(const CatalogSnapshot &before, quint32 folder, ListedCatalog &now, quint32 target)
{
    for (const quint32 id : before.children(folder)) {
        const ItemReader item(before, id);
        ListedItem copy;
        copy.name = item.nameOnDisk();
        copy.created = item.record().created;
        copy.modified = item.record().modified;
        copy.found.add(ItemField::MoreText, item.field(ItemField::MoreText).toByteArray());
        if (item.record().isFolder()) {
            copyFolder(before, id, now, now.addFolder(copy, target));
        } else {
            copy.size = item.record().size();
            now.addFile(copy, target);
        }
    }
}

void CloudRun::begin()
{
    TextID caption = Text::Cataloging;
    if (const CatalogRef old = CatalogList::singleton().find(m_outcome.catalog)) {
        m_beingUpdated.emplace(old, CatalogUse::Update);
        m_name = old->name();
        caption = Text::UpdatingCatalog;
    }
    CatalogingProcess(true);
    m_service.queue().add({{m_name, caption, 0, Text::Cancel},
        [run = shared_from_this()](Progress &progress) { run->list(progress); },
        [run = shared_from_this()](bool isQuitting) { run->finish(isQuitting); }});
    if (!m_unattended)
        m_service.workBegins();
}

// A folder that is renamed meanwhile may be missing from the listing, or be there twice.
void CloudRun::list(Progress &progress)
{
    constexpr int mostAttempts = 3;
    listOnce(progress);
    for (int attempt = 2; m_listed.wasOvertaken && attempt <= mostAttempts; ++attempt)
        listOnce(progress);
}

void CloudRun::listOnce(Progress &progress)
{
    constexpr quint32 networkFileSystem = 9;
    const CatalogRef old = CatalogList::singleton().find(m_outcome.catalog);
    const quint32 folder = old ? old->block().mCatFolderID : 0;
    ListedCatalog catalog(folder, std::make_shared<ThumbnailSpool>(folder));
    catalog.setText(CatalogField::Name, m_identity.catalogName);
    catalog.setText(CatalogField::VolumeName, m_identity.volumeName);
    catalog.setText(m_identity.idField, m_identity.id);
    catalog.block().mVolumeType = m_identity.volumeType;
    catalog.block().mFSType = networkFileSystem;
    CloudListing listing{.catalog = catalog, .mayAsk = !m_unattended};
    m_listed = m_store->list(listing, progress);
    m_leftOut = listing.leftOut;
    m_unreadFolders = listing.unread.size();
    if (m_listed.isDone() && progress.isCancelled())
        m_listed = CloudOutcome::cancelled();
    if (m_listed.isDone() && catalog.error())
        m_listed = {catalog.error()};
    if (!m_outcome.isUpdate) {
        m_scan.catalog = catalog.take();
    } else if (m_listed.isDone() && old) {
        const CatalogSnapshot before(old);
        for (const CloudListing::Unread &unread : listing.unread) {
            if (const quint32 known = findByPath(before, unread.names))
                copyFolder(before, known, catalog, unread.folder);
        }
        m_listed = {prepareReplacement(old, catalog, m_scan)};
    }
}

// Returns true if the listing is to be saved. People can keep part of a new catalog, but an incomplete
// listing never updates an existing one.
bool CloudRun::keepsWhatWasListed()
{
    if (!m_unattended)
        m_service.queue().letNextBegin(); // there may be a question, and people may be away
    const quint64 count = m_scan.catalog.data.count();
    if (m_outcome.isUpdate) {
        const quint64 before = m_scan.previous.data.count();
        if (m_listed.isDone() && count == 0 && before > 0)
            m_listed = {
                mayEmptyCatalog(m_identity.volumeName, m_name, before, !m_unattended), Text::StoreIsEmpty()};
        return m_listed.isDone();
    }
    if (m_listed.isDone() && count == 0)
        m_listed = CloudOutcome::failed(Text::StoreIsEmpty());
    if (m_listed.isDone() || count == 0)
        return m_listed.isDone();
    const QString why = m_listed.isCancelled() ? m_name : m_name + "\n\n" + m_listed.text();
    if (!askToKeepPartialCatalog(why))
        m_listed = CloudOutcome::cancelled(); // they already know the reason
    else
        m_listed = {};
    return m_listed.isDone();
}

int CloudRun::save()
{
    UnseenProgress progress; // saving shows its own panel if it takes long
    if (m_outcome.isUpdate)
        return catalogDoAnUpdate(m_scan, progress, m_people, m_outcome.catalog);
    giveSerialNumber(m_scan.catalog);
    return catalogAddNewCatalog(m_scan, progress, m_people, &m_outcome.catalog);
}

void CloudRun::finish(bool isQuitting)
{
    if (isQuitting)
        m_listed = CloudOutcome::cancelled();
    else if (keepsWhatWasListed())
        m_saved = m_listed.result = save();
    m_scan = ScanResult();
    m_outcome.result = m_listed.result;
    m_beingUpdated.reset();
    CatalogingProcess(false);
    if (m_unattended && m_outcome.isUpdate) {
        const QString line = updateLogEntry(m_outcome, m_name, m_startTick);
        ask<UpdaterLog>()->addUpdaterLogEntry(
            m_listed.reason.isEmpty() ? withReason(line, m_listed.result) : line + ": " + m_listed.reason);
    }
    Notifications::center().post(Notify::CatalogingDone, m_outcome);
    if (!isQuitting)
        tell();
}

void CloudRun::tell()
{
    if (m_listed.isDone()) {
        if (m_leftOut && !m_unattended)
            m_service.tell(Text::FilesWithoutName(m_leftOut));
        if (m_unreadFolders && !m_unattended)
            m_service.tell(Text::FoldersNotListed(m_unreadFolders));
        return tellCatalogIsDone(m_outcome.isUpdate, m_name);
    }
    if (isSavedLater(m_outcome))
        return;
    if (m_saved && !m_unattended)
        return ioErrorNameRef(Text::ToSaveCatalog, m_saved, m_name);
    const QString failure = m_outcome.isUpdate ? Text::CatalogUnchanged(m_name, m_listed.text())
                                               : Text::CloudCatalogNotMade(m_name, m_listed.text());
    if (m_listed.isCancelled())
        return;
    TavForceLog(failure);
    if (m_unattended)
        return;
    if (!m_listed.needsPeople)
        return m_service.tell(failure);
    m_service.askToConnect(m_listed, [service = &m_service, store = m_store, outcome = m_outcome] {
        if (outcome.isUpdate)
            updateStoreCatalog(*service, outcome.catalog, false).ignore("it was possible a moment ago");
        else
            std::make_shared<CloudRun>(*service, store, 0, false)->begin();
    });
}
}

void catalogStore(CloudService &service, const std::shared_ptr<CloudStore> &store)
{
    const CloudIdentity identity = store->identity();
    if (const quint32 known = dbGetCatalogForCloudID(identity.id, identity.idField)) {
        const DuplicateAnswer answer =
            ask<CatalogingQuestions>()->duplicate({.catalog = known, .isExact = {}});
        if (answer == DuplicateAnswer::Cancel)
            return;
        if (answer == DuplicateAnswer::UpdateExisting) {
            if (const Result refusal = updateStoreCatalog(service, known, false))
                service.tell(Text::CatalogUnchanged(
                    dbGetCatalogString(known, CatalogString::Name), resultText(refusal)));
            return;
        }
    }
    std::make_shared<CloudRun>(service, store, 0, false)->begin();
}

Result updateStoreCatalog(CloudService &service, quint32 catalog, bool unattended)
{
    if (const int refusal = mayUpdate(catalog))
        return refusal;
    const std::shared_ptr<CloudStore> store = service.storeOf(catalog);
    if (!store)
        return Result::UpdateNoCatalog;
    std::make_shared<CloudRun>(service, store, catalog, unattended)->begin();
    return Result::Ok;
}
