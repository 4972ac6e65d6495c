#pragma once

#include "catalog/items/itemref.h"
#include "core/text/textid.h"

#include <QColorSpace>
#include <span>

enum class PhotoFormat { Jpeg, Tiff, Png, Pdf, Heic };

struct PhotoExport {
    QString folder;
    int longestSide = 0; // 0: full size
    PhotoFormat format = PhotoFormat::Jpeg;
    double quality = 0.75; // 0 to 1, on the scale of jpegData()
    QColorSpace colorSpace; // invalid: the photo's own
    bool keepsExif = false;
    bool keepsWritten = false; // what people have written about the photos
    QString xmpPreset; // its text; null: none
    QString watermark; // the name of its preset; null: none
    QString nameTemplate; // null: the photos keep their names
    QString startNumber;
};

// New files of the photos, each under a name that is free. What is in the way of some of them people hear at
// the end. True when all were exported. Main thread.
bool exportPhotosDoTheExport(const ItemList &items, const PhotoExport &settings);

// People mark their photos to protect them: they are asked when the watermark or its image is lost.
bool isMarkedAsWanted(const QString &watermark);

struct ColorProfileChoice {
    QString name;
    QColorSpace colorSpace;
};
std::span<const ColorProfileChoice> colorProfileChoices();
