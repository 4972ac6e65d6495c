// bench_ingest [PHOTOS [FOLDER]]: lists 2,000 photos with their capture dates, compared with exiftool -fast2,
// and copies them, compared with cp -a and sync. The photos are in the system's cache.
#include "core/base/runloop.h"
#include "mediatools/ingest/ingestdownloads.h"

#include "../manyphotos.h"
#include "../timing.h"

#include <QCoreApplication>
#include <QDir>

// Collects what a device reports. Files come in portions, so the list is complete only once
// allFilesListed has set the flag that listed() waits for. The other events don't matter for the
// figures.
struct Listing : IngestListener {
    void filesArrived(const QList<IngestFile> &portion) override { files << portion; }
    void allFilesListed() override { isComplete = true; }
    void filesRemoved(const QList<quint32> &) override { }
    void thumbnailArrived(quint32, const QByteArray &) override { }
    void deviceHasTrouble(const QString &) override { }

    QList<IngestFile> files;
    bool isComplete = false;
};

static QList<IngestFile> listed(const IngestDevice::Ref &device)
{
    Listing listing;
    device->open(&listing);
    // The device reports through the run loop, so the listing advances only while this runs it.
    // There is no time limit: a device that never reports the end would keep this waiting.
    while (!listing.isComplete)
        RunLoop::runFor(0.002);
    // The device was given the address of a local variable, so it has to be closed before that
    // goes out of scope.
    device->close();
    return listing.files;
}

static void makePhotos(const QString &folder, int count)
{
    const QString first = folder + "/IMG_0.JPG";
    grainyPhoto(2000, 1500).save(first, "jpg", 90);
    // The date is written once, before the copying, so that each copy has it too and exiftool
    // needn't run for thousands of files.
    platform::runChild("exiftool",
        {"-q", "-overwrite_original", "-Make=Maker", "-Model=Model", "-DateTimeOriginal=2024:03:05 10:20:30",
            first},
        60'000);
    for (int number = 1; number < count; ++number)
        QFile::copy(first, folder + QString("/IMG_%1.JPG").arg(number));
}

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    const int count = arguments.value(1, "2000").toInt();
    // FOLDER chooses the disk that is measured, as the photos and their copies are both below it.
    // QTemporaryDir adds random letters to the name and removes the folder at the end.
    const QTemporaryDir disk(arguments.value(2, QDir::tempPath()) + "/ingest");
    const QString photos = disk.filePath("photos"), copies = disk.filePath("copies");
    QDir().mkpath(photos);
    makePhotos(photos, count);
    const auto sync = [] { platform::runChild("sync", {}, 600'000); };
    // Writes the new photos to disk now, so that this work doesn't slow down the first
    // measurements.
    sync();

    constexpr int runs = 3, patience = 600'000;
    const IngestDevice::Ref device = folderDevice(photos);
    QList<IngestFile> files;
    // Each run replaces the list, and the last one is what gets copied further down.
    const Time listing = bestTime([] {}, [&] { files = listed(device); }, runs);
    const Time exiftool = bestTime([] {},
        [&] {
            platform::runChild("exiftool", {"-fast2", "-DateTimeOriginal", "-r", photos}, patience);
        },
        runs);
    const auto dated =
        std::ranges::count_if(files, [](const IngestFile &file) { return file.captured.isValid(); });
    printf("%lld photos, %lld with a capture date: listed in %.2f s, by exiftool in %.2f s\n", files.size(),
        dated, listing.seconds, exiftool.seconds);

    // The copies have to be gone before each run, and the sync gets their removal out of the way,
    // so that it doesn't burden the copying that follows.
    const auto clear = [&] {
        QDir(copies).removeRecursively();
        QDir().mkpath(copies);
        sync();
    };
    qsizetype copied = 0;
    const auto copy = [&] {
        UnseenProgress progress;
        IngestDownloads downloads(
            device, files, [&](auto &) { return copies; }, progress);
        // Starts again at zero for each run, so the printed number is that of the last run and not
        // the sum of all three. Only downloads with the result Ok count.
        copied = 0;
        while (const auto download = downloads.next())
            copied += download->result == Result::Ok;
    };
    const Time copying = bestTime(clear, copy, runs);
    // cp may finish while its data is still only in memory. The sync makes its time include the
    // writing to disk.
    const auto copyPlainly = [&] {
        platform::runChild("cp", {"-a", photos, copies}, patience);
        sync();
    };
    const Time plain = bestTime(clear, copyPlainly, runs);
    printf("%lld copied in %.2f s, by cp -a and sync in %.2f s\n", copied, copying.seconds, plain.seconds);
}
