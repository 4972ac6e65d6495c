/*
 * Runs one import on the calling thread. ingest() takes finished downloads one by one and hands
 * each to a Batch, which copies its sidecars, starts writing its metadata on another thread and
 * queues it. Copies leave the queue in the order in which they arrived, and only then are they
 * recorded as imported and announced to the caller. Every way out of ingest() goes through
 * report(), which empties the queue before it counts. The date of the import is stored last, and
 * only if nothing is missing.
 */
#include "mediatools/ingest/ingestbatch.h"

#include "catalog/items/captureitem.h"
#include "catalog/items/nametemplate.h"
#include "catalog/media/filekinds.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/resulttext.texts.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/files/sidecarstocopy.h"
#include "core/files/targetfolder.h"
#include "mediatools/ingest/batch.texts.h"
#include "mediatools/ingest/importedcopies.h"
#include "mediatools/ingest/ingestdownloads.h"
#include "mediatools/renaming/filenumbers.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>
#include <atomic>
#include <deque>
#include <future>

namespace {
// Returns null if the destination is gone.
QString folderFor(const TargetFolder &target, int scheme, const IngestFile &file)
{
    // mkpath() also creates missing parents, so without this check it could build a new folder
    // where a removed disk used to be.
    if (!target.isThere())
        return {};
    const QString dated = DatedFolders::pathFor(scheme, file.bestDate().date());
    if (dated.isEmpty())
        return target.path();
    QDir(target.path()).mkpath(dated); // if this fails, copying the file reports the reason
    return target.path() + '/' + dated;
}

// Returns a message for people if something couldn't be written; otherwise null.
QString addMetadata(const IngestOrder &order, const QString &path)
{
    const QString name = QFileInfo(path).fileName();
    QString trouble;
    if (const Result error = xmpWriteMultiple(path, order.xmpPreset)) {
        TavLog(Text::ErrorWritingPreset(int(error), path));
        trouble = Text::PresetNotWritten(name, resultText(error));
    }
    if (order.addsImageIds && fteIsPhotoSuffix(path)) {
        const QString id = QUuid::createUuid().toString(QUuid::Id128);
        if (const Result error = exifToolWriteUniquePhotoID(path, id)) {
            TavLog(formatText("error %i writing an Image Id to %@", {int(error), path}));
            if (trouble.isNull())
                trouble = Text::ImageIdNotWritten(name, resultText(error));
        }
    }
    return trouble;
}

// Returns a message for people if one is missing; otherwise null.
QString copySidecars(IngestDevice &device, const IngestDownloads::Download &download)
{
    if (download.wasThere && !sidecarsWithValues(download.path).isEmpty())
        return {}; // what people have changed there since is newer
    const QString folder = device.folder(), file = folder + '/' + fileNameText(download.file.path);
    const auto fetch = [&](const QString &sidecar, const QString &path) {
        platform::CopyObserver nobody;
        // The device expects a path relative to its folder. With "/Volumes/CARD", which has 13
        // bytes, the cut at 14 turns "/Volumes/CARD/DCIM/A.xmp" into "DCIM/A.xmp".
        return device.fetch(
            {.path = fileSystemPath(sidecar).sliced(fileSystemPath(folder).size() + 1)}, path, nobody);
    };
    const QStringList sidecars = folder.isNull() ? QStringList() : sidecarsOf(file);
    for (const auto &[sidecar, _, error] : SidecarsToCopy(sidecars, file, download.path).follow(fetch)) {
        // An interrupted import may have brought the sidecar already, so a taken name is no
        // trouble beside a copy that was there before.
        if (error && !(download.wasThere && error == Result::FileExistsAlready))
            return Text::SidecarNotCopied(QFileInfo(sidecar).fileName(), resultText(error));
    }
    return {};
}

// The running import, with copies whose metadata is still being written and a report on the finished ones.
class Batch {
public:
    Batch(const IngestOrder &order, const std::function<void(const IngestFile &)> &arrived)
        : m_order(order)
        , m_arrived(arrived)
        , m_template(order.nameTemplate)
        , m_earlier(order.device)
    {
    }
    ~Batch() { --s_running; }

