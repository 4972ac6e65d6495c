#pragma once

#include "platform/system/childprocess.h"

#include <QFile>
#include <QImage>
#include <QStringList>
#include <QTemporaryDir>
#include <random>
#include <thread>
#include <vector>

// 200 photos with 12 megapixels, and how long another program takes for them.
inline constexpr int photoCount = 200;

// Soft shapes with some grain, so that the file is as large as a camera's.
inline QImage grainyPhoto(int width = 4000, int height = 3000)
{
    std::mt19937 random(1);
    QImage small(width / 16, height / 16, QImage::Format_RGB32);
    for (int y = 0; y < small.height(); ++y) {
        for (int x = 0; x < small.width(); ++x)
            small.setPixel(x, y, random());
    }
    QImage image = small.scaled(width, height, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int y = 0; y < height; ++y) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < width; ++x)
            line[x] += (random() & 0x070707);
    }
    return image;
}

inline const QStringList &manyPhotos()
{
    static const QTemporaryDir folder;
    static const QStringList paths = [] {
        QStringList paths = {folder.filePath("0.jpg")};
        grainyPhoto().save(paths[0], "jpg", 90);
        platform::runChild("exiftool",
            {"-overwrite_original", "-Make=Maker", "-Model=Model", "-ISO=100", "-ExposureTime=1/250",
                "-IPTC:Keywords=lake", "-IPTC:City=Rome", "-XMP:Title=A lake", "-XMP:Rating=4", paths[0]},
            60'000);
        for (int i = 1; i < photoCount; ++i) {
            paths.append(folder.filePath(QString::number(i) + ".jpg"));
            QFile::copy(paths[0], paths[i]);
        }
        return paths;
    }();
    return paths;
}

// Runs vipsthumbnail on all photos with one process per core, which is much faster than using its own
// threads. Returns false if it isn't installed.
inline bool runVipsthumbnail(const QStringList &options)
{
    if (platform::findProgram("vipsthumbnail").isNull())
        return false;
    qputenv("VIPS_CONCURRENCY", "1");
    const int processes = int(std::thread::hardware_concurrency());
    std::vector<std::thread> threads;
    for (int i = 0; i < processes; ++i) {
        threads.emplace_back([&, i] {
            const int from = photoCount * i / processes, to = photoCount * (i + 1) / processes;
            platform::runChild("vipsthumbnail", options + manyPhotos().mid(from, to - from), 600'000);
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    return true;
}
