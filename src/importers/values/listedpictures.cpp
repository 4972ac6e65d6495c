/*
 * Makes small JPEG previews of many pictures in parallel, and finds files by name without leaving
 * their folder.
 */
#include "importers/values/listedpictures.h"

#include "core/base/parallel.h"
#include "core/feedback/progress.h"
#include "core/formats/jpegdata.h"
#include "metadata/client/helperpicture.h"

#include <QFileInfo>
#include <atomic>
#include <thread>

std::vector<QByteArray> listedThumbnails(const QStringList &paths, const Progress &progress)
{
    constexpr int longestSide = 640;
    constexpr double quality = 0.2;
    constexpr size_t mostAtOnce = 8;
    std::vector<QByteArray> thumbnails(size_t(paths.size()));
    // Empty paths need no thread: with 10 paths of which 7 are empty, at most 3 run.
    const auto wanted = size_t(paths.size() - paths.count(QString()));
    std::atomic<qsizetype> next = 0;
    // hardware_concurrency may return 0 if it doesn't know, which becomes 2 here.
    const size_t cores = std::clamp<size_t>(std::thread::hardware_concurrency(), 2, mostAtOnce);
    runInParallel(std::min(wanted, cores), [&](size_t) {
        // Each thread takes the next free index and writes only to that element, so the results
        // need no lock and keep the order of the paths.
        for (qsizetype i = next++; i < paths.size() && !progress.isCancelled(); i = next++) {
            if (paths[i].isEmpty())
                continue;
            const FilePicture picture =
                loadImageFromURL(paths[i], longestSide, [&] { return !progress.isCancelled(); });
            if (!picture.image.isNull())
                thumbnails[size_t(i)] = jpegData(picture.image, quality);
        }
    });
    return thumbnails;
}

QString pathInside(const QString &folder, const QString &name)
{
    const QFileInfo file(folder + '/' + name);
    const QString place = file.isFile() ? file.canonicalFilePath() : QString();
    // Both paths have their links and ".." resolved. The slash keeps "/a/bc" from passing as a
    // file in "/a/b".
    return place.startsWith(QFileInfo(folder).canonicalFilePath() + '/') ? place : QString();
}