    IngestPlan plan();
    void take(const IngestDownloads::Download &download);
    void note(const QString &why, const QString &name);
    void finish(size_t mostLeft = 0);
    IngestReport report(Result result);

private:
    struct Copy {
        IngestFile file;
        QString path;
        QStringList troubles; // messages for people, the first one first; null if there is none
        std::shared_future<QString> metadata; // invalid if no metadata is written
    };

    std::shared_future<QString> lastWithNameOf(const QString &path) const;
    void finish(Copy &copy);

    static inline std::atomic<int> s_running = 0;
    // The first of two overlapping imports sees 0 and is alone. The second sees 1, and stays "not
    // alone" even after the first has ended.
    const bool m_isAlone = s_running++ == 0; // there are two windows for imports
    const IngestOrder &m_order;
    const std::function<void(const IngestFile &)> &m_arrived;
    const NameTemplate m_template;
    FileNumbers m_numbers; // in the order in which the files arrive
    const ImportedCopies m_earlier;
    std::deque<Copy> m_copies;
    qsizetype m_imported = 0;
    IngestReport m_report;
};

IngestPlan Batch::plan()
{
    const bool renames = !m_order.nameTemplate.isEmpty();
    IngestPlan plan{.changesCopies = renames || m_order.writesMetadata(),
        .finishesCopies = m_isAlone,
        .earlier = &m_earlier};
    if (renames)
        plan.nameFor = [this](const IngestFile &file, const QString &copy) {
            const VextalItemCapture item({file.name, copy, file.created, file.captured, file.maker,
                file.model, m_order.device->name()});
            // "DCIM/100CANON/IMG_0001.JPG" gives "DCIM/100CANON". The number is asked for by
            // folder and name, since cameras reuse names in other folders.
            const QString folder = QFileInfo(fileNameText(file.path)).path();
            return m_template.newItemName(item, m_numbers.ofFile(folder, file.name), m_order.startNumber);
        };
    return plan;
}

// Finds the last running copy that differs only in its extension, because the two may share a sidecar.
std::shared_future<QString> Batch::lastWithNameOf(const QString &path) const
{
    const auto nameOf = [](const QString &path) { return feCreateSidecarFilePath(path, "xmp"); };
    // The search starts at the newest copy, which itself waits for the one before it, so a single
    // wait covers the whole chain. A copy that has left the queue needs none, as its metadata is
    // written.
    const auto last = std::find_if(m_copies.rbegin(), m_copies.rend(),
        [name = nameOf(path), &nameOf](const Copy &copy) { return nameOf(copy.path) == name; });
    return last == m_copies.rend() ? std::shared_future<QString>() : last->metadata;
}

// exiftool takes longer than copying, so change several photos at once, but never two that might use the same
// sidecar.
void Batch::take(const IngestDownloads::Download &download)
{
    constexpr size_t writtenAtOnce = 4;
    const QString notRenamed = download.renaming == Result::Ok
        ? QString()
        : Text::NameNotGiven(
            QFileInfo(download.path).fileName(), download.newName, resultText(download.renaming));
    Copy copy{download.file, download.path, {copySidecars(*m_order.device, download), notRenamed}};
    // The lookup must come before push_back(), or it would find the new copy itself. The thread
    // gets its own path and future, so it doesn't depend on the entry in the queue.
    if (m_order.writesMetadata())
        copy.metadata = std::async(
            std::launch::async, [this, path = download.path, before = lastWithNameOf(download.path)] {
                if (before.valid())
                    before.wait();
                return addMetadata(m_order, path);
            });
    m_copies.push_back(std::move(copy));
    // The new copy counts, too. When the fourth one joins, finish(3) waits for the oldest, so at
    // most four are written at once. Without metadata there is nothing to wait for, and the queue
    // is emptied right away.
    finish(m_copies.back().metadata.valid() ? writtenAtOnce - 1 : 0);
}

// Waits for the oldest copy even if later ones are done, which keeps the records and callbacks in
// the order of arrival.
void Batch::finish(size_t mostLeft)
{
    while (m_copies.size() > mostLeft) {
        finish(m_copies.front());
        m_copies.pop_front();
    }
}

void Batch::finish(Copy &copy)
{
    const IngestFile &file = copy.file;
    if (copy.metadata.valid())
        copy.troubles << copy.metadata.get();
    // Steps that went well have left null strings, which must go before the list is tested. A copy
    // then counts once, however many troubles it has.
    copy.troubles.removeAll(QString());
    if (!copy.troubles.isEmpty() && m_report.unchanged++ == 0)
        m_report.whyUnchanged = copy.troubles.first();
    m_report.lastFile = copy.path;
    ++m_imported;
    // New metadata has changed its size. After a crash, people would import these files again.
    ImportedCopies::add(file, copy.path, copy.path)
        .logFailure("remembering where an imported file was saved");
    // This comes second because ImportedCopies::find() takes a file in this list as finished.
    // After a crash in between, the copy still counts as unfinished, so the next import may change
    // it.
    ImportedFiles::add(m_order.device->identity(), file).logFailure("remembering an imported file");
    m_arrived(file);
}

void Batch::note(const QString &why, const QString &name)
{
    const QString message = Text::ImportFailed(why, name);
    TavForceLog(message);
    if (m_report.reason.isNull())
        m_report.reason = message;
}

IngestReport Batch::report(Result result)
{
    finish();
    m_report.result = result;
    // Covers failed files and those that were never reached: 10 ordered and 6 finished leave 4,
    // even if only one failure was noted.
    m_report.missing = m_order.files.size() - m_imported;
    m_report.unread = m_order.device->unread();
    if (!m_order.nameTemplate.isEmpty())
        m_report.nextStartNumber = NameTemplate::counterText(m_order.startNumber, m_numbers.next());
    return m_report;
}
}

