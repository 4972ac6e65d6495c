#include "catalog/entries/itemedits.h"
#include "catalog/items/realitem.h"
#include "catalog/storage/snapshot.h"
#include "catalog/versions/itemfinder.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/passingnotes.h"
#include "core/files/copycheck.h"
#include "core/files/fileengine.h"
#include "core/files/targetfolder.h"
#include "core/files/temporaryfolder.h"
#include "online/clouds/arrivingfile.h"
#include "online/clouds/clouds.texts.h"
#include "online/clouds/cloudservice.h"

#include <QDir>
#include <map>
#include <set>

namespace {
// The chosen items and their catalogs at that time. An update could change the IDs while they wait in the
// queue.
struct Chosen {
    std::shared_ptr<CloudStore> store;
    CatalogSnapshot catalog;
    std::vector<quint32> items;
};

std::vector<Chosen> chosenItems(CloudService &service, const ItemList &items)
{
    std::map<quint32, std::vector<quint32>> byCatalog;
    for (const ItemRef &item : items) {
        const RealItem real(*item);
        if (real.isItem())
            byCatalog[real.catID].push_back(real.catItemID);
    }
    std::vector<Chosen> chosen;
    for (const auto &[catalog, itemsOfCatalog] : byCatalog) {
        if (const std::shared_ptr<CloudStore> store = service.storeOf(catalog)) {
            const CatalogSnapshot snapshot(catalog);
            chosen.push_back({store, snapshot, snapshot.outermost(itemsOfCatalog)});
        }
    }
    return chosen;
}

// Downloads the chosen items. If people must connect again first, it continues where it stopped.
class Download : public std::enable_shared_from_this<Download> {
public:
    Download(CloudService &service, std::vector<Chosen> chosen, QString folder)
        : m_service(service)
        , m_chosen(std::move(chosen))
        , m_folder(folder)
    {
    }

    void begin();

private:
    using ItemKey = std::pair<quint32, quint32>; // IDs of the catalog and item at the time people chose them

    void run(ListedProgress &progress);
    void tell();
    void fetch(CloudStore &store, const ItemReader &item, const QString &folder);
    bool fetchFile(CloudStore &store, const CloudItem &file, const QString &folder);
    void countFiles();
    void fail(const CloudItem &item, const CloudOutcome &why);
    bool goesOn() const { return !m_progress->isCancelled() && !m_end; }

