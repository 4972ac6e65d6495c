/*
 * Compares the files of a catalog with their stored checksums. FileCheck::of chooses the files
 * from a snapshot, run reads them on several threads and reports each failure, and remember stores
 * the outcome in the catalog. The caller collects the failures in between and tells remember
 * whether the check was complete.
 */
#include "organize/filecheck/filecheck.h"

#include "catalog/contents/failedchecks.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/hooks/volumes.h"
#include "core/base/parallel.h"
#include "core/desktop/fileinfo.h"
#include "core/feedback/progress.h"
#include "core/files/checksum.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

#include <QSet>
#include <QThread>

namespace {
// Checks whether the volume is still there. Its mount folder may remain after it's gone, and notifications
// about removed volumes arrive late.
class VolumeUnderCheck {
public:
    explicit VolumeUnderCheck(quint32 catalog)
        : m_catalog(catalog)
        , m_path(ask<Volumes>()->mountedPath(catalog))
    {
        // Identifies the folder at the mount path now. If something else is at that path later,
        // its ID differs.
        platform::currentFileId(fileSystemPath(m_path), &m_top);
    }

    bool isStillThere() const
    {
        platform::FileId top;
        return !ask<Volumes>()->mountedPath(m_catalog).isNull()
            && platform::currentFileId(fileSystemPath(m_path), &top) == 0 && top.sameFile(m_top);
    }

    size_t readersAtOnce() const
    {
        constexpr int mostReaders = 8;
        // Reading several files at once would make a hard disk jump between them, so only an SSD
        // gets more than one reader.
        return feBSDDeviceIsSSD(m_path) ? std::min(QThread::idealThreadCount(), mostReaders) : 1;
    }

private:
    const quint32 m_catalog;
    const QString m_path;
    platform::FileId m_top;
};
}

FileCheck FileCheck::of(quint32 catalog, const std::vector<quint32> &items)
{
    const CatalogSnapshot snapshot(catalog);
    // The ID 0 stands for the whole catalog.
    const bool isWhole = std::ranges::find(items, 0u) != items.end();
    FileCheck check = {catalog, {}};
    // Checking a disk image covers everything in it, so skip its contents, which would have to be unpacked.
    QSet<quint32> images;
    const auto liesInCheckedImage = [&](quint32 id) {
        return !images.isEmpty() && std::ranges::any_of(snapshot.ancestors(id), [&](quint32 above) {
            return images.contains(above);
        });
    };
    std::vector<quint32> unchecked;
    const auto add = [&](quint32 id) {
        const ItemReader item(snapshot, id);
        if (answersPathOfArchive(item))
            return;
        if (item.field(ItemField::Checksum).isEmpty()) {
            if (!item.hasFlag(ItemFlag::Folder) && !item.hasFlag(ItemFlag::Alias))
                unchecked.push_back(id);
            // An image without a checksum isn't added to `images`, so files in it are still
            // checked one by one.
            return;
        }
        check.files.push_back(id);
        if (item.hasFlag(ItemFlag::ArchiveFile))
            images << id;
    };
    // Drops items that lie inside other chosen ones, so no file is checked twice.
    for (const quint32 item : isWhole ? std::vector<quint32>{0} : snapshot.outermost(items)) {
        if (item != 0)
            add(item);
        if (!snapshot.children(item).empty())
            std::ranges::for_each(snapshot.descendants(item), add);
    }
    // Wait until all images are known, because a file may be added before the image that contains
    // it.
    std::erase_if(check.files, liesInCheckedImage);
    std::erase_if(unchecked, liesInCheckedImage);
    check.unchecked = unchecked.size();
    return check;
}

Result FileCheck::run(
    Progress &progress, quint64 doneBefore, const std::function<void(quint32 file)> &failed) const
{
    const VolumeUnderCheck volume(catalog);
    std::atomic<size_t> next = 0;
    std::atomic<quint64> done = doneBefore;
    std::atomic<bool> hasVanished = false;
    const auto goesOn = [&] { return !hasVanished && !progress.isCancelled(); };
    // Three files get at most three threads. An empty list still gets one, which ends at once.
    runInParallel(std::clamp<size_t>(files.size(), 1, volume.readersAtOnce()), [&](size_t) {
        const ManyItemReads reads;
        // Each thread takes the next index from the shared counter, so no two threads read the
        // same file.
        for (size_t index; goesOn() && (index = next++) < files.size();) {
            const ItemReader item(catalog, files[index]);
            progress.setItemName(item.name());
            const QString path = dbGetCatalogItemPath(catalog, files[index], PathOption::MountDiskImages);
            const int result = csVerifyChecksumForFile(path, itemString(item, ItemString::Checksum), goesOn);
            if (result == Result::Cancelled)
                return;
            // Reading also fails if the disk was removed. Without this question, intact files
            // would be reported as damaged.
            if (result != Result::Ok && !volume.isStillThere())
                hasVanished = true;
            else if (result != Result::Ok)
                failed(files[index]);
            progress.setDone(++done);
        }
    });
    return hasVanished ? Result::NoSuchVolume : progress.isCancelled() ? Result::Cancelled : Result::Ok;
}

Result FileCheck::remember(std::vector<quint32> failed, bool isComplete) const
{
    std::ranges::sort(failed);
    return editTree(catalog, [&](Catalog::Edit &edit, const CatalogSnapshot &before) {
        const QSet<quint32> failedBefore = itemsWithFailedCheck(before.data());
        for (const quint32 file : files) {
            const bool hasFailed = std::ranges::binary_search(failed, file);
            const ItemRecord *record = edit.data.record(file);
            // Writes only changes. After an incomplete check, a file that isn't in `failed` may
            // not have been read at all, so its old mark stays: if people cancel after 4 of 10
            // files, the seventh keeps its mark.
            if (!record || hasFailed == failedBefore.contains(file) || !(hasFailed || isComplete))
                continue;
            ItemEditor item(edit, *record);
            int error = item.editDetails([&](ItemDetails &details) {
                return details.setData(failedFileCheck, hasFailed ? "1" : QByteArrayView());
            });
            if (!error)
                error = storeRecord(edit.data, item.record);
            if (error)
                return error;
        }
        return int(Result::Ok);
    });
}
