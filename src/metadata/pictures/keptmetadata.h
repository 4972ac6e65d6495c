#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>
#include <memory>

struct PictureOrder;

// The metadata that an exported picture keeps from its original file. Only Glintwick may use this, because it
// reads all of the file's metadata.
//
// Anything that describes the old pixels is dropped: orientation, sizes, embedded previews, and how a raw
// file was developed. The GPS position and the maker's notes are kept or dropped together with the EXIF data,
// in XMP, too.
class KeptMetadata {
public:
    KeptMetadata(const QString &path, const PictureOrder &order);
    ~KeptMetadata();

    void describePicture(QSize size, bool isSRgb);

    QByteArray exif() const; // as a TIFF structure; empty if there is none
    QByteArray xmp() const; // an XMP packet; empty if there is none
    // Returns a JPEG, PNG or TIFF file with this metadata added. Null if that fails.
    QByteArray into(const QByteArray &file) const;

private:
    struct Data;
    const std::unique_ptr<Data> m_data;
};
