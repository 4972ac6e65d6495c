#include "mediatools/ingest/ingestbatch.h"

#include "catalog/media/filekinds.h"
#include "core/base/format.h"
#include "core/base/log.h"
#include "core/feedback/resulttext.h"
#include "core/files/fileengine.h"
#include "core/files/sidecars.h"
#include "mediatools/ingest/batch.texts.h"
#include "mediatools/ingest/ingestdownloads.h"
#include "mediatools/ingest/ingestnames.h"
#include "mediatools/ingest/lastdownloads.h"
#include "metadata/writing/exiftoolwriting.h"
#include "metadata/writing/xmpwriter.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>
#include <deque>
#include <future>

namespace {
QString folderFor(const IngestOrder &order, const IngestFile &file)
{
    const QString dated = DatedFolders::pathFor(order.subFolders, file.created.date());
    if (dated.isEmpty())
        return order.destination;
    if (fePathIsFolder(order.destination)) // else its volume has gone
        QDir(order.destination).mkpath(dated); // where it cannot be made, the file fails with the reason
    return order.destination + '/' + dated;
}

// Answers the sidecar that this has made; null: none. Others beside the copy belong to files that were there.
QString addMetadata(const IngestOrder &order, const QString &path)
{
    const bool hadSidecar = !feCopySidecarPath(path, "xmp", true).isNull();
    if (const Result error = xmpWriteMultiple(path, order.xmpPreset))
        TavLog(Text::ErrorWritingPreset(int(error), path));
    if (order.addsImageIds && fteIsPhotoSuffix(path)) {
        const QString id = QUuid::createUuid().toString(QUuid::Id128);
        if (const Result error = exifToolWriteUniquePhotoID(path, id))
            TavLog(formatText("error %i writing an Image Id to %@", {int(error), path}));
    }
    return hadSidecar ? QString() : feCopySidecarPath(path, "xmp", true);
}

// The sidecar goes first: if its new name is taken, both keep the ones they have.
Result moveWithSidecar(const QString &from, const QString &sidecar, const QString &to)
{
    const QString newSidecar = feCreateSidecarFilePath(to, "xmp");
    if (sidecar.isNull())
        return feMoveItem(from, to);
    Result error = feMoveItem(sidecar, newSidecar);
    if (error)
        return error;
    error = feMoveItem(from, to);
    if (error)
        feMoveItem(newSidecar, sidecar).logFailure("giving a sidecar its name back");
    else
        ask<Sidecars>()->renamed(newSidecar, to);
    return error;
}

// Answers the path that the file has then. A name that is taken gets a number; a file that has the wanted one
// already, or would get the same number again, stays.
QString renamed(const QString &path, const QString &sidecar, const QString &name)
{
    constexpr int mostNumbers = 100;
    const QFileInfo wanted(name);
    const QString folder = QFileInfo(path).path() + '/';
    const QString suffix = wanted.suffix().isEmpty() ? QString() : '.' + wanted.suffix();
    Result error = Result::FileExistsAlready;
    for (int number = 0; number <= mostNumbers && error == Result::FileExistsAlready; ++number) {
        const QString numbered = wanted.completeBaseName() + ' ' + QString::number(number) + suffix;
        const QString target = folder + (number == 0 ? name : numbered);
        if (target == path)
            return path;
        error = moveWithSidecar(path, sidecar, target);
        if (!error)
            return target;
    }
    TavLog(formatText("error %@ renaming to %@", {resultText(error), path}));
    return path;
}

// The batch on its way: copies whose metadata is being written, and what is known of the others.
class Batch {
public:
    Batch(const IngestOrder &order, const std::function<void(const IngestFile &)> &arrived)
        : m_order(order)
        , m_arrived(arrived)
        , m_names(order.nameTemplate, order.startNumber)
    {
    }

    void take(const IngestDownloads::Download &download);
    void note(const IngestDownloads::Download &failed);
    void finish(size_t mostLeft = 0);
    IngestReport report(Result result);

private:
    struct Copy {
        IngestFile file;
        QString path;
        std::future<QString> metadata; // answers its sidecar; invalid: none is written
    };

    void finish(Copy &copy);

    const IngestOrder &m_order;
    const std::function<void(const IngestFile &)> &m_arrived;
    IngestNames m_names;
    std::deque<Copy> m_copies;
    qsizetype m_done = 0;
    IngestReport m_report;
};

// exiftool needs longer for a photo than the disk, so it changes several at a time.
void Batch::take(const IngestDownloads::Download &download)
{
    constexpr size_t writtenAtOnce = 4;
    Copy copy{download.file, download.path, {}};
    if (m_order.addsImageIds || !m_order.xmpPreset.isEmpty())
        copy.metadata = std::async(std::launch::async, addMetadata, std::cref(m_order), download.path);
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
    const QString sidecar = copy.metadata.valid() ? copy.metadata.get() : QString();
    m_report.lastFile = copy.path;
    if (!m_order.nameTemplate.isEmpty()) {
        const VextalItemCapture item({file.name, copy.path, file.created, file.captured, file.maker,
            file.model, m_order.device->name()});
        const QString name = m_names.nameFor(item, QFileInfo(fileNameText(file.path)).path());
        m_report.lastFile = renamed(copy.path, sidecar, name);
    }
    ++m_done;
    m_arrived(file);
}

void Batch::note(const IngestDownloads::Download &failed)
{
    const QString why = m_order.device->isThere() ? resultText(failed.result) : Text::DeviceWasTakenAway();
    const QString message = Text::ImportFailed(why, failed.file.name);
    TavForceLog(message);
    if (m_report.reason.isNull())
        m_report.reason = message;
}

IngestReport Batch::report(Result result)
{
    finish();
    m_report.result = result;
    m_report.missing = m_order.files.size() - m_done;
    if (!m_order.nameTemplate.isEmpty())
        m_report.nextStartNumber = m_names.nextStartNumber();
    return m_report;
}
}

IngestReport ingest(
    const IngestOrder &order, Progress &progress, const std::function<void(const IngestFile &)> &arrived)
{
    const QDateTime begun = civilTimeNow(); // what is taken from now on is not among the files
    Batch batch(order, arrived);
    IngestDownloads downloads(
        order.device, order.files, [&](const IngestFile &file) { return folderFor(order, file); }, progress);
    while (const auto download = downloads.next()) {
        if (download->result == Result::Ok) {
            batch.take(*download);
            continue;
        }
        if (download->result == Result::Cancelled)
            return batch.report(Result::Cancelled);
        batch.note(*download);
        if (download->result == Result::OutOfSpace || !order.device->isThere())
            return batch.report(download->result);
    }
    const IngestReport report = batch.report(Result::Ok);
    if (report.isComplete())
        rememberDownloadFrom(order.device->identity(), begun);
    return report;
}
