#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>
#include <memory>

struct PictureOrder;

// What an exported picture takes along of what its file says about itself. For Glintwick alone, since it reads
// all of the file's metadata.
//
// Nothing that describes the old pixels stays: orientation, sizes, embedded previews, how a camera file was
// developed. The position and the maker's notes go with the EXIF data, in XMP too.
class KeptMetadata {
public:
    KeptMetadata(const QString &path, const PictureOrder &order);
    ~KeptMetadata();

    void describePicture(QSize size, bool isSRgb);

    QByteArray exif() const; // as a TIFF structure; empty without
    QByteArray xmp() const; // a packet; empty without
    // Into a JPEG, PNG or TIFF file. Null when it cannot take them.
    QByteArray into(const QByteArray &file) const;

private:
    struct Data;
    const std::unique_ptr<Data> m_data;
};