    CloudService &m_service;
    const std::vector<Chosen> m_chosen;
    const TargetFolder m_folder;
    ListedProgress *m_progress = nullptr;
    quint64 m_total = 0, m_done = 0, m_filesLeft = 0;
    int m_failures = 0;
    QString m_firstFailure, m_firstReason;
    std::optional<CloudOutcome> m_end; // why the remaining files are skipped
    std::set<ItemKey> m_arrived; // downloaded files
    std::map<ItemKey, QString> m_made; // created folders and their paths
};

void Download::begin()
{
    m_service.queue().add({{QDir(m_folder.path()).dirName(), Text::DownloadingFiles, 0, Text::Cancel},
        [download = shared_from_this()](ListedProgress &progress) { download->run(progress); },
        [download = shared_from_this()](bool isQuitting) {
            if (!isQuitting)
                download->tell();
        }});
    m_service.workBegins();
}

void Download::countFiles()
{
    m_total = m_done = m_filesLeft = 0;
    for (const Chosen &chosen : m_chosen) {
        const auto count = [&](quint32 id) {
            if (m_arrived.contains({chosen.catalog.catalog()->id(), id}))
                return;
            const ItemReader item(chosen.catalog, id);
            const ItemRecord &record = item.record();
            m_total += record.isFolder() ? 0 : record.size();
            m_filesLeft += !record.isFolder();
        };
        for (const quint32 item : chosen.items) {
            count(item);
            std::ranges::for_each(chosen.catalog.descendants(item), count);
        }
    }
}

void Download::fail(const CloudItem &item, const CloudOutcome &why)
{
    if (why.isCancelled())
        return;
    TavForceLog(formatText("not downloaded: %@  (%@)", {item.path(), why.text()}));
    if (m_failures++ == 0) {
        m_firstFailure = item.path();
        m_firstReason = why.text();
    }
    if (why.concernsAll || why.needsPeople)
        m_end = why;
}

void Download::run(ListedProgress &progress)
{
    m_progress = &progress;
    m_failures = 0;
    m_end.reset();
    countFiles();
    progress.setIndeterminate(m_total == 0);
    for (const Chosen &chosen : m_chosen) {
        if (const CloudOutcome outcome = chosen.store->connect(progress); !outcome.isDone())
            return fail({{chosen.store->identity().volumeName}}, outcome);
        for (const quint32 item : chosen.items)
            fetch(*chosen.store, ItemReader(chosen.catalog, item), m_folder.path());
    }
}

void Download::fetch(CloudStore &store, const ItemReader &item, const QString &folder)
{
    const ItemKey key(item.snapshot().catalog()->id(), item.id());
    if (!goesOn() || m_arrived.contains(key))
        return;
    const CloudItem wanted = CloudItem::of(item);
    if (!isPlainName(wanted.name())) // a catalog could come from anyone
        return fail(wanted, CloudOutcome::failed(Text::UnsafeName()));
    if (!wanted.isFolder) {
        if (fetchFile(store, wanted, folder))
            m_arrived.insert(key);
        return;
    }
    if (!m_made.contains(key)) {
        // A store can have a file and a folder with the same name.
        const QString made = folder + '/' + feGetUniqueFolderName(folder, wanted.name());
        if (!QDir().mkdir(made))
            return fail(wanted, {feCanWrite(folder) ? Result::Failed : Result::AccessDenied});
        m_made.emplace(key, made);
    }
    const QString target = m_made[key];
    for (const quint32 child : item.snapshot().children(item.id()))
        fetch(store, ItemReader(item.snapshot(), child), target);
    if (!goesOn() && QDir().rmdir(target)) // succeeds only if the folder is empty
        m_made.erase(key);
}

bool Download::fetchFile(CloudStore &store, const CloudItem &file, const QString &folder)
{
    m_progress->setNumber(m_filesLeft--);
    // Show the name now, because a file can take an hour.
    m_progress->setItemName(file.name(), Progress::Shown::AtOnce);
    ArrivingFile target(folder);
    target.grows = [this](quint64 size) { m_progress->setBar(m_done + size, m_total); };
    CloudOutcome outcome;
    if (!m_folder.isThere())
        outcome = {Result::NoSuchVolume, {}, false, true};
    else if (!target.error())
        outcome = store.download(file, target, *m_progress);
    if (!target.error() && outcome.isDone())
        outcome = {target.keepAs(file.name())};
    if (target.error()) // check this first, because a full disk also looks like a lost connection
        outcome = {target.error(), {}, false, true};
    m_done += file.size;
    if (!outcome.isDone())
        fail(file, outcome);
    return outcome.isDone();
}

void Download::tell()
{
    if (m_end)
        countFiles(); // only those that haven't arrived
    if (m_end && m_end->needsPeople) {
        m_service.askToConnect(*m_end, [download = shared_from_this()] { download->begin(); });
    } else if (m_end && m_filesLeft > 1) {
        m_service.tell(Text::DownloadStopped(m_filesLeft, m_end->text()));
    } else if (m_failures == 1) {
        m_service.tell(Text::NotDownloaded(m_firstFailure, m_firstReason));
    } else if (m_failures > 1) {
        m_service.tell(Text::NotDownloadedAndMore(m_failures, m_firstFailure, m_firstReason));
    }
    tellWhereFilesAre(
        qsizetype(m_arrived.size()), m_folder.path(), Text::OneFileDownloaded, Text::FilesDownloaded);
}

class Deletion {
public:
    Deletion(CloudService &service, std::vector<Chosen> chosen, CopiesOnDisk copies)
        : m_service(service)
        , m_chosen(std::move(chosen))
        , m_copies(std::move(copies))
        , m_deleted(m_chosen.size())
    {
    }

    void run(Progress &progress);
    void finish(bool isQuitting);

private:
    CloudOutcome compare(CloudStore &store, const CloudItem &item, const QStringList &copies,
        Progress &progress, bool *isSame);
    void forgetEntries();

