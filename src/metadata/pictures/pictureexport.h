#pragma once

#include <QColorSpace>
#include <QImage>
#include <functional>

enum class PictureFormat : quint8 { Jpeg, Tiff, Png, Heic };

struct PictureExport {
    int longestSide = 0; // 0: full size
    PictureFormat format = PictureFormat::Jpeg;
    bool keepsExif = false; // with the position and the camera maker's notes
    bool keepsIptc = false; // what people have written about the file, also in its sidecar
    double quality = 0.25; // 0 to 1, on the scale of jpegData()
    QColorSpace colorSpace; // invalid: the picture's own
    std::function<QImage(const QImage &)> watermark; // null answer: unchanged
};

// The picture in a file as the bytes of another file: upright, with the profile of its colours, and never
// enlarged. Null when it cannot be decoded or written.
//
// From any thread; it waits for Glintwick. `isWanted` is asked there now and then.
QByteArray imageDataFromFile(
    const QString &path, const PictureExport &wanted, const std::function<bool()> &isWanted = {});
