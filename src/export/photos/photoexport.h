#pragma once

#include "catalog/items/itemref.h"
#include "core/text/textid.h"

#include <QColorSpace>
#include <span>

enum class PhotoFormat { Jpeg, Tiff, Png, Pdf, Heic };

struct PhotoExport {
    QString folder;
    int longestSide = 0; // in pixels; 0 for full size
    PhotoFormat format = PhotoFormat::Jpeg;
    double quality = 0.75; // 0 to 1, as for jpegData()
    QColorSpace colorSpace; // if invalid, keeps the photo's own
    bool keepsExif = false;
    bool keepsWritten = false; // keeps metadata that people have written, such as captions and keywords
    QString xmpPreset; // the XML of the preset; null for none
    QString watermark; // the name of the watermark preset; null for none
    QString nameTemplate; // if null, the photos keep their names
    QString startNumber;
};

// Exports the photos to new files and never overwrites an existing one. Reports errors at the end. Returns
// true if all photos were exported. Call this on the main thread.
bool exportPhotosDoTheExport(const ItemList &items, const PhotoExport &settings);

// If the watermark is missing or would draw nothing, asks whether to export the photos without it, because
// people use watermarks to protect their photos. Returns false if they decline. Null means that they want
// none.
bool isMarkedAsWanted(const QString &watermark);

struct ColorProfileChoice {
    QString name;
    QColorSpace colorSpace;
};
std::span<const ColorProfileChoice> colorProfileChoices();
