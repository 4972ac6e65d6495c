#pragma once

#include "catalog/items/vextalitem.h"

// What a connected camera tells us about one of its files.
struct CameraFile {
    QString name;
    QString path; // null until the file was copied from the camera
    QDateTime created; // invalid if unknown, as below
    QDateTime captured;
    QString maker, model;
    QString camera; // the name of the device; used if the file doesn't name a model
    int milliseconds = 0; // of the capture date
};

// A file on a camera that hasn't been imported yet. It isn't in any catalog, but has the values needed for
// creating file names.
class VextalItemCapture : public VextalItem {
public:
    explicit VextalItemCapture(CameraFile file);

    void setFilePath(const QString &path) { m_file.path = path; }

    QString name() const override { return m_file.name; }
    QString fileName() const override { return m_file.name; }
    QString currentPath(bool mount, int *error = nullptr) const override;
    QDateTime creationDate() const override { return m_file.created; }
    QByteArray storedField(ItemField::Code code) const override;
    using VextalItem::exifTag;
    QString exifTag(ExifTag::Code field) const override;
    QString EXIFCaptureDateMillisecondsString() const override;

private:
    CameraFile m_file;
};