IngestReport ingest(
    const IngestOrder &order, Progress &progress, const std::function<void(const IngestFile &)> &arrived)
{
    const TargetFolder target(order.destination);
    Batch batch(order, arrived);
    // Another card may have taken the folder's place. A missing camera shows at its first file.
    if (!order.device->folder().isNull() && !order.device->isThere()) {
        batch.note(Text::DeviceWasTakenAway(), order.files.value(0).name);
        return batch.report(Result::NoSuchVolume);
    }
    // Declared after the target and the batch, and so destroyed before them, because its callbacks
    // and its plan use both.
    IngestDownloads downloads(
        order.device, order.files,
        [&](const IngestFile &file) { return folderFor(target, order.subFolders, file); }, progress,
        batch.plan());
    while (const auto download = downloads.next()) {
        if (download->result == Result::Ok) {
            batch.take(*download);
            continue;
        }
        if (download->result == Result::Cancelled)
            return batch.report(Result::Cancelled);
        // A lost destination or device explains the failure better than the error itself. The
        // destination comes first if both are gone.
        const bool isThere = target.isThere(), hasDevice = order.device->isThere();
        batch.note(!isThere ? Text::ReasonFolderIsGone(order.destination)
                : hasDevice ? resultText(download->result)
                            : Text::DeviceWasTakenAway(),
            download->file.name);
        if (!isThere)
            return batch.report(Result::NoSuchVolume);
        // A full disk or a lost device ends the import. Other errors may concern just this file,
        // so the loop goes on, and the final result is still Ok.
        if (download->result == Result::OutOfSpace || !hasDevice)
            return batch.report(download->result);
    }
    const IngestReport report = batch.report(Result::Ok);
    const QString device = order.device->identity();
    // The batch may have created the device's list by now, but ImportedFiles::add() then puts the
    // marker for old files into it, so this check still works. The stored time is that of the
    // listing: if a card is opened at 10:00 and done at 10:10, a photo from 10:05 remains newer
    // than the date.
    if (report.isComplete() && !ImportedFiles::of(device).needsOldFiles())
        rememberDownloadFrom(device, order.listed);
    return report;
}
