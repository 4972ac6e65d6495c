#include "mediatools/ingest/ingestbatch.h"

#include "catalog/media/filekinds.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/resulttext.h"
#include "core/feedback/resulttext.texts.h"
#include "core/files/acceptedpath.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "core/files/targetfolder.h"
#include "mediatools/ingest/batch.texts.h"
#include "mediatools/ingest/commonnumbers.h"
#include "mediatools/ingest/importedcopies.h"
#include "mediatools/ingest/importedfiles.h"
#include "mediatools/ingest/ingestdownloads.h"
#include "mediatools/ingest/ingestnames.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/metadatawriter.h"
#include "metadata/xmp/xmpsidecar.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>
#include <deque>
#include <future>

namespace {
// Returns null if the destination is gone.
QString folderFor(const TargetFolder &target, int scheme, const IngestFile &file)
{
    if (!target.isThere())
        return {};
    const QString dated = DatedFolders::pathFor(scheme, file.bestDate().date());
    if (dated.isEmpty())
        return target.path();
    QDir(target.path()).mkpath(dated); // if this fails, copying the file reports the reason
    return target.path() + '/' + dated;
}

struct Changed {
    QString sidecar; // created by this import, or null; others next to the copy belong to older files
    QString trouble; // a message for people; null if none
};

Changed addMetadata(const IngestOrder &order, const QString &path)
{
    QStringList missing = {sidecarFilePathAppend(path), sidecarFilePath(path)};
    missing.removeIf([](const QString &sidecar) { return sidecar.isNull() || feFileExists(sidecar); });
    const QString name = QFileInfo(path).fileName();
    Changed changed;
    if (const Result error = xmpWriteMultiple(path, order.xmpPreset)) {
        TavLog(Text::ErrorWritingPreset(int(error), path));
        changed.trouble = Text::PresetNotWritten(name, resultText(error));
    }
    if (order.addsImageIds && fteIsPhotoSuffix(path)) {
        const QString id = QUuid::createUuid().toString(QUuid::Id128);
        if (const Result error = exifToolWriteUniquePhotoID(path, id)) {
            TavLog(formatText("error %i writing an Image Id to %@", {int(error), path}));
            if (changed.trouble.isNull())
                changed.trouble = Text::ImageIdNotWritten(name, resultText(error));
        }
    }
    const auto made = std::ranges::find_if(missing, feFileExists);
    if (made != missing.end())
        changed.sidecar = *made;
    return changed;
}

// Two raw files that differ only in their extension can't both use "photo.xmp".
QString newSidecarPath(const QString &from, const QString &sidecar, const QString &to)
{
    const QString place = placeForSidecar(sidecar, to);
    return sidecar == sidecarFilePathAppend(from) || feFileExists(place) ? sidecarFilePathAppend(to) : place;
}

// Renames the sidecar first. If its new name is taken, both files keep their old names.
Result moveWithSidecar(const QString &from, const QString &sidecar, const QString &to)
{
    if (sidecar.isNull()) {
        const Result error = feMoveItem(from, to);
        if (!error)
            leaveSidecarToOwners(to);
        return error;
    }
    const QString newSidecar = newSidecarPath(from, sidecar, to);
    Result error = feFileExists(to) ? Result(Result::FileExistsAlready) : feMoveItem(sidecar, newSidecar);
    if (error)
        return error;
    error = feMoveItem(from, to);
    if (error)
        feMoveItem(newSidecar, sidecar).logFailure("restoring the name of a sidecar");
    else
        ask<Sidecars>()->renamed(newSidecar, to);
    return error;
}

void rememberCopy(const IngestFile &file, const QString &copy, const QString &finalPath)
{
    ImportedCopies::add(file, copy, finalPath).logFailure("remembering where an imported file was saved");
}

// An import may change copies that an interrupted one has left unfinished, but nothing else that was there
// before.
IngestLeftovers leftoversOf(const IngestOrder &order)
{
    const auto find = [imported = ImportedFiles::of(order.device->identity()), copies = ImportedCopies()](
                          const IngestFile &file, const QString &folder) {
        return imported.contains(file) ? QString() : copies.copyIn(folder, file);
    };
    const bool changesCopies = order.writesMetadata() || !order.nameTemplate.isEmpty();
    return {.find = find, .remember = rememberCopy, .includeAnyCopy = !changesCopies};
}

// Renames the file and updates `path`. If the name is taken, adds a number. Files that already have the name
// or would get the same number again are left alone.
Result giveName(const QString &name, const IngestFile &file, const QString &sidecar, CommonNumbers &numbers,
    QString *path)
{
    constexpr int mostNumbers = 100;
    const QString wanted = feAcceptedPath(QFileInfo(*path).path() + '/' + name);
    const QString base = wanted.first(extensionStart(wanted)), suffix = wanted.sliced(base.size());
    const QString oldBase = path->first(extensionStart(*path)); // a raw photo's JPEG has it, too
    const auto numbered = [&](int number) { return number ? base + ' ' + QString::number(number) : base; };
    const int first = numbers.numberFor(file, [&](int number, const QString &extension) {
        return numbered(number) != oldBase && feFileExists(numbered(number) + extension);
    });
    Result error = Result::FileExistsAlready;
    for (int number = first; number <= mostNumbers && error == Result::FileExistsAlready; ++number) {
        const QString target = numbered(number) + suffix;
        rememberCopy(file, *path, target);
        if (target == *path)
            return Result::Ok;
        error = moveWithSidecar(*path, sidecar, target);
        if (!error)
            *path = target;
    }
    if (error)
        TavLog(formatText("error %@ renaming to %@", {resultText(error), *path}));
    return error;
}

// Ratings and captions of raw photos are stored in XMP sidecars. Another photo beside the copy may use a
// sidecar of the same name. Whether it would use this one depends on the content, so that must be there
// first.
Changed copySidecar(IngestDevice &device, const IngestDownloads::Download &download)
{
    const IngestFile sidecar = device.sidecarOf(download.file);
    if (download.wasThere && (sidecar.path.isEmpty() || !sidecarsWithValues(download.path).isEmpty()))
        return {}; // what people have changed there since is newer
    if (sidecar.path.isEmpty()) {
        leaveSidecarToOwners(download.path);
        return {};
    }
    platform::CopyObserver nobody;
    const bool isAppended =
        sidecar.name.compare(sidecarFilePathAppend(download.file.name), Qt::CaseInsensitive) == 0;
    QString path = sidecarFilePathAppend(download.path);
    if (const Result error = device.fetch(sidecar, path, nobody))
        return {{}, Text::SidecarNotCopied(sidecar.name, resultText(error))};
    const QString place = isAppended ? path : placeForSidecar(path, download.path);
    if (place != path && feMoveItem(path, place) == Result::Ok)
        path = place;
    ask<Sidecars>()->renamed(path, download.path); // the copy may have a number in its name
    if (!canBeShared(path, download.path))
        leaveSidecarToOwners(download.path);
    return {path, {}};
}

// Returns the copies. `trouble` gets a message for people if one is missing.
QStringList copyOtherSidecars(
    IngestDevice &device, const IngestDownloads::Download &download, QString *trouble)
{
    const QFileInfo copy(download.path);
    QStringList copied;
    for (const IngestFile &sidecar : device.otherSidecarsOf(download.file)) {
        platform::CopyObserver nobody;
        const QString path =
            copy.path() + '/' + sidecarAfterRenaming(sidecar.name, download.file.name, copy.fileName());
        const Result error = device.fetch(sidecar, path, nobody);
        // A photo and its video can share one, which then came with the first of them.
        const bool isThere = error == Result::FileExistsAlready
            && (download.wasThere || canBeShared(sidecar.name, download.file.name));
        if (!error)
            copied << path;
        else if (!isThere && trouble->isNull())
            *trouble = Text::SidecarNotCopied(sidecar.name, resultText(error));
    }
    return copied;
}

// The running import, with copies whose metadata is still being written and a report on the finished ones.
class Batch {
public:
    Batch(const IngestOrder &order, const std::function<void(const IngestFile &)> &arrived)
        : m_order(order)
        , m_arrived(arrived)
        , m_names(order.nameTemplate, order.startNumber)
        , m_numbers(order.files)
    {
    }