    CloudService &m_service;
    const std::vector<Chosen> m_chosen;
    CopiesOnDisk m_copies; // of items not deleted yet
    std::vector<std::vector<quint32>> m_deleted; // for each entry of m_chosen
    quint64 m_kept = 0;
    CloudOutcome m_failure;
    QString m_failed;
};

void startDeletion(CloudService &service, const std::vector<Chosen> &chosen, const CopiesOnDisk &copies)
{
    const auto deletion = std::make_shared<Deletion>(service, chosen, copies);
    service.queue().add({{Text::Delete(), Text::DeletingInStore, 0, Text::Cancel},
        [deletion](Progress &progress) { deletion->run(progress); },
        [deletion](bool isQuitting) { deletion->finish(isQuitting); }});
    service.workBegins();
}

CloudOutcome Deletion::compare(
    CloudStore &store, const CloudItem &item, const QStringList &copies, Progress &progress, bool *isSame)
{
    const auto mayBeSame = [&](const QString &copy) {
        return !item.isFolder && !fePathIsFolder(copy) && feGetFileSize(copy) == item.size;
    };
    *isSame = std::ranges::any_of(copies, mayBeSame);
    if (!*isSame)
        return {};
    const TemporaryFolder folder;
    ArrivingFile target(folder.path());
    const CloudOutcome outcome =
        target.error() ? CloudOutcome{target.error()} : store.download(item, target, progress);
    if (!outcome.isDone())
        return outcome;
    const QString name = "downloaded";
    if (const Result error = target.keepAs(name))
        return {error};
    const auto goesOn = [&](quint64) { return !progress.isCancelled(); };
    *isSame = std::ranges::any_of(
        copies, [&](const QString &copy) { return feHasCopy(folder.path() + '/' + name, copy, goesOn); });
    return progress.isCancelled() ? CloudOutcome::cancelled() : CloudOutcome();
}

// Stops at the first failure.
void Deletion::run(Progress &progress)
{
    for (size_t i = 0; i < m_chosen.size(); ++i) {
        for (const quint32 id : m_chosen[i].items) {
            const CloudItem item = CloudItem::of(ItemReader(m_chosen[i].catalog, id));
            progress.setItemName(item.name());
            m_failure = progress.isCancelled() ? CloudOutcome::cancelled() : CloudOutcome();
            m_failed = item.path();
            bool mayGo = true;
            const auto copies = m_copies.find({m_chosen[i].catalog.catalog()->id(), id});
            if (m_failure.isDone() && copies != m_copies.end())
                m_failure = compare(*m_chosen[i].store, item, copies->second, progress, &mayGo);
            if (m_failure.isDone() && mayGo)
                m_failure = m_chosen[i].store->remove(item, progress);
            if (!m_failure.isDone())
                return;
            if (!mayGo) {
                ++m_kept;
                continue;
            }
            m_deleted[i].push_back(id);
            if (copies != m_copies.end())
                m_copies.erase(copies);
        }
    }
}

void Deletion::forgetEntries()
{
    for (size_t i = 0; i < m_chosen.size(); ++i) {
        const CatalogSnapshot &before = m_chosen[i].catalog;
        const CatalogSnapshot now(before.catalog()->id());
        ItemFinder finder(before.data(), now.data(), true);
        std::vector<quint32> entries;
        for (const quint32 id : m_deleted[i]) {
            const ItemReader entry(now, finder.find(id));
            const QString known = ItemReader(before, id).text(ItemField::MoreText);
            if (entry && (known.isEmpty() || entry.text(ItemField::MoreText) == known))
                entries.push_back(entry.id());
        }
        const Result error =
            entries.empty() ? Result::Ok : dbCatItemFilesAreGone(before.catalog()->id(), entries);
        if (error && m_failure.isDone())
            m_failure = CloudOutcome::failed(Text::EntryStayed());
    }
}

void Deletion::finish(bool isQuitting)
{
    forgetEntries();
    if (m_kept > 0 && !isQuitting && !m_failure.needsPeople)
        m_service.tell(Text::DuplicatesStayInStore(m_kept));
    if (isQuitting || m_failure.isDone() || m_failure.isCancelled())
        return;
    TavForceLog(formatText("not deleted: %@  (%@)", {m_failed, m_failure.text()}));
    if (m_failure.needsPeople)
        m_service.askToConnect(m_failure, [service = &m_service, chosen = m_chosen, copies = m_copies] {
            // Starts over, which is safe because stores report missing files as deleted.
            startDeletion(*service, chosen, copies);
        });
    else
        m_service.tell(Text::NotDeletedInStore(m_failed, m_failure.text()));
}
}

void downloadItems(CloudService &service, const ItemList &items, const QString &folder)
{
    std::make_shared<Download>(service, chosenItems(service, items), folder)->begin();
}

void deleteItemsInStore(CloudService &service, const ItemList &items, const CopiesOnDisk &copies)
{
    startDeletion(service, chosenItems(service, items), copies);
}
