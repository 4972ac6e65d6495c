#pragma once

#include <QColorSpace>
#include <QImage>
#include <functional>

enum class PictureFormat : quint8 { Jpeg, Tiff, Png, Heic };

struct PictureExport {
    int longestSide = 0; // 0: full size
    PictureFormat format = PictureFormat::Jpeg;
    bool keepsExif = false; // including GPS position and maker's notes
    bool keepsIptc = false; // what people have written about the file, including its sidecar
    double quality = 0.25; // 0 to 1, on the same scale as jpegData()
    QColorSpace colorSpace; // if invalid, the picture keeps its own
    std::function<QImage(const QImage &)> watermark; // if it returns null, the picture is unchanged
};

// Encodes the picture in a file as a new file: upright, with its color profile, and never enlarged. Null if
// it cannot be decoded or written.
//
// Any thread may call this. It waits for Glintwick and calls `isWanted` on the same thread from time to time.
QByteArray imageDataFromFile(
    const QString &path, const PictureExport &wanted, const std::function<bool()> &isWanted = {});

// True if part of the picture is missing in the file, so tell people when you export it. Waits for Glintwick,
// too.
bool isCutOffPhoto(const QString &path, const std::function<bool()> &isWanted = {});