    void take(const IngestDownloads::Download &download);
    void note(const QString &why, const QString &name);
    void finish(size_t mostLeft = 0);
    IngestReport report(Result result);

private:
    struct Copy {
        IngestFile file;
        QString path;
        Changed withSidecar; // about the sidecar copied with the file
        QStringList otherSidecars;
        std::shared_future<Changed> metadata; // invalid if no metadata is written
    };

    std::shared_future<Changed> lastWithNameOf(const QString &path) const;
    void finish(Copy &copy);

    const IngestOrder &m_order;
    const std::function<void(const IngestFile &)> &m_arrived;
    IngestNames m_names;
    CommonNumbers m_numbers; // for new names that are taken
    std::deque<Copy> m_copies;
    qsizetype m_imported = 0;
    IngestReport m_report;
};

// Finds the last running copy that differs only in its extension, because the two may share a sidecar.
std::shared_future<Changed> Batch::lastWithNameOf(const QString &path) const
{
    const auto nameOf = [](const QString &path) { return feCreateSidecarFilePath(path, "xmp"); };
    const auto last = std::find_if(m_copies.rbegin(), m_copies.rend(),
        [name = nameOf(path), &nameOf](const Copy &copy) { return nameOf(copy.path) == name; });
    return last == m_copies.rend() ? std::shared_future<Changed>() : last->metadata;
}

// exiftool takes longer than copying, so change several photos at once, but never two that might use the same
// sidecar.
void Batch::take(const IngestDownloads::Download &download)
{
    constexpr size_t writtenAtOnce = 4;
    Copy copy{download.file, download.path, copySidecar(*m_order.device, download)};
    copy.otherSidecars = copyOtherSidecars(*m_order.device, download, &copy.withSidecar.trouble);
    if (m_order.writesMetadata())
        copy.metadata = std::async(
            std::launch::async, [this, path = download.path, before = lastWithNameOf(download.path)] {
                if (before.valid())
                    before.wait();
                return addMetadata(m_order, path);
            });
    m_copies.push_back(std::move(copy));
    finish(m_copies.back().metadata.valid() ? writtenAtOnce - 1 : 0);
}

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
    Changed changed = copy.withSidecar;
    if (copy.metadata.valid()) {
        lastWithNameOf(copy.path).wait(); // that copy may still be checking the sidecar that is renamed next
        const Changed &written = copy.metadata.get();
        changed.sidecar = changed.sidecar.isNull() ? written.sidecar : changed.sidecar;
        changed.trouble = changed.trouble.isNull() ? written.trouble : changed.trouble;
    }
    if (m_order.nameTemplate.isEmpty()) {
        rememberCopy(file, copy.path, copy.path);
    } else {
        const VextalItemCapture item({file.name, copy.path, file.created, file.captured, file.maker,
            file.model, m_order.device->name()});
        const QString name = m_names.nameFor(item, QFileInfo(fileNameText(file.path)).path());
        const QString before = copy.path;
        const Result error = giveName(name, file, changed.sidecar, m_numbers, &copy.path);
        for (const QString &sidecar : std::as_const(copy.otherSidecars)) {
            const QString renamed = sidecarAfterRenaming(sidecar, before, copy.path);
            if (renamed != sidecar)
                moveSidecar(sidecar, renamed).logFailure("renaming a sidecar with its imported file");
        }
        if (error && changed.trouble.isNull())
            changed.trouble = Text::NameNotGiven(QFileInfo(copy.path).fileName(), name, resultText(error));
    }
    if (!changed.trouble.isNull() && m_report.unchanged++ == 0)
        m_report.whyUnchanged = changed.trouble;
    m_report.lastFile = copy.path;
    ++m_imported;
    // Do this now. After a crash, people would import these files again.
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
    m_report.missing = m_order.files.size() - m_imported;
    m_report.unread = m_order.device->unread();
    if (!m_order.nameTemplate.isEmpty())
        m_report.nextStartNumber = m_names.nextStartNumber();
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
    IngestDownloads downloads(
        order.device, order.files,
        [&](const IngestFile &file) { return folderFor(target, order.subFolders, file); }, progress,
        leftoversOf(order));
    while (const auto download = downloads.next()) {
        if (download->result == Result::Ok) {
            batch.take(*download);
            continue;
        }
        if (download->result == Result::Cancelled)
            return batch.report(Result::Cancelled);
        const bool isThere = target.isThere(), hasDevice = order.device->isThere();
        batch.note(!isThere ? Text::ReasonFolderIsGone(order.destination)
                : hasDevice ? resultText(download->result)
                            : Text::DeviceWasTakenAway(),
            download->file.name);
        if (!isThere)
            return batch.report(Result::NoSuchVolume);
        if (download->result == Result::OutOfSpace || !hasDevice)
            return batch.report(download->result);
    }
    const IngestReport report = batch.report(Result::Ok);
    const QString device = order.device->identity();
    if (report.isComplete() && !ImportedFiles::of(device).needsOldFiles())
        rememberDownloadFrom(device, order.listed);
    return report;
}
